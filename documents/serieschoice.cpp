/*
 * Decides which document series a user may issue in, proposes one, and checks the choice before a
 * document is issued. LoadActiveSeries reads the active series, drops those that do not suit the
 * use, proposes the one last used and then looks for one of the same kind with this year's
 * registration. The checks return an empty verdict or a refusal that may name the control to go
 * to. TSeriesChoice carries the state between these steps and the form; a chosen id that is not
 * among the offered series counts as no choice.
 */
#include "documents/serieschoice.h"

#include "certification/series.h"
#include "certification/seriesscreen.h"
#include "certification/taxrules.h"
#include "documents/print/printtexts.h"
#include "frame/company/numbering.h"
#include "frame/data/appprops.h"
#include "frame/data/rows.h"
#include "frame/start/session.h"
#include "frame/values/period.h"

const TSeries *TSeriesChoice::Chosen() const
{
    // The pointer leads into the offered list, so it holds only until that list changes. An id of
    // 0 or of a series no longer offered gives null, which the callers use to see whether a
    // proposal is any good.
    const auto found = std::ranges::find(offered, chosenId, &TSeries::id);
    return found == offered.end() ? nullptr : &*found;
}

bool UsesCashVAT(const QDate &today)
{
    // Before the regime began the database is not asked at all.
    return today >= CashVATBegins
           && ReadValue("SELECT REGESPIVA FROM EMPRESA WHERE ID_EMPRESA = :EMPRESA", {{"EMPRESA", CurrentCompanyId()}})
                  == "S";
}

static TSeries ReadSeries(const TRow &row)
{
    static const std::map<int, std::pair<QString, QString>> lettersAndNames = {
        {SeriesKind::Normal, {"N", "Normal"}},
        {SeriesKind::CashVAT, {"I", "IVA de caixa"}},
        {SeriesKind::Copy, {"C", "Cópia"}},
        {SeriesKind::ManualCopy, {"M", "Cópia Manual"}},
        {SeriesKind::CashVATCopy, {"R", "Cópia RIC"}},
        {SeriesKind::ManualCashVATCopy, {"S", "Cópia Man.RIC"}},
    };
    TSeries series{.id = row.Int("SRS_ID"), .code = row.Text("SRS_CODIGO"), .kind = row.Int("SRS_TIPO")};
    // A kind without an entry borrows entry 0, which has to exist, as at() throws otherwise. A
    // normal series with code 01 and no description reads "N01-Normal".
    const auto &[letter, name] = lettersAndNames.at(lettersAndNames.contains(series.kind) ? series.kind : 0);
    const QString description = row.Text("SRS_DESCR");
    series.text = letter + series.code + '-' + (description.isEmpty() ? name : description);
    return series;
}

static bool IssuesUnderCashVAT(const TSeriesUse &use)
{
    // Only for documents that leave a debt. One that is already marked as cash VAT stays so, even
    // if the company has since left the regime.
    return IsOwedDoc(use.type) && (use.ofCashVAT || UsesCashVAT(use.today));
}

static bool Suits(const TSeries &series, const TSeriesUse &use)
{
    // Recovery works only with series of copies, and ordinary issue only with the others.
    if (series.kind == SeriesKind::SpecialVAT || series.IsCopy() != use.recovery)
        return false;
    if (use.subscription && !IsOneOf(series.kind, {SeriesKind::Normal, SeriesKind::CashVAT}))
        return false;
    if (series.IsManual() && !IsInvoicingDoc(use.type))
        return false;
    // This goes one way only: a normal series also passes under cash VAT, but a cash-VAT series
    // needs the regime. ProposeSeries makes up for it by preferring the cash-VAT ones.
    return !IsCashVATSeries(series.kind) || IssuesUnderCashVAT(use);
}

