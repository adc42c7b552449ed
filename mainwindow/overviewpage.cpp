#include "mainwindow/overviewpage.h"

#include "frame/company/company.h"
#include "frame/data/rows.h"
#include "frame/forms/glyphs.h"
#include "frame/menus/mainwindow.h"
#include "frame/values/rounding.h"
#include "mainwindow/alertsdlg.h"
#include "platform/forms/layout.h"
#include "platform/text/mask.h"

#include <QApplication>
#include <QLabel>
#include <QPushButton>
#include <QScrollArea>
#include <QTimer>
#include <QVBoxLayout>

namespace {

// A line of a card: a text on the left, figures on the right, all of it a button.
class TCardLine : public QPushButton
{
public:
    TCardLine(const QString &glyph, const QString &text, const QString &detail, const QString &figure, QWidget *parent)
        : QPushButton(parent)
    {
        setObjectName("CardLine");
        // Its labels stand on the card, not on a button's face.
        setBackgroundRole(QPalette::Base);
        setAutoDefault(false);
        setAccessibleName(text + " " + detail + " " + figure);
        auto *caption = new QLabel(text, this);
        auto *amount = new QLabel(detail, this);
        amount->setForegroundRole(QPalette::Dark);
        auto *count = new QLabel(figure, this);
        count->setObjectName("CardFigure");
        count->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
        count->setMinimumWidth(fontMetrics().horizontalAdvance("000 000"));
        auto *line = new QHBoxLayout(this);
        line->setContentsMargins(12, 7, 12, 7);
        line->setSpacing(10);
        if (!glyph.isEmpty()) {
            auto *picture = new QLabel(this);
            picture->setPixmap(ResGlyph(glyph).pixmap(18, 18));
            line->addWidget(picture);
        }
        line->addWidget(caption, 1);
        line->addWidget(amount);
        line->addWidget(count);
        for (QLabel *label : findChildren<QLabel *>())
            label->setAttribute(Qt::WA_TransparentForMouseEvents);
    }

    QSize sizeHint() const override { return layout()->sizeHint(); }
};

QWidget *MakeCard(const QString &title, QWidget *parent)
{
    auto *card = new QFrame(parent);
    card->setProperty("card", true);
    auto *column = new QVBoxLayout(card);
    column->setContentsMargins(4, 10, 4, 6);
    column->setSpacing(0);
    auto *caption = new QLabel(title, card);
    caption->setObjectName("CardTitle");
    column->addWidget(caption);
    // Lines stay readable on a wide screen.
    card->setMaximumWidth(820);
    card->setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
    card->hide();
    return card;
}

void ClearCard(QWidget *card)
{
    card->hide();
    qDeleteAll(card->findChildren<QPushButton *>(Qt::FindDirectChildrenOnly));
}

struct TFirstStep
{
    QString text;
    QString menuItem;
    QString doneWhen;  // a table and condition that holds a row once the step is done
};

const std::vector<TFirstStep> &FirstSteps()
{
    static const std::vector<TFirstStep> steps{
        {"Preencher os dados da empresa", "Configuraodaempresa1", "EMPRESA WHERE ID_EMPRESA = :EMPRESA AND NOME <> ''"},
        {"Registar as séries de faturação na AT", "Seriesdefaturacao1",
         "SERIES_VAL V JOIN DOC_SERIES S ON S.SRS_ID = V.SRSV_SRS_ID WHERE S.SRS_ID_EMPRESA = :EMPRESA"},
        {"Criar os artigos e serviços que vende", "Artigos1", "ARTIGOS WHERE ID_EMPRESA = :EMPRESA"},
        {"Criar os clientes", "Clientes1", "CLIENTES WHERE ID_EMPRESA = :EMPRESA"},
    };
    return steps;
}

bool HasRow(const QString &tableAndCondition)
{
    return TDatabase::Main().Row("SELECT FIRST 1 1 FROM " + tableAndCondition, {{"EMPRESA", Company().id}}).has_value();
}

}  // namespace

bool MayUseOverview()
{
    return MenuItemEnabled("Pontodesituacao1");
}

TOverviewPage::TOverviewPage(QWidget *parent)
    : QWidget(parent)
    , m_title(new QLabel("Ponto de situação", this))
    , m_choose(new QPushButton("Es&colher alertas", this))
    , m_steps(MakeCard("Primeiros passos", this))
    , m_subjects{MakeCard("Clientes (valores sem os lançamentos em conta)", this), MakeCard("Fornecedores", this),
                 MakeCard("Artigos", this)}
    , m_cards(new QBoxLayout(QBoxLayout::TopToBottom))
    , m_nothing(new QLabel(this))
    , m_next(new QTimer(this))
{
    m_title->setObjectName("PageTitle");
    m_steps->setObjectName("Steps");
    m_choose->setAutoDefault(false);
    m_nothing->setForegroundRole(QPalette::Dark);

    auto *cards = new QWidget;
    auto *column = new QVBoxLayout(cards);
    column->setContentsMargins(0, 0, 0, 0);
    column->setSpacing(14);
    column->addWidget(m_steps);
    column->addLayout(m_cards);
    column->addWidget(m_nothing);
    column->addStretch();
    for (QWidget *card : m_subjects)
        m_cards->addWidget(card, 1, Qt::AlignTop);
    // Takes what a single card leaves, which would otherwise stand in the middle.
    m_cards->addStretch();
    auto *scroll = new QScrollArea(this);
    scroll->setFrameShape(QFrame::NoFrame);
    scroll->setFocusPolicy(Qt::NoFocus);
    scroll->setWidgetResizable(true);
    scroll->setWidget(cards);
    BuildLayout(this, Column{Row{m_title, Stretch, m_choose}, Fill(scroll)});

    m_next->setInterval(0);
    connect(m_next, &QTimer::timeout, this, &TOverviewPage::CountNext);
    connect(m_choose, &QPushButton::clicked, this, &TOverviewPage::ChooseAlerts);
}

