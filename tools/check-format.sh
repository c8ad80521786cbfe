#!/usr/bin/env bash
# Fails when a source differs from what clang-format makes of it; with --fix, formats them all.
set -euo pipefail
cd "$(dirname "$0")/.."

mode=(--dry-run --Werror)
[[ ${1:-} == --fix ]] && mode=(-i)
git ls-files -z '*.h' '*.cpp' | xargs -0 -n 50 -P "$(nproc)" clang-format "${mode[@]}"
