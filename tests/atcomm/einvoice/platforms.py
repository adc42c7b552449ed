#!/usr/bin/env python3
"""Stands in for the delivery network and the signing service, with TLS on the loopback address.

    platforms.py FOLDER [PORT]

Prints the settings and accounts to use. FOLDER gets the certificate, FOLDER/calls a line for each call, and
FOLDER/received what was handed in. Lines "CALL FATE" in FOLDER/next tell, each once, how the next such call goes wrong.

Calls: token send pdf result integration notify (delivery); oauth sign (signing).
Fates of any call:
    refuse    the service says no, with its reasons
    expired   401, and all tokens are withdrawn
    rubbish   200 with a web page
    hollow    200, well-formed, without what was asked for
    500       a server error
    silence   no answer
    cut       the call is carried out, then the connection breaks within the answer
Of result: running, error. Of integration: waiting. Of sign: unsigned, notpdf.

An invoice that was handed in before ends in "Error", and a reference is signed only once.
"""
import base64
import json
import re
import ssl
import subprocess
import sys
import threading
import uuid
from http.server import BaseHTTPRequestHandler, ThreadingHTTPServer
from pathlib import Path
from xml.etree import ElementTree

SAPHETY_ACCOUNT = {"Username": "loja@exemplo.pt", "Password": "Entrega-2026"}
MULTICERT_ACCOUNT = ("loja", "Assina-2026")
API = "/Dcn.Business.WebApi/api/"
JSON = "application/json"
ROUTES = [
    ("token", "POST", API + "Account/getToken", JSON),
    ("send", "POST", API + r"CountryFormatAsyncRequest/processDocument/(PT\d{9})/(\w+)/PT", "application/xml"),
    ("pdf", "POST", API + "PdfAsyncRequest/processDocumentWithEmbeddedDataAndContacts", JSON),
    ("result", "GET", API + "(CountryFormatAsyncRequest/result|PdfAsyncRequest)/([^/]+)", None),
    ("integration", "GET", API + "OutboundFinancialDocument/([^/]+)", None),
    ("notify", "POST", API + "OutboundFinancialDocumentMaintnance/sendAditionalNotifications", JSON),
    ("oauth", "POST", "/oauth2/authorization-server/oauth/token", "application/x-www-form-urlencoded"),
    ("sign", "POST", "/signstash/einvoice-integration-ws/api/v0/document/sign/base64/", JSON),
]
KINDS = {"FT": "Invoice", "ND": "Debit_Note", "NC": "Credit_Note", "FS": "Simplified_Invoice"}
SIGNING_CALLS = ("oauth", "sign")


class Refusal(Exception):
    def __init__(self, reason, status=200):
        super().__init__(reason)
        self.status = status


def require(condition, reason, status=200):
    if not condition:
        raise Refusal(reason, status)


def recipients(request):
    entries = request["DestinationEmails"]
    require(entries, "No recipient")
    for entry in entries:
        require(re.fullmatch(r"[^@\s]+@[^@\s]+", entry["Email"]), "Invalid e-mail: " + entry["Email"])
        require(entry["SendAttachment"] is True and entry["LanguageCode"] == "PT", "Invalid recipient")
    return [entry["Email"] for entry in entries]


def pdf_of(text):
    content = base64.b64decode(text, validate=True)
    require(content.startswith(b"%PDF-"), "Not a PDF file")
    return content


