/*
 * Checks the habits that forms share: when leaving asks about unsaved input, which form a closing
 * button closes, and how a refused value holds back saving. A small payment form serves as the
 * example; tests type into it or click its buttons and then look at whether it is still visible,
 * where the focus is and how often it saved.
 */
#include "frame/forms/dateedit.h"
#include "frame/forms/grlform.h"
#include "platform/forms/numberedit.h"
#include "tests/support/answers.h"

#include <gtest/gtest.h>

#include <QCheckBox>
#include <QSignalSpy>
#include <QTest>

namespace {

class TPaymentForm : public TGrlForm
{
public:
    TPaymentForm()
    {
        SetLayout(Column{Fields{{"Procurar", search}, {"Data", day}, {"Valor", amount}}, paid, Row{save, cancel}});
        day->SetDate(QDate(2024, 3, 1));
        // A search text is not data to be saved, so typing in it must not make the form ask on
        // leaving.
        IgnoreInputOf(search);
        SetDefaultButton(save);
        SetCancelButton(cancel);
        SetModalResult(cancel, mrCancel);
        // Counts before closing, so a save that was held back by a refused value shows as 0.
        connect(save, &QPushButton::clicked, this, [this] { ++saves, close(); });
        show();
        EXPECT_TRUE(QTest::qWaitForWindowActive(this));
    }

    void Type(QLineEdit *line, const QString &text)
    {
        // Takes the focus as the Tab key would, then selects the old content so that the typed
        // text replaces it.
        line->setFocus(Qt::TabFocusReason);
        line->selectAll();
        QTest::keyClicks(line, text);
    }

    // These initialisers run before the constructor's body, which already needs all the widgets
    // for the layout.
    QLineEdit *search = Make<QLineEdit>("search");
    TDateEdit *day = Make<TDateEdit>("day");
    TNumberEdit *amount = Make<TNumberEdit>("amount");
    QCheckBox *paid = Make<QCheckBox>("paid", "Pago");
    QPushButton *save = Make<QPushButton>("save", "&Guardar");
    QPushButton *cancel = Make<QPushButton>("cancel", "&Cancelar");
    int saves = 0;
};

}  // namespace

TEST(Habits, LeavingAsksOnlyWhenInputWouldBeLost)
{
    const auto escape = [](TPaymentForm &form) { QTest::keyClick(&form, Qt::Key_Escape); };
    // Only input by the user counts, be it typed, stepped or ticked. Values set by the program do
    // not, nor does input that was marked as saved or has just been saved.
    const struct
    {
        const char *name;
        std::function<void(TPaymentForm &)> act;
        bool asks;
    } cases[] = {
        {"filled by the program", [&](TPaymentForm &f) { f.amount->SetValue(3), f.amount->setFocus(), escape(f); },
         false},
        {"a search text", [&](TPaymentForm &f) { f.Type(f.search, "x"), escape(f); }, false},
        {"an amount", [&](TPaymentForm &f) { f.Type(f.amount, "3"), escape(f); }, true},
        {"a day stepped on", [&](TPaymentForm &f) { QTest::keyClick(f.day, Qt::Key_Up), escape(f); }, true},
        {"a tick and the cancel button", [](TPaymentForm &f) { f.paid->click(), f.cancel->click(); }, true},
        {"saved meanwhile", [&](TPaymentForm &f) { f.Type(f.amount, "3"), f.MarkSaved(), escape(f); }, false},
        {"closed by saving", [](TPaymentForm &f) { f.Type(f.amount, "3"), f.save->click(); }, false},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.name);
        Answers answers;
        TPaymentForm form;
        if (c.asks)
            answers.Expect("Sair sem guardar as alterações?");
        c.act(form);
        EXPECT_EQ(form.isVisible(), c.asks) << "Enter answers no";
    }
}

TEST(Habits, AFormMadeBeforeItsOwnerIsShownClosesItselfOnly)
{
    TGrlForm owner;
    TGrlForm owned(&owner);
    auto *close = new QPushButton(&owned);
    // The button sits in the owned form, which was made while its owner was still hidden; its
    // click must not reach up and close the owner.
    TForm::SetModalResult(close, mrCancel);
    owner.show();
    owned.show();
    close->click();
    EXPECT_TRUE(owner.isVisible());
    EXPECT_FALSE(owned.isVisible());
}

TEST(Habits, NothingIsSavedOverARefusedValue)
{
    Answers answers;
    TPaymentForm form;
    form.Type(form.day, "31-2");
    // Enter normally moves on, but 31 February is no date, so the focus has to stay.
    QTest::keyClick(form.day, Qt::Key_Return);
    EXPECT_EQ(form.focusWidget(), form.day);

    // The focus moves to another field although the date is still wrong, so saving must find the
    // error itself, go back to the field and keep the typed text.
    form.Type(form.amount, "5");
    answers.Expect("\"Data\"\nIndicar uma data válida");
    QTest::mouseClick(form.save, Qt::LeftButton);
    EXPECT_EQ(form.saves, 0);
    EXPECT_EQ(form.focusWidget(), form.day);
    EXPECT_EQ(form.day->text(), "31-2");

    // Made only now, so that the refused entries are not counted. "290224" is read as day, month
    // and two-digit year, and 2024 has a 29 February. Ctrl+Enter has to take over the date first
    // and then save.
    QSignalSpy edited(form.day, &TDateEdit::DateEdited);
    form.Type(form.day, "290224");
    QTest::keyClick(form.day, Qt::Key_Return, Qt::ControlModifier);
    EXPECT_EQ(form.day->text(), "29-02-2024");
    EXPECT_EQ(edited.size(), 1);
    EXPECT_EQ(form.saves, 1);
}
