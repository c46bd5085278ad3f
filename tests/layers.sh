#!/bin/sh
# Fails when an include points up: to a higher floor, or from a room of the engine to one that stands
# above it. Also when two rooms of windows use each other, when Qt is used outside of its folder, when
# a global can be changed, or is read, where it shouldn't be, and when windows speak in numbers.
# usage: tests/layers.sh FOLDER
cd "$1" || exit 1

floors="platform/base engine platform dialogs windows/kit windows windows/main programs"  # the lowest first

# The rooms of the engine from the roof to the cellar. Each may use those behind it.
rooms="host support layout lighttable batch calibration session preview source pipeline proof formats
    raw detect retouch sharpen tone selective film color frames settings image base"

# Others only read the globals that a header declares. These are what all tools work on, or have
# functions of their own for every change.
owners="FrameList|std::optional<Job>|ResourceFile|RawDevelopEngine"
# These rooms are told all that they need, and so work for any picture.
told="pipeline proof detect retouch sharpen image"

declared=$(grep -rnE '^ *(extern|inline) [^(]*\bg[A-Z]' --include='*.h' --include='*.cpp' src)
names=$(echo "$declared" | sed -E 's/.*\b(g[A-Z][A-Za-z0-9]*).*/\1/' | paste -sd '|')
{
    echo "$declared" | grep -vE ": *extern (const .*&|$owners) g[A-Z]" |
        sed 's/$/   <- others could change it: offer a constant reference and a function/'
    grep -rnE 'const_cast<[^(]*\(&?g[A-Z]' --include='*.h' --include='*.cpp' src |
        sed 's/$/   <- use the function beside that global/'
    (cd src/engine && grep -rnwE "$names" --include='*.h' --include='*.cpp' $told) |
        sed 's/$/   <- this room takes a parameter instead/'
} | grep . && exit 1

# Only the kit speaks in messages, and a library that knows neither kit nor session.
messages='\b(WM|LB|CB|EM|BM|TBM|TCM|PBM|UDM|STM)_[A-Z]|\b[wl]Param\b|\bSendDlgItemMessage\b'
# What somebody would write in place of a control's name.
control='\b(control|item|button|edit|slider|list|combo|check|reset|scheme|master)'
number='[0-9]{3,}\b'
numbers="\bcase $number|$control ([!=]?= |: \{)$number|([wW]indow|[dD]ialog|[oO]wner)(\(\))?, $number"
aboveKit() {
    grep -rnE "$1" --include='*.h' --include='*.cpp' src/windows | grep -vE '^src/windows/(kit|companion)/'
}
{
    aboveKit "$messages" | sed 's/$/   <- the kit has a function or an On... for it: docs\/windows.md/'
    aboveKit "$numbers" | grep -v 'UnitsToPixels(' |
        sed 's/$/   <- give the control a name in its template: docs\/dialogs.md/'
} | grep . && exit 1

includes=$(grep -rE '^ *# *include' --include='*.h' --include='*.cpp' src)
[ -n "$includes" ] || { echo "no includes found below $1/src"; exit 1; }
echo "$includes" | sed -E 's/^src\/([^:]*): *# *include *(["<])([^">]*).*/\1 \2 \3/' |
awk -v floors="$floors" -v rooms="$rooms" '
    BEGIN {
        floorCount = split(floors, floorNames, " ")
        roomCount = split(rooms, roomNames, " ")
        for (i = 1; i <= roomCount; ++i) place[roomNames[i]] = i
    }
    # The place among the floors of a path below src/, 0 for none. The longest name decides.
    function floorOf(path,    i, best) {
        best = 0
        for (i = 1; i <= floorCount; ++i)
            if (index(path, floorNames[i] "/") == 1 &&
                (!best || length(floorNames[i]) > length(floorNames[best]))) best = i
        return best
    }
    function roomOf(path,    parts) { split(path, parts, "/"); return parts[2] }
    function complain(text) { print "src/" $1 " includes " $3 ": " text; failed = 1 }

    $2 == "<" {
        if ($3 ~ /^Q[A-Z]/ && $1 !~ /^platform\/qt\//) complain("only src/platform/qt/ knows Qt")
        next
    }
    {
        here = floorOf($1)
        there = floorOf($3)
        if (!here || !there) complain("write paths from src/, and put files on one of the floors")
        else if (there > here) complain("that is a higher floor")
        else if ($1 ~ /^platform\// && $3 !~ /^platform\//) complain("the platform knows no program")
        else if ($1 ~ /^windows\/companion\// && $3 !~ /^(platform|engine\/base|dialogs|windows\/companion)\//)
            complain("that library knows no session")
        else if (floorNames[here] == "engine" && there == here) {
            if (!(roomOf($1) in place)) complain("the order of the rooms lacks " roomOf($1))
            else if (!(roomOf($3) in place)) complain("the order of the rooms lacks " roomOf($3))
            else if (place[roomOf($3)] < place[roomOf($1)]) complain("that room stands above")
        } else if (floorNames[here] == "windows" && there == here && roomOf($1) != roomOf($3)) {
            if ((roomOf($3), roomOf($1)) in uses) complain("the two rooms use each other")
            uses[roomOf($1), roomOf($3)] = 1
        }
    }
    END { exit failed }'
