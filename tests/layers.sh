#!/bin/sh
# Fails when code of a lower layer includes a header of a higher one.
cd "$1" || exit 1
failed=0
check() {  # check TEXT FOUND
    if [ -n "$2" ]; then
        printf '%s:\n%s\n' "$1" "$2"
        failed=1
    fi
}
engine=$(find src -name '*.h' -o -name '*.cpp' | grep -vE '/windows/|^src/platform/|^src/hosts/')
[ -n "$engine" ] || { echo "no engine files found below $1/src"; exit 1; }
# shellcheck disable=SC2086
check "Engine files that include headers of windows" \
    "$(grep -nE '#include "([a-z]+/)*windows/' $engine)"
# shellcheck disable=SC2086
check "Engine files that include more of the platform than its base" \
    "$(grep -nE '#include "platform/' $engine | grep -v '"platform/base/')"
check "Files outside src/platform/qt that include Qt" \
    "$(grep -rnE '#include <Q[A-Za-z]+' src | grep -v '^src/platform/qt/')"
exit $failed
