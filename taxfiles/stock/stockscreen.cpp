/*
 * Asks for a day, lists the stock at its end and, for users with the menu right, turns that same
 * day into the inventory file. The list is the hub: its query comes from StockAtDateStatement, its
 * heading gains a remark each time the rows are counted, and its button starts ExportStock. The
 * export runs through a fixed order of questions before it writes: later internal documents, stock
 * at all, tax number, file path. Each step can end it, and the file is handed to DeliverTaxFile
 * only after a complete write.
 */
#include "taxfiles/stock/stockscreen.h"

#include "frame/company/company.h"
#include "frame/data/rows.h"
#include "frame/data/shownsum.h"
#include "frame/dialogs/grldatade_adlg.h"
#include "frame/dialogs/showaddress.h"
#include "frame/forms/grlmessage.h"
#include "frame/forms/progress.h"
#include "frame/menus/mainwindow.h"
#include "masterdata/weblinks.h"
#include "platform/system/shell.h"
#include "platform/text/mask.h"
#include "printing/preview/grlimpres.h"
#include "screens/list/listrows.h"
#include "taxfiles/filedelivery.h"
#include "taxfiles/stock/stockfile.h"
#include "taxfiles/viewlist.h"

#include <QLabel>

static const char *const PortalPage = "/inventarios/enviar-stock.action";

// Without a connection the text is only told, since an offer to open the portal would lead
// nowhere. Online, the page opens only on an explicit yes.
static void TellNoStock(QWidget *owner)
{
    const QString text =
        "Não foram encontrados artigos, do tipo \"Produto\", que movimentem stock, na data indicada e com stock positivo.\r\r"
        "De acordo com a Portaria n.º 2/2015 de 6 de janeiro, as empresas sem existências e obrigadas por lei a comunicar o "
        "inventário, devem declarar no portal e-fatura que não têm existências.";
    if (!IsOnline())
        TWindowAsk(owner).Tell(text);
    else if (ShowGrlMessage(text + "\r\r\rAbrir portal e-fatura?", GrlKind::Warning, gbYes | gbNo, {.owner = owner})
             == mrYes)
        ShowAddress(InvoicePortalUrl(PortalPage), owner);
}

// The lambda answers false once the user cancels, which makes WriteStockFile stop and return
// nothing. An EOutputError is not caught here and passes on to the caller.
static std::optional<int> WriteWithProgress(const QDate &day, const QString &path)
{
    TProgress progress("Total:", {}, TProgress::CanCancel);
    progress.SetTitle("Exportação de ficheiro de inventário");
    return WriteStockFile(day, path, [&progress](int percent) {
        progress.Step(percent);
        return !progress.Cancelled();
    });
}

// With no later documents the first half of the condition is already true, so nothing is asked.
// Otherwise the preset answer is No, and the export goes on only when the user chooses to do
// without those documents.
static bool ConfirmWithoutLaterDocs(const QDate &day, TAsk &ask)
{
    const int docs = CountInternalDocsAfter(day);
    return docs == 0
           || ask.Confirm("O ficheiro fica sem as entradas e saídas internas posteriores a " + DateText(day)
                              + " (documentos: " + QString::number(docs)
                              + ").\r\rSe são da contagem desse dia, anule-as e registe-as em \"Fornecedores\", como"
                              + " \"Entradas\" e \"Saídas\", com a data da contagem.\r\rCriar o ficheiro sem elas?",
                          TAsk::Preset::No);
}

static void ExportStock(const QDate &day, QWidget *owner)
{
    TWindowAsk ask(owner);
    if (!ConfirmWithoutLaterDocs(day, ask))
        return;
    // Asked before the tax number and the path, so that a company without stock is sent to its
    // declaration instead of choosing a name for a file that would have no products.
    if (!HasStockAt(day))
        return TellNoStock(owner);
    // An empty path, from the tax number check or from the chooser, becomes nothing, as a
    // cancelled export does. One test then ends all these cases without a further message.
    const QString path = HasTaxNumberForFiles(ask) ? ChooseTaxFilePath(StockFileName(day), owner) : QString();
    const std::optional<int> leftOut = path.isEmpty() ? std::nullopt : WriteWithProgress(day, path);
    if (!leftOut)
        return;
    QString text = "Operação concluída.\r\rFicheiro de inventário criado em:\r\r" + path
                   + "\r\rde acordo com a Portaria n.º 2/2015 de 6 de Janeiro.";
    // Whoever compares the file with the list would look for a fault.
    if (*leftOut > 0)
        text +=
            "\r\rArtigos que ficaram de fora, por não terem stock positivo nessa data: " + QString::number(*leftOut);
    DeliverTaxFile(path, text, PortalPage, owner);
}

