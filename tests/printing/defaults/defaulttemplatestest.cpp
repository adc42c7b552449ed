/*
 * Prints the default templates with known values and checks the result twice: as laid-out lines in
 * memory, and as text and codes read back from the saved PDF. Default installs and loads a
 * template, Samples or Invoice supplies the field values, TGrlCfgDocRep turns both into pages,
 * ExpectTidy judges their geometry and Save writes the file for the readers. The tests share
 * company 1, whose row the fixture fills before each test and some tests then overwrite. Labels,
 * postal lines and the installation and choice of templates have tests of their own.
 */
#include "printing/defaults/defaulttemplates.h"

#include "frame/company/company.h"
#include "frame/data/rows.h"
#include "frame/start/session.h"
#include "platform/files/pictures.h"
#include "platform/paper/barcode.h"
#include "platform/text/text1252.h"
#include "printing/fields/postalline.h"
#include "printing/fields/purchasefields.h"
#include "printing/fields/receiptfields.h"
#include "printing/fields/salesfields.h"
#include "printing/template/templatecolumns.h"
#include "printing/template/templatestore.h"
#include "printing/template/validation.h"
#include "tests/printing/printed.h"
#include "tests/support/paths.h"
#include "tests/support/screentest.h"

#include <QDir>

using enum TSalesField;
using enum TTemplateKind;

// With three rates in each of three regions: as long as such a text gets.
static const QString QrText =
    "A:500000000*B:999999990*C:PT*D:FT*E:N*F:20250314*G:1 2501/000123*H:JF8VTT7A-000123*I1:PT*I2:1100.00*I3:2200.00"
    "*I4:132.00*I5:3300.00*I6:429.00*I7:4400.00*I8:1012.00*J1:PT-AC*J2:1100.00*J3:2200.00*J4:88.00*J5:3300.00*J6:297.00"
    "*J7:4400.00*J8:704.00*K1:PT-MA*K2:1100.00*K3:2200.00*K4:88.00*K5:3300.00*K6:396.00*K7:4400.00*K8:968.00"
    "*N:4114.00*O:37114.00*P:100.00*Q:x7Rw*R:9999";
// Field H of the QR text above holds the same code without the prefix, so the two constants have
// to be changed together.
static const QString Atcud = "ATCUD:JF8VTT7A-000123";

static QImage Logo()
{
    QImage logo(660, 200, QImage::Format_RGB32);
    // A new QImage has undefined contents, so the background must be filled before anything is
    // drawn.
    logo.fill(Qt::white);
    QPainter painter(&logo);
    painter.setRenderHint(QPainter::Antialiasing);
    // The pen is centred on the outline: with 22 pixels on either side, a circle from 24 to 176
    // covers 2 to 198 and just fits the height of 200.
    painter.setPen(QPen(QColor(0xd9822b), 44));
    painter.drawEllipse(24, 24, 152, 152);
    painter.setPen(QColor(0x333333));
    QFont font("Inter");
    font.setPixelSize(92);
    font.setBold(true);
    painter.setFont(font);
    painter.drawText(225, 132, "Mondego");
    return logo;
}

class DefaultTemplatesTest : public ScreenTest
{
protected:
    DefaultTemplatesTest()
    {
        SetCurrentCompanyId(1);
        SetCompany({{"TELEFONE", "239 000 100"},
                    {"EMAIL", "geral@example.pt"},
                    {"WWW", "www.example.pt"},
                    {"CAPITAL", 50000},
                    {"N_REGISTO", "500000000"},
                    {"CONSERVATORIA", "Conservatória do Registo Comercial de Coimbra"},
                    {"TEXTO2", "Pagamento por transferência: IBAN PT50 0000 0000 0000 0000 0000 0"},
                    {"LOGO", WritePicture(Logo(), "PNG")}});
    }

    // The row is written first and the company loaded afterwards. Without the second step the
    // templates would still print the company data loaded before.
    static void SetCompany(const TParams &columns)
    {
        UpdateRow("EMPRESA", {{"ID_EMPRESA", 1}}, columns);
        LoadCompany(1);
    }

    // EnsureTemplates has to run first, so that there is something to list. The subtype must be
    // one that exists for this kind and group, because the results of the search and of the load
    // are used without a check.
    static TTemplate Default(TTemplateKind kind, quint32 group, int subType)
    {
        EnsureTemplates(kind, group, subType);
        const QList<TTemplate> all = ListTemplates(1, kind, group);
        return *LoadTemplate(std::ranges::find(all, subType, &TTemplate::subType)->id);
    }

