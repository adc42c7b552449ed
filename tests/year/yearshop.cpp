/*
 * Sets up the shop that a played year works in, partly by driving the program's own forms and
 * partly by calling its save routines. OpenYearShop installs first, because the helpers that add
 * cards need a connected database, a current company and a set clock. They then append keys to one
 * TYearShop, and some later steps pick goods by their position in it. TClerk answers the questions
 * asked along the way. Insist turns a refusal into an exception, so that the set-up stops at the
 * step that failed.
 */
#include "tests/year/yearshop.h"

#include "certification/keys.h"
#include "certification/series.h"
#include "certification/seriesregistrar.h"
#include "certification/seriesscreen.h"
#include "frame/company/company.h"
#include "frame/login/passwordrules.h"
#include "frame/start/session.h"
#include "mainwindow/linking.h"
#include "masterdata/articles/batches.h"
#include "masterdata/articles/composition.h"
#include "masterdata/clients/client.h"
#include "masterdata/company/configuracaoempresadlg.h"
#include "masterdata/suppliers/supplier.h"
#include "masterdata/tables/referencetables.h"
#include "platform/database/createdatabase.h"
#include "platform/system/installation.h"
#include "printing/defaults/defaulttemplates.h"
#include "purchases/batches/distribution.h"
#include "screens/cards/fieldeditor.h"
#include "screens/cards/grlfichaalter.h"

#include <QApplication>
#include <QCheckBox>
#include <QComboBox>
#include <QLineEdit>

void Insist(const TVerdict &refusal, const char *what)
{
    if (refusal)
        throw std::runtime_error((what + (": " + refusal->text)).toStdString());
}

// For routines that answer with a text: an empty one means success and becomes an empty verdict,
// which the other overload lets pass.
static void Insist(const QString &problem, const char *what)
{
    Insist(problem.isEmpty() ? TVerdict() : TRefusal{problem}, what);
}

std::optional<QString> TClerk::Input(const QString &prompt, const QString &value, int)
{
    // The prompt is recognised by its wording. If that text changes, the clerk falls back to the
    // value offered, or to "Engano" when none is.
    return prompt.contains("motivo de retenção") ? "IRS" : value.isEmpty() ? "Engano" : value;
}

QStringList TClerk::ChooseSerialNumbers(const TDocLine &line)
{
    QStringList units;
    // With S1, S2 and S3 available, S1 in hand and a quantity of 2, this names S2 and S3. The
    // answer is shorter than the quantity when too few units are left.
    for (const TRow &row : ReadRows("SELECT DISTINCT NS_NUM_SERIE FROM NUM_SERIE"
                                    " WHERE NS_ID_ARTIGO = :ARTIGO AND NS_DISPONIVEL = 'S' ORDER BY 1",
                                    {{"ARTIGO", line.article}})) {
        if (units.size() < line.quantity && !unitsInHand.contains(row.Text("NS_NUM_SERIE")))
            units << row.Text("NS_NUM_SERIE");
    }
    // Remembered because the query looks only at the table: without this, two lines of one
    // document could name the same unit.
    unitsInHand << units;
    return units;
}

std::optional<QList<int>> TClerk::ChooseLines(const TSourceDoc &source)
{
    QList<int> chosen;
    for (const TDocLine &line : source.doc.lines.rows) {
        // Lines already imported in full are passed over, and each of the others has an even
        // chance. The list may come back empty, which is still an answer and not a missing
        // optional.
        if (line.quantity > line.imported && m_dice.OneIn(2))
            chosen << line.code;
    }
    return chosen;
}

static void ChangeCompany(const std::function<void(TConfiguracaoEmpresaDlg &)> &type)
{
    TConfiguracaoEmpresaDlg form(nullptr, false);
    form.show();
    type(form);
    form.btGuardar->click();
    // Loads the company again after the save, so that code reading Company(), such as AddArticle
    // with its exchange rate, works with the new data.
    LoadCompany(CurrentCompanyId());
}

void KeepPricesWithVAT(bool withVAT)
{
    ChangeCompany([withVAT](TConfiguracaoEmpresaDlg &form) {
        // setChecked changes a box even while it is disabled, where click() would do nothing.
        form.chkIvaInc->setChecked(withVAT);
        form.chkIvaIncForn->setChecked(withVAT);
    });
}

namespace {

// The small tables have no routine but their list: in the one that opens, it types and saves a new card.
class TTypist : public QObject
{
public:
    // Filters the events of the whole application until this object is destroyed, when Qt drops
    // the filter. It must be made before the list opens and live until that closes, and two at
    // once would both type.
    explicit TTypist(const QVariantMap &values) : m_values(values) { qApp->installEventFilter(this); }

