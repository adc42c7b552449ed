#!/usr/bin/python3
"""Holds the files of a business year against the authorities' schemas and rules, and against each other.

    judge.py FOLDER

Prints one line for each finding and ends with 1 when there is any. The authorities' files lie beside the project, or
where MERCALO_OFFICIAL says; without them it judges the rest, and ends with 77 when that is sound.
"""
import base64
import os
import subprocess
import sys
import tempfile
import zipfile
from collections import defaultdict
from concurrent.futures import ProcessPoolExecutor
from decimal import Decimal
from pathlib import Path
from xml.etree import ElementTree

import xmlschema
from cryptography.exceptions import InvalidSignature
from cryptography.hazmat.primitives import hashes, serialization
from cryptography.hazmat.primitives.asymmetric import padding

TESTS = Path(__file__).resolve().parents[1]
OFFICIAL = Path(os.environ.get('MERCALO_OFFICIAL', TESTS / '../../shared/official'))
SKIPPED = 77
BYTES_A_READER = 3_000_000
CENT = Decimal('0.01')
MILLIONTH = Decimal('0.000001')

sys.dont_write_bytecode = True
sys.path.insert(0, str(TESTS / 'atcomm/authority'))
import standin  # noqa: E402

# Section: its documents, and their number, date, type and state.
SECTIONS = {
    'SalesInvoices': ('Invoice', 'InvoiceNo', 'InvoiceDate', 'InvoiceType', 'InvoiceStatus'),
    'MovementOfGoods': ('StockMovement', 'DocumentNumber', 'MovementDate', 'MovementType', 'MovementStatus'),
    'WorkingDocuments': ('WorkDocument', 'DocumentNumber', 'WorkDate', 'WorkType', 'WorkStatus'),
    'Payments': ('Payment', 'PaymentRefNo', 'TransactionDate', 'PaymentType', 'PaymentStatus'),
}


def text(element, name):
    return element.findtext('.//{*}' + name, '')


def amount(element, name):
    return sum(Decimal(found.text) for found in element.iterfind('.//{*}' + name))


class Document:
    def __init__(self, section, element):
        self.section, self.element = section, element
        self.number, self.date, self.type, self.state = (text(element, name) for name in SECTIONS[section][1:])

    def __getitem__(self, name):
        return text(self.element, name)


def read_documents(root):
    return [Document(section, element) for section, names in SECTIONS.items()
            for element in root.iterfind(f'.//{{*}}{section}/{{*}}{names[0]}')]


def run(*command):
    return subprocess.run(command, capture_output=True, text=True, errors='replace')


def schema_findings(file, schema):
    lint = run('xmllint', '--noout', '--huge', '--schema', OFFICIAL / schema, file)
    return lint.stderr.splitlines() if lint.returncode else []


def assertion_findings(file, part, parts):
    """Only a slow reader knows the schema's assertions, so each of several takes its share of the documents."""
    root = ElementTree.parse(file).getroot()
    for name, (document, *_) in SECTIONS.items():
        for section in root.iterfind('.//{*}' + name):
            others = {one for i, one in enumerate(section.findall('{*}' + document)) if i % parts != part}
            section[:] = [one for one in section if one not in others]
    schema = xmlschema.XMLSchema11(OFFICIAL / 'saft/SAFTPT1.04_01.xsd')
    return [f'{file.name}: {error.path}: {error.reason}' for error in schema.iter_errors(root)]


def invoice_findings(folder):
    judge = run(sys.executable, TESTS / 'atcomm/einvoice/judgeubl.py', *sorted(folder.glob('ubl/*')))
    return (judge.stdout + judge.stderr).splitlines() if judge.returncode else []


def request_findings(folder):
    schemas = standin.read_schemas()
    findings = []
    for file in sorted(folder.glob('soap/*')):
        request = ElementTree.parse(file).getroot()
        errors = [error.reason for error in schemas[request.tag[1:].split('}')[0]].iter_errors(request)]
        findings += [f'soap/{file.name}: {problem}' for problem in errors + [standin.totals_problem(request)] if problem]
    return findings


