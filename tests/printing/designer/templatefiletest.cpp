/*
 * Checks that a print template survives export to an archive and import as a new template, and
 * that damaged or foreign archives are refused. The fixture stores a template with a text, a
 * picture and an ellipse and exports it once. The tests then import that archive or altered copies
 * of it, whose JSON tables CI_CAB.DB and CI_DET.DB hold the header and the items. A template must
 * be stored before it is exported, since the export gets only an id. Validation is tested with
 * fingerprints and with Ed25519 signatures from key pairs made on the spot.
 */
#include "printing/designer/templatefile.h"

#include "frame/data/rows.h"
#include "frame/start/session.h"
#include "platform/files/pictures.h"
#include "platform/system/settings.h"
#include "printing/defaults/defaulttemplates.h"
#include "printing/designer/newparts.h"
#include "printing/designer/samplevalues.h"
#include "printing/designer/templatelimits.h"
#include "printing/render/designview.h"
#include "printing/render/grlcfgdocrep.h"
#include "printing/template/templatestore.h"
#include "printing/template/validation.h"
#include "tests/support/screentest.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>

#include <openssl/evp.h>

namespace {

// Validates templates as the maker does.
class TMaker
{
public:
    ~TMaker() { EVP_PKEY_free(m_key); }

    QString PublicKey() const
    {
        // A raw Ed25519 public key is 32 bytes, which become 44 characters of Base64. The size
        // goes in as the room available and comes back as the length written.
        QByteArray key(32, '\0');
        size_t size = 32;
        EVP_PKEY_get_raw_public_key(m_key, reinterpret_cast<unsigned char *>(key.data()), &size);
        return key.toBase64();
    }
    QString Sign(const TTemplate &seen) const
    {
        // The signature covers exactly this text, so it does not hold for a template whose text
        // differs.
        const QByteArray text = SignedTemplateText(seen);
        QByteArray signature(64, '\0');
        size_t size = 64;
        EVP_MD_CTX *context = EVP_MD_CTX_new();
        // Ed25519 does its own hashing, so the digest has to stay null. It also signs in a single
        // call, with no piecewise updates.
        EVP_DigestSignInit(context, nullptr, nullptr, nullptr, m_key);
        EVP_DigestSign(context, reinterpret_cast<unsigned char *>(signature.data()), &size,
                       reinterpret_cast<const unsigned char *>(text.constData()), size_t(text.size()));
        EVP_MD_CTX_free(context);
        return signature.toBase64();
    }

private:
    // A fresh random key pair for each object, so two makers in one test cannot sign for each
    // other.
    EVP_PKEY *m_key = EVP_PKEY_Q_keygen(nullptr, nullptr, "ED25519");
};

}  // namespace

class TemplateFileTest : public ScreenTest
{
protected:
    TemplateFileTest()
    {
        SetCurrentCompanyId(1);
        QImage picture(40, 20, QImage::Format_RGB32);
        picture.fill(Qt::red);
        const TItemPlace place{original.kind, TZone::PageHeader};
        // These become rows 0, 1 and 2 of the item table, and tests address them by that position:
        // 1 for the picture, 2 for the last item.
        original.items = {NewTextItem(place, "Preço: 5 €"), NewPictureItem(place, picture),
                          NewShapeItem(place, TTemplateItem::Ellipse)};
        // A text of two lines and positions such as 10.1, which binary numbers hold only
        // approximately, show whether the file keeps values exactly.
        original.items[0].text = "Duas\nlinhas";
        original.items[0].box.moveTo(10.1, 0.3);
        // Neither value may travel with the file: an imported template is expected to be active
        // and to have 0 here.
        original.state = TTemplate::Inactive;
        original.chained = 77;
        // Computed once the items have their final text and place, because the fingerprint would
        // not fit a later change.
        original.validationCode = TemplateFingerprint(original);
        StoreTemplate(original);
        exported = ExportTemplateFile(original.id, folder.path());
    }

    // The exported file with one table replaced.
    QString With(const QString &table, const QByteArray &content) const
    {
        // Copies the archive entry by entry in the same order and swaps the content of the one
        // named. A name that is not in the archive changes nothing.
        QList<TArchiveFile> files;
        for (const QString &name : ArchiveNames(exported))
            files.append({{}, name, name == table ? content : ReadArchiveFile(exported, name)});
        // The counter gives each altered file its own name, such as 1.dat and 2.dat, so that
        // several can exist at once.
        const QString fileName = folder.filePath(QString::number(++made) + ".dat");
        CreateArchive(fileName, files);
        return fileName;
    }

