/*
 * Runs several connections against one Firebird server and checks that one sees the rows of
 * another, and that a wrong password and a killed server arrive as different kinds of
 * EDatabaseError.
 */
#include "tests/support/firebirdserver.h"

#include <gtest/gtest.h>

TEST(FirebirdServer, WorkstationsShareADatabaseUntilItGoesAway)
{
    TFirebirdServer server;
    TDatabase first;
    first.Create(server.Login());
    first.Execute("CREATE TABLE T (ID INTEGER)");
    TDatabase second;
    second.Connect(server.Login());
    first.Execute("INSERT INTO T VALUES (7)");
    EXPECT_EQ(second.Row("SELECT ID FROM T")->first().toInt(), 7);

    TDatabaseLogin stranger = server.Login();
    stranger.password = "outra";
    TDatabase third;
    try {
        third.Connect(stranger);
        ADD_FAILURE() << "any password opens it";
    } catch (const EDatabaseError &error) {
        EXPECT_EQ(error.GetKind(), EDatabaseError::Login) << error.what();
    }

    // second is still open at this point, so the loss of the server shows up at its next query.
    server.Kill();
    try {
        second.Row("SELECT ID FROM T");
        ADD_FAILURE() << "answered by nobody";
    } catch (const EDatabaseError &error) {
        EXPECT_EQ(error.GetKind(), EDatabaseError::ConnectionLost) << error.what();
    }
}
