#!/usr/bin/env bash
# Builds notice every change of their sources, even one that brings an older date.
set -euo pipefail
root=$(realpath "$(dirname "$0")/../..")
folder=$(mktemp -d --tmpdir .games.XXXXXX)
trap 'rm -rf "$folder"' EXIT
cd "$folder"
cat >CMakeLists.txt <<END
cmake_minimum_required(VERSION 3.25)
project(Game LANGUAGES NONE)
include("$root/cmake/DatedSources.cmake")
vexil_dated_sources(sources game "$folder/game/*")
add_custom_command(OUTPUT data COMMAND sh -c "cat ../game/levels/* >../built && touch data" DEPENDS \${sources} VERBATIM)
add_custom_target(game ALL DEPENDS data)
vexil_list_dated_sources()
END
cmake -G Ninja -B build >log

# expect <what is built> <after what>
expect() {
    echo -n >built
    ninja -C build >log
    [[ $(paste -sd' ' built) == "$1" ]] || { echo "After $2, this is built: $(<built)"; exit 1; }
    sleep 0.02  # Or the next change may get the time of the last one.
}
mkdir -p game/levels
echo first >game/levels/1.yaml
expect first "the first build"
cp -r game backup
touch game/levels/.1.yaml.swp
cp -r game/levels game/.history
expect "" "no change but of hidden files"
echo changed >game/levels/1.yaml
expect changed "a change"
rm -r game
mv backup game
expect first "the return of a backup"
echo older >game/levels/1.yaml
touch -d yesterday game/levels/1.yaml
expect older "a change with an older date"
cp -p game/levels/1.yaml "game/levels/2; my.yaml"
expect "older older" "one more file"
mv game/levels/{2*,3.yaml}
expect "older older" "a new name"
rm game/levels/3.yaml
expect older "the end of a file"