    bool eventFilter(QObject *object, QEvent *event) override
    {
        if (event->type() != QEvent::Show || event->spontaneous())
            return false;
        if (auto *list = qobject_cast<TGrlEdicao *>(object)) {
            // Waits for the event loop, so that the dialog has dealt with its Show event before a
            // button is clicked. With the list as context, the call is dropped if the list is
            // destroyed first.
            QTimer::singleShot(0, list, [list] {
                list->btNovo->click();
                list->reject();
            });
        } else if (auto *card = qobject_cast<TGrlFichaAlter *>(object)) {
            QTimer::singleShot(0, card, [this, card] {
                // The map gives its keys sorted, so fields are filled in alphabetical order, not
                // in the order the caller wrote them. Each key must name an editor of the card.
                for (const QString &field : m_values.keys())
                    card->Editor(field)->SetValue(m_values[field]);
                card->btGuardar->click();
            });
        }
        return false;
    }

private:
    const QVariantMap m_values;
};

}  // namespace

// Answers its key.
static int AddReference(const QString &table, const QString &key, const QVariantMap &values)
{
    const TTypist typist(values);
    ShowReferenceTable(table);
    // Takes the highest key to be the new card's, which holds only while keys rise and nothing
    // else adds to the table. Table and column names cannot be bound as parameters, so they are
    // pasted into the SQL and should be literals.
    return ReadValue(QString("SELECT MAX(%1) FROM %2").arg(key, table)).toInt();
}

static void AddSeries(const QString &code, int kind, const QString &description)
{
    const TTypist typist({{"SRS_CODIGO", code}, {"SRS_TIPO", kind}, {"SRS_DESCR", description}});
    ShowSeries();
}

// Makes up a code that differs by year, type and series: 2025, type 1 and series 1 give JF25T01S1,
// which becomes JF25TXYSY.
static void Register(int series, int type, int year)
{
    // The tax authority's codes have neither 0 nor 1.
    TManualRegistrar typed(
        QString::asprintf("JF%02dT%02dS%d", year % 100, type, series).replace('0', 'X').replace('1', 'Y'));
    Insist(RegisterSeries(typed, series, type, year), "Registering a series");
}

// The order by key matters, since RegisterYearSeries tells the first series from the second by
// position.
static QList<int> SeriesOfKind(int kind)
{
    QList<int> series;
    for (const TRow &row :
         ReadRows("SELECT SRS_ID FROM DOC_SERIES WHERE SRS_TIPO = :TIPO ORDER BY 1", {{"TIPO", kind}}))
        series << row.Int("SRS_ID");
    return series;
}

static void RegisterCashVATSeries(int year)
{
    using namespace ClientType;
    // Without a cash-VAT series the loop has nothing to do, so RegisterYearSeries can call this
    // both before and after AdoptCashVAT.
    for (const int series : SeriesOfKind(SeriesKind::CashVAT)) {
        for (const int type : {Invoice, DebitNote, CreditNote, Receipt})
            Register(series, type, year);
    }
}

void RegisterYearSeries(int year)
{
    const QList<int> series = SeriesOfKind(SeriesKind::Normal);
    for (const TRow &row : ReadRows("SELECT CODIGO_TIPO FROM TIPOS_DOCUMENTO WHERE ID_EMPRESA = -1 ORDER BY 1")) {
        const int type = row.Int("CODIGO_TIPO");
        // Types without a series class are skipped. The others go into the first normal series, or
        // into the second when the first refuses them, so two normal series must exist by now.
        if (SeriesClass(type))
            Register(RefuseTypeInSeries(type, series[0], year).isEmpty() ? series[0] : series[1], type, year);
    }
    Register(series[1], ClientType::Invoice, year);
    RegisterCashVATSeries(year);
}

void AdoptCashVAT()
{
    AddSeries("03", SeriesKind::CashVAT, "IVA de caixa");
    // The year comes from the server clock, which must already stand in the year meant.
    RegisterCashVATSeries(ServerNow().date().year());
    ChangeCompany([](TConfiguracaoEmpresaDlg &form) { form.chkRegEspIVA->setChecked(true); });
}

int VATRateOf(const QString &code)
{
    return ReadValue("SELECT IVA_ID FROM IVAS WHERE ID_EMPRESA = :EMPRESA AND IVA_CODE = :CODIGO",
                     {{"EMPRESA", CurrentCompanyId()}, {"CODIGO", code}})
        .toInt();
}

