#include "masterdata/company/configuracaoempresadlg.h"

#include "certification/ataccess.h"
#include "certification/keys.h"
#include "certification/series.h"
#include "certification/taxrules.h"
#include "documents/rectification.h"
#include "documents/serieschoice.h"
#include "frame/company/company.h"
#include "frame/data/adminlog.h"
#include "frame/data/appprops.h"
#include "frame/data/sql.h"
#include "frame/dialogs/showaddress.h"
#include "frame/forms/glyphs.h"
#include "frame/forms/grlmessage.h"
#include "frame/start/session.h"
#include "frame/values/text.h"
#include "masterdata/company/companysettings.h"
#include "masterdata/company/loadingplaces.h"
#include "masterdata/parties/party.h"
#include "masterdata/tables/referencetables.h"
#include "masterdata/weblinks.h"
#include "platform/files/pictures.h"
#include "platform/forms/waitcursor.h"
#include "platform/system/mail.h"

#include <QCheckBox>
#include <QComboBox>
#include <QGroupBox>
#include <QMenu>
#include <QPlainTextEdit>
#include <QSpinBox>
#include <QTabWidget>

static constexpr QSize LargestLogo(720, 360);

TConfiguracaoEmpresaDlg::TConfiguracaoEmpresaDlg(QWidget *owner, bool firstStart)
    : TGrlForm(owner)
    , m_firstStart(firstStart)
    , m_company(new TQuery(this))
    , m_texts{{"NOME", FNome},
              {"DESIGN", FDesign},
              {"TELEFONE", FTelefone},
              {"FAX", FFax},
              {"N_REGISTO", FN_REGISTO},
              {"CONSERVATORIA", FCONSERVATORIA},
              {"MORADA", FMorada},
              {"LOCALIDADE", FLocalidade},
              {"COD_POSTAL", FCPostal},
              {"MORADA2", FMorada2},
              {"LOCALIDADE2", FLocalidade2},
              {"COD_POSTAL2", FCPostal2},
              {"TXT_UNID_MOEDA1", TUnidMBase},
              {"TXT_DEC_MOEDA1", TDecMBase},
              {"TXT_UNID_MOEDA2", TUnidSMoeda},
              {"TXT_DEC_MOEDA2", TDecSMoeda},
              {"EMAIL", FEMail},
              {"WWW", FHP}}
{
    setWindowTitle("Configuração da empresa");
    SetUpControls();
    BuildLayout();
    lbBemVindo->setVisible(firstStart);
    btDependencias->setVisible(!firstStart);
    btEmpVeiculos->setVisible(!firstStart);
    if (firstStart) {
        btCancelar->setText("&Sair");
        // The layout counts one line for a text that wraps, and would take the others from the fields.
        resize(minimumWidth(), minimumSizeHint().height() + 2 * fontMetrics().lineSpacing());
    }
    Load();

    SetDefaultButton(btGuardar);
    SetCancelButton(btCancelar);
    connect(btGuardar, &QPushButton::clicked, this, &TConfiguracaoEmpresaDlg::Save);
    connect(btCancelar, &QPushButton::clicked, this, &TConfiguracaoEmpresaDlg::reject);
    auto *sources = new QMenu(this);
    sources->addAction(ResGlyph("open"), "&Ficheiro", this, [this] { ChooseLogo(PictureSource::File); });
    sources->addAction(ResGlyph("scanner"), "&Scanner ou Câmara", this, [this] { ChooseLogo(PictureSource::Scanner); });
    btLogo->setMenu(sources);
    connect(btSemLogo, &QPushButton::clicked, this, [this] {
        m_newLogo = QByteArray();
        ShowLogo({});
        MarkModified();
    });
    connect(btMapa, &QPushButton::clicked, this, [this] { ShowMap(FMorada, FCPostal); });
    connect(btMapa2, &QPushButton::clicked, this, [this] { ShowMap(FMorada2, FCPostal2); });
    for (QPushButton *map : {btMapa, btMapa2})
        map->setToolTip("Obter localização no mapa (Google maps)");
    connect(btEMail, &QPushButton::clicked, this, [this] {
        const QUrl message = MailUrl(FEMail->text());
        if (message.isValid())
            ShowAddress(message, this);
        else
            ShowRefusal({"\"E-mail\" inválido.", "FEMail"});
    });
    connect(btHP, &QPushButton::clicked, this, [this] {
        const QUrl page = WebPageUrl(FHP->text());
        if (page.isValid())
            ShowAddress(page, this);
        else
            ShowRefusal({"\"Página de Internet\" inválida.", "FHP"});
    });
    connect(btDependencias, &QPushButton::clicked, this, &TConfiguracaoEmpresaDlg::ShowPlaces);
    connect(btEmpVeiculos, &QPushButton::clicked, this, [] { ShowReferenceTable("EMP_VEICULOS"); });
    connect(btSemSenha, &QPushButton::clicked, this, &TConfiguracaoEmpresaDlg::ForgetPassword);
    connect(btFinancas, &QPushButton::clicked, this, [this] { ShowAddress(TaxPortalUsersUrl(), this); });
}