static std::vector<TSeries> ReadActiveSeries(const TSeriesUse &use, bool allowPrevYear)
{
    QString sql =
        "SELECT SRS_ID, SRS_CODIGO, SRS_TIPO, SRS_DESCR FROM DOC_SERIES"
        " WHERE SRS_ID_EMPRESA = :EMPRESA AND SRS_ACTIVO = 'S'";
    // Subscriptions are not held to the registration, nor are types that need no ATCUD.
    if (!use.subscription && DocTypeNeedsATCUD(use.type, use.today))
        sql += " AND " + RegisteredSeriesFilter(use.type, allowPrevYear, use.today);
    std::vector<TSeries> active;
    // The order counts: where several series would do, the proposals take the first of them.
    for (const TRow &row : ReadRows(sql + " ORDER BY SRS_TIPO, SRS_CODIGO", {{"EMPRESA", CurrentCompanyId()}}))
        active.push_back(ReadSeries(row));
    return active;
}

std::vector<TSeries> ActiveSeries(const TSeriesUse &use)
{
    // Asks with allowPrevYear, so the series offered may still lack this year's code;
    // PreferThisYearsCode and CheckSeriesRegistration see to that later.
    std::vector<TSeries> active = ReadActiveSeries(use, true);
    std::erase_if(active, [&use](const TSeries &series) { return !Suits(series, use); });
    return active;
}

std::vector<TSeries> ReceiptSeries(const TSeriesUse &use, bool cashVAT, bool allowPrevYear)
{
    std::vector<TSeries> active = ReadActiveSeries(use, allowPrevYear);
    // Stricter than Suits: the receipt's series has to match cash VAT both ways, so a normal one
    // does not pass for a cash-VAT receipt.
    std::erase_if(active, [&](const TSeries &series) {
        return series.kind == SeriesKind::SpecialVAT || series.IsCopy() != use.recovery
               || IsCashVATSeries(series.kind) != cashVAT;
    });
    return active;
}

// Among the last few thousand: for a new user all the company's documents would be read, in vain.
static int LatestSeries(const TSeriesUse &use, const QString &documents, const QString &condition)
{
    // The first condition narrows the 5000 documents that are read, the second picks among them
    // and may use only the columns of the inner SELECT. Subscriptions have their documents in a
    // table with the ending _AV. Finding nothing gives 0.
    return ReadValue(QString("SELECT FIRST 1 DCC_SRS_ID FROM (SELECT FIRST 5000 DCC_SRS_ID, CODIGO_SUBTIPO,"
                             " CODIGO_UTILIZADOR FROM DOC_CAB_CLI")
                         + (use.subscription ? "_AV" : "") + " WHERE ID_EMPRESA + 0 = :EMPRESA" + documents
                         + " ORDER BY CODIGO_DOCUMENTO DESC) WHERE " + condition,
                     {{"EMPRESA", CurrentCompanyId()}, {"TIPO", use.type}, {"UTILIZADOR", CurrentUserCode()}})
        .toInt();
}

// The same of issued documents of these types. By the day, since no index has a type's documents as they were written.
static int LatestSeriesOf(std::initializer_list<int> types, const QString &condition)
{
    // Works in two steps: the inner query finds the latest day that has a document meeting the
    // condition, the outer one takes the highest code of that day. The condition stands in both,
    // since other users' documents may share the day.
    const QString ofType = " FROM DOC_CAB_CLI WHERE ID_EMPRESA = :EMPRESA AND CODIGO_TIPO = :TIPO";
    const QString sql = "SELECT FIRST 1 CODIGO_DOCUMENTO, DCC_SRS_ID" + ofType + " AND " + condition
                        + " AND DATA_EMISSAO = (SELECT FIRST 1 DATA_EMISSAO FROM (SELECT FIRST 5000 DATA_EMISSAO,"
                        + " CODIGO_SUBTIPO, CODIGO_UTILIZADOR" + ofType + " ORDER BY DATA_EMISSAO DESC) WHERE "
                        + condition + ") ORDER BY CODIGO_DOCUMENTO DESC";
    // Pairs are compared by document code first, so the latest document of all the types wins:
    // (510, 3) and (498, 7) give series 3. With no document at all the series is 0.
    std::pair<int, int> latest;
    for (const int type : types) {
        const auto doc =
            ReadRow(sql, {{"EMPRESA", CurrentCompanyId()}, {"TIPO", type}, {"UTILIZADOR", CurrentUserCode()}});
        if (doc)
            latest = std::max(latest, std::pair(doc->Int("CODIGO_DOCUMENTO"), doc->Int("DCC_SRS_ID")));
    }
    return latest.second;
}

