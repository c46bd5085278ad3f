#!/bin/sh
# Starts a printing system of its own with one printer, "paper", whose pages become a PDF file, and
# runs a command that prints there. Without a command it runs the tests that need a real queue.
# Needs the packages cups, cups-client and cups-filters; nothing of the computer's own printers is
# touched. Answers 77 where no printing system can start.
# usage: tools/test_printer.sh [COMMAND...]
set -eu
root=$(cd "$(dirname "$0")/.." && pwd)
folder=$(mktemp -d /tmp/quillomere-printer.XXXXXX)
mkdir "$folder/spool" "$folder/spool/tmp" "$folder/cache" "$folder/state" "$folder/etc" "$folder/out"
# The scheduler and its filters run as another user.
chmod 755 "$folder"
chmod 777 "$folder/spool" "$folder/spool/tmp" "$folder/cache" "$folder/state" "$folder/out"

cat >"$folder/cupsd.conf" <<END
Listen $folder/cups.sock
LogLevel warn
DefaultAuthType None
WebInterface No
Browsing No
PreserveJobHistory Yes
<Location />
Order allow,deny
Allow all
</Location>
<Policy default>
<Limit All>
Order allow,deny
Allow all
</Limit>
</Policy>
END
cat >"$folder/cups-files.conf" <<END
FileDevice Yes
ServerRoot $folder/etc
RequestRoot $folder/spool
TempDir $folder/spool/tmp
CacheDir $folder/cache
StateDir $folder/state
AccessLog $folder/access.log
ErrorLog $folder/error.log
PageLog $folder/page.log
SystemGroup root
END

PATH=$PATH:/usr/sbin
# It ends with this script, also when that is killed.
setpriv --pdeathsig TERM cupsd -f -c "$folder/cupsd.conf" -s "$folder/cups-files.conf" &
scheduler=$!
trap '{ kill $scheduler; wait $scheduler; } 2>/dev/null || true; rm -rf --one-file-system "$folder"' EXIT
trap 'exit 1' HUP INT TERM
for _ in $(seq 50); do
    [ -S "$folder/cups.sock" ] && break
    sleep 0.1
done
export CUPS_SERVER="$folder/cups.sock"
lpadmin -p paper -E -v "file://$folder/out/page.pdf" \
    -P /usr/share/ppd/cupsfilters/Generic-PDF_Printer-PDF.ppd 2>/dev/null || {
    echo "No printing system can start here." >&2
    exit 77
}
lpadmin -d paper
export QM_TEST_PRINTER="$folder/out/page.pdf"

if [ $# -gt 0 ]; then
    "$@"
else
    for tests in platform_window_tests print_window_tests layout_window_tests; do
        QT_QPA_PLATFORM=offscreen "$root/build/release/bin/$tests" --gtest_filter='RealPrinter.*'
    done
fi