void TConfiguracaoEmpresaDlg::SetUpControls()
{
    lbBemVindo->setText(
        "<b>Bem-vindo.</b> Para começar, indique o nome, o NIF e o espaço fiscal da sua empresa, e se os seus preços"
        " incluem o IVA: isto já não muda depois do primeiro documento, e com o IVA incluído as vendas não fazem retenção"
        " na fonte. "
        "Tudo o resto pode ser preenchido mais tarde, em Diversos › Configurar empresa.");
    if (GetSoftwareCertNumber() == "0")
        lbBemVindo->setText(lbBemVindo->text() + " <b>O programa ainda não está certificado: não fature com ele.</b>");
    lbBemVindo->setWordWrap(true);
    btRestaurar->hide();
    FOTOGRAFIA->setFixedSize(180, 90);
    FOTOGRAFIA->setFrameShape(QFrame::StyledPanel);
    FOTOGRAFIA->setAlignment(Qt::AlignCenter);
    EspFiscal->addItems({"Continente", "Madeira", "Açores"});
    EspFiscal->setPlaceholderText("Escolher");
    FCAPITAL->SetNegativeAllowed(false);
    FCAPITAL->setFixedWidth(fontMetrics().horizontalAdvance("9 999 999 999,00 €") + 30);
    connect(chkDtRegisto, &QCheckBox::toggled, DtRegisto, &QWidget::setEnabled);

    chk2Moeda->setCheckable(true);
    connect(chk2Moeda, &QGroupBox::toggled, this, &TConfiguracaoEmpresaDlg::EnableSecondCurrency);
    FCAMBIO->SetMask("#,##0.#####");
    FCAMBIO->SetNegativeAllowed(false);

    EnvDir_SubUtl->setRange(0, 9999);
    EnvDir_Senha->setEchoMode(QLineEdit::Password);
    EnvDir_Senha->setMaxLength(16);
    EnvDir_Senha->setToolTip("8 a 16 caracteres");
    btSemSenha->setToolTip("Apagar a senha guardada");
    btFinancas->setToolTip("Gestão de utilizadores das finanças");
    const auto showUser = [this] { lbUtilizador->setText(FContribuinte->text().trimmed() + " /"); };
    connect(FContribuinte, &QLineEdit::textChanged, this, showUser);

    // Suppliers' prices can include VAT only when those of clients do.
    const auto followClients = [this] {
        chkIvaIncForn->setEnabled(chkIvaInc->isEnabled() && chkIvaInc->isChecked());
        if (!chkIvaInc->isChecked())
            chkIvaIncForn->setChecked(false);
    };
    connect(chkIvaInc, &QCheckBox::toggled, this, followClients);
    for (QCheckBox *box : {chkIvaInc, chkIvaIncForn})
        connect(box, &QCheckBox::clicked, this, [this](bool checked) {
            if (checked)
                ShowGrlMessage(
                    "ATENÇÃO!\r\rEsta opção deixa de poder ser alterada após terem sido emitidos documentos.\r\r"
                    "Quando esta opção está selecionada indica que os preços já incluem o IVA. Os documentos não fazem"
                    " então retenção na fonte.",
                    GrlKind::Warning, gbOk, {.owner = this});
        });
    chkCB_PesoValor->setToolTip(
        "As etiquetas da balança têm 13 algarismos e começam por 26 a 29. Os cinco seguintes têm de"
        " ser a \"Referência Interna\" do artigo.");
    for (const QLineEdit *required : {FNome, FContribuinte})
        connect(required, &QLineEdit::textChanged, this, &TConfiguracaoEmpresaDlg::MarkMissing);
    connect(EspFiscal, &QComboBox::activated, this, &TConfiguracaoEmpresaDlg::MarkMissing);
}

