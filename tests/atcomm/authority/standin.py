#!/usr/bin/python3
"""Stands in for the tax authority's web services (invoices, transports, series) and for a time server.

    standin.py FOLDER [--install DATA-FOLDER] [--user 500000000/0007] [--password sesamo123]

It listens on the loopback address with TLS, wants the client certificate, deciphers the login and judges every request
by the service descriptions in MERCALO_OFFICIAL or ../shared/official. It prints what the program needs; --install puts
that into a workstation's data folder. What it has registered is forgotten when it ends.

In FOLDER:
    next         one manner a line; each request takes the first
    always       the manner of requests for which there is no line
    clock        by how many seconds the time server is ahead
    journal.tsv  connection, document number, status, gross total, manner, answered code, message
    requests/    the body of each request

Manners:
    ok           registers, or refuses what is invalid or known already
    refuse CODE  answers with that code, -1 without one
    duplicate    says that it knows the document
    login        refuses the login
    rubbish      a page that is no XML
    hollow       a success that lacks what it should say
    drop         closes the connection without registering
    cut          registers, and closes the connection in the middle of the answer
    silence      registers, and never answers
    slow SECONDS as ok, after that time
"""

import argparse
import base64
import configparser
import itertools
import os
import shutil
import socket
import ssl
import struct
import subprocess
import threading
import time
from datetime import datetime, timezone
from decimal import Decimal
from http.server import BaseHTTPRequestHandler, ThreadingHTTPServer
from pathlib import Path
from xml.dom import minidom
from xml.etree import ElementTree
from xml.sax.saxutils import escape

import xmlschema
from cryptography.hazmat.primitives import padding, serialization
from cryptography.hazmat.primitives.asymmetric.padding import PKCS1v15
from cryptography.hazmat.primitives.ciphers import Cipher, algorithms, modes

SOAP = 'http://schemas.xmlsoap.org/soap/envelope/'
SECURITY = 'http://schemas.xmlsoap.org/ws/2002/12/secext'
DOCUMENTS = 'http://factemi.at.min_financas.pt/documents'
TRANSPORTS = 'https://servicos.portaldasfinancas.gov.pt/sgdtws/documentosTransporte/'
SERIES = 'http://at.gov.pt/'
# By the name of its setting: path, namespace, SOAP action, description.
SERVICES = {
    'Faturas': ('/fatcorews/ws/', DOCUMENTS, '', 'Fatcorews.wsdl'),
    'Transportes': ('/sgdtws/documentosTransporte', TRANSPORTS, TRANSPORTS, 'documentosTransporte.wsdl'),
    'Series': ('/SeriesWSService', SERIES, '', 'SeriesWSService.wsdl'),
}
NUMBERS = ('InvoiceNo', 'DocumentNumber', 'PaymentRefNo', 'serie')
STATES = ('InvoiceStatus', 'WorkStatus', 'PaymentStatus', 'MovementStatus')


class Fault(Exception):
    """The call itself is refused: a code and a text."""


def text(element, *names):
    return next((found.text for name in names if (found := element.find('.//{*}' + name)) is not None), '')


def tags(prefix='', **values):
    return ''.join(f'<{prefix}{name}>{escape(str(value))}</{prefix}{name}>'
                   for name, value in values.items() if value != '')


def schema_of(description):
    """The schema inside it, with the prefixes that it declares around that."""
    document = minidom.parse(str(description))
    schema = document.getElementsByTagNameNS('http://www.w3.org/2001/XMLSchema', 'schema')[0]
    for name, value in document.documentElement.attributes.items():
        if name.startswith('xmlns:') and not schema.hasAttribute(name):
            schema.setAttribute(name, value)
    return xmlschema.XMLSchema(schema.toxml())


