#!/usr/bin/env bash
# Installs what is missing, builds the example program, and runs it with the arguments given.
set -euo pipefail
root=$(cd "$(dirname "$0")" && pwd)

"$root/tools/install-packages.sh" build
(
  cd "$root"
  [[ -f build/release/build.ninja ]] || cmake --preset release --log-level=WARNING >/dev/null
  cmake --build --preset release --target assembly
) >&2
exec "$root/build/release/bin/assembly" "$@"
