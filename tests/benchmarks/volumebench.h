#pragma once

#include "frame/company/company.h"
#include "frame/start/session.h"
#include "platform/database/database.h"
#include "platform/forms/theme.h"

#include <QApplication>
#include <QFileInfo>

// The application of a benchmark that opens windows on the database of its first argument, with the company loaded.
// They are not shown, unless QT_QPA_PLATFORM names a screen.
class TVolumeBench : public QApplication
{
public:
    TVolumeBench(int &argc, char **argv) : QApplication(Offscreen(argc), argv)
    {
        if (argc < 2) {
            std::fprintf(stderr, "%s VOLUME.fdb\n", argv[0]);
            std::exit(1);
        }
        ApplyTheme(*this);
        TDatabase::Main().Connect({.database = QFileInfo(QFile::decodeName(argv[1])).absoluteFilePath()});
        SetCurrentCompanyId(1);
        LoadCompany(1);
    }

private:
    static int &Offscreen(int &argc)
    {
        if (!qEnvironmentVariableIsSet("QT_QPA_PLATFORM"))
            qputenv("QT_QPA_PLATFORM", "offscreen");
        return argc;
    }
};
