#!/bin/sh
# Walks through all questions of the program, which are its texts with a question mark, and fails for
# those in which a key that was meant for another window may lose something.
# usage: tests/questions.sh FOLDER
cd "$1" || exit 1

sources() { grep -rnE "$1" --include='*.h' --include='*.cpp' src; }
questions=$(cat resources/strings/en.txt resources/strings/*/en.txt | grep -E '^[0-9]+	.*\?' |
    sed 's/\\n/ /g')
[ -n "$questions" ] || { echo "no questions found below $1/resources"; exit 1; }
{
    # The kit decides what Enter and Escape answer.
    sources '\bMB_(YES|OKCANCEL|RETRY)' | grep -vE '^src/(platform|windows/kit/notices)/' |
        sed 's/$/   <- ask with Confirm or AskToSave/'
    # Where "No" loses something, a third answer has to go back.
    printf '%s\n' "$questions" | grep -iE '\bsave\b[^.!?]*\?' |
        while IFS='	' read -r number text; do
            files=$(sources "\b$number\b" | cut -d: -f1)
            grep -q AskToSave $files /dev/null || echo "$number $text   <- ask with AskToSave"
        done
    # Dialogs that ask by themselves.
    grep -lE '\?"' resources/dialogs/*.dlg | xargs grep -HE '\bdefault\b' | grep -vE '"(No|Cancel)"' |
        sed 's/$/   <- give "default" to the button that changes nothing/'
} | grep . && exit 1
exit 0