def read_schemas():
    beside = Path(__file__).parent / '../../../../shared/official'
    folder = Path(os.environ.get('MERCALO_OFFICIAL', beside)) / 'at-services'
    if not folder.exists():
        print(f'{folder} is not there: requests are not judged by the descriptions.')
        return {}
    return {space: schema_of(folder / name) for _, space, _, name in SERVICES.values()}


def make_certificates(folder):
    for name in ('server', 'authority', 'client'):
        if not (folder / f'{name}.pem').exists():
            subprocess.run(['openssl', 'req', '-x509', '-newkey', 'rsa:2048', '-nodes', '-days', '3650', '-subj',
                            f'/CN={name}', '-addext', 'subjectAltName=IP:127.0.0.1', '-keyout', f'{name}.key', '-out',
                            f'{name}.pem'], cwd=folder, check=True, capture_output=True)
    shutil.copy(folder / 'authority.pem', folder / 'at-publica.pem')
    (folder / 'at-cliente.pem').write_text((folder / 'client.pem').read_text() + (folder / 'client.key').read_text())


def totals_problem(request):
    summaries = request.findall('.//{*}LineSummary')
    if not summaries:
        return ''
    tax, net, gross = (Decimal(text(request, name)) for name in ('TaxPayable', 'NetTotal', 'GrossTotal'))
    lines = sum(Decimal(text(line, 'Amount')) * (1 if text(line, 'DebitCreditIndicator') == 'C' else -1)
                for line in summaries)
    # Each summary is rounded for itself.
    adds_up = net + tax == gross and abs(abs(lines) - net) <= Decimal('0.01') * len(summaries)
    return '' if adds_up else f'As linhas somam {lines} e o documento diz {net} + {tax} = {gross}.'