int LatestReceiptSeries(bool cashVAT)
{
    // Looks only at the current user's receipts, and returns 0 if there are none of that kind.
    return LatestSeriesOf(ClientType::Receipts,
                          "CODIGO_UTILIZADOR = :UTILIZADOR AND CODIGO_SUBTIPO = "
                              + QString::number(cashVAT ? SeriesKind::CashVAT : SeriesKind::Normal));
}

// That of the user's latest document of the type, else of anybody's, else of the latest of any type.
static void ProposeLatestSeries(TSeriesChoice &choice, const TSeriesUse &use, bool cashVAT)
{
    const QString kinds = use.recovery ? SQLList({SeriesKind::CashVATCopy, SeriesKind::ManualCashVATCopy})
                                       : SQLList({SeriesKind::CashVAT});
    // What is recovered has older days than what is issued meanwhile.
    const QString suited = cashVAT        ? "CODIGO_SUBTIPO IN " + kinds
                           : use.recovery ? "CODIGO_SUBTIPO >= " + QString::number(SeriesKind::Copy)
                                          : "1 = 1";
    // Issued documents are searched by day, subscriptions by code, as each function reads its own
    // way.
    const auto ofType = [&](const QString &condition) {
        return use.subscription ? LatestSeries(use, " AND CODIGO_TIPO = :TIPO", condition)
                                : LatestSeriesOf({use.type}, condition);
    };
    // Chosen() after each step tells more than whether a document was found: the series of that
    // document may have been closed since, and then the next, wider search has its turn.
    choice.chosenId = ofType(suited + " AND CODIGO_UTILIZADOR = :UTILIZADOR");
    if (!choice.Chosen())
        choice.chosenId = ofType(suited);
    if (!choice.Chosen())
        choice.chosenId = LatestSeries(use, {}, suited);
}

bool LacksThisYearsCode(int seriesId, TClientType type, const QDate &today)
{
    // A missing code does not count against a series where registration is online.
    return !FindSeriesRegistration(type, seriesId, today).problem.isEmpty() && !IsSeriesRegistrationOnline();
}

void PreferThisYearsCode(TSeriesChoice &choice, TClientType type, const QDate &today)
{
    const TSeries *chosen = choice.Chosen();
    if (!chosen || !LacksThisYearsCode(chosen->id, type, today))
        return;
    // Only a series of the same kind may take its place, so that a cash-VAT document does not end
    // up in a normal series. If there is none, the choice stays as it was, and
    // CheckSeriesRegistration has the last word.
    const auto other = std::ranges::find_if(choice.offered, [&](const TSeries &series) {
        return series.kind == chosen->kind && !LacksThisYearsCode(series.id, type, today);
    });
    if (other != choice.offered.end())
        choice.chosenId = other->id;
}

static TSeriesChoice ProposeSeries(const TSeriesUse &use, TAsk &ask, int storedId)
{
    TSeriesChoice choice{.offered = ActiveSeries(use), .chosenId = storedId};
    // With a single series there is nothing to propose: it is taken even if another was stored,
    // and even if it is a normal one under cash VAT.
    if (choice.offered.size() <= 1) {
        choice.chosenId = choice.offered.empty() ? 0 : choice.offered.front().id;
        return choice;
    }
    const bool cashVAT = IssuesUnderCashVAT(use);
    // A stored series that is no longer offered skips this search and goes straight to the first
    // that fits.
    if (storedId == 0)
        ProposeLatestSeries(choice, use, cashVAT);
    if (choice.Chosen())
        return choice;

    // Without cash VAT the first series offered will do. Under cash VAT only one of that regime is
    // proposed; the user may still pick a normal one from the list.
    const auto first =
        std::ranges::find_if(choice.offered, [&](const TSeries &s) { return !cashVAT || IsCashVATSeries(s.kind); });
    choice.chosenId = first == choice.offered.end() ? 0 : first->id;
    // Reached with 0 only under cash VAT, when several series are offered but none is of that
    // regime. A suspension is told instead of the general advice, as it explains the lack.
    if (const QString suspended = SuspendedSeriesText(); choice.chosenId == 0 && !suspended.isEmpty()) {
        ask.Tell(suspended);
    } else if (choice.chosenId == 0) {
        ask.Tell(
            QString("Não foram detetadas séries de RIC, ativas e com registo AT. Para emitir documentos RIC, deverá"
                    " ter série RIC ativa e registada na AT.\r\r"
                    "Para emitir documentos a Clientes tem de criar uma série de faturação e registá-la na AT para"
                    " cada tipo de documento que deseja emitir.\r"
                    "Para criar e registar séries aceda a ")
            + SeriesMenu + '.');
    }
    return choice;
}

