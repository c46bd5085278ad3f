#!/bin/sh
# Feeds readers of picture files with damaged ones, guided by which code they reach, until one crashes,
# hangs or fills the memory. Needs clang.
# usage: tests/fuzz/run.sh SECONDS [READER...]      such as tiff, psd, photo_cd, jpeg, raw; none: all
#        SEEDS=FOLDER: pictures to begin with, in a folder for each reader, beside the small ones
set -eu
cd "$(dirname "$0")/../.."
seconds=${1:?usage: tests/fuzz/run.sh SECONDS [READER...]}
shift
[ $# -gt 0 ] || set -- tiff psd photo_cd jpeg raw
build=$PWD/build/fuzz
CC=clang CXX=clang++ cmake -G Ninja -B "$build" -DCMAKE_BUILD_TYPE=Release -DQM_FUZZ=ON -DQM_WINDOWS=OFF >/dev/null
cmake --build "$build" --target make_seeds $(printf '%s_fuzzer ' "$@")
"$build/bin/make_seeds" "$build/seeds"
failed=0
for reader; do
    mkdir -p "$build/found/$reader" "$build/seeds/$reader"
    cd "$build/found/$reader"
    "$build/bin/${reader}_fuzzer" -max_total_time="$seconds" -timeout=20 -rss_limit_mb=2048 -print_final_stats=1 \
        -artifact_prefix="$build/found/$reader-" . "$build/seeds/$reader" ${SEEDS:+"$SEEDS/$reader"} || failed=1
done
exit $failed
