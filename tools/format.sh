#!/usr/bin/env bash
# Formats the C++ files changed since the last commit; with --all, every file; with --check, only reports.
set -euo pipefail
cd "$(dirname "$0")/.."
patterns=('*.h' '*.cpp')

nothing=$(git hash-object -t tree /dev/null)

# files_since <commit>
files_since() {
    git diff -z --name-only --relative --diff-filter=d "$1" -- "${patterns[@]}"
    git ls-files -z --others --exclude-standard -- "${patterns[@]}"
}
clang_format() { xargs -0 --no-run-if-empty -P "$(nproc)" -n 32 clang-format-19 "$@"; }

case ${1:-} in
    --all) files_since "$nothing" | clang_format -i ;;
    --check) files_since "$nothing" | clang_format --dry-run --Werror ;;
    *) files_since HEAD | clang_format -i ;;
esac