void TConfiguracaoEmpresaDlg::BuildLayout()
{
    SetLayout(Column{
        lbBemVindo,
        Row{
            Fill(Fields{
                {"Nome", FNome},
                {"NIF", Row{Fill(FContribuinte), "Espaço Fiscal", Fill(EspFiscal)}},
                {"Designação comercial", FDesign},
                {"Telefone", Row{Fill(FTelefone), "Fax", Fill(FFax)}},
                {"IVA inc. nos preços", Row{chkIvaInc, chkIvaIncForn, Stretch}},
            }),
            Column{FOTOGRAFIA, btLogo, btSemLogo},
        },
        Fill(Tabs{
            FlatTabControl1,
            {
                Tab{"&Moradas",
                    Fields{
                        {"Morada", Row{Fill(FMorada), btMapa}},
                        {"Localidade", FLocalidade},
                        {"Código Postal", FCPostal},
                        {"2ª Morada", Row{Fill(FMorada2), btMapa2}},
                        {"2ª Localidade", FLocalidade2},
                        {"2º Código Postal", FCPostal2},
                        {"Carga neste posto", lstCarga},
                    }},
                Tab{"&Registo",
                    Fields{
                        {"Nº Registo", FN_REGISTO},
                        {"", Row{chkDtRegisto, DtRegisto, Stretch}},
                        {"Conservatória", FCONSERVATORIA},
                        {"Cap. Social", Row{FCAPITAL, Stretch}},
                    }},
                Tab{"M&oedas",
                    Row{
                        Group{"Moeda Base",
                              Fields{
                                  {"Formato", FMask1},
                                  {"Texto Unidades", TUnidMBase},
                                  {"Texto Decimais", TDecMBase},
                                  {"Formato dos preços", FMaskPr},
                              }},
                        Group{chk2Moeda,
                              Fields{
                                  {"Formato", FMask2},
                                  {"Texto Unidades", TUnidSMoeda},
                                  {"Texto Decimais", TDecSMoeda},
                                  {"Taxa de Câmbio", FCAMBIO},
                                  {"", "segunda = base * taxa de câmbio"},
                              }},
                    }},
                Tab{"&Internet",
                    Column{
                        Fields{{"e-Mail", Row{Fill(FEMail), btEMail}}, {"Página de Internet", Row{Fill(FHP), btHP}}},
                        Group{"Envio direto de documentos para a AT (e-fatura) e registo de séries",
                              Fields{
                                  {"Utilizador", Row{lbUtilizador, EnvDir_SubUtl, Stretch, btFinancas}},
                                  {"Senha", Row{Fill(EnvDir_Senha), btSemSenha, Stretch}},
                                  {"", Row{chkSeries, chkLog, Stretch}},
                              }},
                    }},
                Tab{"&Textos", Fields{{"Texto livre cabeçalho", Fill(TEXTO1)}, {"Texto livre rodapé", Fill(TEXTO2)}}},
                Tab{"&Diversos",
                    Column{
                        Fields{{"Taxa de IVA (por omissão)", lstIvas}},
                        chkRegEspIVA,
                        chkSubTotDec,
                        chkCB_PesoValor,
                        chkLimFS,
                        chk3M,
                    }},
            }}),
        Row{btDependencias, btEmpVeiculos, btRestaurar, Stretch, btGuardar, btCancelar},
    });
    setMinimumWidth(std::max(800, minimumSizeHint().width()));
}

