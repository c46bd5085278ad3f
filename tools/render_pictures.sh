#!/bin/sh
# Makes the bitmaps and cursors of the program from their drawings: NUMBER_name.svg becomes NUMBER.png
# and, for screens with small pixels, NUMBER@2x.png. Run it after changing a drawing, and commit both.
# Needs rsvg-convert (Debian: librsvg2-bin).
set -eu
cd "$(dirname "$0")/pictures"
for folder in bitmaps cursors; do
    target=../../resources/$folder
    mkdir -p "$target"
    for drawing in "$folder"/*.svg; do
        number=$(basename "$drawing" | cut -d_ -f1)
        rsvg-convert "$drawing" -o "$target/$number.png"
        rsvg-convert --zoom 2 "$drawing" -o "$target/$number@2x.png"
    done
done
# The icon of the program, in the sizes that desktops ask for.
for size in 16 24 32 48 64 128 256; do
    rsvg-convert -w $size -h $size program/quillomere.svg -o ../../resources/desktop/quillomere-$size.png
done
cp program/quillomere.svg ../../resources/desktop/
