#!/usr/bin/env bash
# Installs those packages of packages.txt that are missing; with --game, only those that playing needs.
set -euo pipefail
last='$'
[[ ${1:-} == --game ]] && last='/^\[development\]/'
declare -A files
while read -r package file; do
    [[ $file && -e $file ]] || files[$package]=$file
done < <(sed -n "1,${last}p" "$(dirname "$0")/../packages.txt" | grep -E '^[a-z0-9]')

if ! command -v dpkg-query >/dev/null || ! command -v apt-get >/dev/null; then
    echo "This is not a Debian system. The build needs your distribution's equivalents of these packages:" >&2
    printf '%s\n' "${!files[@]}" | sort | paste -sd ' ' | fold -sw 100 | sed 's/^/  /' >&2
    exit 0
fi

installed=$(dpkg-query -W -f='${db:Status-Status} ${Package}\n' "${!files[@]}" 2>/dev/null || true)
missing=()
for package in "${!files[@]}"; do
    grep -qx "installed $package" <<<"$installed" || missing+=("$package")
done
((${#missing[@]})) || exit 0

as_root=()
((EUID == 0)) || as_root=(sudo)
status=0
"${as_root[@]}" apt-get update -qq || status=$?
for i in "${!missing[@]}"; do
    # Where there is no such package, one of the others brings its file.
    [[ ${files[${missing[i]}]} ]] && ! apt-cache show "${missing[i]}" &>/dev/null && unset "missing[i]"
done
((${#missing[@]})) || exit 0
# 100 is apt's own complaint, mostly of a single source that has gone or has a new key. The others will do.
((status == 0 || status == 100)) || { echo "Install these packages as root, then try again: ${missing[*]}" >&2; exit 1; }

echo "Installing: ${missing[*]}"
# Somebody else, or the system itself, may be installing something.
output=$("${as_root[@]}" env DEBIAN_FRONTEND=noninteractive apt-get install -y -qq --no-install-recommends \
    -o DPkg::Lock::Timeout=600 "${missing[@]}" 2>&1) || { echo "$output" >&2; exit 1; }