class Authority:
    def __init__(self, folder, user, password):
        self.folder, self.user, self.password = folder, user, password
        self.schemas = read_schemas()
        self.key = serialization.load_pem_private_key((folder / 'authority.key').read_bytes(), None)
        self.lock = threading.Lock()
        self.requests = itertools.count(1)
        self.connections = itertools.count(1)
        self.codes = itertools.count(1000000001)
        self.session_keys = set()
        self.registered = {}
        self.cancelled = set()

    def read(self, name):
        return (self.folder / name).read_text().strip() if (self.folder / name).exists() else ''

    def take_manner(self):
        first, _, rest = self.read('next').partition('\n')
        if first:
            (self.folder / 'next').write_text(rest + '\n')
        manner, _, value = (first or self.read('always') or 'ok').partition(' ')
        return manner, value

    def check_login(self, envelope):
        try:
            token = envelope.find(f'{{{SOAP}}}Header/{{{SECURITY}}}Security/{{{SECURITY}}}UsernameToken')
            key = self.key.decrypt(base64.b64decode(text(token, 'Nonce')), PKCS1v15())

            def decipher(name):
                padded = Cipher(algorithms.AES(key), modes.ECB()).decryptor().update(base64.b64decode(text(token, name)))
                plain = padding.PKCS7(128).unpadder()
                return (plain.update(padded) + plain.finalize()).decode()
            password, created = decipher('Password'), datetime.fromisoformat(decipher('Created'))
        except (AttributeError, ValueError):
            raise Fault(8, 'Cifra da chave pública inválida.') from None
        if key in self.session_keys:
            raise Fault(12, 'Chave simétrica repetida.')
        self.session_keys.add(key)
        if abs((datetime.now(timezone.utc) - created).total_seconds()) > 300:
            raise Fault(10, 'Validade da credencial expirada.')
        if (text(token, 'Username'), password) != (self.user, self.password):
            raise Fault(99, 'Utilizador ou senha errados.')

    def problem_of(self, request, space):
        if space in self.schemas:
            for error in self.schemas[space].iter_errors(request):
                return f'{error.path}: {error.reason}'
        if text(request, 'TaxRegistrationNumber') not in ('', self.user.split('/')[0]):
            return 'O NIF do emitente não é o do utilizador.'
        return totals_problem(request)

    def register(self, request, space):
        """Answers code, message, and the code that the document has."""
        if problem := self.problem_of(request, space):
            return -1, problem[:256], ''
        number = text(request, *NUMBERS) + text(request, 'tipoDoc')
        known = self.registered.get(number, '')
        if space == TRANSPORTS and text(request, 'MovementStatus') == 'A' and number not in self.cancelled:
            if not known or text(request, 'ATDocCodeID') != known:
                return -1, 'Não há documento de transporte com esse código.', ''
            self.cancelled.add(number)
            return 0, 'OK', ''
        if known:
            return -3, 'Documento duplicado.', known
        self.registered[number] = str(next(self.codes))
        return 0, 'OK', self.registered[number]

    def decide(self, request, space, manner, value):
        if manner == 'login':
            raise Fault(99, 'Acesso suspenso.')
        if manner == 'refuse':
            return int(value or -1), 'Parâmetro de entrada inválido.', ''
        if manner == 'duplicate':
            return -3, 'Documento duplicado.', ''
        if manner in ('rubbish', 'hollow', 'drop'):
            return '', '', ''
        return self.register(request, space)

    def serve(self, connection, path, action, posted):
        """Answers the manner, its value, the HTTP status and the element for the SOAP body."""
        manner, value = self.take_manner()
        request = ElementTree.Element('none')
        try:
            envelope = ElementTree.fromstring(posted)
            request = envelope.find(f'{{{SOAP}}}Body')[0]
            space = request.tag[1:].partition('}')[0]
            if (path, space, action) not in [(p, s, f'"{a}"') for p, s, a, _ in SERVICES.values()]:
                raise Fault(33, 'Pedido SOAP inválido.')
            self.check_login(envelope)
            code, message, given = self.decide(request, space, manner, value)
            status, element = 200, answer_element(request, space, code, message, given)
        except (Fault, ElementTree.ParseError) as error:
            code, message = error.args if isinstance(error, Fault) else (33, 'Pedido SOAP inválido.')
            status, element = 500, f'<S:Fault>{tags(faultcode=code, faultstring=message)}</S:Fault>'
        body = posted.partition(b'<S:Body>')[2].rpartition(b'</S:Body>')[0]
        (self.folder / f'requests/{next(self.requests):05}.xml').write_bytes(body)
        with open(self.folder / 'journal.tsv', 'a') as journal:
            print(connection, text(request, *NUMBERS), text(request, *STATES), text(request, 'GrossTotal'), manner, code,
                  ' '.join(message.split()), sep='\t', file=journal)
        return manner, value, status, element


def answer_element(request, space, code, message, given):
    if space == DOCUMENTS:
        name = request.tag.partition('}')[2].replace('Request', 'Response')
        now = datetime.now().isoformat(timespec='seconds')
        inner = f"<a:Response>{tags('a:', CodigoResposta=code, Mensagem=message, DataOperacao=now)}</a:Response>"
    elif space == TRANSPORTS:
        name = 'envioDocumentoTransporteResponseElem'
        inner = (f'<ResponseStatus>{tags(ReturnCode=code or 0, ReturnMessage=message)}</ResponseStatus>'
                 + tags(DocumentNumber=text(request, 'DocumentNumber'), ATDocCodeID=given))
    else:
        name = 'registarSerieResponse'
        validation = 'JF' + given[-6:].translate(str.maketrans('01', 'XY'))
        series = f'<infoSerie>{tags(codValidacaoSerie=validation)}</infoSerie>' if code == 0 else ''
        result = tags(codResultOper=2001 if code == 0 else 4001, msgResultOper=message)
        inner = f'<registarSerieResp>{series}<infoResultOper>{result}</infoResultOper></registarSerieResp>'
    return f'<a:{name} xmlns:a="{space}">{inner}</a:{name}>'


