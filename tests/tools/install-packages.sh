#!/usr/bin/env bash
# Runs tools/install-packages.sh with stand-ins for the system's package tools, and fails if it asks for the wrong packages.
set -euo pipefail
root=$(realpath "$(dirname "$0")/../..")
system=$(mktemp -d -p "$PWD")  # A temporary folder may forbid to run programs.
trap 'rm -rf "$system"' EXIT
mkdir "$system/tools"
script=$system/tools/install-packages.sh
cp "$root/tools/install-packages.sh" "$script"
sed 's|/usr/share/fonts/.*|/not/yet/there|' "$root/packages.txt" >"$system/packages.txt"
for tool in bash env dirname sed grep sort paste fold; do ln -s "$(command -v $tool)" "$system"; done

# expect <case> <status> <pattern of what it prints or installs> [<argument>]
expect() {
    local status=0 output
    output=$(PATH=$system bash "$script" "${@:4}" 2>&1) || status=$?
    [[ $status == "$2" && $output =~ ^$3$ ]] || { printf '%s: status %s\n%s\n' "$1" "$status" "$output"; exit 1; }
}
stand_in() { printf '#!/bin/bash\n%s\n' "$2" >"$system/$1" && chmod +x "$system/$1"; }

expect "another distribution" 0 '.*not a Debian.*libpng-dev.*' --game

stand_in sudo 'exec "$@"'
# A package to play with is missing, one to test with, one whose file another package has brought, and one that this
# release does not have, as another brings its file.
stand_in apt-cache '[[ $2 != fonts-liberation-sans-narrow ]]'
stand_in dpkg-query 'for name in "${@:3}"; do
    [[ $name =~ ^(libpng-dev|sox|mono-mcs|fonts-liberation-sans-narrow)$ ]] || echo "installed $name"
done'
for updated in 0 100; do  # 100 if one of the sources has gone.
    stand_in apt-get "[[ \$* != update* ]] || exit $updated; echo \"\$@\" >&2; exit 1"
    expect "to play" 1 'Installing: libpng-dev.install .* libpng-dev' --game
    expect "to test" 1 'Installing: (libpng-dev sox|sox libpng-dev).install .*'
done
stand_in apt-get 'exit 1'
expect "not root" 1 'Install these packages as root.*: libpng-dev' --game

stand_in dpkg-query 'printf "installed %s\n" "${@:3}"'
expect "all installed" 0 ''
