#!/usr/bin/env python3
"""Judges electronic invoices by the UBL 2.1 schema, CIUS-PT and EN 16931.

    judgeubl.py FILE...

Prints one line for each finding and ends with 1 when there is any. Many files in one call take little longer than one.
The authorities' files lie beside the project, or where MERCALO_OFFICIAL says.
"""
import os
import re
import shutil
import subprocess
import sys
import tempfile
from pathlib import Path
from xml.etree import ElementTree

RULES = Path(os.environ.get("MERCALO_OFFICIAL", Path(__file__).resolve().parents[4] / "shared/official")) / "ubl"
SAXON = ["java", "-cp", "/usr/share/java/Saxon-HE.jar", "net.sf.saxon.Transform"]
REPORT = "{http://purl.oclc.org/dsdl/svrl}"
# What CIUS-PT allows and the European rules refuse: national codes, more decimals, a scheme on document ids.
NATIONAL = re.compile(r"BR-CL-\d+|BR-DEC-(19|23)|UBL-DT-01|UBL-SR-43|UBL-CR-(665|666|673)")


def schema_finding(file):
    root = "CreditNote" if b"<CreditNote" in file.read_bytes() else "Invoice"
    run = subprocess.run(["xmllint", "--noout", "--huge", "--schema", RULES / f"maindoc/UBL-{root}-2.1.xsd", file],
                         capture_output=True, text=True, errors="replace")
    return run.stderr.strip() if run.returncode else None


def rule_findings(files, stylesheet):
    """Yields the file, the rule and its text."""
    with tempfile.TemporaryDirectory() as given, tempfile.TemporaryDirectory() as reports:
        for place, file in enumerate(files):
            shutil.copy(file, f"{given}/{place}.xml")
        subprocess.run(SAXON + [f"-s:{given}", f"-o:{reports}", f"-xsl:{RULES / stylesheet}"], check=True)
        for place, file in enumerate(files):
            for entry in ElementTree.parse(f"{reports}/{place}.xml").iter():
                if entry.tag in (REPORT + "failed-assert", REPORT + "successful-report"):
                    yield file, entry.get("id", ""), " ".join("".join(entry.itertext()).split())


def findings(files):
    valid = []
    for file in files:
        if finding := schema_finding(file):
            yield finding
        else:
            valid.append(file)
    if not valid:
        return
    for file, rule, text in rule_findings(valid, "urn_feap.gov.pt_CIUS-PT_2.1.1.xslt"):
        yield f"{file.name}: CIUS-PT {rule}: {text}"
    for file, rule, text in rule_findings(valid, "EN16931-UBL-validation.xslt"):
        if not NATIONAL.fullmatch(rule):
            yield f"{file.name}: EN 16931 {rule}: {text}"


if __name__ == "__main__":
    if len(sys.argv) < 2:
        sys.exit(__doc__)
    found = list(findings([Path(name) for name in sys.argv[1:]]))
    print("\n".join(found) or "No findings.")
    sys.exit(1 if found else 0)
