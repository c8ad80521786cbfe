#!/usr/bin/env bash
# Fuzzes one reader until it has had so many seconds of processor time, or has a finding.
#   fuzz/run.sh READER [SECONDS]
set -euo pipefail
reader=$1 seconds=${2:-600}
root=$(cd "$(dirname "$0")/.." && pwd)
folder=${KIV_FUZZ_FOLDER:-$root/build/asan/runs}/$reader
mkdir -p "$folder"
cd "$folder"

# In rounds: libFuzzer goes by the clock, and names read from a file stay in memory until the end.
# Leaks are looked for when a round ends, not after each input.
TIMEFORMAT='%0U + %0S'
# A small quarantine: fresh pages cost more than all else.
export ASAN_OPTIONS=${ASAN_OPTIONS:-quarantine_size_mb=32:malloc_context_size=8}
used=0 runs=0 inputs=50000
[[ $reader == catalogs ]] && inputs=10000 # Each stays whole.
while ((used < seconds)); do
  round=$((seconds - used + 1))
  if ! spent=$({ time KIV_FUZZ_READER=$reader "$root/build/asan/bin/kiv_fuzz" corpus \
    -max_total_time=$round -runs=$inputs -timeout=120 -detect_leaks=0 -print_funcs=0 \
    -print_final_stats=1 >log 2>&1; } 2>&1); then
    echo "$reader: a finding after $((used + spent)) s; see $folder/log" >&2
    exit 1
  fi
  used=$((used + spent))
  runs=$((runs + $(sed -n 's/^stat::number_of_executed_units: *//p' log)))
done
echo "$reader: no finding in $used s, $runs inputs, $(grep -o 'cov: [0-9]*' log | tail -1)"
