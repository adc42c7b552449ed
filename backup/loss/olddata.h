#pragma once

#include "backup/upgrade/catalog.h"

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
            using E = EDatabaseError;
            if (!QList{E::Damaged, E::NotFound, E::OtherVersion, E::BadStatement, E::Other}.contains(error.GetKind()))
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