void InstallYearShop()
{
    const TDatabaseLogin login{.database = DataFolder() + "/mercalo.fdb"};
    CreateDatabase(login);
    // Nothing is lost with a year that was being played when the power failed.
    TDatabase::SetForcedWrites(login, false);
    TDatabase::Main().Connect(login);
    // The clock stands still at this moment until another is set, so the rest of the set-up
    // happens at a single instant.
    SetServerClock([] { return QDateTime({TYearShop::Year, 1, 1}, {9, 0}); });
    LinkSubsystems();
    SetCurrentUser(1);
    SetCurrentCompanyId(1);
    LoadCompany(1);
    Insist(EnsureInstallationKeys(), "Making the keys");
    ChangePassword(CurrentUserCode(), TYearShop::Password, {}, {});
    ChangeCompany([](TConfiguracaoEmpresaDlg &form) {
        form.FNome->setText("Ferragens & Mercearia São João, Lda.");
        // Ends in the digit that WithCheckDigit would give: 5 × 9 = 45 leaves 1 when divided by
        // 11, hence 0.
        form.FContribuinte->setText("500000000");
        form.EspFiscal->setCurrentIndex(form.EspFiscal->findText("Continente", Qt::MatchContains));
        form.FMorada->setText("Rua da Sofia, 120");
        form.FLocalidade->setText("Coimbra");
        form.FCPostal->setText("3000-389");
        form.FEMail->setText("loja@example.org");
    });
    InstallDefaultTemplates();
    EnsureDefaultSeries();
    // The second normal series, which RegisterYearSeries needs on the next line.
    AddSeries("02", SeriesKind::Normal, "Armazém");
    RegisterYearSeries(TYearShop::Year);
}

static int AddArticle(const QString &reference, const QString &description, double price, const char *vat,
                      const std::function<void(TArticle &)> &more = {})
{
    TArticle article = NewArticle();
    article.reference = reference;
    article.description = description;
    article.unitId = ReadValue("SELECT MIN(ID_UNIDADE) FROM UNIDADES").toInt();
    article.vatId = VATRateOf(vat);
    article.prices[0].SetPrice1(price, Company().exchangeRate);
    // Comes after the defaults and before the save, so that the caller's changes win and are
    // stored.
    if (more)
        more(article);
    return SaveArticle(article);
}

static void AddBatches(TYearShop &shop, int article, int count)
{
    AssignBatchType(article, AddReference("LOTES_CAB", "ID_LOTES", {{"DESC_LOTES", "Colheita"}}));
    // Takes the batch with the highest key to be this article's first, so no other batch may be
    // added in between.
    shop.goods.append({article, ReadValue("SELECT MAX(ID_LOTES_DUMP) FROM LOTES_DUMP").toInt()});
    // Runs count - 1 times, as the batch above is already one: a count of 3 saves C2 and then C1,
    // and goods gains three entries.
    while (--count > 0) {
        TBatch batch = BlankBatch(article);
        batch.reference = "C" + QString::number(count);
        Insist(SaveBatch(batch), "Saving a batch");
        shop.goods.append({article, batch.id});
    }
}

static int AddComposite(const char *reference, const char *description, TComposite kind, const TComposition &parts)
{
    const int id = AddArticle(reference, description, 24.9, "NOR", [kind](TArticle &card) { card.composite = kind; });
    // The composition is stored under the article's key, so the card has to be saved first.
    Insist(SaveComposition(id, parts), "Saving a composition");
    return id;
}

static void AddArticles(TYearShop &shop)
{
    const char *const names[] = {"Martelo de orelhas", "Pão de mistura", "Conservas <mar & terra>",
                                 "Parafuso 3/4\"",     "Azeite virgem",  "Água das pedras"};
    const char *const rates[] = {"NOR", "RED", "INT"};
    for (int i = 0; i < 30; ++i) {
        // For i = 7 this is A8, "Pão de mistura n.º 2", at 0.35 + 49 × 0.137 = 7.063 and rate
        // "RED". As 6 is a multiple of 3, a name keeps the same rate in all five rounds.
        shop.goods.append({AddArticle(QString("A%1").arg(i + 1), QString("%1 n.º %2").arg(names[i % 6]).arg(i / 6 + 1),
                                      0.35 + i * i * 0.137, rates[i % 3])});
    }
    shop.goods.append({AddArticle("SELO", "Selo postal", 0.65, "ISE")});
    const int ecoTax = AddReference("TAXAS_RECICL", "TXR_ID",
                                    {{"TXR_TTXR_ID", "ER"},
                                     {"TXR_CODIGO", "5.4"},
                                     {"TXR_DESCR", "Lâmpadas"},
                                     {"TXR_VALOR_UNIT", 0.13},
                                     {"TXR_IVA_ID", VATRateOf("NOR")}});
    shop.goods.append(
        {AddArticle("LAMPADA", "Lâmpada", 3.99, "NOR", [=](TArticle &card) { card.ecoREEEId = ecoTax; })});
    AddBatches(shop, AddArticle("VINHO", "Vinho tinto", 5.49, "INT"), 3);
    shop.machine =
        AddArticle("BERBEQUIM", "Berbequim", 89, "NOR", [](TArticle &card) { card.hasSerialNumbers = true; });

    const auto service = [](double withholding) {
        // The rate is captured by value because the returned function outlives this call;
        // AddArticle runs it later.
        return [withholding](TArticle &card) {
            card.type = ServiceType;
            card.category.clear();
            card.movesStock = false;
            card.clientWithholding = card.supplierWithholding = withholding;
        };
    };
    shop.services = {AddArticle("MONTAGEM", "Montagem", 30, "NOR", service(0)),
                     AddArticle("PROJETO", "Projeto de instalação", 120, "NOR", service(11.5)),
                     AddArticle("FORMACAO", "Formação", 45, "ISE", service(0))};
    // This is batch C1, the last that AddBatches appended; the machine and the services are not in
    // goods. The compositions below also count on positions 0, 1 and 3 being A1, A2 and A4, so new
    // goods must not be put before them or after the wine.
    const TArticleKey wine = shop.goods.last();
    shop.basket = AddComposite("CABAZ", "Cabaz de Natal", TComposite::BeforeSale,
                               {{shop.goods[1].article, 2.5}, {wine.article, 1, wine.batch}});
    shop.kit = AddComposite("KIT", "Kit de bricolage", TComposite::AtSale,
                            {{shop.goods[0].article, 1}, {shop.goods[3].article, 12}});
}

