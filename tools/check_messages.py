#!/usr/bin/env python3
"""Checks that every message key in the libraries' sources has its text in data/messages/."""
import pathlib
import re
import sys

ROOT = pathlib.Path(__file__).resolve().parent.parent

# How the sources name a message, and the catalog and key that a match stands for. Keys that are
# counted or taken from a name while the program runs are left to the tests of their readers.
SPELLINGS = [
    (r'"(\w*ERR_\d+)",\s*"(KIV\w+)"', r"\2", r"\1"),
    (r'"(\w+ERR_\d+)"(?!,\s*"KIV)', "KIVProductErrorCatalog", r"\1"),
    (r'"(ERR_\d+)"', "KIVFMSaveLoadError", r"\1"),
    (r'\b(?:Build)?Message\(\s*"(\w+)",\s*"([\w.]+)"', r"\1", r"\2"),
    (r'"(KIVWarningCatalog\.[\w.]+)"', "KIVWarningCatalog", r"\1"),
    (r'"(CCPFormat\w+)"', "KIVPrdSettings", r"\1"),
    (r'"(Prd\w+PopupTitle)"', "KIVPrdErrorPopup", r"\1"),
    (r'"(Title\d|Texte\d)"', "KIVPrsPubImpacts", r"\1"),
    (r'PrdBomMessage[(,]\s*"(\w+)"', "KIVAsmBom", r"KIVAsmBom.BOM.\1"),
    (r'PrdPropertyName[(,]\s*"(\w+)"', "KIVEditorProduct", r"KIVEditorProduct.\1"),
    (r'PrdGetSearchMsg\(\s*"(\w+)"', "PRDWorkshop", r"\1"),
    (r'PrdNewGroupText\(\s*"(\w+)"', "KIVPrdNavigNls", r"\1"),
]

# An error that is made with a text as its key. The first rows above must have seen that key.
NEW_ERROR = re.compile(
    r'(?:\b(?:PrdNewError|PrdRefuse|PrdReport\w*Error|Refuse\w+|KIV(?:Input|Internal|SaveLoad)?Error)'
    r'(?:<\w+>)?|KIVNew<(?!KIVNullHandle)\w+Error>)\((?:(?!\bkey\b)[^"();])*"([^"]*)"')


def sources():
    """With the constants that name a catalog written out."""
    for layer in ("platform", "product"):
        for path in sorted((ROOT / layer).rglob("*")):
            if path.suffix not in (".h", ".cpp") or {"tests", "testing"} & set(path.parts[-3:]):
                continue
            text = path.read_text(encoding="utf-8")
            catalogs = dict(re.findall(r'\b(k\w*Catalog)(?:\[\])? = ("\w+")', text))
            catalogs["kPrdErrorCatalog"] = '"KIVProductErrorCatalog"'
            text = re.sub(r"\bk\w*Catalog\b", lambda name: catalogs.get(name[0], name[0]), text)
            yield path.relative_to(ROOT), text


def messages_in(source, text):
    for pattern, catalog, key in SPELLINGS:
        for match in re.finditer(pattern, text):
            yield match.expand(catalog), match.expand(key)
    if source.stem == "KIVFileFailure":  # The number of a reason is that of its message.
        yield from (("KIVFMSaveLoadError", "ERR_" + n) for n in re.findall(r"= (\d{4})\b", text))


def main():
    texts = {
        (path.stem, key)
        for path in (ROOT / "data/messages").glob("*.txt")
        for key in re.findall(r"^([\w.]+) *= *\S", path.read_text(encoding="utf-8"), re.M)
    }
    faults, used = [], set()
    for source, text in sources():
        named = set(messages_in(source, text))
        used |= named
        faults += [f"{source}: no text for {key} in {catalog}" for catalog, key in named - texts]
        unseen = set(NEW_ERROR.findall(text)) - {key for _, key in named}
        faults += [f"{source}: the catalog of {key} is not known here" for key in unseen]
    print("\n".join(sorted(faults)) or f"{len(used)} messages have their texts")
    return 1 if faults else 0


if __name__ == "__main__":
    sys.exit(main())
