#!/usr/bin/env python3
"""Checks that every source includes and calls only what its layer may see (docs/architecture.md,
"Layers")."""
import pathlib
import re
import sys

ROOT = pathlib.Path(__file__).resolve().parent.parent

# Each platform library sees those on its own line and above.
PLATFORM = [
    ["system"], ["math"], ["command"], ["feature", "document"], ["techno"], ["knowledge"],
    ["visualization"], ["representation"], ["tree"], ["frame"], ["exchange"],
]
# The same for the folders of the module.
PRODUCT = [
    ["interfaces"], ["settings"], ["errors"], ["model"], ["events"], ["naming"], ["pointing"], ["publications", "paths"],
    ["links"], ["connectors"], ["context"], ["update"], ["documents"], ["view"], ["loading"], ["object"],
    ["clipboard", "tree", "bom", "traces"],
]
RANK = {(layer, folder): rank
        for layer, floors in (("platform", PLATFORM), ("product", PRODUCT))
        for rank, line in enumerate(floors) for folder in line}

# The header of an extension class stays inside its folder, unless others derive from the class.
SHARED_BASES = {
    "KIVGeoSynchronizeAdapter", "KIVPrdInputAdapter", "KIVPrdManagerAdapter",
    "KIVPrdRelayUserUpdate", "KIVPrdSpecUpdateAdapter", "KIVPrdSynchronizationAdapter",
    "KIVPrdVirtualLinkAdapter",
}

# Commands that folders below their own ask for: to load more, and to register the providers of the
# topmost folders with each document.
CALLED_FROM_BELOW = {
    "KIVPrdWorkModeServices::ChangeWorkMode",
    "KIVPrdNewWorkModeServices::ChangeWorkModeWithMemoryControl",
    "PrdAddNavigateProviders", "PrdCopyDataProvider",
}


def sources():
    for layer in ("platform", "product", "examples", "bench", "fuzz"):
        for path in sorted((ROOT / layer).rglob("*")):
            if path.suffix in (".h", ".cpp"):
                yield path.relative_to(ROOT), path.read_text(encoding="utf-8")


def objection(source, header, extensions):
    """Why `source` may not include `header`, or None."""
    layer, folder = source.parts[:2]
    its_layer, its_folder = header.parts[:2]
    is_test = "tests" in source.parts or folder == "testing" or layer == "fuzz"
    if (layer, folder) == (its_layer, its_folder) or layer == its_layer in ("bench", "fuzz"):
        return None
    if layer == "platform" and its_layer != "platform":
        return "the platform does not know the module"
    if its_folder == "testing":
        return None if is_test else "only tests use test support"
    if header.parts[:3] == ("platform", "feature", "store"):
        return "the store is the feature library's own"
    if layer == its_layer and not is_test and len(source.parts) > 2 and len(header.parts) > 2:
        if RANK[its_layer, its_folder] > RANK[layer, folder]:
            return "that folder stands on a higher floor"
    if layer == "platform":
        return None
    if its_layer == "product" and header.stem in extensions - SHARED_BASES:
        return "ask for an interface instead of the class behind it"
    return None


def calls_from_below(files):
    """Calls of functions that are declared low and defined high, which no include shows."""
    declared, floor_of, callers = set(), {}, []
    for source, text in files:
        floor = RANK.get(source.parts[:2])
        if source.parts[0] != "product" or floor is None or "tests" in source.parts:
            continue
        if source.suffix == ".h":
            declared.update(re.findall(r"^[A-Za-z][^\n(]*[ *&](\w+)\(", text, re.M))
            continue
        callers.append((source, floor, set(re.findall(r"(?<![\w:.>])([\w:]+)\(", text))))
        for name in re.findall(r"^[A-Za-z][^\n(]*[ *&]([\w:]+)\([^;{]*\{", text, re.M):
            floor_of[name] = min(floor, floor_of.get(name, floor))
    for source, floor, names in callers:
        for name in sorted(names - CALLED_FROM_BELOW):
            if floor_of.get(name, floor) > floor and ("::" in name or name in declared):
                yield f"{source}: {name}: that function is defined on a higher floor"


def main():
    files = list(sources())
    defines_extension = re.compile(r"KIV_DEFINE_CLASS\((\w+),\s*\w+,\s*KIV(?:Data|Code)Extension")
    extensions = {name for _, text in files for name in defines_extension.findall(text)}
    faults = [
        f"{source}: {header}: {why}"
        for source, text in files
        for header in map(pathlib.PurePath, re.findall(r'^#include "(\w+/[^"]+)"', text, re.M))
        if (why := objection(source, header, extensions))
    ] + list(calls_from_below(files))
    print("\n".join(faults) or f"{len(files)} files keep to their layers")
    return 1 if faults else 0


if __name__ == "__main__":
    sys.exit(main())
