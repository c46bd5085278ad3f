#!/bin/sh
# Builds the JPEG library a second time, for samples of 12 bits: Debian's package has 8 bits only. All
# symbols get the ending "_12", so that both copies live in one program.
# usage: build_jpeg12.sh FOLDER        result: FOLDER/include and FOLDER/libjpeg12.a
set -eu
mkdir -p "$1"
target=$(cd "$1" && pwd)
work=$(mktemp -d "$target/work.XXXXXX")
trap 'rm -rf "$work"' EXIT
cd "$work"

# The machine's own package servers, asked for sources, with lists and caches of our own.
mkdir -p state/lists/partial cache/archives/partial
. /etc/os-release
keyring=/usr/share/keyrings/$ID-archive-keyring.gpg
[ -f "$keyring" ] && trust="[signed-by=$keyring] " || trust=
apt-get indextargets --format "deb-src $trust\$(REPO_URI) \$(RELEASE) main" \
    'Created-By: Packages' "Release: $VERSION_CODENAME" 'Component: main' | sort -u >sources.list
apt() {
    apt-get -qq -o Dir::State="$work/state" -o Dir::Cache="$work/cache" \
        -o Dir::Etc::SourceList="$work/sources.list" -o Dir::Etc::SourceParts=/dev/null \
        -o Acquire::Retries=0 -o Acquire::http::Timeout=10 -o APT::Sandbox::User="$(id -un)" "$@"
}
apt update
apt source --download-only libjpeg-turbo
mkdir source
tar -xf libjpeg-turbo_*.orig.tar.* -C source --strip-components=1

cmake -S source -B build -DCMAKE_BUILD_TYPE=Release -DCMAKE_POSITION_INDEPENDENT_CODE=ON \
    -DWITH_12BIT=1 -DENABLE_SHARED=0 -DWITH_TURBOJPEG=0 >/dev/null
grep -q 'BITS_IN_JSAMPLE *12' build/jconfig.h build/jconfigint.h
cmake --build build --target jpeg-static -- -j4 >/dev/null

mkdir -p include
cp source/jpeglib.h source/jmorecfg.h source/jerror.h build/jconfig.h include
nm --defined-only --extern-only build/libjpeg.a | awk 'NF == 3 {print $3, $3 "_12"}' | sort -u >names
objcopy --redefine-syms=names build/libjpeg.a libjpeg12.a
awk '{print "#define", $1, $2}' names >include/jpeg12_names.h
rm -rf "$target/include"
mv include "$target/include"
mv libjpeg12.a "$target/libjpeg12.a"
