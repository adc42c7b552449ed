#pragma once

#include "tests/support/answers.h"
#include "tests/support/testdatabase.h"

#include <gtest/gtest.h>

// A screen's test: its own business database, and the answers to the windows that come up.
class ScreenTest : public testing::Test
{
protected:
    TTestDatabase database;
    Answers answers;
};
