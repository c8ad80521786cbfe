#!/usr/bin/env bash
# Installs the build, moves the installation, and builds and runs foreign programs against it.
#   package_test.sh BUILD_FOLDER [COMPILER_FLAGS]
set -euo pipefail
examples=$(cd "$(dirname "$0")/.." && pwd)
scratch=$(mktemp -d)
trap 'rm -rf "$scratch"' EXIT

cmake --install "$1" --prefix "$scratch/installed" >/dev/null
mv "$scratch/installed" "$scratch/moved"
cd "$scratch"
for project in minimal extension tests/window; do
  cmake -S "$examples/$project" -B $project -G Ninja -DCMAKE_PREFIX_PATH="$scratch/moved" \
    -DCMAKE_CXX_VISIBILITY_PRESET=hidden -DCMAKE_CXX_FLAGS="${2:-}" >/dev/null
  cmake --build $project
done

extension/supplier | tee printed
grep -q '^  \. From Acme ' printed
# Joined, higher, undone, changed meanwhile; then the design, a place where the housing is raised, and
# a cover that is switched on after a move.
test "$(extension/joint | xargs)" = "25 35 25 45 45 145 245"
test "$(extension/cable)" = "Supply Battery.1:1 Rear lamp:1"
test "$(extension/bracket | xargs)" = "20 30 40"   # as high as the pump, once more, and moved
# As placed, moved, without its pump, and with that again.
test "$(extension/distance | grep -Eo 'Distance [0-9]+|. triangles' | xargs)" = \
  "Distance 100 1 triangles Distance 150 1 triangles 0 triangles Distance 150 1 triangles"

extension/import | tee printed
grep -Eq "^! 4 +! M8/20 +! Hex bolt +! Acme +!" printed
extension/text Press.KIVProduct | grep -q '_InstanceName = "Upper"'

for valves in 2 3; do
  minimal/line | tee printed
  grep -Eq "^! $valves +! Valve +!" printed
done
echo "no document" >Line.KIVProduct
if minimal/line 2>refused; then echo "a damaged file is no success"; exit 1; fi
grep -q '^line: .*Line.KIVProduct' refused

LOCPATH=$1/locale LC_ALL=tr_TR.ISO-8859-9 tests/window/window
/usr/bin/python3 "$examples/../platform/testing/read_workbook.py" bill.xlsx | tee printed
grep -q '^B[0-9]* n 12.5$' printed
test -s moved/share/doc/KIVProduct/docs/extending.md

# The README shows these two files as they are.
readme=$(<"$examples/../README.md")
for file in line.cpp CMakeLists.txt; do
  [[ $readme == *"$(<"$examples/minimal/$file")"* ]] || { echo "README.md differs from $file"; exit 1; }
done