def chain_findings(documents, key):
    previous = defaultdict(str)
    for document in documents:
        if document.section == 'Payments':
            continue
        series = document.number.split('/')[0]
        signed = ';'.join([document.date, document['SystemEntryDate'], document.number, document['GrossTotal'],
                           previous[series]])
        try:
            key.verify(base64.b64decode(document['Hash']), signed.encode(), padding.PKCS1v15(), hashes.SHA1())
        except InvalidSignature:
            yield f'{document.number}: its signature does not verify'
        previous[series] = document['Hash']


def total_findings(root, documents):
    for document in documents:
        tax, net, gross = (Decimal(document[name]) for name in ('TaxPayable', 'NetTotal', 'GrossTotal'))
        lines = abs(amount(document.element, 'CreditAmount') - amount(document.element, 'DebitAmount'))
        # The net amount of each rate is rounded for itself.
        rates = {text(line, 'TaxPercentage') for line in document.element.iterfind('{*}Line')}
        if net + tax != gross or abs(lines - net) > CENT / 2 * max(2, len(rates)):
            yield f'{document.number}: its lines are {lines}, its totals {net} + {tax} = {gross}'
        for line in document.element.iterfind('{*}Line[{*}UnitPrice]'):
            price, quantity = Decimal(text(line, 'UnitPrice')), Decimal(text(line, 'Quantity'))
            value = amount(line, 'CreditAmount') + amount(line, 'DebitAmount')
            # The price is rounded too.
            if abs(price * quantity - value) > MILLIONTH * (2 + quantity):
                yield f'{document.number}: {quantity} at {price} is not {value}'
    for name in SECTIONS:
        section = root.find('.//{*}' + name)
        own = [document for document in documents if document.section == name]
        if name == 'MovementOfGoods' or section is None:
            continue
        if int(text(section, 'NumberOfEntries')) != len(own):
            yield f'{name}: it does not count {len(own)} entries'
        for side in ('Debit', 'Credit'):
            lines = sum(amount(one.element, side + 'Amount') for one in own if one.state not in ('A', 'F'))
            if abs(Decimal(text(section, 'Total' + side)) - lines) > CENT:
                yield f'{name}: Total{side} is not {lines}'


def qr_code(pdf):
    with tempfile.TemporaryDirectory() as pages:
        run('pdftoppm', '-r', '150', '-gray', '-l', '1', pdf, pages + '/page')
        code = run('zbarimg', '-q', '--raw', '-Sdisable', '-Sqr.enable', *Path(pages).iterdir()).stdout.strip()
    return dict(field.split(':', 1) for field in code.split('*') if ':' in field)


def print_findings(pdf, code, by_number):
    document = by_number.get(code.get('G'))
    if document is None:
        yield f'pdf/{pdf.name}: no QR code of a document of the audit file'
        return
    expected = {'D': document.type, 'F': document.date.replace('-', ''), 'H': document['ATCUD'],
                'N': document['TaxPayable'], 'O': document['GrossTotal']}
    if document.section != 'Payments':
        expected['Q'] = document['Hash'][0:31:10]
    for field, value in expected.items():
        if code.get(field) != value:
            yield f'pdf/{pdf.name}: {field} is {code.get(field)}, and {value} in the audit file'
    taxes = sum(Decimal(code.get(region + rate, 0)) for region in 'IJK' for rate in '468')
    if taxes != Decimal(code['N']):
        yield f'pdf/{pdf.name}: the VAT of its rates is {taxes}, not {code["N"]}'
    for page in run('pdftotext', pdf, '-').stdout.split('\f')[:-1]:
        if 'ATCUD:' + document['ATCUD'] not in page:
            yield f'pdf/{pdf.name}: a page lacks the ATCUD'