void TConfiguracaoEmpresaDlg::Load()
{
    const TWaitCursor wait;
    m_company->SetUpdateTable("EMPRESA", {"ID_EMPRESA"});
    m_company->Open("SELECT * FROM EMPRESA WHERE ID_EMPRESA = :EMPRESA", {{"EMPRESA", CurrentCompanyId()}});
    const auto flag = [this](const char *column) { return m_company->Value(column).toString() == "S"; };

    for (const TTextField &field : m_texts) {
        field.edit->setText(m_company->Value(field.column).toString());
        field.edit->setMaxLength(m_company->FieldByName(field.column).size);
    }
    FContribuinte->setText(m_company->Value("CONTRIBUINTE").toString());
    FContribuinte->setMaxLength(20);
    EspFiscal->setCurrentIndex(m_company->Value("ESP_FISCAL").toInt() - 1);
    FMask1->SetMask(m_company->Value("MASK1").toString());
    FMaskPr->SetMask(m_company->Value("MASKPR").toString());
    FMask2->SetMask(m_company->Value("MASK2").toString());
    FCAPITAL->SetMask(m_company->Value("MASK1").toString());
    FCAPITAL->SetValue(m_company->Value("CAPITAL").toDouble());
    const QDate registered = m_company->Value("DT_REGISTO").toDate();
    chkDtRegisto->setChecked(registered.isValid());
    DtRegisto->setEnabled(registered.isValid());
    DtRegisto->SetDate(registered.isValid() ? registered : QDate::currentDate());
    ShowLogo(m_company->Value("LOGO").toByteArray());

    chk2Moeda->setChecked(m_company->Value("NMOEDAS").toInt() == 2);
    FCAMBIO->SetValue(m_company->Value("TAXA_CAMBIO").toDouble());
    EnvDir_SubUtl->setValue(m_company->Value("ENVDIR_SUBUTIL").toInt());
    btSemSenha->setEnabled(!m_company->Value("ENVDIR_SENHA").toString().isEmpty());
    if (btSemSenha->isEnabled())
        EnvDir_Senha->setPlaceholderText("Guardada; escrever para alterar");
    TEXTO1->setPlainText(m_company->Value("TEXTO1").toString());
    TEXTO2->setPlainText(m_company->Value("TEXTO2").toString());
    chkSubTotDec->setChecked(flag("SUB_TOT_DECIM"));
    chkIvaInc->setChecked(flag("IVA_INC"));
    chkIvaIncForn->setChecked(flag("IVA_INC_FORN"));
    chkRegEspIVA->setChecked(flag("REGESPIVA"));
    chkCB_PesoValor->setChecked(flag("CB_PESOVALOR"));
    LoadVatRates();
    LoadLoadingPlaces(GetDefaultLoadingPlace());
    LoadSettings();
    FixWhatDocumentsFix();
    MarkMissing();
    FNome->setFocus();
}

void TConfiguracaoEmpresaDlg::LoadVatRates()
{
    lstIvas->addItem("Nenhuma", -1);
    TQuery rates;
    rates.Open("SELECT IVA_ID, IVA_TAX, IVA_CODE, IVA_TXT_IVAISE FROM IVAS WHERE ID_EMPRESA = :EMPRESA ORDER BY 2, 3",
               {{"EMPRESA", CurrentCompanyId()}});
    for (; !rates.Eof(); rates.Next())
        lstIvas->addItem(rates.Value("IVA_TAX").toString() + "% (" + rates.Value("IVA_CODE").toString() + ") "
                             + rates.Value("IVA_TXT_IVAISE").toString(),
                         rates.Value("IVA_ID").toInt());
    lstIvas->setCurrentIndex(qMax(0, lstIvas->findData(m_company->Value("TAXA_IVA").toInt())));
}

// Where the goods of this workstation's documents usually leave.
void TConfiguracaoEmpresaDlg::LoadLoadingPlaces(int selected)
{
    lstCarga->clear();
    lstCarga->addItem("2ª Morada", 0);
    TQuery places;
    places.Open(
        "SELECT ELC_ID, ELC_NOME, ELC_MORADA, ELC_CODIGO FROM EMP_LOCAIS_CARGA WHERE ELC_ID_EMPRESA = :EMPRESA ORDER BY ELC_CODIGO",
        {{"EMPRESA", CurrentCompanyId()}});
    for (; !places.Eof(); places.Next()) {
        QString name;
        for (const char *column : {"ELC_NOME", "ELC_MORADA", "ELC_CODIGO"})
            if (name.isEmpty())
                name = places.Value(column).toString().trimmed();
        lstCarga->addItem(name, places.Value("ELC_ID").toInt());
    }
    lstCarga->setCurrentIndex(qMax(0, lstCarga->findData(selected)));
}