// Built anew on each call because the masks are read from the company at that moment.
// CLOSINGSTOCKVALUE has the same mask that NegativeStockRemark uses for its amounts; change both
// together, or the remark no longer agrees with the column.
static QList<TViewColumn> StockColumns()
{
    return {{"ID_ARTIGO", "Código Int.", 6},
            {"CODIGO_ARTIGO", "Número", 9},
            {"REFERENCIA", "Referênc.Interna", 15},
            {"REFERENCIA_COD_BARRAS", "Refer.Cód.Barras"},
            {"REFERENCIA_FORNECEDOR", "Referênc.Fornec."},
            {.name = "PRODUCTDESCRIPTION", .caption = "Descrição", .width = 30, .stretches = true},
            {.name = "DESCRICAO_ABREVIADA", .caption = "Descrição Abrev.", .width = 15, .stretches = true},
            {"PRODCATDESCR", "Categoria", 12, {}, "SELECT DES_DESCR FROM DESCRICOES WHERE DES_TIPO = 'ProdCat'"},
            {"CLOSINGSTOCKQUANTITY", "Stock", 10, "0.#####"},
            {"UNITOFMEASURE", "Unidade", 6, {}, NamesIn("UNIDADES", "UNIDADE", "UND_ATIVO = 'S'")},
            {"ULTIMO_PRECO_CUSTO1", "Últ.Pr.Custo", 12, Company().maskPr},
            {"CLOSINGSTOCKVALUE", "Valor atual", 12, Company().maskPr},
            {"FDESCRICAO", "Família", 20, {}, NamesIn("FAMILIAS", "DESCRICAO", "FAM_ATIVO = 'S'"), true},
            {"NOME", "Fornecedor", 20, {}, NamesIn("FORNECEDORES", "NOME"), true},
            {"ADESCRICAO", "Armazém", 20, {}, NamesIn("ARMAZENS", "DESCRICAO", "ARM_ATIVO = 'S'")},
            {"LDESCRICAO", "Localização", 20, {}, NamesIn("LOCALIZACOES", "DESCRICAO", "LOC_ATIVO = 'S'")},
            {"IVA_DEFEITO", "Tx.IVA", 5, RateMask},
            {"ACTIVO", "Ativo", -1, YesNoWords},
            {"CONTRIBUINTE", "NIF", 15},
            {"TIPO", "Tipo de Fornec.", 15, {}, NamesIn("FORNECEDORES", "TIPO")}};
}

// The total goes into the books. What sold before its purchase was entered lowers it.
static QString NegativeStockRemark(const TListRows &rows)
{
    const int value = rows.FieldIndex("CLOSINGSTOCKVALUE");
    int articles = 0;
    long double sum = 0;
    // Only rows already fetched are read. Amounts of -2.50, 10 and -1.25 give two articles and a
    // sum of -3.75; the sign is turned below, so the remark speaks of 3.75. With no negative
    // amount it is empty and the heading stays as it was.
    for (int row = 0; row < rows.FetchedCount(); ++row) {
        const long double amount = ShownAmount(rows.ValueAt(row, value), Company().maskPr);
        articles += amount < 0;
        sum += std::min(amount, 0.0L);
    }
    return articles == 0 ? QString()
                         : QString(". O stock negativo baixa o total em %1 (artigos: %2)")
                               .arg(FormatMask(Company().mask1, -sum))
                               .arg(articles);
}

void ShowStockInventory(QWidget *owner)
{
    TGrlDataDe_ADlg dialog(owner);
    // Offers the last day of the previous year by the server's clock, not that of the workstation:
    // on 10 March 2025 it proposes 31 December 2024.
    dialog.AskOneDate("Em:", QDate(ServerNow().date().year() - 1, 12, 31));
    dialog.setWindowTitle("Inventário de existências");
    if (dialog.ShowModal() != mrOk)
        return;
    const QDate day = dialog.dtA->Date();
    QString heading = "Em: " + DateText(day);
    // The heading keeps the count made when the list opens. ExportStock counts again, as documents
    // may have been entered while the list was on screen.
    if (const int docs = CountInternalDocsAfter(day))
        heading += QString(". Sem as entradas e saídas internas posteriores (documentos: %1)").arg(docs);

    // Needs its name: a temporary would be gone at the end of this statement, while this one lasts
    // through the building of the list and ShowModal.
    const TLandscapeLists landscape;
    TGrlEdicao *list = NewViewList({.table = "ARTIGOS",
                                    .orderFields = {2},
                                    .layoutColumns = {1, 2, 3, 6, 8, 9, 10, 12, 18},
                                    .sql = StockAtDateStatement(day),
                                    .title = "Inventário de existências",
                                    .subTitle = heading},
                                   StockColumns(), owner, {9, 12});
    // Each signal starts again from the bare heading, so remarks replace one another and do not
    // pile up. Connected before ShowModal, so that counts made while the list is open reach the
    // label.
    QObject::connect(list->QueryEdicao, &TListRows::Counted, list,
                     [list, heading] { list->lb2Cab->setText(heading + NegativeStockRemark(*list->QueryEdicao)); });
    if (MenuItemEnabled("InventariodeExistenciasAT"))
        list->SetAuxButton({.caption = "E&xportar",
                            .onClick = [=] { ExportStock(day, list); },
                            .hint = "Criar ficheiro de inventário, para envio à AT"});
    list->ShowModal();
}
