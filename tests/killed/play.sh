#!/usr/bin/env bash
# play.sh KILLEDPOSTINGS: kills the program, and the database server, at some of the writes of each posting. What was cut
# off must never come back.
set -euo pipefail
program=$(realpath "$1")
# In memory, where tens of thousands of statements take a second.
folder=$(mktemp -d -p /dev/shm)
trap 'rm -rf "$folder"' EXIT
export MERCALO_DATA=$folder/shop TMPDIR=$folder XDG_RUNTIME_DIR=$folder LC_ALL=C.UTF-8
mkdir "$MERCALO_DATA"
"$program" prepare 2>/dev/null

# The books are in danger between the first page of data and the one that says "committed", which comes last.
cases() {
    for deed in invoice long-invoice purchase cancellation; do
        writes=$("$program" count $deed)
        for write in $(seq $((writes - 1)) -$(((writes + 7) / 8)) $((writes / 2))); do
            printf 'kill %s %s %s\n' $deed "$write" program $deed "$write" server
        done
    done
}
cases | xargs -L1 -P"$(nproc)" "$program"
# All this proves something only while a sweep still brings back some of it.
last=$("$program" count purchase)
swept=$(seq -f 'kill purchase %g program sweep' $((last - 8)) $((last - 1)) | xargs -L1 -P"$(nproc)" "$program" || true)
grep -q "do not add up" <<<"$swept" || { echo "Not even a sweep does harm any more." >&2; exit 1; }