    // Gives each field of the group its own sample texts, whatever the number of rows. A group
    // other than sales, purchases and receipts gets the RIC fields. The picture function ignores
    // its argument and returns the same QR code for whichever field asks.
    static TFieldValues Samples(quint32 group, int rows)
    {
        TFieldValues values{.rows = rows, .picture = [](int) { return QrCodeImage(QrText.toLatin1()); }};
        for (const TTemplateField &field : group == TemplateGroup::Sales       ? SalesTemplateFields()
                                           : group == TemplateGroup::Purchases ? PurchaseTemplateFields()
                                           : group == TemplateGroup::Receipts  ? ReceiptTemplateFields()
                                                                               : RICTemplateFields())
            values.texts[field.fieldId] = field.samples;
        // Set after the loop, since it has to replace the field's own sample if the group has one.
        values.texts[AtcudField] = {Atcud};
        return values;
    }

    static TFieldValues Invoice(int rows, std::initializer_list<std::pair<TSalesField, QStringList>> more = {})
    {
        TFieldValues values = Samples(TemplateGroup::Sales, rows);
        const std::initializer_list<std::pair<TSalesField, QStringList>> usual = {
            {Type, {"Fatura"}},
            {CopyCaption, {"Original"}},
            {Cancelled, {""}},
            {VATRegime, {""}},
            {Exemptions, {""}},
            {PricesIncludeVAT, {""}},
            {TransportCode, {""}},
            {ProcessedBy, {"x7Rw-Processado por programa certificado nº 9999/AT"}},
            {LineNetSubtotal1, {"90,00 €", "35,00 €", "25,00 €"}},
            {VATBases1, {"35,00 €\r\n115,00 €\r\n"}},
            {VATAmounts1, {"2,10 €\r\n26,45 €\r\n"}},
            {Gross1, {"150,00 €"}},
            {VAT1, {"28,55 €"}},
            {Total1, {"178,55 €"}},
        };
        // The order matters: a field named in both lists ends with the caller's text, because the
        // second list overwrites the first.
        for (const auto &list : {usual, more}) {
            for (const auto &[field, texts] : list)
                values.texts[int(field)] = texts;
        }
        return values;
    }

    // Left among the pictures, to be looked at.
    static QString Save(const TReportPages &pages, const QString &name)
    {
        const QDir folder(BuildPath("pictures/templates"));
        folder.mkpath(".");
        pages.SavePdf(folder.filePath(name + ".pdf"), name);
        return folder.filePath(name + ".pdf");
    }

    // Checks that lines stay within the margins, are not cut short with an ellipsis and do not
    // cover one another. The inner loop stops at the current line, so each pair on a page is
    // compared once.
    static void ExpectTidy(const TReportPages &pages)
    {
        // The page less its margins, then widened again by one unit at the left, top and bottom
        // and by 3 mm at the right, so that a line may overrun slightly without failing.
        const QRectF inside =
            QRectF(QPointF(), pages.PageSize()) - pages.Setup().margins * Mm(1) + QMarginsF(1, 1, Mm(3), 1);
        for (int page = 0; page < pages.Count(); ++page) {
            const std::vector<TReportLine> lines = pages.Lines(page);
            for (auto line = lines.begin(); line != lines.end(); ++line) {
                EXPECT_TRUE(inside.contains(line->extent) && !line->text.endsWith(u'…')) << line->text.toStdString();
                for (auto other = lines.begin(); other != line; ++other)
                    EXPECT_FALSE((line->extent - QMarginsF(0.1, 1, 0.1, 1)).intersects(other->extent))
                        << line->text.toStdString() << " covers " << other->text.toStdString();
            }
        }
    }

    // Lines may have been broken anywhere.
    static void ExpectFields(const TTemplate &printed, const TFieldValues &values, QString text)
    {
        text.remove(' ');
        for (const TTemplateItem &item : printed.items) {
            if (!item.IsField() || !item.IsText())
                continue;
            // Only the first row is looked for. A field without texts yields an empty string,
            // which any text contains, so it passes.
            const QString value = values.texts[item.fieldId].value(0);
            // Zero discounts and amounts are not required to appear on paper.
            if (value == "0%" || value == "0,00")
                continue;
            // Values break their lines with \r\n. Splitting at \n leaves the \r, which
            // simplified() removes, and a break at the end leaves an empty last piece that always
            // matches.
            for (const QString &line : value.split('\n'))
                EXPECT_TRUE(text.contains(line.simplified().remove(' '))) << item.description.toStdString();
        }
    }
};

