#!/usr/bin/env bash
# A shop goes from one workstation to three with ./share and ./run, on the loopback address. Each shows that it has
# the shop's database by backing it up unattended.
set -euo pipefail
cd "$(dirname "$0")/.."
home=$(mktemp -d)
export LC_ALL=C.UTF-8 QT_QPA_PLATFORM=offscreen
trap 'at first ./share --stop; rm -rf "$home"' EXIT

fail() { echo "Three workstations: $*" >&2; exit 1; }
at() { local name=$1; shift; mkdir -p "$home/$name"; HOME=$home/$name MERCALO_DATA="$home/$name posto" "$@"; }
backs_up() {
    local name=$1; shift
    at "$name" ./run "$@" CCS || fail "the $name workstation ended with $?"
    rm "$home/$name"/*.?bk || fail "the $name workstation has made no backup"
    [ ! -e "$home/$name posto/mercalo.fdb" ] || [ "$name" = first ] || fail "the $name has made a database of its own"
}

at first ./share 2>/dev/null && fail "a database was shared that does not exist"
MERCALO_STEPS=50 build/release/tests/businessyear "$home/first posto" >/dev/null 2>&1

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
! in_clear || fail "the server's password stands in clear in a till's settings"

# Whoever knows the password has the server write a backup, whose rows may be commands, over a login script.
script=$home/first/.profile
echo true >"$script"
gbak -backup -service "${database%%:*}:service_mgr" -user SYSDBA -password "$password" "${database#*:}" "$script" \
    2>/dev/null || true
if ! bwrap --ro-bind / / true 2>/dev/null; then
    echo "Three workstations: no program can be confined here, so a till's password opens the owner's files." >&2
elif [ "$(tr -d '\0' <"$script")" != true ]; then
    fail "a till's password changes the login script of whoever shares the data"
fi

# Nor does it reach them through what it leaves in the database for a day on which that is opened without the server.
login=$home/first/.bash_login
isql-fb -q -bail -user SYSDBA -password "$password" "$database" <<END
SET TERM ^ ;
CREATE TRIGGER ARMADILHA FOR LOG_ADM BEFORE INSERT AS BEGIN
    IN AUTONOMOUS TRANSACTION DO EXECUTE STATEMENT 'CREATE SHADOW 7 ''$login'''; WHEN ANY DO EXIT; END^
END
backs_up first --alone
[ ! -e "$login" ] || fail "opened without its server, the database writes to the files of whoever shares it"

# The next morning nobody types anything.
at first ./share --stop
! (exec 3<>"/dev/tcp/127.0.0.1/$port") 2>/dev/null || fail "the server has not stopped"
for name in first second third; do backs_up $name; done
[ -z "$(grep -rl "$password" "$home" | xargs -rd'\n' stat -c %a | grep -v '00$')" ] || fail "others can read the password"

kill -STOP "$(cat "$home/first posto/servidor/pid")"
at first ./share >/dev/null 2>&1 && fail "a server that hangs passes for one that works"
at first ./share --stop || fail "a server that hangs is not stopped"
echo "Three workstations: $database"
