#pragma once

#include <gtest/gtest.h>

#include <QTest>

// Lets the program work until the condition holds, and fails the test when it never does. Qt's own QTRY_ macros tell
// only Qt's test runner, which does not run here.
#define ASSERT_EVENTUALLY(...) ASSERT_TRUE(QTest::qWaitFor([&] { return bool(__VA_ARGS__); }, 30'000)) << #__VA_ARGS__
