#!/usr/bin/env bash
# Compiles the scripts of all pages together, as a game takes them from several. Each begins at a line of a code block
# that has only its name, such as "// game/Hero.cs".
set -euo pipefail
docs=$1 assemblies=$2

folder=$(mktemp -d)
trap 'rm -rf "$folder"' EXIT
cd "$folder"

# `toys.md` has the class `Body` that the others ask for.
sed -En '/^ *```csharp$/,/^ *```$/{s/^ *(```|\/\/ game)/\1/; p}' "$docs"/*.md "$docs/games/toys.md" | awk '
    /^```/ { file = "" }
    /^\/\/ game\/[A-Za-z]+\.cs$/ { file = substr($2, 6) }
    file != "" { print >file }'

mcs -noconfig -target:library -warnaserror -nowarn:169,414,649 -r:"$assemblies/VexilEngine.dll" -recurse:"*.cs"
