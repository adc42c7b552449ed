#include "frame/dialogs/rawprint.h"

#include "tests/support/screentest.h"

#include <QFileDialog>
#include <QTemporaryDir>

TEST_F(ScreenTest, RawPrintingToAFileKeepsEveryByte)
{
    const QTemporaryDir folder;
    const QByteArray commands("\x1b@\0\xe7\r\n", 6);
    answers.Expect("Guardar como...", [&folder](QWidget *window) {
        auto *chooser = static_cast<QFileDialog *>(window);
        EXPECT_TRUE(chooser->selectedFiles().value(0).contains("FT 2601-1_"));
        chooser->selectFile(folder.filePath("talao.txt"));
        static_cast<QDialog *>(chooser)->accept();
    });
    EXPECT_EQ(PrintRaw(FilePrinterName, commands, {"FT 2601/1"}), QString());
    QFile file(folder.filePath("talao.txt"));
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    EXPECT_EQ(file.readAll(), commands);

    answers.Expect("Guardar como...", "Cancelar");
    EXPECT_EQ(PrintRaw(FilePrinterName, commands, {"FT 2601/1"}), QString()) << "giving up is no failure";
}