    // Changes one cell and rebuilds the archive. Column names beginning with CIC belong to the
    // header table, others are looked up among the items, where row counts from 0.
    QString With(const QString &column, const QJsonValue &value, int row = 0) const
    {
        const QString table = column.startsWith("CIC") ? "CI_CAB.DB" : "CI_DET.DB";
        QJsonArray rows = QJsonDocument::fromJson(ReadArchiveFile(exported, table)).array();
        // Qt hands out copies of JSON values, so the changed row has to be put back into the
        // array.
        QJsonObject changed = rows[row].toObject();
        changed[column] = value;
        rows[row] = changed;
        return With(table, QJsonDocument(rows).toJson());
    }

    // Writes a file that need not be an archive at all. The local QFile closes when the function
    // returns, so the content is written out before the caller uses the name.
    QString Plain(const QByteArray &content) const
    {
        QFile file(folder.filePath(QString::number(++made) + ".dat"));
        file.open(QFile::WriteOnly);
        file.write(content);
        return file.fileName();
    }

    // Adds up headers and items, so that a header left behind without items shows as well.
    static int Rows()
    {
        return ReadValue("SELECT COUNT(*) FROM CONFIG_IMPR_CAB").toInt()
               + ReadValue("SELECT COUNT(*) FROM CONFIG_IMPR_DET").toInt();
    }

