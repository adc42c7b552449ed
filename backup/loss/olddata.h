#pragma once

#include "backup/upgrade/catalog.h"
#include "platform/database/damage.h"

// Data that are about to be replaced, read as far as they can be.
class TOldData
{
public:
    explicit TOldData(const TDatabaseLogin &login) : m_login(login) {}

    // Nothing where the file is gone or the reading meets damage. Other failures raise EDatabaseError.
    template <class Read>
    auto Try(Read read) -> std::optional<std::invoke_result_t<Read, TDatabase &>>
    {
        try {
            if (!m_data.Connected())
                m_data.Connect(m_login);
            return read(m_data);
        } catch (const EDatabaseError &error) {
            if (!IsOfTheData(error) && error.GetKind() != EDatabaseError::NotFound)
                throw;
            m_data.Disconnect();
            return {};
        }
    }
    std::optional<std::vector<TRow>> Rows(const QString &sql, const TParams &params = {})
    {
        return Try([&](TDatabase &data) { return ReadRowsOf(data, sql, params); });
    }

private:
    TDatabaseLogin m_login;
    TDatabase m_data;
};
