#!/bin/sh
# Lists the texts that a language lacks, as "language<tab>file<tab>key<tab>English text": those of the
# string files and those of dialogs. Texts that are the same everywhere stand in same_texts.txt.
# Fails when there are some.
# usage: missing_texts.sh [LANGUAGE...]      such as ja, pl, zh_CN, zh_TW; none: all
set -eu
cd "$(dirname "$0")/../resources"
same=../tools/same_texts.txt
[ $# -gt 0 ] || set -- ja pl zh_CN zh_TW

known=$(mktemp)
missing=$(mktemp)
trap 'rm -f "$known" "$missing"' EXIT
for language; do
    { sed 's/^/=/' "$same"; find strings -name "$language.txt" -exec cut -f1 {} +; } >"$known"
    for file in strings/en.txt strings/*/en.txt; do
        awk -F '\t' -v place="$language	$file" '
            NR == FNR { known[$0]; next }
            !/^#/ && NF > 1 && !($1 in known) && !(("=" $2) in known) {
                print place "\t" $1 "\t" $2
            }' "$known" "$file"
    done
    # A line of a dialog is: kind, id, "text". The title has the id 0.
    for file in dialogs/*.dlg; do
        awk -v place="$language	$file" '
            NR == FNR { known[$0]; next }
            match($0, /"[^"]+"/) && $1 !~ /^#/ {
                text = substr($0, RSTART + 1, RLENGTH - 2)
                if ($1 == "dialog") dialog = $2
                key = dialog "." ($1 == "dialog" ? 0 : $2)
                if (!(key in known) && !(("=" text) in known) && text ~ /[A-Za-z]/)
                    print place "\t" key "\t" text
            }' "$known" "$file"
    done
done | tee "$missing"
[ ! -s "$missing" ]
