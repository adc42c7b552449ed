/*
 * Turns the numbers and texts with which the tax authority answers into outcomes that the program
 * can act on, and words the advice for the user. OutcomeOf looks first in the operation's own
 * table, then takes the remaining refusals by range, and last asks the table of the authentication
 * service. A fault is first reduced to such a number where it has one. The order matters, because
 * the same number means different things to different operations.
 */
#include "certification/atanswers.h"

#include <map>

namespace {

using enum TATOperation;
using enum TATOutcome;

// One outcome and the numbers that lead to it. Find takes the first entry that lists a number, so
// a number belongs in only one entry of a table.
struct TMeaning
{
    TATOutcome outcome;
    std::vector<int> numbers;
};
using TMeanings = std::vector<TMeaning>;

// Other negative numbers are refusals that end once something is mended: the data, the company's settings, the series.
// The date and the values of an issued document stay as they are.
const std::map<TATOperation, TMeanings> OfDocuments{
    {RegisterInvoice,
     {{Registered, {0}},
      {RegisteredBefore, {-10}},
      // It has the document with other values, cancelled, or taken in after a rejection.
      {HeldOtherwise, {-3, -2, -9}},
      {Refused, {-4, -7}},
      {Unknown, {-97, -99}},
      {ProfileRefused, {-16}},
      {ProgramRefused, {-39}}}},
    {RegisterWork,
     {{Registered, {0}}, {RegisteredBefore, {-22}}, {Refused, {-20, -21}}, {Unknown, {-99}}, {ProfileRefused, {-16}}}},
    {RegisterPayment,
     {{Registered, {0}}, {RegisteredBefore, {-25}}, {Refused, {-23, -24}}, {Unknown, {-99}}, {ProfileRefused, {-16}}}},
    {SendTransport,
     {{Registered, {0}},
      {OnlyNoted, {-100}},
      {RegisteredBefore, {-3}},
      {HeldOtherwise, {-24}},
      {CancelledBefore, {-4}},
      // What an issued guide keeps, or what can no longer be changed.
      {Refused, {-6, -9, -11, -13, -15, -16, -17, -18, -19, -20, -20006, -20009}},
      {Later, {-12, -21, -25}},
      {Unknown, {-99, -20000}},
      {ProfileRefused, {-7}}}},
    {RegisterSeries, {{Registered, {2001}}, {RegisteredBefore, {4001}}, {Unknown, {5000}}}},
    {OldInvoice, {{Registered, {0}}, {RegisteredBefore, {-3, -10}}, {Refused, {-2}}}},
};

// The authentication service answers for all operations.
const TMeanings OfLogins{
    {UserRefused, {1, 2, 3, 4, 5, 6, 51, 99}},
    {LoginRefused, {1199}},
    {ProfileRefused, {54}},
    {CertificateRefused, {8, 16, 17, 18, 118}},
    {ProgramRefused, {7, 9, 10, 11, 12, 13, 14, 15, 19, 20, 50}},
    {Mendable, {33}},
};
// Pieces of the service's own message, compared with case, so they have to stay as the service
// writes them.
constexpr const char *Expired = "expirada";
constexpr const char *Repeated = "repetida";

const TMeaning *Find(const TMeanings &meanings, int number)
{
    const auto found = std::ranges::find_if(
        meanings, [number](const TMeaning &meaning) { return std::ranges::count(meaning.numbers, number) > 0; });
    return found == meanings.end() ? nullptr : &*found;
}

// The text decides whenever there is one, and the number only without it: 11 for SendTransport, 10
// for the others. A text without the word therefore means not expired, even with that number.
bool IsExpired(TATOperation operation, int number, const QString &text)
{
    return text.isEmpty() ? number == (operation == SendTransport ? 11 : 10) : text.contains(Expired);
}

bool IsRepeated(TATOperation operation, int number, const QString &text)
{
    return text.isEmpty() ? number == (operation == SendTransport ? 13 : 12) : text.contains(Repeated);
}

}  // namespace

TATOperation ATOperationOf(TClientType type)
{
    // Transport is asked first, so a document that is also of another kind is still sent as
    // transport. What none of the tests accepts counts as RegisterWork.
    if (IsTransportDoc(type))
        return SendTransport;
    if (IsOneOf(type, {ClientType::Receipt, ClientType::Compensation, ClientType::CashVATRectification}))
        return RegisterPayment;
    return IsInvoicingDoc(type) || type == ClientType::InvoiceReceipt ? RegisterInvoice : RegisterWork;
}