void TConfiguracaoEmpresaDlg::LoadSettings()
{
    const QString company = QString::number(CurrentCompanyId());
    const auto setting = [](const QString &name) { return GetAppProp(name, AppPropOwner::Everybody).prop1; };
    chkSeries->setChecked(IsSeriesRegistrationOnline());
    chkLog->setChecked(setting("LogComunicacoesAT_" + company) == "1");
    chkLimFS->setChecked(setting("DOCS_LimFS") != "0");
    chk3M->setChecked(setting("DOCS_3M") == "1");
}

void TConfiguracaoEmpresaDlg::FixWhatDocumentsFix()
{
    const auto hasDocs = [](const QString &table) {
        return TDatabase::Main()
            .Row("SELECT FIRST 1 1 FROM " + table + " WHERE ID_EMPRESA = :EMPRESA", {{"EMPRESA", CurrentCompanyId()}})
            .has_value();
    };
    const bool clientDocs = hasDocs("DOC_CAB_CLI");
    m_hasDocs = clientDocs || hasDocs("DOC_CAB_FORN");
    const QString taxNumber = FContribuinte->text();
    FContribuinte->setEnabled(!clientDocs || taxNumber.isEmpty() || taxNumber == FinalConsumerNIF);
    chkIvaInc->setEnabled(!m_hasDocs);
    chkIvaIncForn->setEnabled(!m_hasDocs && chkIvaInc->isChecked());
    for (QWidget *fixed : std::initializer_list<QWidget *>{FMask1, TUnidMBase, TDecMBase})
        fixed->setEnabled(false);
    EnableSecondCurrency();
}

void TConfiguracaoEmpresaDlg::EnableSecondCurrency()
{
    // Documents fix only what they can have been printed with: a currency that comes later still needs its names.
    const auto stored = [this](const char *column) { return m_company->Value(column).toString(); };
    const std::pair<QWidget *, QString> names[] = {{FMask2, CurrencySymbol(stored("MASK2"))},
                                                   {TUnidSMoeda, stored("TXT_UNID_MOEDA2")},
                                                   {TDecSMoeda, stored("TXT_DEC_MOEDA2")}};
    for (const auto &[editor, name] : names)
        editor->setEnabled(chk2Moeda->isChecked() && (!m_hasDocs || name.trimmed().isEmpty()));
}

void TConfiguracaoEmpresaDlg::MarkMissing()
{
    const std::pair<QWidget *, bool> fields[] = {
        {EspFiscal, EspFiscal->currentIndex() < 0},
        {FContribuinte, NormalizeNIF(FContribuinte->text()) == FinalConsumerNIF},
        {FNome, FNome->text().trimmed().isEmpty()},
    };
    for (const auto &[control, missing] : fields) {
        control->setProperty("missing", missing);
        control->style()->polish(control);
    }
}

void TConfiguracaoEmpresaDlg::ForgetPassword()
{
    m_forgetsPassword = true;
    EnvDir_Senha->clear();
    EnvDir_Senha->setPlaceholderText("Apagada ao guardar");
    EnvDir_Senha->setFocus();
    btSemSenha->setEnabled(false);
    MarkModified();
}

TCompanyEntry TConfiguracaoEmpresaDlg::Entry() const
{
    return {.company = CurrentCompanyId(),
            .taxRegion = EspFiscal->currentIndex() + 1,
            .exchangeRate = double(FCAMBIO->Value()),
            .name = FNome->text(),
            .taxNumber = FContribuinte->text(),
            .loadedTaxNumber = m_company->Value("CONTRIBUINTE").toString(),
            .taxAuthorityUser = EnvDir_SubUtl->value(),
            .taxAuthorityPassword = EnvDir_Senha->text().trimmed(),
            .hasTaxAuthorityPassword = !m_forgetsPassword && !m_company->Value("ENVDIR_SENHA").toString().isEmpty(),
            .registersSeries = chkSeries->isChecked()};
}

