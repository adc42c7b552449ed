/*
 * Points the program's main connection at another database while the object lives, then brings
 * back the former one with its session values and company. The second connection, m_business,
 * remembers the login that Return goes back to.
 */
#include "backup/upgrade/mainelsewhere.h"

#include "certification/keys.h"
#include "frame/company/company.h"

TMainElsewhere::TMainElsewhere(const TDatabaseLogin &elsewhere) : m_company(Company().id)
{
    TDatabase &main = TDatabase::Main();
    if (main.Connected()) {
        m_business.Connect(main.Login());
        // Session values belong to the connection and end with it, so they are read before Main
        // leaves.
        m_sessionValues = ReadRows(
            "SELECT MON$VARIABLE_NAME, MON$VARIABLE_VALUE FROM MON$CONTEXT_VARIABLES"
            " WHERE MON$ATTACHMENT_ID = CURRENT_CONNECTION");
    }
    // No destructor runs when a constructor throws, so Return is called here.
    try {
        main.Connect(elsewhere);
    } catch (...) {
        Return();
        throw;
    }
}

void TMainElsewhere::Return() noexcept
{
    TDatabase &main = TDatabase::Main();
    main.Disconnect();
    ForgetKeys();
    if (!m_business.Connected())
        return;
    try {
        main.Connect(m_business.Login());
        for (const TRow &value : m_sessionValues)
            main.SetSessionValue(value.At(0).toString(), value.At(1).toString());
        LoadCompany(m_company);
    } catch (const EDatabaseError &error) {
        // Return is noexcept: an error that left it would end the program.
        qWarning("Back from the conversion: %s (%s)", error.what(), qPrintable(error.Detail()));
    }
}
