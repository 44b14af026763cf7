#!/usr/bin/env bash
# The Makefile with a stand-in for CMake.
set -euo pipefail
root=$(realpath "$(dirname "$0")/../..")
folder=$(mktemp -d -p "$PWD")  # A temporary folder may forbid to run programs.
trap 'rm -rf "$folder"' EXIT
cd "$folder"
mkdir -p tools bin game build/debug {samples/first,"Müll 2",test}/content
cp "$root/Makefile" .
cp "$root/tools/build-game.sh" tools
touch tools/install-packages.sh {samples/first,"Müll 2",test}/content/project.yaml
# Two builds in one folder would spoil each other's files, so none may run without the lock.
cat >bin/cmake <<'END'
#!/bin/bash
echo "$*" >>calls
! flock -n Makefile true || exit
[[ $1 == --preset ]] || exit 0
game_only=OFF game=
for option; do
    [[ $option != -DVEXIL_GAME_ONLY=* ]] || game_only=${option#*=}
    [[ $option != -DGAME=* ]] || game=${option#*=}
done
printf '%s\n' "CMAKE_CACHEFILE_DIR:INTERNAL=$PWD/build" CMAKE_GENERATOR:INTERNAL=Ninja \
    "VEXIL_GAME_ONLY:BOOL=$game_only" "GAME:STRING=$game" >build/CMakeCache.txt
END
chmod +x bin/cmake
ln -s /bin/true bin/ctest
printf 'CMAKE_%s\n' CACHEFILE_DIR:INTERNAL=/where/the/folder/was GENERATOR:INTERNAL=Ninja >build/CMakeCache.txt
printf 'CMAKE_%s\n' "CACHEFILE_DIR:INTERNAL=$folder/build/debug" "GENERATOR:INTERNAL=Unix Makefiles" \
    >build/debug/CMakeCache.txt

export PATH=$folder/bin:$PATH
unset MAKEFLAGS MAKELEVEL
# expect <what cmake is asked for> <argument of make>...
expect() {
    rm -f calls
    make JOBS=2 "${@:2}"
    diff <(echo "$1") <(sed 's/--preset release/:/; s/ -j 2//' calls)
}
# The packages for the tests may be missing, and CMake refuses the cache of another folder or generator.
expect ': -DVEXIL_GAME_ONLY=ON -DGAME=
--build : --target bundle/halvane' build
test ! -e build/debug/CMakeCache.txt
expect "--build : --target bundle/halvane" build
expect ": -DVEXIL_GAME_ONLY=ON -DGAME=$folder/Müll 2
--build : --target games/Müll 2/Müll 2" build GAME="Müll 2/"

# A folder that has the tests keeps them, and who plays meanwhile does not configure it anew.
expect ':
--build :' test
exec {lock}<Makefile
flock $lock
expect "--build : --target bundle/halvane" build >log {lock}<&- &
until grep -qs "Another build" log; do sleep 0.01; done
test ! -e calls
flock -u $lock
wait $!

touch samples/first/CMakeLists.txt  # Names libraries that need more packages.
expect ": -DVEXIL_GAME_ONLY=OFF -DGAME=$folder/samples/first
--build : --target games/first/first" build GAME=samples/first

for wrong in nowhere tools test; do
    if make build GAME=$wrong; then exit 1; fi
done
