#!/usr/bin/python3
"""Stands in for the maker's support server, on the loopback address.

It shares no code with the program: Serpent is Nettle's, the zlib format is libdeflate's.
FOLDER is the program's data folder, into which "serve" writes Contact.inf.

  standin.py FOLDER serve [CERTIFICATE KEY]   runs until it is ended; with https when given both
  standin.py FOLDER list                      the requests and the calls so far, as JSON
  standin.py FOLDER save N TARGET             writes the text and the attachments of a request into a folder
  standin.py FOLDER working N                 support is at it
  standin.py FOLDER answer N TEXT [FILE...]   answers and closes; a TEXT that names an .rtf file sends that
  standin.py FOLDER archive N FILE            the answer's attachments are this file, whatever it holds
  standin.py FOLDER validate N                answers with the request's templates, validated
  standin.py FOLDER key                       what settings.ini needs as ChaveModelos, under [Produtor], to believe it
  standin.py FOLDER add SUBJECT               a request from another installation of the customer
  standin.py FOLDER forget N
  standin.py FOLDER set NAME VALUE            limit (megabytes), probe (the text of cgiserver.txt), phrase,
                                              or the name of a field that all answers then give this value
  standin.py FOLDER fault FUNCTION KIND       its next call goes wrong: error, odd, rubbish, damaged, bomb,
                                              endless, drip, hangup or 500
"""

import base64
import configparser
import ctypes
import hashlib
import http.client
import http.server
import io
import json
import os
import pathlib
import re
import secrets
import ssl
import sys
import time
import urllib.parse
import zipfile

from cryptography.hazmat.primitives.asymmetric.ed25519 import Ed25519PrivateKey
from cryptography.hazmat.primitives.serialization import Encoding, PublicFormat

nettle = ctypes.CDLL("libnettle.so.8")
deflate = ctypes.CDLL("libdeflate.so.0")
deflate.libdeflate_alloc_compressor.restype = deflate.libdeflate_alloc_decompressor.restype = ctypes.c_void_p
Size = ctypes.c_size_t