class Platforms:
    def __init__(self, folder):
        self.folder = folder
        self.tokens = {}  # to whether it is of the signing service
        self.requests = {}  # by id; the document of a finished one has the id "doc-" and this
        self.references = set()
        self.lock = threading.Lock()
        (folder / "received").mkdir(parents=True, exist_ok=True)

    def next_fate(self, call):
        plan = self.folder / "next"
        lines = [line.split() for line in plan.read_text().splitlines()] if plan.exists() else []
        for line in lines:
            if len(line) == 2 and line[0] == call:
                lines.remove(line)
                plan.write_text("".join(" ".join(rest) + "\n" for rest in lines))
                return line[1]
        return ""

    def keep(self, ending, content):
        received = self.folder / "received"
        (received / f"{len(list(received.iterdir())) + 1:03}.{ending}").write_bytes(content)

    def new_token(self, signing):
        token = "tok-" + uuid.uuid4().hex
        self.tokens[token] = signing
        return token

    def new_request(self, path, invoice=None):
        repeated = invoice and any(r["invoice"] == invoice and not r["errors"] for r in self.requests.values())
        request_id = str(uuid.uuid4())
        self.requests[request_id] = {"path": path, "invoice": invoice, "errors": ["Duplicate"] if repeated else []}
        return request_id

    def require_document(self, document_id):
        require(document_id.startswith("doc-") and document_id[4:] in self.requests, "No such document")

    def token(self, call):
        require(json.loads(call.body) == SAPHETY_ACCOUNT, "Invalid user or password")
        return self.new_token(False)

    def send(self, call, issuer, kind):
        root = ElementTree.fromstring(call.body)
        code = root.findtext("{*}InvoiceTypeCode") or root.findtext("{*}CreditNoteTypeCode")
        require(KINDS.get(code) == kind, "The document is not of that kind")
        require(root.findtext("{*}AccountingSupplierParty//{*}CompanyID") == issuer, "The issuer is another")
        self.keep("xml", call.body)
        return self.new_request("CountryFormatAsyncRequest/result", (issuer, root.findtext("{*}ID")))

    def pdf(self, call):
        request = json.loads(call.body)
        require(list(request) == ["Country", "DestinationEmails", "SerializedInput", "ContentType"], "Other members")
        require((request["Country"], request["ContentType"]) == ("PT", "application/pdf"), "Invalid content")
        call.note = ",".join(recipients(request))
        self.keep("pdf", pdf_of(request["SerializedInput"]))
        return self.new_request("PdfAsyncRequest")

    def result(self, call, path, request_id):
        request = self.requests.get(request_id)
        require(request and request["path"] == path, "No such request")
        if call.fate == "error":
            request["errors"] = ["The buyer is unknown"]
        if request["errors"] or call.fate == "running":
            return {"AsyncStatus": "Error" if request["errors"] else "Running", "ErrorList": request["errors"]}
        return {"AsyncStatus": "Finished", "ErrorList": None, "OutboundFinancialDocumentId": "doc-" + request_id}

    def integration(self, call, document_id):
        self.require_document(document_id)
        return {"IntegrationStatus": "Sent" if call.fate == "waiting" else "Received", "Errors": []}

    def notify(self, call):
        request = json.loads(call.body)
        self.require_document(request["OutboundFinancialDocumentId"])
        call.note = ",".join(recipients(request))
        return recipients(request)

    def oauth(self, call):
        login = "Basic " + base64.b64encode(":".join(MULTICERT_ACCOUNT).encode()).decode()
        require(call.headers["Authorization"] == login, "invalid_client", 401)
        require(call.body == b"grant_type=client_credentials", "unsupported_grant_type")
        return {"access_token": self.new_token(True), "token_type": "bearer", "expires_in": 3600}

    def sign(self, call):
        request = json.loads(call.body)
        members = ["description", "documents", "externalReference", "preservationInfo", "returnSignedContent"]
        require(list(request) == members and request["returnSignedContent"] is True, "Other members")
        (document,) = request["documents"]
        given = document["documentRequest"]
        require(given["name"] == request["description"] == request["preservationInfo"]["alias"], "Other names")
        kind = (given["contentType"], document["signatureInfo"]["signatureType"])
        require(kind in (("application/pdf", "PAdES"), ("text/xml", "XAdES")), "Invalid signature type")
        require(request["externalReference"] not in self.references, "Duplicate reference")
        self.references.add(request["externalReference"])
        call.note = given["name"]
        if call.fate == "notpdf":
            content = b"Signed."
        elif given["contentType"] == "text/xml":
            content = base64.b64decode(given["base64Content"], validate=True) + b"<!--signed-->"
        else:
            content = pdf_of(given["base64Content"]) + b"\n%signed\n"
        return {"status": "EXECUTED",
                "documentList": [{"signStatus": "FAILED" if call.fate == "unsigned" else "SIGNED",
                                  "signedContent": base64.b64encode(content).decode()}]}

    def answer(self, call, name, content_type, arguments):
        """The status and the body."""
        signing = name in SIGNING_CALLS
        if call.fate in ("rubbish", "500", "silence"):
            return (500 if call.fate == "500" else 200), b"<html><h1>Em manuten\xe7\xe3o"
        if call.fate == "expired":
            self.tokens.clear()
        token = call.headers.get("Authorization", "").removeprefix("Bearer ")
        if call.fate == "expired" or (name not in ("token", "oauth") and self.tokens.get(token) != signing):
            return 401, b""
        try:
            require(call.headers["Content-Type"] == content_type, "Wrong content type", 415)
            require(call.fate != "refuse", "Refused as planned")
            data = {} if call.fate == "hollow" else getattr(self, name)(call, *arguments)
            return 200, json.dumps(data if signing else {"IsValid": True, "Errors": [], "Data": data}).encode()
        except (Refusal, KeyError, ValueError, ElementTree.ParseError) as reason:
            status = getattr(reason, "status", 400)
            if signing:
                return max(status, 400), json.dumps({"error": str(reason)}).encode()
            return status, json.dumps({"IsValid": False, "Errors": [{"Code": str(reason)}], "Data": None}).encode()


