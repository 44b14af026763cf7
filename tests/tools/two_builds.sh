#!/usr/bin/env bash
# Two `make` in one folder take turns, or they would spoil each other's files. The stand-in for CMake fails if two meet.
set -euo pipefail
makefile=$(realpath "$(dirname "$0")/../../Makefile")
folder=$(mktemp -d)
trap 'rm -rf "$folder"' EXIT
cd "$folder"
cp "$makefile" .
mkdir tools bin
touch tools/install-packages.sh
printf '#!/bin/bash\nmkdir busy && sleep 0.3 && rmdir busy\n' >bin/cmake
chmod +x bin/cmake
ln -s /bin/true bin/ctest

export PATH=$folder/bin:$PATH
unset MAKEFLAGS MAKELEVEL
make build &
make test
wait $!