// False when the user gives up.
bool TConfiguracaoEmpresaDlg::OfferMovingGoods()
{
    const auto stored = [this](const char *column) { return m_company->Value(column).toString(); };
    const TPartyAddress first{FMorada->text().trimmed(), FLocalidade->text().trimmed(), FCPostal->text().trimmed()};
    const TPartyAddress second{FMorada2->text(), FLocalidade2->text(), FCPostal2->text()};
    if (!StaysBehind(second, first, {stored("MORADA2"), stored("LOCALIDADE2"), stored("COD_POSTAL2")},
                     {stored("MORADA"), stored("LOCALIDADE"), stored("COD_POSTAL")}))
        return true;
    const auto moves = TWindowAsk(this).ConfirmOrCancel(
        "A \"2ª Morada\", de onde a mercadoria sai, ainda é a antiga. Mudá-la também?");
    if (!moves)
        ShowRefusal({{}, "FMorada2"});
    // What is empty is copied.
    for (QLineEdit *part : {FMorada2, FLocalidade2, FCPostal2})
        if (moves.value_or(false))
            part->clear();
    return moves.has_value();
}

bool TConfiguracaoEmpresaDlg::ConfirmLeavingCashVAT()
{
    constexpr int MostNamed = 8;
    if (chkRegEspIVA->isChecked() || m_company->Value("REGESPIVA").toString() != "S")
        return true;
    const QStringList docs = DocsOwingVATWhenPaid();
    if (docs.isEmpty())
        return true;
    const QString names = FirstOf(MostNamed, docs, "\r");
    return ShowGrlMessage(
               "Há documentos de IVA de caixa por liquidar:\r\r" + names
                   + "\r\rO IVA deles é devido no período seguinte à comunicação da saída à AT, pagos ou não."
                   + " Nesse período, emita em cada conta corrente uma \"Retificação RIC\", com \"Incluir"
                   + " rest.\". Até lá, mantenha ativa uma série de IVA de caixa para os recibos."
                   + "\r\rDeixar o regime de IVA de caixa?",
               GrlKind::Confirmation, gbYes | gbNo | gbEnterNo, {.owner = this})
           == mrYes;
}

// What its user would take for done once the changes are saved.
QString TConfiguracaoEmpresaDlg::LeftToDo() const
{
    QStringList left;
    const auto invoiceSeries =
        ActiveSeries({.type = ClientType::Invoice, .today = ServerNow().date(), .ofCashVAT = true});
    if (chkRegEspIVA->isChecked() && m_company->Value("REGESPIVA").toString() != "S"
        && std::ranges::none_of(invoiceSeries, IsCashVATSeries, &TSeries::kind))
        left << QString(
                    "Falta uma série do tipo \"IVA de caixa\", ativa e registada na AT. Até haver uma, as faturas"
                    " continuam no regime normal, e a série escolhe-se em cada uma. As séries criam-se em ")
                    + SeriesMenu + '.';
    const int oldRate = m_company->Value("TAXA_IVA").toInt();
    const int articles =
        ReadValue("SELECT COUNT(*) FROM ARTIGOS WHERE ID_EMPRESA = :EMPRESA AND ACTIVO = 'S' AND ART_IVA_ID = :TAXA",
                  {{"EMPRESA", CurrentCompanyId()}, {"TAXA", oldRate}})
            .toInt();
    const bool changesRate = oldRate != lstIvas->currentData().toInt();
    if (changesRate && articles > 0)
        left << "A \"Taxa de IVA (por omissão)\" é só a dos artigos novos. Artigos ativos que mantêm a anterior: "
                    + QString::number(articles) + ". A destes muda-se na ficha de cada um.";
    if (changesRate
        && ReadValue("SELECT IVA_TXT_IVAISE_COD FROM IVAS WHERE IVA_ID = :TAXA", {{"TAXA", oldRate}}) == "M10")
        left << "Se a empresa deixou o regime de isenção, elimine a taxa dele em \"Tabelas\\Artigos\\Taxas de I.V.A.\","
                " quando nenhum artigo a tiver. Até lá, as avenças e os documentos duplicados continuam sem IVA, sem"
                " aviso.";
    return left.join("\r\r");
}

