#!/usr/bin/env bash
# Installs those packages of packages.txt that are missing; with --game, only those that playing needs.
set -euo pipefail
last='$'
[[ ${1:-} == --game ]] && last='/^\[development\]/'
mapfile -t wanted < <(sed -n "1,${last}p" "$(dirname "$0")/../packages.txt" | grep -E '^[a-z0-9]')

if ! command -v dpkg-query >/dev/null || ! command -v apt-get >/dev/null; then
    echo "This is not a Debian system. Install your distribution's equivalents of these packages," >&2
    echo "then build with 'cmake --preset release && cmake --build --preset release':" >&2
    printf '  %s\n' "${wanted[@]}" >&2
    exit 1
fi

missing=()
for package in "${wanted[@]}"; do
    [[ $(dpkg-query -W -f='${db:Status-Status}\n' "$package" 2>/dev/null) =~ (^|$'\n')installed ]] || missing+=("$package")
done
((${#missing[@]})) || exit 0

echo "Installing: ${missing[*]}"
as_root=()
((EUID == 0)) || as_root=(sudo)
"${as_root[@]}" apt-get update -qq
"${as_root[@]}" env DEBIAN_FRONTEND=noninteractive apt-get install -y -qq --no-install-recommends "${missing[@]}"
