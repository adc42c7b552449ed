/*
 * Equips tests of supplier payments, batches and composite articles with helpers on top of
 * PurchasesTest. Some post data through the program's own calls or write rows directly, some click
 * and type in widgets, and others reduce a settlement, a grid or a printed page to a short string
 * to compare. The window helpers merely queue work in answers, which runs when the window opens,
 * so they must be called before the action that opens it.
 */
#pragma once

#include "frame/forms/grlmessage.h"
#include "masterdata/articles/batches.h"
#include "masterdata/articles/composition.h"
#include "printing/preview/grlimpres.h"
#include "printing/preview/previewpages.h"
#include "purchases/payments/payment.h"
#include "tests/purchases/purchases.h"
#include "tests/support/picture.h"

#include <gmock/gmock.h>

#include <QTest>

// The small business, paying its supplier and keeping its stock.
class SuppliersTest : public PurchasesTest
{
protected:
    // Of one line that is free of VAT, so that this is its total.
    int Owe(long double total, TSupplierType type = SupplierType::Invoice) { return Buy(type, {{stamp, 1, total}}); }

    // All that is owed, unless amounts are given.
    static TPayment Payment(const QList<int> &docs, const QList<long double> &amounts = {})
    {
        TPayment payment = NewPayment(docs).value();
        // Amounts go by position: for two documents and the amounts {10}, the first is paid 10 and
        // the second keeps what NewPayment proposed. There must not be more amounts than
        // documents.
        for (int i = 0; i < amounts.size(); ++i)
            payment.docs[i].amount = amounts[i];
        return payment;
    }
    // Answers the payment's code.
    static int Pay(const QList<int> &docs, const QList<long double> &amounts = {}, const QDate &date = {})
    {
        TPayment payment = Payment(docs, amounts);
        // The default QDate is invalid, which leaves the date that NewPayment chose.
        if (date.isValid())
            payment.date = date;
        // ASSERT needs a void function, so a refusal is recorded here and the code is answered all
        // the same.
        EXPECT_EQ(Outcome(PostPayment(payment)), "ok");
        return payment.code;
    }
    // "4: 30" for the state and the settled amount.
    static std::string Settlement(int doc)
    {
        const TSupplierDoc stored = Bought(doc);
        // Seventeen digits let rounding show: 30 is written "30", but 30.1 becomes
        // "30.100000000000001".
        return QString("%1: %2").arg(stored.state).arg(double(stored.settled.first), 0, 'g', 17).toStdString();
    }

    // The article's first batch is made with its type.
    static int NewBatch(int article)
    {
        if (const int type = CurrentBatchType(article))
            return AddBatch(article, type);
        const QString name = "Tipo " + QString::number(article);
        // Assigning the type also makes the first batch, which is then the newest, so its code is
        // read as the highest.
        AssignBatchType(article, InsertRow("LOTES_CAB", {{"ID_EMPRESA", 1}, {"DESC_LOTES", name}}, "ID_LOTES"));
        return ReadValue("SELECT MAX(ID_LOTES_DUMP) FROM LOTES_DUMP").toInt();
    }
    static double Held(int batch)
    {
        return ReadValue("SELECT LOTE_QTD FROM LOTES_DUMP WHERE ID_LOTES_DUMP = :LOTE", {{"LOTE", batch}}).toDouble();
    }
    // Assembled before the sale, without stock.
    static int AddComposite(const QString &reference, const TComposition &components)
    {
        const int id =
            AddArticle(reference, "Cabaz " + reference, 25, Normal,
                       {{"STOCK_EXISTENTE", 0}, {"COMPOSTO", true}, {"TIPO_COMPOSTO", TComposite::BeforeSale}});
        EXPECT_EQ(Outcome(SaveComposition(id, components)), "ok");
        return id;
    }
    static void SetArticle(int article, const TParams &columns)
    {
        UpdateRow("ARTIGOS", {{"ID_ARTIGO", article}}, columns);
    }
    // Takes whatever may follow FROM, so a WHERE clause can be passed along with the table.
    static int Count(const QString &rows) { return ReadValue("SELECT COUNT(*) FROM " + rows).toInt(); }