void TConfiguracaoEmpresaDlg::Save()
{
    MarkMissing();
    if (m_uncommitted)
        m_company->Refresh();
    const TCompanyEntry entry = Entry();
    if (const auto refusal = CheckCompany(entry)) {
        ShowRefusal(*refusal);
        return;
    }
    QString leftToDo;
    try {
        if (!ConfirmLeavingCashVAT() || !OfferMovingGoods())
            return;
        leftToDo = LeftToDo();
        const TWaitCursor wait;
        TTransaction transaction;
        WriteCompany(entry);
        m_uncommitted = true;
        transaction.Commit();
        m_uncommitted = false;
    } catch (const EDatabaseError &error) {
        m_company->Cancel();
        ShowGrlMessage("Erro ao guardar a empresa.\r" + error.Text(), GrlKind::Error, gbOk, {.owner = this});
        return;
    }
    if (!SaveSettings())
        ShowGrlMessage("Os dados da empresa foram guardados, mas nem todas as opções.", GrlKind::Error, gbOk,
                       {.owner = this});
    if (!leftToDo.isEmpty())
        ShowGrlMessage(leftToDo, GrlKind::Warning, gbOk, {.owner = this});
    m_saved = true;
    CloseWith(mrOk);
}

void TConfiguracaoEmpresaDlg::WriteCompany(const TCompanyEntry &entry)
{
    const auto yesNo = [](const QCheckBox *box) { return QString(box->isChecked() ? "S" : "N"); };
    const bool firstRegion = m_company->Value("ESP_FISCAL").toInt() == 0;
    const double oldRate = m_company->Value("TAXA_CAMBIO").toDouble();
    if (firstRegion)
        CreateDefaultVatRates(entry.company, entry.taxRegion);
    for (const auto &[second, first] :
         {std::pair{FMorada2, FMorada}, {FLocalidade2, FLocalidade}, {FCPostal2, FCPostal}})
        if (second->text().isEmpty())
            second->setText(first->text());

    m_company->Edit();
    for (const TTextField &field : m_texts)
        m_company->SetValue(field.column, field.edit->text().trimmed());
    m_company->SetValue("CONTRIBUINTE", NormalizeNIF(entry.taxNumber));
    m_company->SetValue("ESP_FISCAL", entry.taxRegion);
    m_company->SetValue("CAPITAL", double(FCAPITAL->Value()));
    m_company->SetValue("DT_REGISTO", chkDtRegisto->isChecked() ? QVariant(DtRegisto->Date()) : QVariant());
    if (m_newLogo)
        m_company->SetValue("LOGO", m_newLogo->isEmpty() ? QVariant() : *m_newLogo);
    m_company->SetValue("MASKPR", FMaskPr->Mask());
    m_company->SetValue("MASK2", FMask2->Mask());
    m_company->SetValue("NMOEDAS", chk2Moeda->isChecked() ? 2 : 1);
    m_company->SetValue("TAXA_CAMBIO", entry.exchangeRate);
    m_company->SetValue("TAXA_IVA", lstIvas->currentData());
    m_company->SetValue("ENVDIR_SUBUTIL", entry.taxAuthorityUser);
    if (!entry.taxAuthorityPassword.isEmpty())
        m_company->SetValue("ENVDIR_SENHA", EncipherATPassword(entry.taxAuthorityPassword));
    else if (m_forgetsPassword)
        m_company->SetValue("ENVDIR_SENHA", QVariant());
    m_company->SetValue("SUB_TOT_DECIM", yesNo(chkSubTotDec));
    m_company->SetValue("IVA_INC", yesNo(chkIvaInc));
    m_company->SetValue("IVA_INC_FORN", yesNo(chkIvaIncForn));
    m_company->SetValue("REGESPIVA", yesNo(chkRegEspIVA));
    m_company->SetValue("CB_PESOVALOR", yesNo(chkCB_PesoValor));
    m_company->SetValue("TIPO_PRECO_CUSTO", 2);
    m_company->SetValue("TIPO_FECHO_CX", 0);
    m_company->SetValue("TEXTO1", TEXTO1->toPlainText());
    m_company->SetValue("TEXTO2", TEXTO2->toPlainText());
    if (m_company->Value("DESC_EMPRESA").toString().isEmpty())
        m_company->SetValue("DESC_EMPRESA", entry.name.trimmed());
    // Before the company: once posted, its row here would pass for saved although a failure undoes it.
    if (entry.exchangeRate != oldRate)
        UpdateSecondCurrencyPrices(entry.company, entry.exchangeRate, FMask2->Mask());
    m_company->Post();
}

