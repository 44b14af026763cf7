#!/usr/bin/env bash
# Builds the game whose files stand in a page: each begins at a line of a code block that has only its name, such as
# "# levels/First.yaml" or "// game/Hero.cs".
set -euo pipefail
page=$1 root=$2 assemblies=$3 builder=$4

folder=$(mktemp -d)
trap 'rm -rf "$folder"' EXIT
mkdir "$folder"/{content,game,managed}
cp "$root"/game/content/palette.yaml "$folder/content"
cp "$assemblies"/{mscorlib,VexilEngine}.dll "$folder/managed"

sed -En '/^```[[:lower:]]/,/^```$/{/^```/s/.*/```/; p}' "$page" | while IFS= read -r line; do
    if [[ $line =~ ^(\#|//)\ ([[:alpha:]/]+\.[[:lower:]]+)$ ]]; then
        file=$folder/content/${BASH_REMATCH[2]}
        [[ $line != //* ]] || file=$folder/${BASH_REMATCH[2]}
        mkdir -p "${file%/*}"
    elif [[ $line == '```' ]]; then
        file=
    elif [[ -n $file && $line != assemblies:* && $line != 'Lit: {shader: Model}'* ]]; then  # The build brings both.
        printf '%s\n' "$line" >>"$file"
    fi
done

mcs -noconfig -target:library -nowarn:169,414,649 -r:"$folder/managed/VexilEngine.dll" -recurse:"$folder/game/*.cs" \
    -out:"$folder/managed/Game.dll"
"$builder" "$folder/content" "$root/resources" "$folder/managed" "$folder/data" Game
