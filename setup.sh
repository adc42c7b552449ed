# Sourced by run, check and share.

# The installation's folder, where the program looks for it.
data=$(realpath -m "${MERCALO_DATA:-${XDG_DATA_HOME:-$HOME/.local/share}/mercalo}")

# What only Debian 13 has: the engine's own tools, while its usual commands choose an engine and settings by themselves,
# and a package for Qt's SVG images.
PATH=/usr/lib/firebird/3.0/bin:$PATH:/usr/sbin
extra_package=qt6-svg-plugins

# Those of these sections of packages.txt that are missing. A system may have one by another name, which provides it.
install_packages() {
    local missing
    missing=$(dpkg-query -W -f '${db:Status-Abbrev} ${Package}, ${Provides}\n' | awk -v sections=" $* " '
        NR == FNR { if (/^ii/) { gsub(/ \([^)]*\)|,/, ""); for (i = 2; i <= NF; i++) there[$i] } next }
        /^# / { on = index(sections, " " $2 " "); next }
        on && !($0 in there)' - packages.txt)
    [ -n "$missing" ] || return 0
    echo "Installing what is missing, which takes some minutes:" $missing
    local sudo=sudo result=0
    [ "$(id -u)" != 0 ] || sudo=
    # After Ctrl+C, apt ends what it must and calls that a success. A new desktop may be updating itself.
    $sudo bash -c '[ -t 1 ] || exec >/dev/null
        trap "exit 130" INT
        export DEBIAN_FRONTEND=noninteractive
        apt-get update -q
        apt-get install -qy --no-install-recommends -o DPkg::Lock::Timeout=600 "${@:2}" $(apt-cache pkgnames "$1")' \
        - "$extra_package" $missing || result=$?
    # Of sudo, or because there is none.
    [[ $result != @(1|127) ]] || echo "Nothing was installed. Start again with the right password or, where this account" \
        "may not install packages, let root do it first:" \
        "apt-get install --no-install-recommends" $missing $(apt-cache pkgnames "$extra_package") >&2
    return "$result"
}

# ask_server PASSWORD TOOL...: runs one of the engine's tools against a server; 137 when that does not answer within ten
# seconds. The tools' own settings would tell the password to whoever pretends to be the server.
ask_server() (
    settings=$(mktemp -d)
    trap 'rm -rf "$settings"' EXIT
    printf 'AuthClient = Srp256, Srp\nWireCrypt = Required\n' >"$settings/firebird.conf"
    export LC_ALL=C.UTF-8 FIREBIRD=$settings ISC_USER=SYSDBA ISC_PASSWORD=$1
    timeout --signal KILL 10 "${@:2}" </dev/null
)

# build PRESET [--target ...]: on a terminal it says how far it is, elsewhere only what goes wrong.
build() (
    set -o pipefail
    folder=build/$1
    precompiled=CMakeFiles/platform.dir/cmake_pch.hxx.pch
    wipe=
    [ ! -t 1 ] || wipe=$'\r\e[K'
    # What was built belongs to its place, and to the system's compiler and headers: packages bring those with old times.
    if ! grep -qsxF "CMAKE_HOME_DIRECTORY:INTERNAL=$PWD" "$folder/CMakeCache.txt" \
        || ! sha1sum --check --status "$folder/origin" 2>/dev/null; then
        [ -z "$wipe" ] || printf 'Building:   0%%\r'
        mkdir -p "$folder"
        # The desktop's menu needs the program until there is a new one.
        find "$folder/" -mindepth 1 -maxdepth 1 ! -name mercalo -exec rm -r {} +
        cmake --preset "$1" >/dev/null && ninja -C "$folder" --quiet "$precompiled" \
            && ninja -C "$folder" -t deps "$precompiled" | grep -o '/usr/.*' \
            | xargs sha1sum CMakePresets.json /usr/bin/clang++-19 >"$folder/origin" || return
    fi
    NINJA_STATUS='Building: %p ' cmake --build --preset "$@" 2>&1 | while IFS= read -r line; do
        case $line in
        # What CMake does not find is not needed, but reads like a failure.
        'Building: '*'% Re-'* | '-- '* | 'ninja: no work to do.') ;;
        'Building: '*) [ -z "$wipe" ] || printf %s "$wipe${line%%%*}%" ;;
        *) printf '%s\n' "$wipe$line" ;;
        esac
    done && printf %s "$wipe"
)

setting() {
    [ ! -e "$data/settings.ini" ] || sed -n "/^\[General\]/,/^\[/s/^$1=//p" "$data/settings.ini" | tr -d '"'
}

# Puts its input into a file, which a power cut leaves whole or as it was.
keep() { cat >"$1.new" && sync "$1.new" && mv "$1.new" "$1" && sync "$(dirname "$1")"; }

# use_server DATABASE PASSWORD: from now on this workstation opens that database. The program, which has to be built,
# enciphers the password.
use_server() { MERCALO_DATA=$data build/release/mercalo --use-server "$1" <<<"$2"; }