TSeriesChoice LoadActiveSeries(const TSeriesUse &use, TAsk &ask, int storedId)
{
    TSeriesChoice choice = ProposeSeries(use, ask, storedId);
    // Subscriptions were read without regard to registration, so this year's code does not matter
    // for them either.
    if (!use.subscription)
        PreferThisYearsCode(choice, use.type, use.today);
    return choice;
}

QString NumberPlaceholder(const TSeries *series, const QDate &workDay)
{
    // Series 01 in 2026 gives "2601nnnnnn"; with no series the full year stands in front,
    // "2026nnnnnn".
    return (series ? QString::number(workDay.year() % 100) + series->code : QString::number(workDay.year())) + "nnnnnn";
}

TVerdict CheckIssuer()
{
    const QVariant taxNumber =
        ReadValue("SELECT CONTRIBUINTE FROM EMPRESA WHERE ID_EMPRESA = :EMPRESA", {{"EMPRESA", CurrentCompanyId()}});
    // The final consumer's number says nothing of who issues, so a company that has it cannot
    // issue documents.
    if (NormalizeNIF(taxNumber.toString()) != FinalConsumerNIF)
        return {};
    return TRefusal{"O NIF da empresa emitente não está válido, corrigir para poder lançar documentos."};
}

TVerdict CheckSeriesChosen(const TSeriesChoice &choice, TClientType type, const QDate &today)
{
    // The cases below go from the nearest cause to the farthest: nothing picked, a suspension, no
    // active series, and last no registration for this type.
    if (choice.Chosen())
        return {};
    const QString suspended = SuspendedSeriesText();
    if (!choice.offered.empty())
        return TRefusal{"Indicar uma série." + (suspended.isEmpty() ? QString() : "\r\r" + suspended), "lstSerie"};
    if (!suspended.isEmpty())
        return TRefusal{suspended};
    if (!DocTypeNeedsATCUD(type, today))
        return TRefusal{QString("Nenhuma série ativa. Impossível continuar.\r\rCriar uma série em ") + SeriesMenu
                        + '.'};
    // The company has a cash-VAT series, but Suits hides it because the regime is not marked.
    // Without this hint the user would look for the fault in the registration.
    const bool lacksRegime =
        IsOwedDoc(type) && !UsesCashVAT(today)
        && RowExists("SELECT 1 FROM DOC_SERIES WHERE SRS_ID_EMPRESA = :EMPRESA AND SRS_TIPO = :TIPO",
                     {{"EMPRESA", CurrentCompanyId()}, {"TIPO", SeriesKind::CashVAT}});
    return TRefusal{
        QString("Nenhuma série ativa e com registo AT.\r\rPara prosseguir aceda a ") + SeriesMenu
        + " para criar e registar série na AT.\r\rO registo faz-se para cada tipo de documento: falta o de \""
        + DocTypeName(type) + "\"."
        + (lacksRegime
               ? "\r\rAs séries de IVA de caixa só servem depois de marcar a adesão a esse regime, em \"Diversos\\Configurar empresa\"."
               : "")};
}