def copy_findings(folder, kind, by_number):
    """A request or an electronic invoice says what the audit file says. Answers the numbers that it has met."""
    met = set()
    for file in sorted(folder.glob(kind + '/*')):
        root = ElementTree.parse(file).getroot()
        if kind == 'ubl':
            number, names = root.findtext('{*}ID'), {'IssueDate': 'InvoiceDate', 'TaxInclusiveAmount': 'GrossTotal'}
        else:
            number = text(root, 'InvoiceNo') or text(root, 'DocumentNumber') or text(root, 'PaymentRefNo')
            names = {name: name for name in ('ATCUD', 'TaxPayable', 'GrossTotal') if text(root, name)}
        if number not in by_number:
            yield f'{kind}/{file.name}: {number} is not in the audit file'
            continue
        met.add(number)
        for own, theirs in names.items():
            if text(root, own) != by_number[number][theirs]:
                yield f'{kind}/{file.name}: {own} is {text(root, own)}, and {by_number[number][theirs]} in the audit file'
    return met


def sample_findings(kind, due, met):
    def kinds(documents):
        return {(one.number.split()[0], one.type) for one in documents if one.state != 'A'}

    if not met:
        yield f'{kind}/ has no documents'
    for code, letters in sorted(kinds(due) - kinds(one for one in due if one.number in met)):
        yield f'{kind}/ has no document of type {code} ({letters})'


def backup_findings(file):
    with zipfile.ZipFile(file) as archive:
        if archive.testzip() or not any(one.filename.endswith('.fbk') and one.file_size for one in archive.infolist()):
            yield f'{file.name}: it holds no whole backup'


def official_judges(folder, pool):
    judged = [pool.submit(schema_findings, folder / 'stock.xml', 'stock/Stock_1_2.xsd'),
              pool.submit(invoice_findings, folder), pool.submit(request_findings, folder)]
    for file in (folder / f'{name}.xml' for name in ('saft', 'monthly', 'transport')):
        judged.append(pool.submit(schema_findings, file, 'saft/SAFTPT1.04_01-xsd10.xsd'))
        parts = 1 + file.stat().st_size // BYTES_A_READER
        judged += [pool.submit(assertion_findings, file, part, parts) for part in range(parts)]
    return judged


def findings(folder):
    with ProcessPoolExecutor() as pool:
        judged = official_judges(folder, pool) if OFFICIAL.exists() else []
        prints = {pdf: pool.submit(qr_code, pdf) for pdf in sorted(folder.glob('pdf/*'))}

        root = ElementTree.parse(folder / 'saft.xml').getroot()
        documents = read_documents(root)
        yield from chain_findings(documents, serialization.load_pem_public_key((folder / 'public.pem').read_bytes()))
        yield from total_findings(root, documents)
        by_number = {document.number: document for document in documents}
        for pdf, code in prints.items():
            yield from print_findings(pdf, code.result(), by_number)
        yield from sample_findings('pdf', documents, {code.result().get('G') for code in prints.values()})
        # Of the receipts, only those under cash VAT are sent.
        for kind, due in (('ubl', [one for one in documents if one.section == 'SalesInvoices']),
                          ('soap', [one for one in documents if one.type != 'RG'])):
            met = yield from copy_findings(folder, kind, by_number)
            yield from sample_findings(kind, due, met)
        yield from backup_findings(folder / 'backup.zbk')
        for result in judged:
            yield from result.result()


def main():
    if len(sys.argv) != 2:
        sys.exit(__doc__)
    found = list(findings(Path(sys.argv[1])))
    print('\n'.join(found[:100]) or 'No findings.')
    if found:
        return 1
    if not OFFICIAL.exists():
        print(f'{OFFICIAL} is not there: the schemas and their rules were skipped.')
        return SKIPPED
    return 0


if __name__ == '__main__':
    sys.exit(main())
