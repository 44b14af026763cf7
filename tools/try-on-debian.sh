#!/usr/bin/env bash
# Tries `make run` and `make test` on bare systems: minimal roots of a Debian release, such as trixie, made in a folder
# outside the repository. In one the newcomer is root, in the other a user with sudo. Run it as root; it needs
# debootstrap, xvfb and xdotool.
set -euo pipefail
(($# == 2)) || { echo "usage: $0 <release> <folder for the roots>" >&2; exit 2; }
release=$1
folder=$(realpath -m "$2")
cd "$(dirname "$0")/.."

# All processes and mounts end with this script.
if [[ ! ${ISOLATED:-} ]]; then
    export ISOLATED=1
    exec xvfb-run -a -s "-ac -screen 0 1280x800x24" \
        unshare --mount --pid --fork --kill-child --mount-proc "$0" "$release" "$folder"
fi

bare=$folder/$release
if [[ ! -e $bare/etc/sudoers.d/newcomer ]]; then
    rm -rf "$bare"
    mkdir -p "$folder"
    debootstrap --variant=minbase --include=ca-certificates,make,sudo "$release" "$bare" >"$bare.log"
    chroot "$bare" useradd --create-home newcomer
    # Many a system has a source that apt refuses.
    echo "deb file:/nowhere stable main" >"$bare/etc/apt/sources.list.d/gone.list"
    echo "newcomer ALL=(ALL) NOPASSWD: ALL" >"$bare/etc/sudoers.d/newcomer"
fi

# try_as <user>
try_as() {
    local root=$folder/$release-$1 log=$folder/$release-$1
    rm -rf "$root"
    cp -a "$bare" "$root"
    cp /etc/resolv.conf "$root/etc"
    echo "127.0.0.1 localhost" >"$root/etc/hosts"
    mkdir "$root/vexil" "$root/tmp/.X11-unix"
    git ls-files -z | xargs -0 cp --parents -t "$root/vexil"
    chroot "$root" chown -R "$1" /vexil
    mount -t proc proc "$root/proc"
    mount --rbind /dev "$root/dev"
    mount --bind /tmp/.X11-unix "$root/tmp/.X11-unix"

    local start=$SECONDS window
    chroot "$root" su - "$1" -c "cd /vexil && DISPLAY=$DISPLAY make run" >"$log-run.log" 2>&1 &
    until window=$(xdotool search --onlyvisible --name Halvane 2>/dev/null); do
        kill -0 $! 2>/dev/null || { tail -n 30 "$log-run.log"; echo "$release, $1: make run shows no window"; exit 1; }
        sleep 1
    done
    echo "$release, $1: make run shows the game after $((SECONDS - start)) s"
    sleep 5
    kill "$(xdotool getwindowpid "$window")"
    wait $! || { tail -n 30 "$log-run.log"; echo "$release, $1: the game fails"; exit 1; }

    start=$SECONDS
    chroot "$root" su - "$1" -c "cd /vexil && make test" >"$log-test.log" 2>&1 ||
        { tail -n 30 "$log-test.log"; echo "$release, $1: make test fails"; exit 1; }
    echo "$release, $1: make test has passed after $((SECONDS - start)) s"
    umount -R "$root/proc" "$root/dev" "$root/tmp/.X11-unix"
    rm -rf "$root"
}

try_as root
try_as newcomer
