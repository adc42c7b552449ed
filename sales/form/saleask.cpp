/*
 * Turns each question that the rules of a sale may ask into a window, and the user's answer into a
 * plain return value. The sale is only read, to give the windows their context, such as the price
 * list or the serial numbers on other lines. Storing an answer is left to the caller. Where a
 * choice can be abandoned, an empty optional or Cancel says so.
 */
#include "sales/form/saleask.h"

#include "frame/dialogs/seleccaodlg.h"
#include "frame/forms/grlmessage.h"
#include "frame/links.h"
#include "frame/login/authorisation.h"
#include "masterdata/tables/vatrates.h"
#include "sales/dialogs/numsseriedlg.h"
#include "sales/dialogs/precosmultdlg.h"
#include "sales/import/sourcelists.h"
#include "sales/salelines.h"

bool TSaleAsk::Authorise(const QString &operation)
{
    return AuthoriseOperation(false, operation);
}

int TSaleAsk::ChooseVATRate(long double typed)
{
    return SelectVatRate(typed);
}

int TSaleAsk::ChooseExemptRate()
{
    return SelectExemptRate();
}

std::optional<long double> TSaleAsk::ChoosePrice(int article)
{
    // Only price1 of the chosen entry goes back.
    const auto price = ChooseListPrice(article, m_sale.priceList, Owner());
    return price ? std::optional(price->price1) : std::nullopt;
}

std::optional<TArticleKey> TSaleAsk::ChooseAlternative(const std::vector<TArticleKey> &alternatives)
{
    QStringList conditions;
    for (const TArticleKey &key : alternatives) {
        // Keys 12 with batch 3 and 15 without one give (article 12 AND batch 3) OR (article 15):
        // without a batch, any batch of the article qualifies.
        const QString batch = key.batch > 0 ? " AND L.ID_LOTES_DUMP = " + QString::number(key.batch) : "";
        conditions << "(ARTIGOS.ID_ARTIGO = " + QString::number(key.article) + batch + ")";
    }
    // The outer parentheses keep the ORs from loosening the conditions before them. At least one
    // key is needed, or they would enclose nothing.
    TSeleccaoDlg selection({.mode = SelMode::Articles, .articleCondition = " AND (" + conditions.join(" OR ") + ")"},
                           Owner());
    for (QWidget *button : {selection.FFicha, selection.FAux, selection.FCancelar})
        button->hide();
    if (selection.ShowModal() != mrOk)
        return std::nullopt;
    return TArticleKey{selection.QuerySel->Value("ID_ARTIGO").toInt(),
                       selection.QuerySel->Value("ID_LOTES_DUMP").toInt()};
}

QStringList TSaleAsk::ChooseSerialNumbers(const TDocLine &line)
{
    return EditSerialNumbers({.article = line.article,
                              .numbers = line.serials,
                              .goodsComeIn = BringsGoodsIn(m_sale.Type()),
                              .elsewhere = SerialsOfOtherLines(m_sale.doc.lines, line)},
                             Owner());
}

std::optional<bool> TSaleAsk::WantsWhole(const QString &question)
{
    return ConfirmOrCancel(question);
}

std::optional<QList<int>> TSaleAsk::ChooseLines(const TSourceDoc &source)
{
    return ChooseSourceLines(source, Owner());
}

// Asks again until there is a reason or the user gives up. What was typed stays in the box between
// rounds, and the hint joins the prompt from the second round on. Blanks alone do not count, yet
// an accepted reason is returned untrimmed.
std::optional<QString> TSaleAsk::InputReason(const QString &prompt, const QString &value, int maxLength)
{
    QString reason = value;
    // A stray Enter would throw away the choice of document and lines.
    for (QString hint;; hint = "\r\rO motivo é obrigatório.") {
        if (GrlInputBox(prompt + hint, reason, {.caption = "Motivo", .owner = Owner(), .maxLength = maxLength}) != mrOk)
            return std::nullopt;
        if (!reason.trimmed().isEmpty())
            return reason;
    }
}

TIssueAsk::Answer TSaleAsk::AskYesOrCancel(const QString &question, bool allowNo)
{
    const GrlButtons buttons = allowNo ? gbYes | gbNo | gbCancel : gbYes | gbCancel;
    switch (ShowGrlMessage(question, GrlKind::Warning, buttons | gbEnterCancel, {.owner = Owner(), .alert = true})) {
    case mrYes: return Answer::Yes;
    case mrNo: return Answer::No;
    // Closing the window in any other way must not count as consent.
    default: return Answer::Cancel;
    }
}

bool TSaleAsk::AcceptWarnings(const QString &question)
{
    return ShowGrlMessage(question, GrlKind::Warning, gbYes | gbNo | gbEnterNo,
                          {.caption = "ATENÇÃO", .owner = Owner(), .alert = true})
           == mrYes;
}

bool TSaleAsk::ConfirmPayment()
{
    // Where no such link is set, the payment counts as confirmed.
    return !Links().confirmPayment || Links().confirmPayment(m_sale, Owner());
}
