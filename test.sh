#!/usr/bin/env bash
# Installs what is missing, builds, and runs every test. `./test.sh asan` does so with clang, under
# the address and undefined-behaviour sanitizers, and runs the fuzzers for some seconds.
set -euo pipefail
cd "$(dirname "$0")"

tools/install-packages.sh build test
if [[ ${1:-} == asan ]]; then tools/install-packages.sh clang; fi
cmake --workflow --preset "${1:-dev}"
