#!/usr/bin/env bash
# A new user's first minutes in the real program, on a screen of its own and with real keys: company, password, series,
# an article, an invoice and its PDF, whose QR code must name the expected total. Then the program and the screen go while
# a sale is open, which has to wait for the next start.
#   tests/firstsale.sh PROGRAM
set -euo pipefail
program=$(realpath "$1")
home=$(mktemp -d)
export LC_ALL=C.UTF-8
unset QT_QPA_PLATFORM WAYLAND_DISPLAY
trap 'kill $(jobs -p | tac) 2>/dev/null || true; wait; rm -rf "$home"' EXIT

windows() { xdotool search --onlyvisible --name . 2>/dev/null || true; }

fail() {
    echo "First sale: $*" >&2
    for window in $(windows); do echo "  open: $(xdotool getwindowname "$window")" >&2; done
    cat "$home/log" >&2
    exit 1
}

await() {
    for _ in $(seq 600); do "$@" && return; sleep 0.1; done
    fail "waited in vain for: $*"
}

# Messages have the main window's title, so the number of open windows tells them apart.
stands() {
    [[ $(windows | wc -l) == "$1" && $(xdotool getactivewindow getwindowname 2>/dev/null) == *"$2"* ]]
}
in_window() { await stands "$@"; sleep 0.5; }
# At the pace of a person who types fast: the program must not take it for a scanner.
keys() { xdotool key --delay 90 "$@"; }
write() { xdotool type --delay 90 -- "$1"; }
click() { xdotool mousemove "$1" "$2" click 1; }

Xvfb -displayfd 3 -screen 0 1024x768x24 3>"$home/display" 2>"$home/log" &
screen=$!
await test -s "$home/display"
DISPLAY=:$(cat "$home/display")
export DISPLAY
HOME=$home openbox --startup "touch $home/managed" >>"$home/log" 2>&1 &
await test -e "$home/managed"
begin() {
    # Without printers, whatever this machine has. On GNOME, Qt would press more by Enter than elsewhere.
    HOME=$home MERCALO_DATA=$home/data CUPS_SERVER=$home/none XDG_CURRENT_DESKTOP=GNOME "$home/mercalo" >>"$home/log" 2>&1 &
    running=$!
}
cp "$program" "$home/mercalo"
begin

in_window 1 "Configuração da empresa"
write "Ferragens do Mondego"; keys Tab; write 500000000; keys Tab c alt+g
in_window 1 "Definir Password"
write Segredo-123; keys Return; write Segredo-123; keys alt+o
in_window 2 Mercalo  # no question for a forgotten password
keys alt+s
await eval '[[ $(windows | xargs -rn1 xdotool getwindowname 2>/dev/null) != *Password* ]]'
in_window 1 Mercalo  # backups have to be set up
keys Return
in_window 1 "Criar cópia de segurança"
keys alt+f
in_window 2 Mercalo  # no printer
keys Return

in_window 1 Mercalo
click 400 182  # first steps: the series
in_window 2 "Séries de faturação"
keys alt+t
in_window 3 "Registar série na AT"
keys Return Down Down Down Down Down Down Down Down Down Down Down Down Right Right Right
write AAJFF8VTT7; keys Return alt+r alt+f
in_window 2 "Séries de faturação"
keys alt+f

in_window 1 Mercalo
keys alt+t Down Down Right Return
in_window 2 Artigos
keys alt+n
in_window 3 "Ficha de artigo"
write 4400; keys Return Return Return; write "Martelo de orelhas"; keys alt+g
sleep 1
write 12,50; keys Return alt+g
in_window 2 Artigos
keys alt+f

in_window 1 Mercalo
click 110 549  # simplified invoices
keys alt+n
in_window 2 "Novo documento [Fatura simplificada]"
write 4400; keys Return
# Some scanners press all their keys within a millisecond.
for _ in 1 2; do xdotool key --delay 0 4 4 0 0 Return; sleep 1; done
keys alt+p Return alt+e  # Enter leads on from the list of payments
in_window 3 ATENÇÃO  # there is no stock yet
keys alt+s
in_window 3 Pré-visualização
keys ctrl+s
in_window 4 Exportar
keys alt+g
in_window 3 Pré-visualização

# A click leaves the focus on "Novo", which no scan presses.
keys Escape
in_window 1 Mercalo
click 541 102
in_window 2 "Novo documento [Fatura simplificada]"
keys Escape
in_window 1 Mercalo
xdotool key --delay 10 4 4 0 0 Return
sleep 1
stands 1 Mercalo || fail "a scan has pressed a button"

open=$running
cp --remove-destination "$program" "$home/mercalo"
begin
in_window 2 Mercalo  # the program that is open is not the updated one
keys Return
wait "$running" || fail "a second start ended with $?"
running=$open
click 541 102
in_window 2 "Novo documento [Fatura simplificada]"
write 4400; keys Return
sleep 1
keys alt+g
in_window 3 ATENÇÃO
# What is scanned while a sale is issued stops it or is named afterwards, and a key closes either message. However
# quickly this computer issues, the code is there by then.
kill -STOP "$running"
xdotool key --delay 10 alt+s 4 4 0 0 Return
kill -CONT "$running"
in_window 3 Mercalo
await eval 'keys Return; sleep 0.5; [[ $(windows | wc -l) -lt 3 ]]'

pdf=("$home"/Fatura*.pdf)
[ -f "${pdf[0]}" ] || fail "no PDF was written"
pdftoppm -r 150 -singlefile -png "${pdf[0]}" "$home/page"
code=$(zbarimg --quiet --raw --nodbus "$home/page.png") || fail "the QR code cannot be read"
[[ $code == 'A:500000000*B:999999990*C:PT*D:FS*'*'*H:AAJFF8VTT7-000001*I1:PT*I7:37.50*I8:8.63*N:8.63*O:46.13*'* ]] \
    || fail "the QR code says $code"
[[ $(pdftotext "${pdf[0]}" -) == *46,13* ]] || fail "the page does not show the total"

pending_bills() {
    isql-fb -q -bail -user SYSDBA "$home/data/mercalo.fdb" <<<'SET HEADING OFF; SELECT COUNT(*) FROM DOC_CAB_CLI_TMP;' | xargs
}
kill "$running"
wait "$running" || fail "the program ended with $?"
kept=$(pending_bills)
for ended in running screen; do
    begin
    in_window 1 Mercalo
    write Segredo-123
    await eval 'keys Return; sleep 0.5; stands 1 "Criar cópia de segurança"'
    keys alt+f
    in_window 1 Mercalo
    click 110 549
    keys alt+n
    in_window 2 "Novo documento [Fatura simplificada]"
    write 4400; keys Return
    sleep 1
    kill "${!ended}"
    timeout 10 tail --pid="$running" -s 0.1 -f /dev/null || fail "the program lives on without its $ended"
    [ "$(pending_bills)" = $((++kept)) ] || fail "a sale was lost with: $ended"
done
echo "First sale: $code"