// Weighs the digits from 9 down to 2 and appends the check digit. For 50196437 the sum is 175,
// which leaves 10 when divided by 11, so the digit is 1. The number must have eight digits, as the
// loop reads that many.
static QString WithCheckDigit(int eightDigits)
{
    const QString digits = QString::number(eightDigits);
    int sum = 0;
    for (int i = 0; i < 8; ++i)
        sum += digits[i].digitValue() * (9 - i);
    return digits + QString::number(sum % 11 < 2 ? 0 : 11 - sum % 11);
}

static int CountryOf(const char *code)
{
    return ReadValue("SELECT MIN(ID_NACION) FROM LIVRO_NACION WHERE NAC_ABREV = :PAIS", {{"PAIS", code}}).toInt();
}

static void AddParties(TYearShop &shop, TClerk &clerk)
{
    const auto addClient = [&](const QString &name, const QString &taxNumber, const TPartyAddress &address,
                               const char *country = "PT") {
        TClient client = NewClient();
        client.name = name;
        client.taxNumber = taxNumber;
        client.office = client.delivery = address;
        client.country = client.officeCountry = client.deliveryCountry = CountryOf(country);
        // Terms and discount follow from the number on the new card: 10 gets terms 1 and discount
        // 5, 11 gets terms 2 and no discount.
        client.paymentTerms = 1 + client.number % 2;
        client.discount = client.number % 5 == 0 ? 5 : 0;
        Insist(CheckClient(client, {}, clerk), "Checking a client");
        shop.clients << WriteClient(client);
        return shop.clients.last();
    };
    // These run from 50196437 to 50197140 and the suppliers' numbers start at 50201141, so no
    // client here shares a tax number with a supplier.
    for (int i = 1; i <= 20; ++i)
        addClient(QString("Oficina D'Avó & Filhos n.º %1").arg(i), WithCheckDigit(50'196'400 + i * 37),
                  {QString("Rua Direita, %1").arg(i), "Évora", "7000-140"});
    addClient("Maria da Conceição", FinalConsumerNIF, {"Largo do Poço, 2", "Coimbra", "3000-335"});
    shop.madeiraClient =
        addClient("Bordados do Funchal", WithCheckDigit(51'100'220), {"Rua do Mar, 8", "Funchal", "9000-019"});
    shop.azoresClient =
        addClient("Laticínios da Ilha", WithCheckDigit(51'200'330), {"Rua Nova, 1", "Ponta Delgada", "9500-150"});
    shop.foreignClients = {
        addClient("Ferretería Gómez SL", "B12345674", {"Calle Mayor, 5", "Vigo", "36201"}, "ES"),
        addClient("Müller Werkzeuge AG", "CHE116281710", {"Bahnhofstrasse 1", "Zürich", "8001"}, "CH")};

    for (int i = 1; i <= 5; ++i) {
        TSupplier supplier = NewSupplier();
        supplier.name = QString("Armazéns do Norte n.º %1").arg(i);
        supplier.taxNumber = WithCheckDigit(50'201'100 + i * 41);
        supplier.office = supplier.delivery = {"Rua do Cais, 4", "Porto", "4050-135"};
        supplier.paymentTerms = 1 + i % 2;
        shop.suppliers << WriteSupplier(supplier);
    }
}

TYearShop OpenYearShop(TClerk &clerk)
{
    InstallYearShop();
    TYearShop shop;
    AddArticles(shop);
    AddParties(shop, clerk);
    return shop;
}
