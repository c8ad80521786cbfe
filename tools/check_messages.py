#!/usr/bin/env python3
"""Checks that every message key in the libraries' sources has its text in data/messages/, and that
the text gets a parameter for each place that it has."""
import pathlib
import re
import sys

ROOT = pathlib.Path(__file__).resolve().parent.parent

# How the sources name a message, and the catalog and key that a match stands for. Keys that are
# counted or taken from a name while the program runs are left to the tests of their readers.
SPELLINGS = [
    (r'"(\w*ERR_\d+)",\s*"(KIV\w+)"', r"\2", r"\1"),
    (r'"(ClipboardERR_\d+)"(?!,\s*"KIV)', "KIVSpecClipboard", r"\1"),
    (r'"(ProductERR_\d+)"(?!,\s*"KIV)', "KIVProductErrorCatalog", r"\1"),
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

# The functions of PrdErrors.h that take a key and then the parameters of each line, as lists.
WITH_PARAMETERS = re.compile(r"\b(?:PrdNewError|PrdRefuse|PrdReportError)(?:<\w+>)?\(")


def arguments(text, start):
    """The arguments of the call whose bracket was opened just before `start`."""
    found, depth, begin = [], 0, start
    for at in range(start, len(text)):
        if text[at] in "([{":
            depth += 1
        elif text[at] in ")]}":
            depth -= 1
        if depth < 0 or (depth == 0 and text[at] == ","):
            found.append(text[begin:at].strip())
            begin = at + 1
        if depth < 0:
            return found
    return found


def miscounted(text, messages):
    """The messages that get fewer parameters than they have places for."""
    for call in WITH_PARAMETERS.finditer(text):
        given = arguments(text, call.end())
        while given and "ProductERR_" not in given[0]:  # PrdReportError first takes an object
            given.pop(0)
        if not given:
            continue
        for line, ending in enumerate(("", ".Diagnostic"), start=1):
            listed = given[line] if line < len(given) else "{}"
            if not listed.startswith("{"):
                continue
            count = len([one for one in arguments(listed, 1) if one])
            for key in re.findall(r'"(ProductERR_\d+)"', given[0]):
                places = re.findall(r"/P(\d)", messages.get(key + ending, ""))
                if any(int(place) > count for place in places):
                    yield f"{key}{ending} gets only {count} parameters"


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
        (path.stem, key): message
        for path in (ROOT / "data/messages").glob("*.txt")
        for key, message in re.findall(r"^([\w.]+) *= *(\S.*)", path.read_text("utf-8"), re.M)
    }
    errors = {key: text for (catalog, key), text in texts.items() if "ErrorCatalog" in catalog}
    faults, used = [], set()
    for source, text in sources():
        named = set(messages_in(source, text))
        used |= named
        missing = named - texts.keys()
        faults += [f"{source}: no text for {key} in {catalog}" for catalog, key in missing]
        unseen = set(NEW_ERROR.findall(text)) - {key for _, key in named}
        faults += [f"{source}: the catalog of {key} is not known here" for key in unseen]
        faults += [f"{source}: {fault}" for fault in miscounted(text, errors)]
    print("\n".join(sorted(faults)) or f"{len(used)} messages have their texts")
    return 1 if faults else 0


if __name__ == "__main__":
    sys.exit(main())