void TOverviewPage::Reload()
{
    for (QWidget *card : m_subjects)
        ClearCard(card);
    const bool allowed = MayUseOverview();
    m_choose->setVisible(allowed);
    m_nothing->setText(allowed ? "Nada requer a sua atenção." : "Sem acesso ao ponto de situação.");
    m_nothing->hide();
    m_settings.reset();
    m_counted = allowed ? 0 : Alerts().size();
    m_shown = 0;
    m_next->start();
    ShowFirstSteps();
}

// A step may have been done in the window from which the user comes back.
bool TOverviewPage::event(QEvent *event)
{
    if (event->type() == QEvent::WindowActivate && m_steps->isVisible() && !QApplication::activeModalWidget()) {
        try {
            ShowFirstSteps();
        } catch (const EDatabaseError &error) {
            qWarning("First steps: %s", error.what());
        }
    }
    return QWidget::event(event);
}

void TOverviewPage::resizeEvent(QResizeEvent *event)
{
    constexpr int RoomForThree = 1500;
    m_cards->setDirection(width() >= RoomForThree ? QBoxLayout::LeftToRight : QBoxLayout::TopToBottom);
    QWidget::resizeEvent(event);
}

void TOverviewPage::hideEvent(QHideEvent *event)
{
    m_next->stop();
    QWidget::hideEvent(event);
}

void TOverviewPage::ShowFirstSteps()
{
    ClearCard(m_steps);
    if (HasRow("DOC_CAB_CLI WHERE ID_EMPRESA = :EMPRESA"))
        return;
    for (const TFirstStep &step : FirstSteps()) {
        if (!MenuItemEnabled(step.menuItem))
            continue;
        const bool done = HasRow(step.doneWhen);
        auto *line = new TCardLine(done ? "ok" : "step", step.text, done ? "feito" : "", "", m_steps);
        connect(line, &QPushButton::clicked, this, [this, &step] { Q_EMIT MenuItemWanted(step.menuItem); });
        m_steps->layout()->addWidget(line);
        m_steps->show();
    }
}

// One at a time, so that the window answers in between.
void TOverviewPage::CountNext()
{
    const std::span<const TAlert> alerts = Alerts();
    if (m_counted == alerts.size()) {
        m_next->stop();
        m_nothing->setVisible(m_shown == 0 && m_steps->isHidden());
        return;
    }
    const TAlert &alert = alerts[m_counted++];
    try {
        if (!m_settings) {
            m_settings = GetAlertSettings();
            m_today = ServerNow().date();
        }
        if (!alert.Wanted(*m_settings))
            return;
        if (const TAlertCount count = CountAlert(alert, *m_settings, m_today); count.count > 0)
            AddAlert(alert, count);
    } catch (const EDatabaseError &error) {
        qWarning("Alert %d: %s (%s)", alert.number, error.what(), qPrintable(error.Detail()));
        AddFailure(alert, error.GetKind() == EDatabaseError::Damaged);
    }
}

// In its place, since nobody asked for it just now: a line that is left out would say that nothing is owed.
void TOverviewPage::AddFailure(const TAlert &alert, bool damaged)
{
    QWidget *card = m_subjects[alert.subject];
    auto *line =
        new TCardLine("warning", QString(alert.text).replace("%1", "alguns"),
                      damaged ? "dados danificados: usar \"Reparar dados\"" : "não foi possível ler", "?", card);
    connect(line, &QPushButton::clicked, this, [this, &alert, damaged] {
        if (damaged)
            Q_EMIT MenuItemWanted("Reparardados1");
        else
            Q_EMIT AlertWanted(&alert);
    });
    card->layout()->addWidget(line);
    card->show();
    ++m_shown;
}

void TOverviewPage::AddAlert(const TAlert &alert, const TAlertCount &count)
{
    QWidget *card = m_subjects[alert.subject];
    const QString amount =
        VarRound(count.amount, Company().mask1) != 0 ? FormatMask(Company().mask1, count.amount) : "";
    auto *line = new TCardLine({}, alert.Caption(*m_settings), amount, QLocale().toString(count.count), card);
    connect(line, &QPushButton::clicked, this, [this, &alert] {
        m_opened = &alert;
        Q_EMIT AlertWanted(&alert);
    });
    card->layout()->addWidget(line);
    card->show();
    // Whoever comes back from its list goes on at the next line.
    if (m_opened == &alert) {
        m_opened = nullptr;
        line->setFocus();
    }
    ++m_shown;
}

void TOverviewPage::ChooseAlerts()
{
    TAlertsDlg dialog(this);
    if (dialog.ShowModal() == mrOk)
        Reload();
}
