#!/usr/bin/env bash
# The Makefile with a stand-in for CMake.
set -euo pipefail
makefile=$(realpath "$(dirname "$0")/../../Makefile")
folder=$(mktemp -d)
trap 'rm -rf "$folder"' EXIT
cd "$folder"
cp "$makefile" .
mkdir -p tools bin build/debug
touch tools/install-packages.sh
# Two `make` in one folder take turns, or they would spoil each other's files. This fails if two meet.
printf '#!/bin/bash\necho "$@" >>calls\nmkdir busy && sleep 0.3 && rmdir busy\n' >bin/cmake
chmod +x bin/cmake
ln -s /bin/true bin/ctest
printf 'CMAKE_%s\n' CACHEFILE_DIR:INTERNAL=/where/the/folder/was GENERATOR:INTERNAL=Ninja >build/CMakeCache.txt
printf 'CMAKE_%s\n' "CACHEFILE_DIR:INTERNAL=$folder/build/debug" "GENERATOR:INTERNAL=Unix Makefiles" \
    >build/debug/CMakeCache.txt

export PATH=$folder/bin:$PATH
unset MAKEFLAGS MAKELEVEL
make build &
make test
wait $!
grep GAME_ONLY=ON calls              # `make build`: the packages for the tests may be missing.
grep -x -e '--preset release' calls  # `make test` adds the tests.
test ! -e build/CMakeCache.txt       # CMake refuses that of another folder,
test ! -e build/debug/CMakeCache.txt # or of another generator.
mkdir build/tests
make build
grep GAME_ONLY=OFF calls             # A build that has the tests keeps them.
