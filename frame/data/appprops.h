#pragma once

#include <QString>

// Settings kept in the database, by name and owner: a user's code, the current user, everybody, or the jobs that one
// workstation runs for all.
namespace AppPropOwner {
constexpr int CurrentUser = -1;
constexpr int Everybody = 0;
constexpr int WorkstationJobs = -2;
}  // namespace AppPropOwner

struct TAppProps
{
    QString prop1 = {};
    QString prop2 = {};
    QString prop3 = {};
    QString prop4 = {};

    bool operator==(const TAppProps &) const = default;
};

// Empty texts when there is no such setting.
TAppProps GetAppProp(const QString &name, int owner = AppPropOwner::CurrentUser);
// False when it could not be stored. Each text takes 255 characters.
[[nodiscard]] bool SetAppProp(const QString &name, const TAppProps &props, int owner = AppPropOwner::CurrentUser);

// Settings of any length.
QString GetAppPropHuge(const QString &name, int owner = AppPropOwner::CurrentUser);
[[nodiscard]] bool SetAppPropHuge(const QString &name, const QString &value, int owner = AppPropOwner::CurrentUser);
