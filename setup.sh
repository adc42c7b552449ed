# Sourced by run, check and share.

# The installation's folder, where the program looks for it.
data=$(realpath -m "${MERCALO_DATA:-${XDG_DATA_HOME:-$HOME/.local/share}/mercalo}")

# What only Debian 13 has: the engine's own tools, while its usual commands choose an engine and settings by themselves,
# and a package for Qt's SVG images.
PATH=/usr/lib/firebird/3.0/bin:$PATH:/usr/sbin
extra_package=qt6-svg-plugins

# Those of these sections of packages.txt that are missing. A system may have one by another name, which provides it.
install_packages() {
    local wanted missing
    wanted=$(awk -v sections=" $* " '/^# /{ on = index(sections, " " $2 " "); next } on' packages.txt)
    missing=$(comm -23 <(sort -u <<<"$wanted") \
        <(dpkg-query -W -f '${db:Status-Abbrev} ${Package}, ${Provides}\n' 2>/dev/null \
            | sed -n 's/^ii  *//p' | sed 's/, */\n/g; s/ ([^)]*)//g' | sort -u))
    [ -n "$missing" ] || return 0
    local root=()
    if [ "$(id -u)" != 0 ]; then
        command -v sudo >/dev/null || { echo "These packages are missing, and only root can install them:" $missing >&2; return 1; }
        root=(sudo)
    fi
    echo "Installing:" $missing
    "${root[@]}" apt-get update -q >/dev/null
    "${root[@]}" env DEBIAN_FRONTEND=noninteractive apt-get install -qy --no-install-recommends $missing \
        $(apt-cache pkgnames "$extra_package") >/dev/null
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

build() {
    # Also where the checkout was moved.
    { [ "build/$1/build.ninja" -nt CMakePresets.json ] && grep -qxF "CMAKE_HOME_DIRECTORY:INTERNAL=$PWD" "build/$1/CMakeCache.txt"; } \
        || cmake --fresh --preset "$1" >/dev/null
    cmake --build --preset "$1" -- --quiet
}

setting() {
    [ ! -e "$data/settings.ini" ] || sed -n "/^\[General\]/,/^\[/s/^$1=//p" "$data/settings.ini" | tr -d '"'
}

# Puts its input into a file, which a power cut leaves whole or as it was.
keep() { cat >"$1.new" && sync "$1.new" && mv "$1.new" "$1" && sync "$(dirname "$1")"; }

# use_server DATABASE PASSWORD: from now on this workstation opens that database. The program, which has to be built,
# enciphers the password.
use_server() { MERCALO_DATA=$data build/release/mercalo --use-server "$1" <<<"$2"; }