TATOutcome OutcomeOf(TATOperation operation, int number, const QString &text)
{
    // This comes before the ranges below, or they would swallow the listed numbers: -16 for
    // RegisterInvoice is ProfileRefused, while the unlisted -5 becomes Mendable. An operation
    // without an entry in the map makes at() throw.
    if (const TMeaning *meaning = Find(OfDocuments.at(operation), number))
        return meaning->outcome;
    constexpr int FirstRefusedSeries = 4000;
    // For a series, 4001 was found above as RegisteredBefore, so 4002 is Mendable here. The listed
    // 5000 stays Unknown.
    if (number < 0 || (operation == RegisterSeries && number >= FirstRefusedSeries))
        return Mendable;
    const TMeaning *login = Find(OfLogins, number);
    // Expired and repeated requests share their numbers with the refusals of the program and have
    // to be told apart first. For RegisterInvoice without a text, 10 gives ClockRefused, 12 gives
    // Unknown and 11 stays ProgramRefused.
    if (login && login->outcome == ProgramRefused && IsExpired(operation, number, text))
        return ClockRefused;
    if (login && login->outcome == ProgramRefused && IsRepeated(operation, number, text))
        return Unknown;
    return login ? login->outcome : Unknown;
}

// Only the listed numbers of the operation come back. Those that OutcomeOf judges by range, and
// those of the authentication service, are not among them.
std::vector<int> NumbersOf(TATOperation operation, TATOutcomes outcomes)
{
    std::vector<int> numbers;
    for (const TMeaning &meaning : OfDocuments.at(operation)) {
        if (IsOneOf(meaning.outcome, outcomes))
            numbers.insert(numbers.end(), meaning.numbers.begin(), meaning.numbers.end());
    }
    return numbers;
}

// These outcomes concern the access and not one document, so the next call would meet the same
// refusal.
bool StopsEveryCall(TATOutcome outcome)
{
    return IsOneOf(outcome,
                   {LoginRefused, UserRefused, ProfileRefused, ClockRefused, CertificateRefused, ProgramRefused});
}

static const char *ProfileOf(TATOperation operation)
{
    return operation == SendTransport ? "WDT" : operation == RegisterSeries ? "WSE" : "WFA";
}

static QString Advice(TATOperation operation, TATOutcome outcome)
{
    switch (outcome) {
    case LoginRefused:
        return QString(
                   "A AT não aceitou o acesso, e não diz porquê. Verificar, antes de tentar de novo: o relógio deste "
                   "computador; o perfil %1 do utilizador do \"Envio direto\", no Portal das Finanças; e o utilizador e a "
                   "senha, em \"Diversos\\Configurar empresa\", no painel \"Internet\". Ao fim de algumas tentativas, a "
                   "AT suspende o utilizador.")
            .arg(ProfileOf(operation));
    case UserRefused:
        return "A AT não aceitou o utilizador ou a senha do \"Envio direto\". Verificar em "
               "\"Diversos\\Configurar empresa\", no painel \"Internet\", antes de tentar de novo: ao fim de algumas "
               "tentativas, a AT suspende o utilizador.";
    case ProfileRefused:
        return QString(
                   "O utilizador do \"Envio direto\" não tem permissão para esta operação. Dar-lhe o perfil %1 no "
                   "Portal das Finanças, em nome desta empresa.")
            .arg(ProfileOf(operation));
    case ClockRefused: return "A AT não aceitou a data e hora deste computador. Acertar o relógio e tentar de novo.";
    case CertificateRefused:
        return "A AT não aceitou o certificado com que a senha é cifrada (at-publica.pem). Pedir o atual ao produtor do "
               "programa.";
    // ProgramRefused ends here, and so does an outcome without advice of its own. Callers should
    // bring only those that StopsEveryCall accepts.
    default: return "A AT não aceita os pedidos deste programa. Contactar a assistência.";
    }
}

QString AccessAdvice(TATOperation operation, TATOutcome outcome, const QString &message)
{
    return Advice(operation, outcome) + (message.isEmpty() ? QString() : "\r\rResposta da AT: " + message);
}

bool TATFault::IsRepeatedKey() const
{
    return text.contains(Repeated);
}

TATOutcome OutcomeOf(TATOperation operation, const TATFault &fault)
{
    // The most exact source goes first: the number of the login error, then the code as a word,
    // then the code as a number.
    if (fault.loginError > 0)
        return OutcomeOf(operation, fault.loginError, fault.text);
    if (fault.code == "Client.Authentication")
        return LoginRefused;
    // The authentication service failed itself.
    if (fault.ofLogin)
        return Unknown;
    // A code that is not a number converts to 0 and falls through to the text.
    if (const int number = fault.code.toInt(); number > 0)
        return OutcomeOf(operation, number, fault.text);
    return fault.text.contains("Pedido do Cliente") ? ProgramRefused : Unknown;
}
