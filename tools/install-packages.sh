#!/usr/bin/env bash
# Installs those of the Debian packages that a task needs and that are missing.
#   tools/install-packages.sh build|test|clang|format …
set -euo pipefail

declare -A needs=(
  [build]="g++ cmake ninja-build ccache mold libsqlite3-dev libxlsxwriter-dev libcli11-dev"
  [test]="libgtest-dev libgmock-dev libbenchmark-dev locales python3 python3-openpyxl view3dscene"
  [clang]="clang libclang-rt-dev llvm"
  [format]="clang-format"
)

wanted=()
for task in "$@"; do
  read -ra packages <<<"${needs[$task]}"
  wanted+=("${packages[@]}")
done

if ! command -v dpkg-query >/dev/null; then
  echo "This is no Debian system. The build needs the equivalents of: ${wanted[*]}" >&2
  exit 0
fi

missing=()
for package in "${wanted[@]}"; do
  status=$(dpkg-query --show --showformat='${db:Status-Status}' "$package" 2>/dev/null || true)
  [[ $status == installed ]] || missing+=("$package")
done
((${#missing[@]})) || exit 0

as_root=()
((EUID == 0)) || as_root=(sudo)
echo "Installing ${missing[*]}" >&2
if ! { "${as_root[@]}" apt-get update -qq &&
  "${as_root[@]}" env DEBIAN_FRONTEND=noninteractive \
    apt-get install -y -qq --no-install-recommends "${missing[@]}"; } >&2; then
  echo "These packages are missing and could not be installed: ${missing[*]}" >&2
  exit 1
fi
