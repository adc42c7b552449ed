#!/usr/bin/env bash
# play.sh BUSINESSYEAR [SEED]: plays a year in a folder that goes afterwards, and has its files judged.
set -euo pipefail
folder=$(mktemp -d)
trap 'rm -rf "$folder"' EXIT
"$1" "$folder" "${2:-1}"
"$(dirname "$0")/judge.py" "$folder"
