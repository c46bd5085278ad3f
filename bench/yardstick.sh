#!/bin/sh
# The yardstick: a picture of 24 megapixels, framed whole, scaled to half its size, sharpened,
# converted to an output profile and written as TIFF, by quillomere and by libvips in turn.
# Prints the shortest time of each, the processor time, the peak memory, and the ratios.
# usage: bench/yardstick.sh [RUNS]
set -e
cd "$(dirname "$0")/.."
. tools/prepare.sh
# shellcheck disable=SC2086
install_packages $build_packages libbenchmark-dev libvips-tools time icc-profiles-free colord-data
cmake --preset release -DQM_BENCH=ON >/dev/null
cmake --build --preset release --target quillomere make_order vips_job >/dev/null

programs=$PWD/build/release/bin
profile=/usr/share/color/icc/colord/AdobeRGB1998.icc
folder=$(mktemp -d)
trap 'rm -rf "$folder"' EXIT
cd "$folder"

# A photograph with the grain that large pictures have.
vips resize "$OLDPWD/resources/images/sample.jpg" large.v 5
vips gaussnoise grain.v 6000 4000 --mean 0 --sigma 5
vips add large.v grain.v sum.v
vips cast sum.v noisy.v uchar
vips jpegsave noisy.v picture.jpg --Q 90
rm ./*.v
"$programs/make_order" settings preferences.xml $profile

# Other work on the machine disturbs less with a high priority, which only root can have.
[ "$(id -u)" != 0 ] || priority="nice -n -20"

# measure NAME COMMAND...: adds wall time, processor time and kilobytes to the file NAME.
measure() {
    name=$1
    shift
    # shellcheck disable=SC2086
    $priority time -a -o "$name" -f "%e %U %S %M" "$@"
}
run=0
while [ $run -lt "${1:-7}" ]; do
    measure quillomere "$programs/quillomere" --deliver ours.tif \
        --settings settings --preferences preferences.xml picture.jpg
    measure vips "$programs/vips_job" picture.jpg theirs.tif $profile
    run=$((run + 1))
done

awk '
    { wall = $1; cpu = $2 + $3 }
    !(FILENAME in time) || wall < time[FILENAME] { time[FILENAME] = wall }
    !(FILENAME in work) || cpu < work[FILENAME] { work[FILENAME] = cpu }
    $4 > memory[FILENAME] { memory[FILENAME] = $4 }
    function show(name) {
        printf "%-10s %5.2f s, processors %5.2f s, %4d MiB\n",
            name, time[name], work[name], memory[name] / 1024
    }
    END {
        show("quillomere")
        show("vips")
        printf "ratio      %5.2f,   processors %5.2f\n",
            time["quillomere"] / time["vips"], work["quillomere"] / work["vips"]
    }' quillomere vips