    QTemporaryDir folder;
    // The group is above 2,147,483,647, the largest signed 32-bit value, and the description holds
    // path separators and a colon, which must not reach a file name as they stand.
    TTemplate original = NewTemplate(TTemplateKind::Document, 4'000'000'000, 0, "../../Mapa: 1/2");
    QString exported;
    mutable int made = 0;
};

TEST_F(TemplateFileTest, KeepsItsValidationUntilAnItemIsChanged)
{
    const TTemplate imported = *LoadTemplate(ImportTemplateFile(exported));
    EXPECT_TRUE(IsTemplateValidated(imported));
    EXPECT_EQ(imported.description, "../../Mapa: 1/2 (import.)");
    EXPECT_TRUE(imported.state == TTemplate::Active && imported.chained == 0);
    EXPECT_NE(imported.items[0].id, original.items[0].id);
    // The import adds a template and must leave the stored one as it was.
    EXPECT_EQ(LoadTemplate(original.id), original);

    // The header can be read without importing anything, and the group keeps its ten digits.
    const auto header = ReadTemplateFileHeader(exported);
    ASSERT_TRUE(header);
    EXPECT_EQ(QStringList({header->group, header->type, header->code}),
              QStringList({"4000000000", "D", original.validationCode}));

    // A single changed number in the first item is enough: the code in the header no longer fits
    // the content.
    EXPECT_FALSE(IsTemplateValidated(ImportTemplateFile(With("CID_ESQ", QJsonValue(10.2)))));
    // The company written in the file gives way to the current one, which the fixture sets to 1.
    EXPECT_EQ(LoadTemplate(ImportTemplateFile(With("CIC_ID_EMPRESA", QJsonValue(-1))))->company, 1);
}

TEST_F(TemplateFileTest, OnlyTheMakersSignatureValidatesWhatComesFromOutside)
{
    qputenv("MERCALO_DATA", folder.path().toUtf8());
    // The guard clears the variable even when the ASSERT below leaves the test early.
    const auto unset = qScopeGuard([] { qunsetenv("MERCALO_DATA"); });
    TTemplate foreign = original;
    foreign.items[0].text = "IBAN PT50 0000 0000 0000 0000 0000 1";
    // Imports an archive with the given code in its header and the given text in its first item,
    // and tells whether the result counts as validated. Both tables are rebuilt here because With
    // replaces one at a time.
    const auto import = [&](const QString &code, const QString &text) {
        QJsonArray items = QJsonDocument::fromJson(ReadArchiveFile(exported, "CI_DET.DB")).array();
        QJsonObject first = items[0].toObject();
        // Texts travel as Base64 of their UTF-8 bytes, in the same column as the picture data.
        first["CID_IMAGEM"] = QString(text.toUtf8().toBase64());
        items[0] = first;
        QJsonArray header = QJsonDocument::fromJson(ReadArchiveFile(exported, "CI_CAB.DB")).array();
        QJsonObject head = header[0].toObject();
        head["CIC_DOC_CHK"] = code;
        header[0] = head;
        const QString fileName = folder.filePath(QString::number(++made) + ".dat");
        CreateArchive(fileName, {{{}, "CI_CAB.DB", QJsonDocument(header).toJson()},
                                 {{}, "CI_DET.DB", QJsonDocument(items).toJson()}});
        const TTemplate imported = LoadTemplate(ImportTemplateFile(fileName)).value();
        EXPECT_EQ(imported.items[0].text, text);
        return IsTemplateValidated(imported);
    };
    const TMaker maker, stranger;
    const QString text = foreign.items[0].text;
    // The order of these calls matters. No key is set for the first two, so even the maker's
    // signature fails. The empty code must be tried before the accepted signature, because
    // afterwards the same content is recognised without any code.
    EXPECT_FALSE(import(TemplateFingerprint(foreign), text)) << "which anyone can compute";
    EXPECT_FALSE(import(maker.Sign(foreign), text)) << "whose key is not known here";
    ASSERT_TRUE(SetWorkstationSetting(MakerKeySetting, maker.PublicKey()));
    EXPECT_FALSE(import(stranger.Sign(foreign), text));
    EXPECT_FALSE(import(maker.Sign(original), text)) << "the signature of another template";
    EXPECT_FALSE(import("", text));
    EXPECT_TRUE(import(maker.Sign(foreign), text));
    EXPECT_TRUE(import("", text)) << "it is known by now";
}

TEST_F(TemplateFileTest, TakesTheProgramsOwnTemplates)
{
    for (const TTemplate &own : DefaultTemplates())
        EXPECT_TRUE(IsWithinLimits(own)) << own.description.toStdString() << own.subType;
    // One template makes the full round trip. The list must not be empty, as first() needs an
    // element.
    TTemplate invoice = DefaultTemplates().first();
    StoreTemplate(invoice);
    EXPECT_TRUE(IsTemplateValidated(ImportTemplateFile(ExportTemplateFile(invoice.id, folder.path()))));
}

TEST_F(TemplateFileTest, WhateverIsWithinTheLimitsIsDrawnOrRefused)
{
    using namespace TemplateLimits;
    for (const auto kind :
         {TTemplateKind::Document, TTemplateKind::Labels, TTemplateKind::PvcCards, TTemplateKind::Ticket}) {
        // Margins of 10 and margins at the limit itself, to try both ordinary and extreme layouts.
        for (const double margin : {10.0, Length}) {
            TTemplate absurd = original;
            absurd.kind = kind;
            absurd.margins = {margin, margin, margin, margin};
            absurd.columns = Columns;
            absurd.columnSpacing = margin;
            for (TTemplateZone &zone : absurd.zones)
                zone.height = Length;
            for (TTemplateItem &item : absurd.items) {
                item.zone = TZone::Detail;
                item.fontSize = FontSize;
                item.box = {-Length, Length, margin, 0};
            }
            // Without this, the rest would say nothing about templates that the limits allow.
            ASSERT_TRUE(IsWithinLimits(absurd));
            QImage sheet(200, 200, QImage::Format_RGB32);
            QPainter painter(&sheet);
            // There is no result to compare here: the painting only has to come back.
            PaintDesign(painter, absurd);
            try {
                TGrlCfgDocRep renderer(absurd, SampleValues({}, absurd));
                // The callback returns false from page 1000 on and so ends a layout that would run
                // forever. Generate then returns false and the check fails.
                EXPECT_TRUE(renderer.QRConfDoc.Generate([](int page) { return page < 1000; }))
                    << int(kind) << " never ends";
            } catch (const EOutputError &refusal) {
                // A refusal counts as correct only with the message about missing space; another
                // output error fails the test.
                EXPECT_TRUE(refusal.Text().contains("não deixam espaço"));
            }
        }
    }
}

TEST_F(TemplateFileTest, NamesStayInTheFolderAndReplaceNothing)
{
    // A fixed clock gives both exports the same minute in their names and so forces the clash that
    // (2) resolves.
    SetServerClock([] { return QDateTime({2025, 3, 4}, {5, 6}); });
    const QString first = ExportTemplateFile(original.id, folder.path());
    const QString second = ExportTemplateFile(original.id, folder.path());
    SetServerClock({});
    // From "../../Mapa: 1/2" the slashes turn into hyphens, the leading dots and the colon go, and
    // date and time follow.
    EXPECT_EQ(first, folder.filePath("-..-Mapa 1-2_20250304_0506.dat"));
    EXPECT_EQ(second, folder.filePath("-..-Mapa 1-2_20250304_0506 (2).dat"));
    EXPECT_THROW(ExportTemplateFile(original.id, folder.filePath("nenhuma")), EArchiveError);
}

TEST_F(TemplateFileTest, BadFilesLeaveNoRowAndNoFile)
{
    QFile whole(exported);
    ASSERT_TRUE(whole.open(QFile::ReadOnly));
    const QString escaping = folder.filePath("fora.dat");
    CreateArchive(escaping, {{{}, "../CI_CAB.DB", "[]"}, {{}, "outro.txt", "x"}});
    // Wide but cheap: 30,000 by 8 pixels at one bit each take about 30 KB, so the amount of data
    // does not give it away.
    QImage huge(30'000, 8, QImage::Format_Mono);
    huge.fill(0);
    // The label appears in the trace of a failing case. The content with a zero byte needs its
    // length of 9 spelled out, or it would end at that byte. The 65 MiB of blanks before the empty
    // list are valid JSON, so syntax alone does not rule them out.
    const std::pair<const char *, QString> cases[] = {
        {"not there", folder.filePath("nenhum.dat")},
        {"empty", Plain("")},
        {"no archive", Plain("PK isto não")},
        {"cut short", Plain(whole.read(whole.size() / 2))},
        {"another archive, with a name that leads out", escaping},
        {"a table of another format", With("CI_CAB.DB", QByteArray("\x08\x00\x02tabela", 9))},
        {"no header", With("CI_CAB.DB", QByteArray("[]"))},
        {"items that are no rows", With("CI_DET.DB", QByteArray("[1, 2]"))},
        {"nested without end", With("CI_DET.DB", QByteArray(100'000, '['))},
        {"unpacks to any size", With("CI_DET.DB", QByteArray(65 << 20, ' ') + "[]")},
        {"unknown type", With("CIC_TIPO", QJsonValue("X"))},
        {"a statement for a group", With("CIC_GRUPO", QJsonValue("1' OR '1"))},
        {"a million copies", With("CIC_COPIAS", QJsonValue(1'000'000))},
        {"a zone less than nothing high", With("CIC_DT_ALT", QJsonValue(-4))},
        {"unknown zone", With("CID_ZONA", QJsonValue("ZZ"))},
        {"an item without a kind", With("CID_TIPO", QJsonValue(""))},
        {"a picture that is none", With("CID_IMAGEM", "<svg/>", 1)},
        {"a picture of endless width", With("CID_IMAGEM", QString(WritePicture(huge, "PNG").toBase64()), 1)},
        {"the last item fails in the database", With("CID_DESCRICAO", "recusado", 2)},
    };
    // Lets the database itself refuse the third and last item of the last case; whatever the
    // import wrote before it must be undone.
    ExecSQL("ALTER TABLE CONFIG_IMPR_DET ADD CHECK (CID_DESCRICAO <> 'recusado')");
    // Both baselines are taken after the cases are built, because building them writes files into
    // the same folder.
    const int rows = Rows();
    const QStringList files = QDir(folder.path()).entryList();
    for (const auto &[name, fileName] : cases) {
        SCOPED_TRACE(name);
        EXPECT_ANY_THROW(ImportTemplateFile(fileName));
        EXPECT_EQ(Rows(), rows);
    }
    // The archive is good here but does not match the second argument: first group 1 instead of
    // 4,000,000,000, then labels instead of a document.
    EXPECT_THROW(ImportTemplateFile(exported, {{TTemplateKind::Document, 1, 1}}), EArchiveError);
    EXPECT_THROW(ImportTemplateFile(exported, {{TTemplateKind::Labels, original.group, 0}}), EArchiveError);
    EXPECT_EQ(Rows(), rows);
    EXPECT_EQ(QDir(folder.path()).entryList(), files);
    // A foreign archive yields no header rather than an exception.
    EXPECT_FALSE(ReadTemplateFileHeader(escaping));
}