TEST_F(DefaultTemplatesTest, EachDocumentShowsItsFields)
{
    // Taken by value, as the number of copies is changed below.
    for (TTemplate printed : DefaultTemplates()) {
        if (printed.kind == Labels)
            continue;
        const QString name =
            QString("%1-%2-%3").arg(printed.group).arg(printed.subType).arg(TemplateTypeCode(printed.kind));
        SCOPED_TRACE(name.toStdString());
        // More copies would add pages, and the test expects exactly one page of text from three
        // rows.
        printed.copies = 1;
        const TFieldValues values = Samples(printed.group, 3);
        TGrlCfgDocRep renderer(printed, values);
        const auto pages = renderer.QRConfDoc.Generate();
        ExpectTidy(*pages);
        const QString file = Save(*pages, name);
        if (printed.kind == Document)
            EXPECT_GE(FreeFoot(file), 14.5) << "many inkjets print nothing there";
        const QStringList texts = PdfTexts(file);
        ASSERT_EQ(texts.size(), 1);
        EXPECT_TRUE(texts[0].contains("Ferragens do Mondego, Lda.") && texts[0].contains("NIF: 500000000"));
        ExpectFields(printed, values, texts[0]);
    }
}

// Builds the list of required field numbers by group, then by subtype, and for some of them by
// sheet or ticket. A sales ticket of subtype 16, for example, gets the nine basic numbers, the
// five of the second list, 76 and the two codes: 17 in all.
TEST_F(DefaultTemplatesTest, ShowWhatTheCertificationAsksFor)
{
    for (const TTemplate &printed : DefaultTemplates()) {
        SCOPED_TRACE(testing::Message() << int(printed.kind) << " " << printed.group << " " << printed.subType);
        const bool sheet = printed.kind == Document;
        QList<int> needed;
        if (printed.kind == Labels)
            continue;
        // Purchases have this short list alone: neither of the conditions further down applies to
        // them.
        if (printed.group == TemplateGroup::Purchases)
            needed = {30, 37, 38, 72};
        else if (printed.group != TemplateGroup::Sales)
            needed = QList{15, 20, 24, 25, 26, 105, 106, 1000} + (sheet ? QList{29, 60, 62} : QList{76});
        else
            needed = QList{2, 17, 20, 28, 30, 37, 38, 72, 1000}
                     + (printed.subType == 16 ? QList<int>() : QList{4, 5, 119, PostalLineField});
        if (printed.group == TemplateGroup::Sales && !QList{7, 8, 24}.contains(printed.subType))
            needed += QList{19, 26, 40, 55, 109} + (sheet ? QList{29, 60, 62} : QList{76});
        if (printed.group == TemplateGroup::Receipts
            || (printed.group == TemplateGroup::Sales && printed.subType != 24))
            needed += {QrCodeField, AtcudField};
        for (const int field : needed)
            EXPECT_TRUE(printed.ShowsField(field)) << field;
    }
}

TEST_F(DefaultTemplatesTest, AnInvoiceOfAnyLengthHasItsCodesOnEachPage)
{
    // One row must fit on a single page and 200 rows must not, so both the page that is first and
    // last at once and the pages in between are covered.
    for (const int rows : {1, 200}) {
        TGrlCfgDocRep renderer(Default(Document, TemplateGroup::Sales, 1), Invoice(rows));
        const auto pages = renderer.QRConfDoc.Generate();
        ExpectTidy(*pages);
        const QString file = Save(*pages, QString("invoice-%1").arg(rows));
        const QStringList texts = PdfTexts(file);
        EXPECT_EQ(texts.size() == 1, rows == 1);
        for (int page = 0; page < texts.size(); ++page) {
            for (const QString &text : {Atcud, QString("Fatura N.º 1 2501/000123 Original"),
                                        QString("Página %1/%2").arg(page + 1).arg(texts.size())})
                EXPECT_TRUE(texts[page].contains(text)) << text.toStdString();
        }
        // The samples repeat every three rows, so the first one appears in rows 1, 4, 7 and so on:
        // once for one row, and (200 + 2) / 3 = 67 times for 200 rows.
        EXPECT_EQ(texts.join(' ').count("CAD-01"), (rows + 2) / 3);
        // However many pages there are, the total belongs on just one of them.
        EXPECT_EQ(texts.join(' ').count("178,55"), 1);
        EXPECT_EQ(CodeOnPage(file, int(texts.size())), QrText);
    }
}