class Handler(BaseHTTPRequestHandler):
    protocol_version = 'HTTP/1.1'
    disable_nagle_algorithm = True
    number = 0

    def do_POST(self):
        authority = self.server.authority
        posted = self.rfile.read(int(self.headers['Content-Length']))
        with authority.lock:
            self.number = self.number or next(authority.connections)
            manner, value, status, element = authority.serve(self.number, self.path, self.headers['SOAPAction'], posted)
        page = f'<S:Envelope xmlns:S="{SOAP}"><S:Body>{element}</S:Body></S:Envelope>'.encode()
        if manner == 'rubbish':
            page = b'<html><body>Em manuten\xe7\xe3o<br>\x00'
        if manner == 'slow':
            time.sleep(float(value))
        if manner == 'silence':
            self.rfile.read()
        self.close_connection = manner in ('drop', 'cut', 'silence')
        if manner not in ('drop', 'silence'):
            self.send_response(status)
            self.send_header('Content-Type', 'text/xml; charset=utf-8')
            self.send_header('Content-Length', str(len(page)))
            self.end_headers()
            self.wfile.write(page[:-20] if manner == 'cut' else page)

    def log_message(self, *_):
        pass


def tell_time(clock, authority):
    while True:
        _, asker = clock.recvfrom(512)
        since_1900 = int(time.time()) + 2208988800 + int(authority.read('clock') or 0)
        clock.sendto(struct.pack('!BB38xI4x', 0x24, 2, since_1900 % 2**32), asker)


def install(folder, data, settings):
    (data / 'chaves').mkdir(0o700, parents=True, exist_ok=True)
    for name in ('at-publica.pem', 'at-cliente.pem'):
        shutil.copy(folder / name, data / 'chaves')
    ini = configparser.RawConfigParser(delimiters='=')
    ini.optionxform = str
    ini.read(data / 'settings.ini')
    ini.read_dict({'AT': settings})
    with open(data / 'settings.ini', 'w') as file:
        ini.write(file, space_around_delimiters=False)


def main():
    parser = argparse.ArgumentParser(description=__doc__, formatter_class=argparse.RawDescriptionHelpFormatter)
    parser.add_argument('folder', type=lambda path: Path(path).resolve())
    parser.add_argument('--install', type=Path)
    parser.add_argument('--user', default='500000000/0007')
    parser.add_argument('--password', default='sesamo123')
    options = parser.parse_args()
    folder = options.folder
    (folder / 'requests').mkdir(parents=True, exist_ok=True)
    make_certificates(folder)

    tls = ssl.SSLContext(ssl.PROTOCOL_TLS_SERVER)
    tls.load_cert_chain(folder / 'server.pem', folder / 'server.key')
    tls.load_verify_locations(folder / 'client.pem')
    tls.verify_mode = ssl.CERT_REQUIRED
    server = ThreadingHTTPServer(('127.0.0.1', 0), Handler)
    server.socket = tls.wrap_socket(server.socket, server_side=True)
    server.authority = Authority(folder, options.user, options.password)
    clock = socket.socket(type=socket.SOCK_DGRAM)
    clock.bind(('127.0.0.1', 0))
    threading.Thread(target=tell_time, args=(clock, server.authority), daemon=True).start()

    settings = {name: f'https://127.0.0.1:{server.server_port}{service[0]}' for name, service in SERVICES.items()}
    settings['Relogio1'] = settings['Relogio2'] = f'127.0.0.1:{clock.getsockname()[1]}'
    if options.install:
        install(folder, options.install, settings)
    print('settings.ini:\n[AT]', *(f'{name}={value}' for name, value in settings.items()), sep='\n')
    print(f'Into the folder "chaves": {folder}/at-publica.pem {folder}/at-cliente.pem')
    print(f'Start the program with SSL_CERT_FILE={folder}/server.pem')
    print(f'Tax number/sub-user {options.user}, password {options.password}\nready', flush=True)
    server.serve_forever()


if __name__ == '__main__':
    main()
