#include "frame/start/version.h"
#include "tests/support/paths.h"

#include <gtest/gtest.h>

#include <QCryptographicHash>
#include <QDir>
#include <QRegularExpression>

static QString TextOf(const QString &path)
{
    QFile file(path);
    EXPECT_TRUE(file.open(QFile::ReadOnly)) << path.toStdString();
    return QString::fromUtf8(file.readAll());
}

// Whatever its comments and layout.
static QString SchemaFingerprint()
{
    static const QRegularExpression comment("--.*");
    QCryptographicHash hash(QCryptographicHash::Sha1);
    const QDir schema(SourcePath("schema"));
    for (const QString &name : schema.entryList({"*.sql"}, QDir::Files, QDir::Name))
        hash.addData(TextOf(schema.filePath(name)).remove(comment).simplified().toUtf8());
    return hash.result().toHex().first(12);
}

// The start converts only data of an older version. Those of the present one keep the schema with which they were made,
// and every statement that needs another fails on them.
TEST(ProgramVersion, ChangesWithTheSchema)
{
    EXPECT_EQ(QString("%1 %2").arg(ProgramVersion).arg(SchemaFingerprint()).toStdString(), "215 24761c929f90")
        << "The schema has changed. If anybody may have data of this version, raise it first: here, in version.h, in"
           " CMakeLists.txt and in schema/90-upkeep.sql. Views, triggers and routines that went have to be named in"
           " backup/upgrade/copychecks.cpp.";
    EXPECT_TRUE(TextOf(SourcePath("CMakeLists.txt")).contains(QString("VERSION 1.0.0.%1 ").arg(ProgramVersion)));
}
