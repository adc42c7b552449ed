#!/usr/bin/env bash
# A shop goes from one workstation to three with ./share and ./run, on the loopback address. Each shows that it has
# the shop's database by backing it up unattended.
set -euo pipefail
cd "$(dirname "$0")/.."
home=$(mktemp -d)
within=()
# As crontab has it.
export LC_ALL=C QT_QPA_PLATFORM=offscreen
trap 'at first ./share --stop; at moved ./share --stop; rm -rf "$home"' EXIT

fail() { echo "Three workstations: $*" >&2; exit 1; }
at() { local name=$1; shift; mkdir -p "$home/$name"; HOME=$home/$name MERCALO_DATA="$home/$name estação" "$@"; }
backs_up() {
    local name=$1; shift
    at "$name" "${within[@]}" ./run "$@" CCS || fail "the $name workstation ended with $?"
    rm "$home/$name"/*.?bk || fail "the $name workstation has made no backup"
    [[ $name == @(first|moved) || ! -e $home/$name\ estação/mercalo.fdb ]] || fail "the $name has made a database of its own"
}

at first ./share 2>/dev/null && fail "a database was shared that does not exist"
MERCALO_STEPS=50 LC_ALL=C.UTF-8 build/release/tests/businessyear "$home/first estação" >/dev/null 2>&1

port=$(python3 -c 'import socket; s = socket.socket(); s.bind(("127.0.0.1", 0)); print(s.getsockname()[1])')
said=$(at first ./share --address 127.0.0.1 --port "$port")
database=$(sed -n "s/.*--server '\(.*\)'/\1/p" <<<"$said")
password=$(sed -n 's/.*password: //p' <<<"$said")
in_clear() { grep -F "$password" "$home"/*/settings.ini; }
! in_clear || fail "the server's password stands in clear in the settings of who shares the data"
[ "$(at first ./share)" = "$said" ] || fail "a second run says something else"

for wrong in masterkey quillbark; do
    told=$(at second ./run --server "$database" CCS <<<"$wrong" 2>&1) && fail "the server takes the password $wrong"
    [ "$(grep -c . <<<"$told")" = 1 ] || fail "a wrong password is told with more than a sentence: $told"
done
backs_up first
backs_up second --server "$database" <<<"$password"
backs_up third --server "$database" <<<"$password"
[ -e "$home/first estação/mercalo_4.dat" ] || fail "the backups are not recorded beside the data"
! in_clear || fail "the server's password stands in clear in a till's settings"

# On Wi-Fi a till waits for each of them.
cmake --build --preset release --target turnsbench -- --quiet
LC_ALL=C.UTF-8 at second timeout --signal KILL 300 build/release/tests/turnsbench 70 >"$home/turns" 2>/dev/null \
    || fail "issuing an invoice takes more than 70 round trips: $(cat "$home/turns")"

# Whoever knows the password has the server write a backup, whose rows may be commands, over a login script.
script=$home/first/.profile
echo true >"$script"
LC_ALL=C.UTF-8 gbak -backup -service "${database%%:*}:service_mgr" -user SYSDBA -password "$password" \
    "${database#*:}" "$script" 2>/dev/null || true
if ! bwrap --ro-bind / / true 2>/dev/null; then
    echo "Three workstations: no program can be confined here, so a till's password opens the owner's files." >&2
elif [ "$(tr -d '\0' <"$script")" != true ]; then
    fail "a till's password changes the login script of whoever shares the data"
fi

# Nor does it reach them through what it leaves in the database for a day on which that is opened without the server.
login=$home/first/.bash_login
LC_ALL=C.UTF-8 isql-fb -q -bail -user SYSDBA -password "$password" "$database" <<END
SET TERM ^ ;
CREATE TRIGGER ARMADILHA FOR LOG_ADM BEFORE INSERT AS BEGIN
    IN AUTONOMOUS TRANSACTION DO EXECUTE STATEMENT 'CREATE SHADOW 7 ''$login'''; WHEN ANY DO EXIT; END^
END
# Nor does it need the folder that all engines use by default, which may be that of Debian's own server.
! bwrap --ro-bind / / true 2>/dev/null || within=(bwrap --dev-bind / / --ro-bind "$home" /tmp/firebird)
backs_up first --alone
within=()
[ ! -e "$login" ] || fail "opened without its server, the database writes to the files of whoever shares it"

# The next morning nobody types anything.
at first ./share --stop
! (exec 3<>"/dev/tcp/127.0.0.1/$port") 2>/dev/null || fail "the server has not stopped"
menu=("$home"/*/.local/share/applications/*.desktop)
desktop-file-validate "${menu[@]}"
command=$(sed -n 's/^Exec=//p' "${menu[0]}")
HOME=$home/first sh -c "$command CCS" && rm "$home"/first/*.?bk \
    || fail "the desktop's menu does not start the program in its data folder"
# Debian's upgrades take away libraries of what was built before them.
mv build/release/mercalo "$home/whole"
sed 's/libzip\.so/libzap.so/' "$home/whole" | install /dev/stdin build/release/mercalo
ln -s /bin/echo "$home/x-terminal-emulator"
told=$(PATH=$home:$PATH sh -c "$command" 2>&1) || true
mv "$home/whole" build/release/mercalo
[[ $told == *" $PWD/run" ]] || fail "where a library is missing, the desktop's menu opens no terminal to build: $told"
for name in first second third; do backs_up $name; done
[ -z "$(grep -rl "$password" "$home" | xargs -rd'\n' stat -c %a | grep -v '00$')" ] || fail "others can read the password"

kill -STOP "$(cat "$home/first estação/servidor/pid")"
at first ./share >/dev/null 2>&1 && fail "a server that hangs passes for one that works"
at first ./share --stop || fail "a server that hangs is not stopped"

# The data move to a new disk; on the old one a copy stays.
cp -a "$home/first estação" "$home/moved estação"
moved=$(at moved ./share | sed -n "s/.*--server '\(.*\)'/\1/p")
[ "$moved" = "${database/first/moved}" ] || fail "the moved data are shared as $moved"
backs_up moved
told=$(at second ./run CCS 2>&1) && fail "a till goes on in the old place"
[[ $told == *"Se ela mudou de lugar"* ]] || fail "a till that looks in the old place is told: $told"
backs_up second --server "$moved" <<<"$password"
at first ./share >/dev/null 2>&1 && fail "the data on the old disk are shared at the same port"
! fuser --silent "$home/first estação/mercalo.fdb" 2>/dev/null || fail "somebody still works on the old disk"
at moved ./share --stop
# Whoever has gone on with the older ones is not led back to the copy's day.
cp -a "$home/moved estação" "$home/late estação"
touch "$home/moved estação/mercalo.fdb"
at late ./share >/dev/null 2>&1 && fail "an outdated copy is shared"
echo "Three workstations: $database"
