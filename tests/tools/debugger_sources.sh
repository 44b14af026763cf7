#!/usr/bin/env bash
# An editor starts the debugger in a folder of its own choice. There, too, a debug build names sources that exist.
set -euo pipefail
cd /
address=$(nm -C "$1" | awk '/ T vexil::SplitString/ { last = $1 } END { print last }')
place=$(addr2line -e "$1" "$address")
[[ -e ${place%:*} ]] || { echo "There is no file for $place"; exit 1; }