    static void Click(QWidget *button) { QTest::mouseClick(button, Qt::LeftButton); }
    static void ClickRow(QTableView *grid, int row, Qt::KeyboardModifiers held = {})
    {
        // visualRect is in the viewport's coordinates, and the viewport is what receives an item
        // view's mouse events.
        QTest::mouseClick(grid->viewport(), Qt::LeftButton, held,
                          grid->visualRect(grid->model()->index(row, 0)).center());
    }
    static void Type(QWidget *edit, const QString &text)
    {
        edit->setFocus();
        // Selects the old content, so that the typed text replaces it.
        QTest::keyClick(edit, Qt::Key_A, Qt::ControlModifier);
        QTest::keyClicks(edit, text);
    }
    static void Choose(QComboBox *list, const QString &text)
    {
        // Leaves Choose, but not the test that called it, when no entry starts with the text.
        ASSERT_GE(list->findText(text, Qt::MatchStartsWith), 0) << text.toStdString();
        list->setCurrentIndex(list->findText(text, Qt::MatchStartsWith));
        // setCurrentIndex does not emit activated, which Qt keeps for a user's choice, so handlers
        // of that signal need it sent by hand.
        Q_EMIT list->activated(list->currentIndex());
    }
    // "a b; c d" for two rows of these two columns.
    static std::string Shown(const QTableView *grid, const QList<int> &columns)
    {
        QStringList rows;
        for (int row = 0; row < grid->model()->rowCount(); ++row) {
            QStringList cells;
            for (const int column : columns)
                cells << grid->model()->index(row, column).data().toString();
            rows << cells.join(' ');
        }
        return Plain(rows.join("; "));
    }
    static std::string Plain(QString text)
    {
        // Removing the currency symbol can leave a space before the separator: with € as symbol,
        // "5,00 €; 3,00 €" turns into "5,00 ; 3,00" and finally "5,00; 3,00".
        return text.remove(Company().symbol1).simplified().replace(" ;", ";").toStdString();
    }

    // type_identity_t keeps TWindow from being deduced from work, so a plain lambda can be passed
    // and the caller names the window type.
    template <class TWindow>
    void ExpectWindow(const QString &text, const std::type_identity_t<std::function<void(TWindow &)>> &work)
    {
        // The cast to a reference throws if another kind of window has come up under this text.
        answers.Expect(text, [work](QWidget *window) { work(dynamic_cast<TWindow &>(*window)); });
    }
    void ExpectInput(const QString &prompt, const QString &proposed, const QString &typed)
    {
        // Copies the texts, since the box opens after ExpectInput has returned.
        ExpectWindow<TGrlMessage>(prompt, [=](TGrlMessage &box) {
            EXPECT_EQ(box.eEdit->text(), proposed);
            box.eEdit->setText(typed);
            Click(box.btOk);
        });
    }
    // What the first page of the preview says, in the order in which it was written.
    std::string Printed(QWidget *button, const QString &picture)
    {
        std::string page;
        ExpectPreview(page, picture);
        Click(button);
        return page;
    }
    // Keeps a reference to page, which must therefore live until the preview has been handled;
    // Printed can return it right after the click.
    void ExpectPreview(std::string &page, const QString &picture)
    {
        ExpectWindow<TGrlImpres>("Pré-visualização", [&page, picture](TGrlImpres &preview) {
            QStringList texts;
            for (const TReportLine &line : preview.Paginas->Pages()->Lines(0))
                texts << line.text;
            page = Plain(texts.join(' '));
            SavePicture(&preview, picture);
            preview.CloseWith(mrOk);
        });
    }

    // Runs after the base fixture's constructor, and anew for each test.
    int stamp = AddArticle("SELO", "Selo", 1, Exempt);
};