TEST_F(DefaultTemplatesTest, TheTotalsNeverStandAloneOnAPage)
{
    const TTemplate printed = Default(Document, TemplateGroup::Sales, 1);
    // Steps of three keep the last row on the same sample, whose text must then stand on the last
    // page next to the totals. The range moves the end of the table down the sheet and across the
    // page break.
    for (int rows = 6; rows <= 24; rows += 3) {
        const auto pages = TGrlCfgDocRep(printed, Invoice(rows)).QRConfDoc.Generate();
        EXPECT_GT(std::ranges::count(pages->Lines(pages->Count() - 1), QString("Montagem"), &TReportLine::text), 0)
            << rows;
    }
}

TEST_F(DefaultTemplatesTest, TheLongestNamesAndAmountsStayWholeAndApart)
{
    // The phrase has 71 characters, so nine of them make 639, enough for the longest request of
    // 600. Raise the repetition before asking for more, or left() returns a shorter text than the
    // test means to try.
    const auto words = [](int length) {
        return QString("Cooperativa Agrícola dos Olivicultores de São Martinho das Amoreiras e ")
            .repeated(9)
            .left(length);
    };
    SetCompany({{"NOME", words(100)},
                {"DESIGN", words(60)},
                {"MORADA", words(250)},
                {"LOCALIDADE", words(150)},
                {"EMAIL", QString(60, 'm') + "@example.pt"},
                {"CONSERVATORIA", words(150)},
                {"TEXTO1", words(300)},
                {"TEXTO2", words(600)}});
    const QString amount = "123.456.789,99 €";
    // Four rows: one with everything at its longest, two short ones with zero discounts among
    // their values, and one that has only a description, as the exemption notes do. The short rows
    // show whether a long neighbour pushes them out of place.
    TFieldValues values =
        Invoice(4, {{Type, {"Documento Interno de Entrada"}},
                    {Cancelled, {"DOCUMENTO ANULADO"}},
                    {CopyCaption, {"Quadruplicado"}},
                    {ProcessedBy,
                     {"x7Rw-Processado por programa certificado nº 9999/AT. Cópia do documento original-FTM A/123."
                      " Este documento não serve de fatura"}},
                    {VATRegime, {"IVA exigível e dedutível no pagamento"}},
                    {LineReference, {QString(30, 'W'), "A1", "A2", ""}},
                    {LineDescription,
                     {words(250) + "\r\n(SN-001, SN-002)", "Curta", words(90),
                      "a) Isento Artigo 14.º do RITI\r\nb) IVA - autoliquidação, Artigo 2.º n.º 1 j) do CIVA\r\n"}},
                    {LineQuantity, {"123456,789", "1", "2", ""}},
                    {LineUnit, {"Metro quadrado", "un", "un", ""}},
                    {LinePrice1, {"1.234.567,8912", "1,00", "2,00", ""}},
                    {LineDiscount1, {"12,375%", "0%", "5%", ""}},
                    {LineDiscount2, {"2,5%", "0%", "0%", ""}},
                    {LineDiscount3, {"1%", "0%", "0%", ""}},
                    {LineVAT, {"23%", "0% a", "0% b", ""}},
                    {LineNetSubtotal1, {amount, "1,00 €", "3,80 €", ""}},
                    {VATRates, {"0%\r\n4%\r\n6%\r\n13%\r\n23%\r\n"}},
                    {VATBases1, {(amount + "\r\n").repeated(5)}},
                    {VATAmounts1, {(amount + "\r\n").repeated(5)}},
                    {TotalInWords1, {words(160)}}});
    for (const TSalesField field : {PartyName, PartyReference, SellerName})
        values.texts[int(field)] = {words(100)};
    for (const TSalesField field : {PartyStreet, Notes, LoadingAddress, UnloadingAddress})
        values.texts[int(field)] = {words(250)};
    for (const TSalesField field :
         {Gross1, Discount1, VAT1, Withholding1, FirstExemptDiscount1, BeforeWithholding1, Total1})
        values.texts[int(field)] = {amount};

    for (const TTemplateKind kind : {Document, Ticket}) {
        const TTemplate printed = Default(kind, TemplateGroup::Sales, 1);
        TGrlCfgDocRep renderer(printed, values);
        const auto pages = renderer.QRConfDoc.Generate();
        ExpectTidy(*pages);
        const QString text = PdfTexts(Save(*pages, "longest-" + TemplateTypeCode(kind))).join(' ');
        EXPECT_TRUE(text.contains("123456,789") && text.contains("1.234.567,8912") && text.contains("12,375%"));
        // On the sheet the 18 are one line total, five VAT bases, five VAT amounts and the seven
        // totals set in the loop above. An amount broken over two lines or cut short would lower
        // the count.
        EXPECT_EQ(text.count(amount), kind == Document ? 18 : 8);
    }
}

