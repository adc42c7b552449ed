#pragma once

#include "backup/ground/runcontext.h"
#include "platform/database/database.h"

// The business database for this workstation alone. While the object lives the session timer rests and no other
// workstation is let in; that ends with the process too, however it ends.
class TExclusiveMode
{
public:
    TExclusiveMode();
    ~TExclusiveMode();

    // Ends the sessions of the other users, after a question, and waits for their workstations. False, and the user
    // knows why, while anybody else is connected.
    bool Obtain(const TRunContext &run);

    // For work on the file as a whole: this program has no connection to it meanwhile, and has one again afterwards.
    void Disconnected(const std::function<void()> &work);

    // Gives the business database this name too, which stays when other data are put in place.
    void KeepAs(const TDatabaseLogin &kept);

    // Makes a database to which nobody is connected the business database: whole, backed up today and without open
    // sessions. After a failure, which raises EDatabaseError, or a crash, the business has its old data or these.
    // The session timer rests from then on, until somebody logs in. Another place is that of a lost database.
    void PutInPlace(const TDatabaseLogin &scratch, const std::optional<TDatabaseLogin> &place = {});

private:
    void Guard();

    TDatabaseLogin m_business;
    TDatabase m_guard;
    bool m_replaced = false;
};