class Call(BaseHTTPRequestHandler):
    protocol_version = "HTTP/1.1"
    note = ""

    def serve(self):
        platforms = self.server.platforms
        self.body = self.rfile.read(int(self.headers.get("Content-Length", 0)))
        for name, method, path, content_type in ROUTES:
            if method == self.command and (match := re.fullmatch(path, self.path)):
                break
        else:
            return self.send_error(404)
        with platforms.lock, open(platforms.folder / "calls", "a", encoding="utf-8") as calls:
            self.fate = platforms.next_fate(name)
            status, body = platforms.answer(self, name, content_type, match.groups())
            print(" ".join(filter(None, [name, self.fate, self.note])), file=calls)
        self.close_connection = True
        if self.fate == "silence":
            return self.rfile.read()
        self.send_response(status)
        self.send_header("Content-Length", len(body))
        self.end_headers()
        self.wfile.write(body[:len(body) // 2] if self.fate == "cut" else body)

    do_GET = do_POST = serve

    def log_message(self, *arguments):
        pass


def main(folder, port=0):
    folder = Path(folder).resolve()
    server = ThreadingHTTPServer(("127.0.0.1", int(port)), Call)
    server.platforms = Platforms(folder)
    certificate, key = folder / "certificate.pem", folder / "key.pem"
    if not certificate.exists():
        subprocess.run(["openssl", "req", "-x509", "-newkey", "rsa:2048", "-nodes", "-subj", "/CN=Platforms", "-addext",
                        "subjectAltName=IP:127.0.0.1", "-keyout", key, "-out", certificate],
                       check=True, capture_output=True)
    tls = ssl.SSLContext(ssl.PROTOCOL_TLS_SERVER)
    tls.load_cert_chain(certificate, key)
    server.socket = tls.wrap_socket(server.socket, server_side=True)
    address = f"https://127.0.0.1:{server.server_port}"
    print(f"In settings.ini of the data folder:\n[Enderecos]\nSaphety={address}\nMulticert={address}\n\n"
          f"In the program's environment: SSL_CERT_FILE={certificate}\n"
          f"Saphety: user {SAPHETY_ACCOUNT['Username']}, password {SAPHETY_ACCOUNT['Password']}\n"
          f"Multicert: alias {MULTICERT_ACCOUNT[0]}, password {MULTICERT_ACCOUNT[1]}\nReady.", flush=True)
    server.serve_forever()


if __name__ == "__main__":
    sys.exit(main(*sys.argv[1:]) if 2 <= len(sys.argv) <= 3 else __doc__)
