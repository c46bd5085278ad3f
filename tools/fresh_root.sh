#!/bin/sh
# Runs ./test, or another command, on a system as it comes: fills a folder with a fresh Debian or
# Ubuntu, copies the last commit to /quillomere there, and runs the command in that place. The folder
# serves further calls, too; `rm -rf --one-file-system FOLDER` removes it.
# Needs root and the package debootstrap.
# usage: tools/fresh_root.sh SUITE FOLDER [COMMAND...]      SUITE: bookworm, trixie, noble, ...
set -eu
suite=${1:?usage: tools/fresh_root.sh SUITE FOLDER [COMMAND...]}
mkdir -p "${2:?FOLDER is missing}"
root=$(cd "$2" && pwd)
shift 2
[ $# -gt 0 ] || set -- ./test
cd "$(dirname "$0")/.."

made=$root/etc/dpkg/dpkg.cfg.d/fresh
if [ ! -f "$made" ]; then
    [ -z "$(ls -A "$root")" ] || { echo "$root has files that this script didn't make" >&2; exit 1; }
    if [ "$(readlink "/usr/share/debootstrap/scripts/$suite")" = sid ]; then
        debootstrap --variant=minbase "$suite" "$root"
    else
        # Debian knows neither the newest names of Ubuntu nor its keys.
        debootstrap --variant=minbase --no-check-gpg --components=main,universe \
            "$suite" "$root" http://archive.ubuntu.com/ubuntu gutsy
    fi
    echo force-unsafe-io >"$made"  # packages install several times quicker
fi
cp /etc/hosts /etc/resolv.conf "$root/etc/"  # the way to the package servers
commit=$(git rev-parse HEAD)
if [ "$(cat "$root/commit" 2>/dev/null)" != "$commit" ]; then
    # With what was built, since that may be newer than the files of this commit.
    rm -rf "$root/quillomere"
    mkdir "$root/quillomere"
    git archive HEAD | tar -x -C "$root/quillomere"
    echo "$commit" >"$root/commit"
fi

# In namespaces of their own, so that neither mounts nor processes outlive the command.
# shellcheck disable=SC2016
root=$root exec unshare --mount --pid --fork --kill-child sh -euc '
    mount --rbind /dev "$root/dev"
    mount -t proc proc "$root/proc"
    mount -t sysfs sysfs "$root/sys"
    mount -t tmpfs tmpfs "$root/run"
    exec chroot "$root" env -i HOME=/root PATH=/usr/sbin:/usr/bin:/sbin:/bin TERM="${TERM:-dumb}" \
        ${http_proxy:+http_proxy="$http_proxy"} sh -c "cd /quillomere && exec \"\$@\"" sh "$@"' sh "$@"
