#!/usr/bin/python3
"""Refuses a string literal that follows another one behind a "+": clang-format leaves such a statement as it was typed,
whatever that looks like. With a "+" between them too it lays the statement out. On one line the two are better one.
--mend does both; run clang-format after it, and both again until nothing is left."""
import pathlib
import re
import sys

# Raw strings, comments and characters are passed over.
TOKEN = re.compile(r"""R"(\w*)\(.*?\)\1"|//[^\n]*|/\*.*?\*/|'(?:[^'\\\n]|\\.)+'|("(?:[^"\\\n]|\\.)*")""", re.S)

mend = sys.argv[1:] == ["--mend"]
root = pathlib.Path(__file__).resolve().parent.parent
found = False
for path in sorted([*root.rglob("*.h"), *root.rglob("*.cpp")]):
    file = path.relative_to(root)
    if file.parts[0] == "build":
        continue
    text = path.read_text(encoding="utf-8")
    changes = []  # from, to, and what belongs there
    end, added = 0, False  # of the last literal, and whether a "+" stands before its row of them
    for token in TOKEN.finditer(text):
        if token[2] is None:
            continue
        between = text[end:token.start()]
        if between == " + ":
            changes.append((end - 1, token.start() + 1, ""))
        elif between.strip():
            added = re.search(r"[^+]\+\s*$", between) is not None
        elif added:
            changes.append((token.start(), token.start(), "+ "))
        end = token.end()
    found |= bool(changes)
    for begin, end, right in reversed(changes):
        if not mend:
            what = "a + is missing (--mend puts it there) between" if right else "one would do for"
            print(f"{file}:{text.count(chr(10), 0, begin) + 1}: {what} two string literals", file=sys.stderr)
        text = text[:begin] + right + text[end:]
    if mend and changes:
        path.write_text(text, encoding="utf-8")
sys.exit(found and not mend)