TVerdict ConfirmToday(TClientType type, const QDate &today, TAsk &ask)
{
    static const QString Setting = "DOCS_HOJE";
    // Looks only for documents of later years, which suggest that the clock is wrong: one of
    // 05-01-2026 while the computer says 02-03-2025. Later days of the same year are left to
    // CheckLastIssueDate.
    const QDate last = ReadValue(
                           "SELECT MAX(DATA_EMISSAO) FROM DOC_CAB_CLI"
                           " WHERE ID_EMPRESA = :EMPRESA AND CODIGO_TIPO = :TIPO AND DATA_EMISSAO > :ATE",
                           {{"EMPRESA", CurrentCompanyId()}, {"TIPO", type}, {"ATE", QDate(today.year(), 12, 31)}})
                           .toDate();
    // The stored answer is the day itself, so a "yes" holds for all users until the date changes.
    const TAppProps answered{.prop1 = today.toString(Qt::ISODate)};
    if (!last.isValid() || GetAppProp(Setting, AppPropOwner::Everybody) == answered)
        return {};
    // A "no" is not stored, so the question comes back at the next attempt. The refusal has no
    // text, since the user has just read the reason.
    if (!ask.Confirm("Segundo o relógio do computador, hoje é " + DateText(today) + ", mas já há documentos de "
                         + DateText(last) + ".\r\rA data de hoje está certa? Se não está, responda \"Não\", acerte o"
                         + " relógio e volte a emitir.",
                     TAsk::Preset::No))
        return TRefusal{};
    // If this cannot be stored, the only result is that the question is asked again.
    std::ignore = SetAppProp(Setting, answered, AppPropOwner::Everybody);
    return {};
}

TVerdict CheckSeriesRegistration(TClientType type, int seriesId, const QDate &today)
{
    QString problem = FindSeriesRegistration(type, seriesId, today).problem;
    // When the revalidation succeeds the registration is looked up once more, because it may have
    // changed and only the new reading tells whether the series can be used.
    if (!problem.isEmpty() && RevalidateSeriesAT(type, seriesId, problem, today))
        problem = FindSeriesRegistration(type, seriesId, today).problem;
    if (problem.isEmpty())
        return {};
    return TRefusal{
        problem + "\r\rO registo na AT faz-se todos os anos, para cada tipo de documento, em " + SeriesMenu + '.',
        "lstSerie"};
}

static QString TypeLetters(TClientType type, int seriesKind, const QDate &issueDate)
{
    if (type == ClientType::CashVATRectification)
        return "RR";
    if (IsOneOf(type, ClientType::Receipts))
        return "RC";
    // Until then the tax authority knew all working documents as one kind.
    const QDate lastUndividedDay(2017, 6, 30);
    const QString letters = DocTypeToSaftCode(type, seriesKind);
    // An "OR" issued on 30-06-2017 becomes "DC"; from the next day on it keeps its own letters.
    return issueDate <= lastUndividedDay && QStringList{"OR", "PF", "NE", "OU"}.contains(letters) ? "DC" : letters;
}

// The reference as it is written today, then as older documents have it.
static QStringList CopiedReferences(const TSeriesChoice &choice, TClientType type, const QDate &issueDate)
{
    const TSeries *series = choice.Chosen();
    if (!series || !series->IsCopy())
        return {};
    const QString letters = TypeLetters(type, series->kind, issueDate);
    // With the letters FT, series A and number 15 give "FTM A/15"; without a series it is "FTM
    // 0/15".
    if (series->IsManual())
        return {letters + "M " + (choice.copiedSeries.isEmpty() ? "0" : choice.copiedSeries) + '/'
                + choice.copiedNumber};
    const QString number = FormatDocNumber(choice.copiedNumber.toLongLong());
    // For 2601000012, the letters FT and a type numbered 1, these are "FTD 1 2601/000012", "FT
    // 2601/000012" and "FTD 2601/000012". The first has to stay first, as CopiedReference returns
    // it.
    return {letters + "D " + QString::number(type) + ' ' + number, letters + ' ' + number, letters + "D " + number};
}

QString CopiedReference(const TSeriesChoice &choice, TClientType type, const QDate &issueDate)
{
    // Empty where the series is not one of copies.
    return CopiedReferences(choice, type, issueDate).value(0);
}

static TVerdict TidyCopiedNumber(TSeriesChoice &choice)
{
    constexpr int NumberDigits = 10;
    // The caller has made sure that a series is chosen, so the pointer is not tested here.
    if (choice.Chosen()->IsManual()) {
        // The slash parts series from number in the reference, so neither may hold one: "a/1"
        // becomes "A1".
        choice.copiedSeries = choice.copiedSeries.remove('/').trimmed().toUpper();
        choice.copiedNumber = choice.copiedNumber.remove('/').trimmed().toUpper();
        if (choice.copiedNumber.isEmpty())
            return TRefusal{"Indicar a Série e/ou o Número do documento manual", "edNumDM"};
        return {};
    }
    choice.copiedNumber.removeIf([](QChar c) { return c < u'0' || c > u'9'; });
    // Passing through a number drops leading zeros, so "2601/000012" is accepted with its ten
    // digits, while "0601000012" has only nine left and is refused.
    if (QString::number(choice.copiedNumber.toLongLong()).size() != NumberDigits)
        return TRefusal{"Indicar o Número do documento original", "edNumDM"};
    return {};
}

