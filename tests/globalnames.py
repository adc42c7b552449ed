#!/usr/bin/python3
"""Refuses two classes of one global name. They link without a word: the linker keeps one destructor or copy for both,
and the program crashes later, or not, by the order of its libraries. Constants of two headers are as bad.
Functions of one name in two headers mislead whoever reads a call. They may do one thing for several types: then they
answer alike, and their first parameters are of different types of the program; one may take a plain value.
Refuses an include against the order of the rooms in backup/, too.
Reads the layout that clang-format gives, in which only what is global or in a namespace begins a line."""
import collections
import pathlib
import re
import sys

TYPE = re.compile(r"(?:class|struct|union|enum(?: class)?) (\w+)(?!\w|::)(?=.*\{|[^;]*$)")
CONSTANT = re.compile(r"(?:inline |extern )?constexpr [^=({]*?(\w+)(?:\[\w*\])?(?: =|\{)")
FUNCTION = re.compile(r"(?!return |using |typedef )(?:(?:inline|constexpr|extern|static) |\[\[\w+\]\] )*"
                      r"(\w[\w:<>, *&]*?[ *&])(\w+)\((?:const )?([\w:]*)")

ROOMS = ["ground", "log", "upgrade", "loss", "runs"]  # each may use those before it, and backup/ itself all of them
ROOM = re.compile(r'(?:#include ")?backup/(\w+)')

root = pathlib.Path(__file__).resolve().parent.parent
against = []
places = collections.defaultdict(set)
functions = collections.defaultdict(dict)  # by name: the headers' results and first parameters
for path in [*root.rglob("*.h"), *root.rglob("*.cpp")]:
    file = path.relative_to(root)
    if file.parts[0] == "build":
        continue
    room = ROOM.match(str(file))
    before = ROOMS[:ROOMS.index(room[1]) + 1] if room and room[1] in ROOMS else []
    scopes = []  # of the open braces: a namespace's name, or nothing
    for line in path.read_text(encoding="utf-8").splitlines():
        if line.startswith("}"):
            scopes.pop()
        if before and (used := ROOM.match(line)) and used[1] not in before:
            against.append(f"{file} uses a later room: {line}")
        found = TYPE.match(line) or (path.suffix == ".h" and CONSTANT.match(line))
        if found and "{" not in scopes:  # that of a namespace without a name
            places["::".join([*filter(None, scopes), found[1]])].add(str(file))
        if path.suffix == ".h" and (found := FUNCTION.match(line)):
            headers = functions["::".join([*filter(None, scopes), found[2]])]
            headers.setdefault(str(file), set()).add((found[1], found[3]))
        if re.match(r"[^\s/#].*\{$|\{$", line):
            scopes.append(line.split()[1] if line.startswith("namespace") else "")

twice = {name: files for name, files in places.items() if len(files) > 1}
for name, headers in functions.items():
    declared = [declaration for header in headers.values() for declaration in header]
    results, types = {result for result, _ in declared}, {first for _, first in declared}
    plain = [first for first in types if not re.match(r"T[A-Z]", first)]
    if len(headers) > 1 and (len(results) > 1 or len(types) < len(declared) or len(plain) > 1):
        twice[name] = headers
for name, files in sorted(twice.items()):
    print(f"{name} is defined twice: {', '.join(sorted(files))}", file=sys.stderr)
print(*against, sep="\n", end="\n" * bool(against), file=sys.stderr)
sys.exit(bool(twice or against))
