#!/usr/bin/env python3
"""No start ends without a word, whatever a power cut or a failing disk has torn.

For each table that the start reads, this spoils a page of its rows and one of each index, and starts the real program,
which has to show a window.
    tests/tornstart.py PROGRAM
"""
import os
import random
import re
import shutil
import struct
import subprocess
import sys
import tempfile
from concurrent.futures import ThreadPoolExecutor
from pathlib import Path

TABLES = """APP_PROPS APP_PROPS_HUGE CHAVES_SELO CHAVES_SUPERVISOR CONFIG_IMPR_CAB DOC_SERIES EMPRESA LOG_ADM MODOPAG
    TIPOS_DOCUMENTO USERS ZOR""".split()
PAGE_SIZE, ROWS, INDEX = 4096, 5, 7

program = Path(sys.argv[1]).resolve()


def start(home: Path) -> str:
    """What is wrong with it; nothing when a window stood."""
    (home / 'run').mkdir(mode=0o700, parents=True, exist_ok=True)
    variables = {'HOME': home, 'XDG_RUNTIME_DIR': home / 'run', 'TMPDIR': home / 'run', 'MERCALO_DATA': home / 'data',
                 'QT_QPA_PLATFORM': 'offscreen', 'LC_ALL': 'C.UTF-8'}
    try:
        end = subprocess.run([program, '--quit-when-ready'], env=os.environ | {k: str(v) for k, v in variables.items()},
                             capture_output=True, text=True, errors='replace', timeout=180)
    except subprocess.TimeoutExpired:
        return 'no window after three minutes'
    return f'it ended with {end.returncode}: {end.stderr[-500:]}' if end.returncode else ''


def pages(database: Path):
    """The first page of each table's rows, and of each of its indexes."""
    names = subprocess.run(['isql-fb', '-q', '-user', 'SYSDBA', database], capture_output=True, text=True, check=True,
                           input="SELECT 'T ' || RDB$RELATION_ID || ' ' || RDB$RELATION_NAME FROM RDB$RELATIONS;").stdout
    tables = {int(number): name for number, name in re.findall(r'T (\d+) (\S+)', names) if name in TABLES}
    assert len(tables) == len(TABLES), tables
    content, found = database.read_bytes(), {}
    for page in range(1, len(content) // PAGE_SIZE):
        head = content[page * PAGE_SIZE:page * PAGE_SIZE + 40]
        if head[0] == ROWS and (table := struct.unpack_from('<H', head, 20)[0]) in tables:
            found.setdefault((tables[table], 'rows'), page)
        if head[0] == INDEX and (table := struct.unpack_from('<H', head, 28)[0]) in tables:
            found.setdefault((tables[table], f'index {head[32]}'), page)
    return found


def torn_start(sound: Path, what, page: int) -> str:
    shop = sound.with_name(f'page{page}')
    shutil.copytree(sound, shop)
    with open(shop / 'data/mercalo.fdb', 'r+b') as database:
        database.seek(page * PAGE_SIZE + 34)
        database.write(random.Random(page).randbytes(966))
    fault = start(shop)
    shutil.rmtree(shop)
    return fault and f'{" ".join(what)} torn: {fault}'


with tempfile.TemporaryDirectory() as folder:
    sound = Path(folder) / 'sound'
    if fault := start(sound):
        sys.exit(fault)
    torn = pages(sound / 'data/mercalo.fdb')
    with ThreadPoolExecutor(os.cpu_count()) as starts:
        faults = [fault for fault in starts.map(lambda case: torn_start(sound, *case), torn.items()) if fault]
    print('\n'.join(faults) or f'{len(torn)} starts with a torn page: each shows a window.')
    sys.exit(bool(faults))