TVerdict CheckCopiedNumber(TSeriesChoice &choice, TClientType type, const QDate &issueDate)
{
    if (!choice.Chosen() || !choice.Chosen()->IsCopy())
        return {};
    // Comes before the search, which has to compare the tidied text. The choice keeps that text
    // even if a refusal follows.
    if (const TVerdict refusal = TidyCopiedNumber(choice))
        return refusal;

    TParams params{
        {"EMPRESA", CurrentCompanyId()}, {"TIPO", type}, {"ANULADO", DocState::Cancelled}, {"COPIA", SeriesKind::Copy}};
    QStringList endings;
    for (const QString &reference : CopiedReferences(choice, type, issueDate)) {
        const QString name = "FIM" + QString::number(endings.size());
        // The reference has to stand at the very end, right after a hyphen, so "FTM A/1" does not
        // match a text that ends in "-FTM A/15". It is escaped because a typed % or _ would
        // otherwise match anything.
        params.Set(name, "%-" + LikeEscaped(reference));
        endings << "HASHCONTROL LIKE :" + name + " ESCAPE '\\'";
    }
    // Without the kind, the texts of all documents of the type would be compared while the other tills wait.
    const auto copy = ReadRow(
        "SELECT FIRST 1 NUMERO FROM DOC_CAB_CLI"
        " WHERE ID_EMPRESA = :EMPRESA AND CODIGO_TIPO = :TIPO AND CODIGO_SUBTIPO >= :COPIA AND CODIGO_ESTADO <> :ANULADO"
        " AND ("
            + endings.join(" OR ") + ')',
        params);
    if (!copy)
        return {};
    // Names the document that already uses the reference, so that the user can look it up.
    // Cancelled ones do not count, and their originals may be copied again.
    return TRefusal{"Número do documento original já foi indicado no documento nº "
                        + QString::number(copy->Large("NUMERO")) + ", deste tipo.",
                    "edNumDM"};
}

TVerdict CheckLastIssueDate(TClientType type, const TSeries *series, const QDate &issueDate)
{
    // By the index of dates, which finds next to nothing; that of series would bring all the series' documents.
    const QDate last = ReadValue(
                           "SELECT MAX(DATA_EMISSAO) FROM DOC_CAB_CLI"
                           " WHERE ID_EMPRESA = :EMPRESA AND CODIGO_TIPO = :TIPO"
                           " AND DATA_EMISSAO BETWEEN :DE AND :ATE AND DCC_SRS_ID + 0 = :SERIE",
                           {{"EMPRESA", CurrentCompanyId()},
                            {"TIPO", type},
                            {"DE", issueDate.addDays(1)},
                            {"ATE", QDate(issueDate.year(), 12, 31)},
                            {"SERIE", series ? series->id : 0}})
                           .toDate();
    // The search runs from the day after the issue to the end of its year: for 10-03-2026, from
    // the 11th to 31-12-2026. Documents of the same day are no obstacle, and for 31 December the
    // range is empty. Without a series, those stored with series 0 are searched.
    if (!last.isValid())
        return {};
    // What is typed from paper has its own date.
    const QString advice =
        issueDate != ServerNow().date()
            ? QString()
            : "\r\rSe hoje não é " + DateText(issueDate) + ", acerte o relógio do computador. Se é, "
                  + (series ? QString("emita até esse dia noutra série, que se cria em ") + SeriesMenu + '.'
                            : QString("o próximo só pode sair nesse dia."));
    return TRefusal{"O documento não pode ser processado, a data de emissão do último documento de "
                    + QString::number(issueDate.year()) + (series ? ", da série \"" + series->text + "\"," : QString())
                    + " é de " + DateText(last) + '.' + advice};
}
