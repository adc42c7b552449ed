/*
 * Draws a transport guide as rows of captioned boxes. LayOutCarrierGuide sets the margins and the
 * page header, then adds the parties, the goods and the declarations. AddBoxes draws each row of
 * boxes, and the document's lines go in through AddLines. The document's client is the sender
 * here, and the company is the carrier.
 */
#include "dormant/print/fixedlayouts.h"

#include "documents/print/printtexts.h"

namespace {

// In millimetres. Full is what the margins of 25 and 15 leave of a page 210 mm wide; the widths in
// a row of boxes add up to it.
constexpr double Full = 170, Half = Full / 2, Third = Full / 3;
constexpr bool Compulsory = true;

// Width in millimetres, a small caption at the top and an optional text below it. A compulsory box
// gets the thicker frame, which the last row of the guide explains.
struct TBox
{
    double width;
    QString caption;
    QString text = {};
    bool compulsory = false;
};

// A row of boxes in a band of its own.
void AddBoxes(TReport &report, double height, const QList<TBox> &boxes, TReportBand::Kind kind = TReportBand::Title)
{
    constexpr int CaptionSize = 6;
    TReportBand &band = AddBand(report, kind, height, {});
    double left = 0;
    for (const TBox &box : boxes) {
        auto *frame = band.Add<TReportShape>();
        frame->left = Mm(left);
        frame->width = Mm(box.width);
        frame->height = Mm(height);
        frame->lineWidth = box.compulsory ? 2 : 0.5;
        // Both texts keep 1 mm from each side. The text begins 6 mm down, so the rows that are 4
        // mm high can carry a caption only.
        Place(band, {{left + 1, 0.5, box.width - 2, box.caption, Qt::AlignLeft, CaptionSize, false, 3},
                     {left + 1, 6, box.width - 2, box.text, Qt::AlignLeft, 8}});
        left += box.width;
    }
}

QString CarrierText(const TRow &company)
{
    return QStringList{company.Text("NOME"),
                       company.Text("DESIGN"),
                       company.Text("MORADA"),
                       company.Text("LOCALIDADE") + ' ' + company.Text("COD_POSTAL"),
                       "Telef.: " + company.Text("TELEFONE") + "  FAX: " + company.Text("FAX"),
                       "N.º Contribuinte " + company.Text("CONTRIBUINTE"),
                       "Cap. Social " + Amount1(company.Number("CAPITAL")) + ", C.R.C. de(o) "
                           + company.Text("CONSERVATORIA") + ", n.º " + company.Text("N_REGISTO")}
        .join('\n');
}

void AddParties(TReport &report, const TFixedDoc &fixed)
{
    const TClientDoc &doc = fixed.doc;
    const QString sender = doc.name + '\n' + AddressText(doc.billing) + "\nN.º Contribuinte " + doc.taxNumber;
    AddBoxes(report, 25,
             {{Half, "EXPEDIDOR (denominação social ou nome, sede ou domicílio)", sender, Compulsory},
              {Half, "CÓDIGO DE BARRAS"}});
    AddBoxes(
        report, 32,
        {{Half, "DESTINATÁRIO (denominação social ou nome, sede ou domicílio)", AddressText(doc.delivery), Compulsory},
         {Half, "TRANSPORTADOR (denominação social ou nome, sede ou domicílio, nº de alvará ou de licença comunitária)",
          CarrierText(fixed.company), Compulsory}});
    // The first three boxes share the left half: 45 + 24 + 16 = 85 mm, so the place of unloading
    // starts in line with the right-hand boxes above.
    AddBoxes(report, 11,
             {{Half - 40, "LOCAL DE CARGA", "Expedidor", Compulsory},
              {24, "DATA", doc.transportStart.toString("dd-MM-yyyy"), Compulsory},
              {16, "HORA", doc.transportStart.toString("hh:mm"), Compulsory},
              {Half, "LOCAL DE DESCARGA", "Destinatário", Compulsory}});
    AddBoxes(report, 11,
             {{Third, "MATRÍCULA", doc.vehicle, Compulsory},
              {Third, "PESO BRUTO", {}, Compulsory},
              {Third, "CARGA ÚTIL", {}, Compulsory}});
}

void AddGoods(TReport &report, const TFixedDoc &fixed)
{
    AddBoxes(report, 4, {{Full, "MERCADORIA TRANSPORTADA", {}, Compulsory}});
    AddBoxes(report, 7,
             {{22, "Nº volumes ou objectos"},
              {30, "Tipo de Embalagem ou de acondicionamento"},
              {78, "Designação corrente da mercadoria"},
              {22, "Peso bruto da mercadoria"},
              {18, "Volume m³"}});
    // 22 + 31 + 77 = 130 mm, the same as the first three headings above (22 + 30 + 78), so weight
    // and volume stay empty. The columns carry no heading, so AddLines adds no heading band and
    // the boxes serve instead.
    AddLines(report, fixed, {{TLineText::Quantity, 22}, {TLineText::Unit, 31}, {TLineText::Description, 77}});
}

void AddDeclarations(TReport &report)
{
    const QString dots(38, '.');
    const QString times = "CHEGADA " + dots + "\nSAIDA " + dots;
    // Summary puts these rows after the goods; by default AddBoxes would make title bands of them.
    const auto add = [&report](double height, const QList<TBox> &boxes) {
        AddBoxes(report, height, boxes, TReportBand::Summary);
    };
    add(4, {{Full, "CLASSIFICAÇÃO DE MERCADORIAS PERIGOSAS"}});
    add(9,
        {{22, "Nº ONU"}, {78, "Designação técnica"}, {18, "Classe"}, {18, "Nº enum."}, {18, "Alínea"}, {16, ", ADR"}});
    add(14, {{Full,
              "TRANSPORTES SUCESSIVOS / SUBCONTRATAÇÃO (denominação social ou nome, sede ou domicílio, nº de alvará"
              " ou de licença comunitária do transportador, e matrícula, peso bruto e carga útil do veiculo)"}});
    add(16, {{Third, "DECLARAÇÕES / INSTRUÇÕES DO EXPEDIDOR"},
             {Third, "RESERVAS E OBSERVAÇÕES DO TRANSPORTADOR"},
             {Third, "RESERVAS E OBSERVAÇÕES DO DESTINATÁRIO"}});
    add(13, {{Third, "ASSINATURA DO EXPEDIDOR", dots, Compulsory},
             {Third, "ASSINATURA DO TRANSPORTADOR", dots, Compulsory},
             {Third, "LOCAL, DATA E ASSINATURA DO DESTINATÁRIO", dots, Compulsory}});
    add(15, {{Third, "MOVIMENTO NO LOCAL DE CARGA", times},
             {Third, "MOVIMENTO NO LOCAL DE (DES)CONTENTORIZAÇÃO", times},
             {Third, "MOVIMENTO NO DESTINATÁRIO / TERMINAL", times}});
    // One box of 26 mm and six of 24 mm make 170 mm, so a further amount needs the widths shared
    // out anew.
    QList<TBox> amounts{{26, "VALOR A PAGAR", "EXPEDIDOR\nDESTINATÁRIO"}};
    for (const char *caption : {"TRANSPORTE", "ESPERAS", "OP. CARGA E DESCARGA", "TOTAL", "IVA %", "TOTAL + IVA"})
        amounts.append({24, caption});
    add(15, amounts);
    add(4, {{Half, "Preenchimento Obrigatório", {}, Compulsory}, {Half, "Preenchimento Facultativo"}});
}

}  // namespace

void LayOutCarrierGuide(TReport &report, const TFixedDoc &fixed, int copy, bool firstPrint)
{
    report.page.margins = {25, 10, 15, 20};
    // Any print but the first puts "Segunda Via" before the caption of the copy.
    AddBand(report, TReportBand::PageHeader, 13,
            {{0, 1, Half, "DESPACHO DGTT Nº 21 994/99 (2ª SÉRIE)", Qt::AlignLeft, 7},
             {Half, 0, Half, "GUIA DE TRANSPORTE Nº " + fixed.number, Qt::AlignRight, 11, true},
             {Half, 6, Half, (firstPrint ? "" : "Segunda Via  ") + CopyCaptionText(copy, false), Qt::AlignRight}});
    AddParties(report, fixed);
    AddGoods(report, fixed);
    AddDeclarations(report);
}
