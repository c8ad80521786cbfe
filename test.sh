#!/usr/bin/env bash
# Installs what is missing, builds, and runs every test. `./test.sh asan` does so under the
# address and undefined-behaviour sanitizers.
set -euo pipefail
cd "$(dirname "$0")"

tools/install-packages.sh build test
cmake --workflow --preset "${1:-dev}"