def pack(data):
    packer = ctypes.c_void_p(deflate.libdeflate_alloc_compressor(6))
    out = ctypes.create_string_buffer(len(data) + len(data) // 100 + 100)
    size = deflate.libdeflate_zlib_compress(packer, data, Size(len(data)), out, Size(len(out)))
    deflate.libdeflate_free_compressor(packer)
    return out.raw[:size]


def unpack(stream):
    too_small = 3
    unpacker = ctypes.c_void_p(deflate.libdeflate_alloc_decompressor())
    room, size, outcome = len(stream) + 1000, Size(), too_small
    while outcome == too_small:
        room *= 4
        out = ctypes.create_string_buffer(room)
        outcome = deflate.libdeflate_zlib_decompress(unpacker, stream, Size(len(stream)), out, Size(room),
                                                     ctypes.byref(size))
    deflate.libdeflate_free_decompressor(unpacker)
    assert outcome == 0, "not a zlib stream"
    return out.raw[:size.value]


def serpent(phrase, data, deciphering):
    schedule, block = ctypes.create_string_buffer(33 * 16), ctypes.create_string_buffer(16)
    nettle.nettle_serpent_set_key(schedule, Size(20), hashlib.sha1(phrase).digest())
    nettle.nettle_serpent_encrypt(schedule, Size(16), block, bytes(16))
    register, out = block.raw, bytearray()
    for byte in data:
        nettle.nettle_serpent_encrypt(schedule, Size(16), block, register)
        out.append(byte ^ block.raw[0])
        register = register[1:] + bytes([byte if deciphering else out[-1]])
    return bytes(out)


def b64(data):
    return base64.b64encode(data if isinstance(data, bytes) else str(data).encode("cp1252")).decode()


def unb64(text):
    return base64.b64decode(text, validate=True)


def hide(phrase, value):
    plain = str(value).encode("cp1252")
    return b64(b64(serpent(phrase, plain, False)) if phrase else plain)


def reveal(phrase, value):
    return serpent(phrase, unb64(unb64(value)), True).decode("cp1252")


def result(word, detail=""):
    return {"RESULT": {"RESULT": b64(word), "MSG": b64("Recusado." if word == "ERROR" else ""), "OMSG": b64(detail)}}


def rich_text(text):
    if text.endswith(".rtf"):
        return pack(pathlib.Path(text).read_bytes())
    escaped = "".join(c if c.isascii() and c not in "\\{}" else "\\'%02x" % c.encode("cp1252")[0] for c in text)
    return pack((r"{\rtf1\ansi{\fonttbl{\f0 Verdana;}}\f0\fs18 " + escaped + r"\par}").encode())


def zipped(files):
    archive = io.BytesIO()
    with zipfile.ZipFile(archive, "w", zipfile.ZIP_DEFLATED) as writer:
        for name, content in files.items():
            writer.writestr(name, content)
    return archive.getvalue()


def unzipped(archive):
    reader = zipfile.ZipFile(io.BytesIO(archive))
    return {name: reader.read(name) for name in reader.namelist()}


def row_text(row, left_out):
    text = b""
    for name in sorted(set(row) - set(left_out.split())):
        if re.search(r"MARGEM_|_ALT$|COLS_ESP|^CID_(ESQ|TOP|LARG)$", name):
            value = b"%.2f" % row[name]
        else:
            value = unb64(row[name]) if name == "CID_IMAGEM" else str(row[name]).encode()
        text += b"%s=%d:%s\n" % (name.encode(), len(value), value)
    return text


def validated(template, key):
    tables = unzipped(template)
    header = json.loads(tables["CI_CAB.DB"])[0]
    printed, own = dict(header), "CIC_SAIDA"
    if header["CIC_TIPO"] == "GT":
        printed["CIC_TPPAPEL"], own = int(header["CIC_TPPAPEL"] != 0), "CIC_ORIENTACAO"
    head = row_text(printed, "CIC_ID CIC_ID_EMPRESA CIC_SUBTIPO CIC_ORDEM CIC_DESCRICAO CIC_ACTIVO CIC_EDITAVEL "
                    "CIC_IMPRESSORA CIC_COPIAS CIC_PREVER CIC_DOC_ENCAD CIC_DOC_CHK CIC_DOC_CHK_CTRL " + own)
    items = sorted(row_text(item, "CID_ID") for item in json.loads(tables["CI_DET.DB"]))
    digest = hashlib.sha256(head + b"".join(items)).hexdigest()
    header["CIC_DOC_CHK"] = b64(key.sign(b"modelo " + digest.encode()))
    return zipped({**tables, "CI_CAB.DB": json.dumps([header])})


def now():
    return time.strftime("%d%m%Y%H%M%S")


class Desk:
    """What the people of support do: the commands of this script."""

    def __init__(self):
        self.requests, self.sent, self.returned, self.faults, self.calls = {}, {}, {}, {}, []
        self.last = 1000
        self.maker = Ed25519PrivateKey.generate()
        self.settings = {"limit": "40", "probe": "ONLINE", "phrase": secrets.token_urlsafe(12) + "ç"}

    def register(self, fields):
        self.last += 1
        number = str(self.last)
        self.requests[number] = {**fields, "SUP_REQUEST_ID": number, "SUP_REGIST_DATE": now(), "SUP_REPLY_STATE": 0}
        return self.requests[number]

    def list(self):
        shown = [{name: value for name, value in request.items() if name not in ("SUP_DESCR", "SUP_REPLY_MSG")}
                 for request in self.requests.values()]
        return json.dumps({"requests": shown, "calls": self.calls}, indent=1, ensure_ascii=False)

    def save(self, number, target):
        os.makedirs(target, exist_ok=True)
        files = unzipped(self.sent[number]) if number in self.sent else {}
        for name, content in {**files, "texto.rtf": unpack(unb64(self.requests[number]["SUP_DESCR"]))}.items():
            pathlib.Path(target, os.path.basename(name)).write_bytes(content)

    def working(self, number):
        self.requests[number]["SUP_REPLY_STATE"] = 2

    def answer(self, number, text, *files):
        self.requests[number].update(SUP_REPLY_STATE=1, SUP_REPLY_DATE=now(), SUP_REPLY_MSG=b64(rich_text(text)))
        if files:
            self.returned[number] = zipped({os.path.basename(file): pathlib.Path(file).read_bytes() for file in files})

    def archive(self, number, file):
        self.returned[number] = pathlib.Path(file).read_bytes()

    def validate(self, number):
        self.returned[number] = zipped({name: validated(file, self.maker)
                                        for name, file in unzipped(self.sent[number]).items()})
        self.answer(number, "Seguem os modelos validados.")

    def key(self):
        return b64(self.maker.public_key().public_bytes(Encoding.Raw, PublicFormat.Raw))

    def add(self, subject):
        return self.register({"SUP_OPER_TYPE": 3, "SUP_SUBJECT": subject,
                              "SUP_DESCR": b64(rich_text(subject))})["SUP_REQUEST_ID"]

    def forget(self, number):
        del self.requests[number]

    def set(self, name, value):
        self.settings[name] = value

    def fault(self, function, kind):
        self.faults[function] = kind


desk = Desk()
sessions = {}


def operate(function, fields, file):
    """The fields of the answer; None for a request that is not known."""
    if function == "PREPEDIDO":
        return {"SUP_ANNEXES_MAXSIZE": desk.settings["limit"]}
    if function == "PEDIDO":
        request = desk.register(fields)
        return {name: request[name] for name in ("SUP_REQUEST_ID", "SUP_REGIST_DATE")}
    if function == "GETLSTPEDIDOS":
        return {"SUP_LSTPEDIDOS": b64("".join(number + "\r\n" for number in desk.requests))}
    if function == "GETLSTPEDSTATUS":
        lines = (f"{number}={request['SUP_REPLY_STATE']}\r\n" for number, request in desk.requests.items())
        return {"SUP_LSTPEDSTATUS": b64("".join(lines))}
    number = fields["SUP_REQUEST_ID"]
    if number not in desk.requests:
        return None
    if function == "SNDPEDANX":
        desk.sent[number] = file
    if function not in ("RESPOSTA", "GETPEDIDO"):
        return {}
    wanted = {name: value for name, value in desk.requests[number].items() if function == "GETPEDIDO" or "REPLY" in name}
    attached = (1 if function == "RESPOSTA" else 2) if number in desk.returned else 0
    return {**wanted, "SUP_ANNEXES_SN": int(number in desk.sent), "SUP_REPLY_ANNEXES_SN": attached}


def select(message, client, server):
    """Any table has the same two rows, and is named after what was asked."""
    name = "|".join(reveal(client, message["SELECT"][part]) for part in ("TABLE", "FIELDS", "WHERE", "ORDER"))
    types = {"N": "ftInteger", "NOME": "ftString", "VALOR": "ftCurrency", "DIA": "ftDate", "FOTO": "ftBlob"}
    head = {"DataSetName": name, "Fields": ";".join(types), "DataSetCount": 2, "IndexFields": "N",
            **{field + "_T": kind for field, kind in types.items()}}
    rows = [(7, "Évora", "12,5", "01-02-2024", b"\0\1"), (3, "Faro", "0", "", b"")]
    records = {f"Record_{count}": {field: b64(value) if field == "FOTO" else hide(server, value)
                                   for field, value in zip(types, row)} for count, row in enumerate(rows, 1)}
    return {"DataSet": {part: hide(server, value) for part, value in head.items()}, "Records": records, **result("OK")}


def respond(function, message, file):
    """The answer, and the file that goes with it."""
    if function == "GENKEYS":
        session, server = str(len(desk.calls)), desk.settings["phrase"].encode("cp1252")
        sessions[session] = unb64(message["P_CLIENTE"]["P_CLIENTE"]), server
        return {"GENKEYS": {"FP_SERVER": b64(server), "ID_SESSAO": hide(server, session)}, **result("OK")}, None
    if function == "DELKEYS":
        del sessions[unb64(message["ID_SESSAO"]["ID_SESSAO"]).decode()]
        return result("OK"), None
    client, server = sessions[unb64(message["METHOD"]["ID_SESSAO"]).decode()]
    if function == "SELECT":
        return select(message, client, server), None
    assert unb64(message["METHOD"]["METHOD"]) == b"SERVICO_ONLINE"
    records = message["Records"]
    fields = {name: reveal(client, records[name]) for name in reveal(client, records["Fields"]).split(";")}
    answer = operate(function, fields, file)
    if answer is None:
        return result("ERROR", "SUP_REQUEST_ID"), None
    answer = {name: desk.settings.get(name, value) for name, value in answer.items()}
    answer["Fields"] = ";".join(answer)
    file = desk.returned.get(fields["SUP_REQUEST_ID"]) if function == "GETPEDANX" else None
    return {"Records": {name: hide(server, value) for name, value in answer.items()}, **result("OK")}, file


def read_call(body):
    if not body.startswith(b"-----"):
        return json.loads(body), None
    line = body[:body.index(b"\r\n")]
    assert re.fullmatch(rb"-{10}\d{15}", line) and body.endswith(line + b"--\r\n")
    parts = {}
    for part in body.split(line)[1:-1]:
        head, content = part.split(b"\r\n\r\n", 1)
        parts[re.search(rb'form-data; name="(\w+)"', head)[1]] = content[:-2]
    return json.loads(unb64(parts[b"json"])), parts.get(b"ficheiro")


def with_file(text, file):
    line = b"----------" + secrets.token_hex(8).encode()
    part = line + b"\r\nContent-Disposition: form-data; name="
    return (part + b'"json"\r\n\r\n' + b64(text).encode() + b"\r\n" + part + b'"ficheiro"; filename="a.zip"\r\n'
            + b"Content-Type: application/zip\r\n\r\n" + file + b"\r\n" + line + b"--\r\n")


class Handler(http.server.BaseHTTPRequestHandler):
    protocol_version = "HTTP/1.1"

    def log_message(self, *_):
        pass

    def send(self, body, kind="application/gzip", status=200):
        self.send_response(status)
        self.send_header("Content-Type", kind)
        self.send_header("Connection", "close")
        if body is not None:
            self.send_header("Content-Length", len(body))
        self.end_headers()
        self.wfile.write(body or b"")

    def do_GET(self):
        self.send(desk.settings["probe"].encode(), "text/plain", 200 if self.path == "/cgiserver.txt" else 404)

    def do_POST(self):
        body = self.rfile.read(int(self.headers["Content-Length"]))
        if self.path == "/desk":
            command, *arguments = json.loads(body)
            return self.send((getattr(desk, command)(*arguments) or "").encode(), "text/plain")
        assert self.headers["Content-Type"] == "application/gzip" and self.headers["Content-Encoding"] == "gzip"
        message, file = read_call(unpack(body))
        function = unb64(message["METHOD"].get("FUNCTION", message["METHOD"]["METHOD"])).decode()
        desk.calls.append(function)
        if function in desk.faults:
            return self.misbehave(desk.faults.pop(function))
        answer, file = respond(function, message, file)
        text = json.dumps(answer).encode()
        self.send(pack(text if file is None else with_file(text, file)))

    def misbehave(self, kind):
        self.close_connection = True
        if kind in ("error", "odd"):
            self.send(json.dumps(result("ERROR" if kind == "error" else "TALVEZ")).encode(), "application/json")
        elif kind in ("rubbish", "damaged", "500"):
            self.send(b"<html>\xff\0", "application/gzip" if kind == "damaged" else "text/html",
                      500 if kind == "500" else 200)
        elif kind == "bomb":
            self.send(pack(bytes(80 << 20)))
        elif kind in ("endless", "drip"):
            self.send(None)
            try:
                while True:
                    self.wfile.write(b" " * (1 << 20 if kind == "endless" else 5))
                    time.sleep(0 if kind == "endless" else 0.1)
            except OSError:
                pass


def serve(contact, certificate=None, key=None):
    server = http.server.ThreadingHTTPServer(("127.0.0.1", 0), Handler)
    if certificate:
        context = ssl.SSLContext(ssl.PROTOCOL_TLS_SERVER)
        context.load_cert_chain(certificate, key)
        server.socket = context.wrap_socket(server.socket, server_side=True)
    address = f"{'https' if certificate else 'http'}://127.0.0.1:{server.server_port}/cgi-bin/zorcom"
    contact.parent.mkdir(parents=True, exist_ok=True)
    contact.write_text(f"[Contact]\nZorComServer={address}\nCodCliente=c0042\nNSerie=K-1234\n")
    print(f"{contact}: ZorComServer={address}", flush=True)
    server.serve_forever()


def main(folder, command, *arguments):
    contact = pathlib.Path(folder, "Contact.inf")
    if command == "serve":
        return serve(contact, *arguments)
    settings = configparser.ConfigParser()
    settings.read(contact)
    address = urllib.parse.urlsplit(settings["Contact"]["ZorComServer"])
    connection = (http.client.HTTPSConnection if address.scheme == "https" else http.client.HTTPConnection)(address.netloc)
    connection.request("POST", "/desk", json.dumps([command, *arguments]).encode())
    print(connection.getresponse().read().decode())


if __name__ == "__main__":
    if len(sys.argv) < 3:
        sys.exit(__doc__)
    main(*sys.argv[1:])
