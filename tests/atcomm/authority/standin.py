#!/usr/bin/python3
"""Stands in for the tax authority's web services (invoices, transports, series) and for a time server.

    standin.py FOLDER [--install DATA-FOLDER] [--user 500000000/0007] [--password sesamo123]

It listens on the loopback address with TLS, wants the client certificate, deciphers the login and judges every request
by the service descriptions in MERCALO_OFFICIAL or ../shared/official. It prints what the program needs; --install puts
that into a workstation's data folder. What it has registered is forgotten when it ends. Its numbers, texts and faults
are those of the authority's manuals and of recorded answers.

In FOLDER:
    next         one manner a line; each request takes the first
    always       the manner of requests for which there is no line
    clock        by how many seconds the time server is ahead
    journal.tsv  connection, document number, status, gross total, manner, answered code, message
    requests/    the body of each request

Manners:
    ok           registers, or refuses what is invalid or known already
    refuse CODE  answers with that code, -1 without one; a text may follow it, here and below
    warn TEXT    as ok, and says that instead of its own text
    duplicate    says that it knows the document
    login CODE   refuses the login with that number, 99 without one
    fault CODE   turns the call down with that fault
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
AUTHENTICATION = 'http://autenticacao.portaldasfinancas.gov.pt/services/ValidateCredencialService/2012/11'
# What the operations say of a request that is well formed. Guides and the other documents disagree about logins too.
INVOICE = {'known': (-10, 'O documento já foi registado pelo emitente'),
           'changed': (-3, 'Documento registado com valores diferentes'),
           'cancelled': (-2, 'Anulação de documento registado'),
           'values': (-7, 'Documento inválido por valores anómalos'),
           'issuer': (-16, 'Utilizador não tem permissões para registar documentos com o NIF de emitente indicado')}
WORK = INVOICE | {'known': (-22, INVOICE['known'][1]), 'values': (-20, INVOICE['values'][1])}
PAYMENT = INVOICE | {'known': (-25, INVOICE['known'][1]), 'values': (-23, INVOICE['values'][1])}
TRANSPORT = {'known': (-3, 'Já foi inserido um Documento de Transporte com o número fornecido'),
             'cancelled': (-4, 'Já foi anulado o Documento de Transporte com o número fornecido'),
             'code': (-8, 'O Código AT está preenchido mas não existe Documento de Transporte'),
             'issuer': (-7, 'O NIF do Remetente não corresponde ao NIF do Header do pedido')}
OPERATIONS = {'RegisterInvoiceRequest': INVOICE, 'RegisterWorkRequest': WORK, 'RegisterPaymentRequest': PAYMENT,
              'envioDocumentoTransporteRequestElem': TRANSPORT}
LATE, REPEATED = {TRANSPORTS: 11}, {TRANSPORTS: 13}
TRIES = 3
SUCCESS = 'Operação efetuada com sucesso'
NUMBERS = ('InvoiceNo', 'DocumentNumber', 'PaymentRefNo', 'serie')
STATES = ('InvoiceStatus', 'WorkStatus', 'PaymentStatus', 'MovementStatus')


class Fault(Exception):
    """The service turns the call itself down: a code and a text."""


class LoginRefused(Exception):
    """The authentication service did, before the service saw the request: a number, a text and the tries left."""


def text(element, *names):
    return next((found.text for name in names if (found := element.find('.//{*}' + name)) is not None), '')


def tags(prefix='', **values):
    return ''.join(f'<{prefix}{name}>{escape(str(value))}</{prefix}{name}>'
                   for name, value in values.items() if value != '')


def fault_element(error):
    if isinstance(error, LoginRefused):
        number, message, tries = error.args
        failed = tags(Code=number, Message=message, NumberOfTriesRemaining=tries)
        return ('<S:Fault>' + tags(faultcode='Client.Authentication',
                                   faultstring='Ocorreu um erro na autenticação dos contribuintes.')
                + f'<detail><a:AuthenticationException xmlns:a="{AUTHENTICATION}"><AuthenticationFailed>{failed}'
                '</AuthenticationFailed></a:AuthenticationException></detail></S:Fault>')
    code, message = error.args
    return f'<S:Fault>{tags(faultcode=code, faultstring=message)}</S:Fault>'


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
        self.series = []
        self.tries = TRIES

    def read(self, name):
        return (self.folder / name).read_text().strip() if (self.folder / name).exists() else ''

    def take_manner(self):
        first, _, rest = self.read('next').partition('\n')
        if first:
            (self.folder / 'next').write_text(rest + '\n')
        manner, _, value = (first or self.read('always') or 'ok').partition(' ')
        return manner, value

    def check_login(self, envelope, space):
        try:
            token = envelope.find(f'{{{SOAP}}}Header/{{{SECURITY}}}Security/{{{SECURITY}}}UsernameToken')
            key = self.key.decrypt(base64.b64decode(text(token, 'Nonce')), PKCS1v15())

            def decipher(name):
                padded = Cipher(algorithms.AES(key), modes.ECB()).decryptor().update(base64.b64decode(text(token, name)))
                plain = padding.PKCS7(128).unpadder()
                return (plain.update(padded) + plain.finalize()).decode()
            password, created = decipher('Password'), datetime.fromisoformat(decipher('Created'))
        except (AttributeError, ValueError):
            raise LoginRefused(16, 'Created: Chave de sessão inválida. Não foi possível decifrar o campo Created',
                               -1) from None
        if key in self.session_keys:
            raise LoginRefused(REPEATED.get(space, 12), 'Chave simétrica repetida', -1)
        self.session_keys.add(key)
        if abs((datetime.now(timezone.utc) - created).total_seconds()) > 300:
            raise LoginRefused(LATE.get(space, 10), 'Validade da credencial expirada', -1)
        if self.tries == 0 or (text(token, 'Username'), password) != (self.user, self.password):
            self.refuse_password()
        self.tries = TRIES

    def refuse_password(self):
        self.tries = max(0, self.tries - 1)
        raise LoginRefused(99, 'Erro na validação da senha (Senha errada, acesso suspenso, etc.)', self.tries)

    def check_form(self, element, space):
        if space in self.schemas:
            for error in self.schemas[space].iter_errors(element):
                raise Fault(33, f'Pedido SOAP inválido. {error.path}: {error.reason}'[:250])

    def register(self, request, space, answers):
        """Answers code, message, and the code that the document has."""
        if text(request, 'TaxRegistrationNumber') != self.user.split('/')[0]:
            return *answers['issuer'], ''
        if problem := totals_problem(request):
            return answers['values'][0], f"{answers['values'][1]}: {problem}"[:256], ''
        number, cancels = text(request, *NUMBERS), text(request, *STATES) == 'A'
        known, content = self.registered.get(number, ('', ''))
        if space == TRANSPORTS and number in self.cancelled:
            return *answers['cancelled'], ''
        if space == TRANSPORTS and cancels:
            if not known or text(request, 'ATDocCodeID') != known:
                return *answers['code'], ''
            self.cancelled.add(number)
            return 0, 'Documento registado com sucesso', ''
        if known and space == TRANSPORTS:
            return *answers['known'], known
        if known:
            same = content == ElementTree.tostring(request)
            return *answers['known' if same or answers is not INVOICE else 'cancelled' if cancels else 'changed'], ''
        self.registered[number] = str(next(self.codes)), ElementTree.tostring(request)
        return 0, 'Documento registado com sucesso' if space == TRANSPORTS else SUCCESS, self.registered[number][0]

    def register_series(self, request):
        """Answers code, message and the series concerned."""
        if request.tag.endswith('consultarSeries'):
            found = [series for series in self.series
                     if all(text(request, name) in ('', value) for name, value in series.items())]
            return 2002, 'Consulta efetuada com sucesso.', found
        series = {element.tag: element.text for element in request}
        name = [series[key] for key in ('serie', 'classeDoc', 'tipoDoc')]
        if any([known[key] for key in ('serie', 'classeDoc', 'tipoDoc')] == name for known in self.series):
            return 4001, ('Não foi possível registar a Série. A Série ' + series['serie']
                          + ' indicada para o tipo de documento ' + series['tipoDoc'] + ' já foi registada.'), []
        today = datetime.now()
        if series['dataInicioPrevUtiliz'] < today.date().isoformat():
            return 4049, ('O valor indicado no início previsto de utilização deve ser superior ou igual à data atual do'
                          ' sistema.'), []
        series['codValidacaoSerie'] = 'JF' + str(next(self.codes))[-6:].translate(str.maketrans('01', 'XY'))
        series |= {'dataRegisto': today.date().isoformat(), 'estado': 'A',
                   'dataEstado': today.isoformat(timespec='seconds'), 'nifComunicou': self.user.split('/')[0]}
        self.series.append(series)
        return 2001, ('Série registada com sucesso. O estado ficou ativo e foi atribuído o seguinte código de validação: '
                      + series['codValidacaoSerie']), [series]

    def decide(self, request, space, manner, value):
        answers = OPERATIONS.get(request.tag.partition('}')[2])
        code, _, message = value.partition(' ')
        if manner == 'login':
            if code in ('', '99'):
                self.refuse_password()
            raise LoginRefused(code, message or 'Acesso recusado', -1)
        if manner == 'fault':
            raise Fault(code, message or 'Erro')
        if manner == 'refuse':
            return int(code or -1), message or 'Parâmetro de entrada inválido', ''
        if manner == 'duplicate':
            return *answers['known'], ''
        if manner in ('rubbish', 'hollow', 'drop'):
            return '', '', ''
        self.check_form(request, space)
        return self.register(request, space, answers) if answers else self.register_series(request)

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
            self.check_login(envelope, space)
            code, message, given = self.decide(request, space, manner, value)
            message = value if manner == 'warn' and code == 0 else message
            status, element = 200, answer_element(request, space, code, message, given)
            if code != '' and space in self.schemas:
                self.schemas[space].validate(ElementTree.fromstring(element))
        except ElementTree.ParseError:
            (code, message), status, element = (33, ''), 500, fault_element(Fault(33, 'Pedido SOAP inválido'))
        except (Fault, LoginRefused) as error:
            (code, message), status, element = error.args[:2], 500, fault_element(error)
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
        operation = request.tag.partition('}')[2]
        name = operation + 'Response'
        order = ('serie', 'tipoSerie', 'classeDoc', 'tipoDoc', 'numInicialSeq', 'dataInicioPrevUtiliz',
                 'meioProcessamento', 'numCertSWFatur', 'codValidacaoSerie', 'dataRegisto', 'estado', 'dataEstado',
                 'nifComunicou')
        series = ''.join(f'<infoSerie>{tags(**{key: one[key] for key in order})}</infoSerie>' for one in given)
        result = tags(codResultOper=code, msgResultOper=message[:250])
        inner = f'<{operation}Resp>{series}<infoResultOper>{result}</infoResultOper></{operation}Resp>'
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