TEST_F(DefaultTemplatesTest, ATicketCarriesAReadableCodeOfLawfulSize)
{
    // With the logo emptied, the QR code is the picture to be found in the ticket's bytes.
    SetCompany({{"LOGO", {}}, {"TEXTO2", "Obrigado pela sua visita."}});
    const TFieldValues values = Invoice(3, {{Type, {"Fatura simplificada"}},
                                            {Number, {"16 2501/000123"}},
                                            {Notes, {""}},
                                            {PartyTaxNumber, {"Consumidor final"}}});
    Save(*TGrlCfgDocRep(Default(Document, TemplateGroup::Sales, 16), values).QRConfDoc.Generate(), "simplified");
    TGrlCfgDocRep renderer(Default(Ticket, TemplateGroup::Sales, 16), values);
    const QString file = Save(*renderer.QRConfDoc.Generate(), "ticket");
    EXPECT_EQ(CodeOnPage(file, 1), QrText);

    const QByteArray bytes = renderer.TicketBytes();
    // The bytes after the line break are GS v 0, the ESC/POS command that begins a raster picture,
    // so the ATCUD has to be the last text printed before the code.
    EXPECT_TRUE(bytes.contains(ToAnsi(Atcud) + "\r\n\x1dv0")) << "right above the code";
    const QImage dots = EscPosPicture(bytes);
    dots.save(file + ".raster.png");
    EXPECT_EQ(CodeIn(file + ".raster.png"), QrText);
    int blackRows = 0;
    // Counts the rows of dots that hold at least one black pixel, so the white margin above and
    // below does not add to the size. Reading a row as QRgb holds only for an image with 32 bits
    // per pixel. At 8 dots per millimetre, 30 mm need 240 such rows.
    for (int y = 0; y < dots.height(); ++y)
        blackRows += std::find(reinterpret_cast<const QRgb *>(dots.scanLine(y)),
                               reinterpret_cast<const QRgb *>(dots.scanLine(y)) + dots.width(), 0xff000000)
                     != reinterpret_cast<const QRgb *>(dots.scanLine(y)) + dots.width();
    EXPECT_GE(blackRows, 30 * 8) << "30 mm at 8 dots each";
}

TEST(PostalLine, PutsTheCodeBeforeItsTownAndRepeatsNeither)
{
    // A bare code is joined with the town. A code that already carries the town is left alone,
    // even if capitals and accents differ, while a different town goes on a line above it. Letters
    // that belong to a foreign code, as in 1012 AB, are not taken for a town.
    const struct
    {
        const char *postcode, *town, *line;
    } cases[] = {{"2000-123", "Santarém", "2000-123 Santarém"},
                 {"2000-123 SANTAREM", "Santarém", "2000-123 SANTAREM"},
                 {"3800-120 Aveiro", "Esgueira", "Esgueira\n3800-120 Aveiro"},
                 {"3800-120 Aveiro", "", "3800-120 Aveiro"},
                 {"1012 AB", "Amsterdam", "1012 AB Amsterdam"},
                 {"", "Ovar", "Ovar"}};
    for (const auto &c : cases)
        EXPECT_EQ(PostalLine(c.postcode, c.town), c.line);
}

