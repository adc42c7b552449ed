# Sourced by run and check: installs the Debian packages of packages.txt that are missing.

install_packages() {
    local wanted missing
    wanted=$(awk -v sections=" $* " '/^# /{ on = index(sections, " " $2 " "); next } on' packages.txt)
    missing=$(comm -23 <(sort -u <<<"$wanted") \
        <(dpkg-query -W -f '${db:Status-Abbrev} ${Package}\n' 2>/dev/null | sed -n 's/^ii  *//p' | sort -u))
    [ -n "$missing" ] || return 0
    local root=()
    if [ "$(id -u)" != 0 ]; then
        command -v sudo >/dev/null || { echo "These packages are missing, and only root can install them:" $missing >&2; return 1; }
        root=(sudo)
    fi
    echo "Installing:" $missing
    "${root[@]}" apt-get update -q >/dev/null
    "${root[@]}" env DEBIAN_FRONTEND=noninteractive apt-get install -qy --no-install-recommends $missing >/dev/null
}

build() {
    [ "build/$1/build.ninja" -nt CMakePresets.json ] || cmake --fresh --preset "$1" >/dev/null
    cmake --build --preset "$1" -- --quiet
}
