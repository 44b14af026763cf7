#!/usr/bin/env bash
# Builds the game in a folder, or without one Halvane. Its program is then named by the file build/program.
# build-game.sh <compilers at once> [<folder>]
set -euo pipefail
jobs=$1 folder=${2:-} program=build/bundle/halvane
fail() { echo "$1" >&2; exit 1; }

if [[ $folder ]]; then
    [[ $folder != '~/'* ]] || folder=$HOME/${folder#??}  # Not every shell has done this.
    [[ -d $folder ]] || fail "There is no folder $folder."
    [[ -e $folder/content/project.yaml ]] || fail "$folder is no game: it has no content/project.yaml."
    folder=$(realpath "$folder")
    name=${folder##*/}
    # CMake, Ninja, mcs or mono would stumble over the first. The others are commands of Ninja, but `Data`, which lies
    # beside the program.
    [[ ! $folder =~ [][\;\"\\#,:=$\&\'*?\<\>^\`\|] ]] ||
        fail "The path of a game may not contain any of [ ] ; \" \\ # , : = \$ & ' * ? < > ^ \` |, as this one does: $folder"
    [[ ! $name =~ ^(all|clean|Data|edit_cache|help|rebuild_cache|test)$ ]] ||
        fail "Give the folder another name: the build itself has something called '$name'."
    program=build/games/$name/$name
elif [[ ! -d game ]]; then
    fail "Halvane has gone. Say which game to take, as in: make run GAME=samples/first"
fi

# A folder that has the tests keeps them. A game with libraries of its own needs the packages for them, too.
is_set() { grep -sqxF "$1" build/CMakeCache.txt; }
game_only=ON
if [[ $folder && -e $folder/CMakeLists.txt ]] || is_set VEXIL_GAME_ONLY:BOOL=OFF; then game_only=OFF; fi

[[ -e build/program ]] ||
    echo "The first build takes two and a half minutes on 8 cores, packages included; later ones take seconds."
if [[ $game_only == ON ]]; then bash tools/install-packages.sh --game; else bash tools/install-packages.sh; fi
is_set "GAME:STRING=$folder" && is_set VEXIL_GAME_ONLY:BOOL=$game_only ||
    cmake --preset release -DVEXIL_GAME_ONLY=$game_only -DGAME="$folder" >/dev/null
echo "Building the game."
cmake --build --preset release -j "$jobs" --target "${program#build/}"
echo "$program" >build/program