bool TConfiguracaoEmpresaDlg::SaveSettings()
{
    const QString company = QString::number(CurrentCompanyId());
    const auto store = [](const QString &name, const QCheckBox *box, const QString &second = {}) {
        return SetAppProp(name, {.prop1 = box->isChecked() ? "1" : "0", .prop2 = second}, AppPropOwner::Everybody);
    };
    bool stored = SetDefaultLoadingPlace(lstCarga->currentData().toInt());
    stored &= store("DOCS_3M", chk3M);
    stored &= store("DOCS_LimFS", chkLimFS);
    stored &= store("RegistoSeriesOnline_" + company, chkSeries, "1");
    AdminLog(LogCategory::Series, 0, chkSeries->isChecked() ? "Registo de séries direta" : "Registo de séries manual");
    stored &= store("LogComunicacoesAT_" + company, chkLog);
    AdminLog(LogCategory::Settings, 0,
             chkLog->isChecked() ? "Guardar respostas AT comunicação documentos"
                                 : "Não guardar respostas AT comunicação documentos");
    return stored;
}

void TConfiguracaoEmpresaDlg::OfferRestore(const std::function<bool(QWidget *)> &restore)
{
    LoadResGlyph(btRestaurar, "backup");
    btRestaurar->show();
    connect(btRestaurar, &QPushButton::clicked, this, [this, restore] {
        if (!restore(this))
            return;
        m_saved = true;
        CloseWith(mrAbort);
    });
}

bool TConfiguracaoEmpresaDlg::OnCloseQuery()
{
    if (!m_firstStart)
        return TGrlForm::OnCloseQuery();
    return m_saved
           || ShowGrlMessage("Sair da aplicação?", GrlKind::Confirmation, gbYes | gbNo | gbEnterNo, {.owner = this})
                  == mrYes;
}

void TConfiguracaoEmpresaDlg::ChooseLogo(PictureSource source)
{
    const QImage picture = AcquireImage(source, this);
    if (picture.isNull())
        return;
    if (picture.width() > LargestLogo.width() || picture.height() > LargestLogo.height()) {
        ShowGrlMessage(QString("Imagem indicada tem %1 x %2 e o máximo permitido é de 720 x 360.\r\r"
                               "Redimensionar a imagem e repetir a operação.")
                           .arg(picture.width())
                           .arg(picture.height()),
                       GrlKind::Warning, gbOk, {.owner = this});
        return;
    }
    m_newLogo = WritePicture(picture, "PNG");
    ShowLogo(*m_newLogo);
    MarkModified();
}

void TConfiguracaoEmpresaDlg::ShowLogo(const QByteArray &picture)
{
    const QImage logo = ReadPicture(picture);
    btSemLogo->setEnabled(!logo.isNull());
    if (logo.isNull())
        FOTOGRAFIA->setText("Logotipo");
    else
        FOTOGRAFIA->setPixmap(QPixmap::fromImage(
            logo.scaled(FOTOGRAFIA->size() - QSize(8, 8), Qt::KeepAspectRatio, Qt::SmoothTransformation)));
}

void TConfiguracaoEmpresaDlg::ShowPlaces()
{
    const int selected = lstCarga->currentData().toInt();
    ShowLoadingPlaces({.onRoute = [](int place) {
        const auto row =
            ReadRow("SELECT ELC_MORADA, ELC_CODIGO_POSTAL FROM EMP_LOCAIS_CARGA WHERE ELC_ID = :ID", {{"ID", place}});
        if (!row)
            return;
        if (row->Text("ELC_MORADA").trimmed().isEmpty())
            ShowGrlMessage("Indicar \"Morada\", para pesquisar.");
        else
            ShowAddress(RouteFromCompanyUrl(row->Text("ELC_MORADA"), row->Text("ELC_CODIGO_POSTAL")));
    }});
    LoadLoadingPlaces(selected);
}

void TConfiguracaoEmpresaDlg::ShowMap(const QLineEdit *address, const QLineEdit *postalCode)
{
    if (address->text().trimmed().isEmpty()) {
        ShowRefusal(
            {address == FMorada ? "Indicar \"Morada\", para pesquisar." : "Indicar \"2ª Morada\", para pesquisar.",
             address->objectName()});
        return;
    }
    ShowAddress(MapSearchUrl(MapPlace(address->text(), postalCode->text())), this);
}
