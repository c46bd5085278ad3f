#!/bin/sh
# Lists the texts that a language lacks, as "file<tab>key<tab>English text": those of the string files
# and those of dialogs. What is the same in both languages may stay in the list.
# usage: missing_texts.sh LANGUAGE      such as ja, pl, zh_CN, zh_TW
set -eu
language=${1:?usage: missing_texts.sh LANGUAGE}
cd "$(dirname "$0")/../resources"

known=$(mktemp)
trap 'rm -f "$known"' EXIT
find strings -name "$language.txt" -exec cat {} + | cut -f1 >"$known"

for file in strings/en.txt strings/*/en.txt; do
    awk -F '\t' -v file="$file" '
        NR == FNR { known[$1]; next }
        !/^#/ && NF > 1 && !($1 in known) { print file "\t" $1 "\t" $2 }' "$known" "$file"
done
# A line of a dialog is: kind, id, "text". The title has the id 0.
for file in dialogs/*.dlg; do
    awk -v file="$file" '
        NR == FNR { known[$0]; next }
        match($0, /"[^"]+"/) && $1 !~ /^#/ {
            text = substr($0, RSTART + 1, RLENGTH - 2)
            if ($1 == "dialog") dialog = $2
            key = dialog "." ($1 == "dialog" ? 0 : $2)
            if (!(key in known) && !(("=" text) in known) && text ~ /[A-Za-z]/)
                print file "\t" key "\t" text
        }' "$known" "$file"
done
