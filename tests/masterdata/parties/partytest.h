/*
 * Base for tests on clients and suppliers: it enters a company as user 1, writes parties through
 * the same functions as the program, and types and clicks in windows. A test first says with
 * ExpectWindow what to do in the next window and then calls what opens it. Work for nested windows
 * is set up inside the work of the outer one.
 */
#pragma once

#include "frame/company/company.h"
#include "frame/data/rows.h"
#include "frame/links.h"
#include "frame/start/session.h"
#include "masterdata/clients/client.h"
#include "masterdata/suppliers/supplier.h"
#include "screens/list/grledicao.h"
#include "screens/list/listrows.h"
#include "tests/support/screentest.h"

#include <QLineEdit>
#include <QTest>

// A company at work on its clients and suppliers.
class PartyTest : public ScreenTest
{
protected:
    static constexpr int Portugal = 182;

    void SetUp() override
    {
        SetCurrentUser(1);
        SetCurrentCompanyId(1);
        LoadCompany(1);
    }
    void TearDown() override
    {
        // User and links are global to the process and would otherwise carry over into the next
        // test.
        SetCurrentUser(0);
        Links() = {};
    }

    static int Country(const char *code)
    {
        return ReadValue("SELECT ID_NACION FROM LIVRO_NACION WHERE NAC_ABREV = :CODE", {{"CODE", code}}).toInt();
    }
    static int AddClient(const QString &name, const QString &taxNumber = "999999990", const TParams &columns = {})
    {
        TClient client = NewClient();
        client.name = name;
        client.taxNumber = taxNumber;
        const int code = WriteClient(client);
        // The extra columns are written straight to the row after the normal save, so they win
        // over what it stored and can reach columns that the structure does not offer.
        if (!columns.isEmpty())
            UpdateRow("CLIENTES", {{"CODIGO_CLIENTE", code}}, columns);
        return code;
    }
    static int AddSupplier(const QString &name, const TParams &columns = {})
    {
        TSupplier supplier = NewSupplier();
        supplier.name = name;
        const int code = WriteSupplier(supplier);
        if (!columns.isEmpty())
            UpdateRow("FORNECEDORES", {{"CODIGO_FORNECEDOR", code}}, columns);
        return code;
    }
    // "type text name" of each entry of the data-protection log.
    static QStringList ProtectionLog()
    {
        QStringList entries;
        // RDB$DB_KEY is Firebird's physical row position, which stands in for the order of entry
        // here.
        for (const TRow &row : ReadRows("SELECT * FROM LOG_DATAPROT ORDER BY RDB$DB_KEY"))
            entries << row.Text("LDP_TYPE") + " " + row.Text("LDP_DESCR") + " " + row.Text("LDP_ENT_NAME");
        return entries;
    }

    static void Type(QLineEdit *edit, const QString &text)
    {
        edit->setFocus();
        // What the field held is removed first, so the text replaces it. An empty text just clears
        // the field.
        edit->selectAll();
        QTest::keyClick(edit, Qt::Key_Delete);
        // The characters are sent as text without a key code, so letters such as the Á of "Águeda"
        // need no key of their own.
        for (const QChar c : text)
            QTest::sendKeyEvent(QTest::Click, edit, Qt::Key_unknown, QString(c), Qt::NoModifier);
    }
    static void Click(QWidget *button) { QTest::mouseClick(button, Qt::LeftButton); }

    // The next window has this title. It is closed after the work, if that left it open.
    template <class TWindow = TGrlEdicao>
    void ExpectWindow(const QString &title, const std::type_identity_t<std::function<void(TWindow &)>> &work)
    {
        // The work is copied, because it runs later, when the window appears. Its parameter type
        // takes no part in deduction, so a plain lambda is accepted and TWindow is either named or
        // the list.
        answers.Expect(title, [work](QWidget *window) {
            // A cast to a reference throws std::bad_cast if a window of another class has this
            // title.
            auto &form = dynamic_cast<TWindow &>(*window);
            work(form);
            // Work that ends by picking or saving has already closed the window, and its result
            // must stand.
            if (form.isVisible())
                form.CloseWith(mrAbort);
        });
    }
};
