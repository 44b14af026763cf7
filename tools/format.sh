#!/usr/bin/env bash
# Formats the C++ files changed since the last commit; with --all, every file; with --check, only reports.
set -euo pipefail
cd "$(dirname "$0")/.."
patterns=('*.h' '*.cpp')

all_files() { git ls-files --cached --others --exclude-standard -- "${patterns[@]}"; }
changed_files() {
    git diff --name-only --diff-filter=d HEAD -- "${patterns[@]}"
    git ls-files --others --exclude-standard -- "${patterns[@]}"
}
clang_format() { xargs --no-run-if-empty -P "$(nproc)" -n 32 clang-format "$@"; }

case ${1:-} in
    --all) all_files | clang_format -i ;;
    --check) all_files | clang_format --dry-run --Werror ;;
    *) changed_files | clang_format -i ;;
esac