TEST_F(DefaultTemplatesTest, LabelsFillTheirSheets)
{
    const QStringList names = {"Papelaria do Largo, Lda.",
                               "Cooperativa Agrícola dos Olivicultores de São Martinho, CRL"};
    const QStringList streets = {"Largo da Estação, 12",
                                 "Zona Industrial da Pedrulha, Rua do Fomento, lote 14, armazém B"};
    const struct
    {
        quint32 group;
        int perSheet;
        QHash<int, QStringList> texts;
    } cases[] = {
        {1, 21, {{21, names}, {18, streets}, {PostalLineField, {"3800-120 Aveiro"}}, {32, {"Portugal"}}}},
        {2, 21, {{14, names}, {12, streets}, {PostalLineField, {"Esgueira\n3800-120 Aveiro"}}, {26, {"Portugal"}}}},
        {3,
         24,
         {{9, {"Martelo", "Parafuso de cabeça sextavada zincado M8 x 40, caixa de 200"}},
          {23, {"FER-0012"}},
          {21, {"5601234567892"}},
          {30, {"12,90", "1.249,00"}}}},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.group);
        // One label more than a sheet holds, so the first sheet must be full and a second one
        // begins. The lists are shorter than the number of labels and start again when they run
        // out.
        TGrlCfgDocRep renderer(Default(Labels, c.group, 0), TFieldValues{c.texts, c.perSheet + 1});
        const auto pages = renderer.QRConfDoc.Generate();
        ExpectTidy(*pages);
        const QString file = Save(*pages, QString("labels-%1").arg(c.group));
        const QStringList texts = PdfTexts(file);
        ASSERT_EQ(texts.size(), 2);
        EXPECT_EQ(texts[0].count(c.group == TemplateGroup::Articles ? "FER-0012" : "3800-120"), c.perSheet);
        // The article sheet holds 24 labels, so the 25th stands alone on page two and its bar code
        // is the only one there to read.
        if (c.group == TemplateGroup::Articles)
            EXPECT_EQ(CodeOnPage(file, 2, 300), "5601234567892");
    }
}

TEST_F(DefaultTemplatesTest, AreInstalledOnceAndStayValidatedInEachCompany)
{
    // Installed twice on purpose: the count below equals the number of default templates only if
    // the second call adds nothing. They are stored under company -1, apart from the rows of
    // company 1.
    InstallDefaultTemplates();
    InstallDefaultTemplates();
    const std::vector<TRow> stored = ReadRows("SELECT CIC_ID FROM CONFIG_IMPR_CAB WHERE CIC_ID_EMPRESA = -1");
    EXPECT_EQ(qsizetype(stored.size()), DefaultTemplates().size());
    for (const TRow &row : stored)
        EXPECT_TRUE(IsTemplateValidated(row.Int("CIC_ID")));

    // The company has put its invoice aside for a changed duplicate.
    TTemplate own = Default(Document, TemplateGroup::Sales, 1);
    EXPECT_TRUE(IsTemplateValidated(own.id));
    // Dropping an item changes what the template prints, so the stored validation no longer
    // matches it.
    own.items.removeLast();
    StoreTemplate(own);
    EnsureTemplates(Document, TemplateGroup::Sales);
    EXPECT_EQ(ListTemplates(1, Document, TemplateGroup::Sales).size(), 18);

    // No template id is given, so the export has to choose one itself. It returns the id of the
    // template used, or 0 if nothing was printed.
    const auto print = [] {
        return ExportTemplatePdf(
            {.subType = 1, .onValue = Invoice(1), .group = 1, .title = "Faturas", .options = {.checkValidated = true}},
            BuildPath("pictures/offered.pdf"));
    };
    // The company's invoice is no longer validated and validation is asked for, so the export asks
    // the user and then prints with a validated template instead.
    answers.Expect("Faturas", "Imprimir");
    const int used = print();
    EXPECT_TRUE(IsTemplateValidated(used));

    // Beside a validated template of the company's own, the changed one is not asked about.
    TTemplate validated = LoadTemplate(used).value();
    // An id of 0 makes StoreTemplate add a new row, and the new id is written back into the
    // template, which the comparison below relies on.
    validated.id = 0;
    validated.company = 1;
    StoreTemplate(validated);
    EXPECT_EQ(print(), validated.id);

    // What is switched off prints nothing, and nothing else takes its place unasked.
    ExecSQL("UPDATE CONFIG_IMPR_CAB SET CIC_ACTIVO = 'N' WHERE CIC_ID_EMPRESA = 1");
    answers.Expect("ativam-se em \"Diversos\\Configurações diversas\\Configurador de modelos\"");
    // The 0 shows that the export did not fall back on the validated templates kept under company
    // -1.
    EXPECT_EQ(print(), 0);
}
