#include "screens/cards/grlfichas.h"

#include "frame/dialogs/showaddress.h"
#include "frame/forms/glyphs.h"
#include "frame/forms/grlmessage.h"
#include "frame/values/text.h"
#include "platform/database/databaseerror.h"
#include "platform/files/pictures.h"
#include "printing/preview/grlimpres.h"
#include "screens/cards/filedata.h"
#include "screens/list/grledicao.h"
#include "screens/list/listgrid.h"
#include "screens/list/listrows.h"

#include <QScopeGuard>
#include <QScrollArea>

static constexpr char SaveAndOpen[] = "saveandopen";

TGrlFichas::TGrlFichas(TGrlEdicao &list) : TGrlForm(&list), m_list(list), m_scroll(Make<QScrollArea>("sGridCons"))
{
    setWindowTitle(list.windowTitle() + " [Ficha]");
    BuildLayout();
    ShowRecord();
    const QSize wanted = m_scroll->widget()->sizeHint();
    resize(std::clamp(wanted.width() + 60, 640, 860), std::min(wanted.height() + 90, 700));
}

void TGrlFichas::BuildLayout()
{
    auto *page = new QWidget;
    LayoutItem lines = Fields{};
    for (const TListColumn &column : m_list.DBGridEdicao->Columns()) {
        auto *value = new QLabel(page);
        value->setWordWrap(true);
        value->setTextFormat(Qt::PlainText);
        value->setTextInteractionFlags(Qt::TextBrowserInteraction);
        value->setMinimumWidth(240);
        connect(value, &QLabel::linkActivated, this, [this, fieldNo = column.fieldNo](const QString &link) {
            if (link == SaveAndOpen)
                SaveFileAndOpen(fieldNo);
            else
                Open(fieldNo);
        });
        lines.items.emplace_back(m_list.EditField(column.fieldNo).caption);
        lines.items.emplace_back(value);
        m_lines << Line{column.fieldNo, value};
    }
    ::BuildLayout(page, Column{lines, Stretch});
    m_scroll->setWidget(page);
    m_scroll->setWidgetResizable(true);
    m_scroll->setFrameShape(QFrame::NoFrame);
    SetLayout(Column{
        Fill(m_scroll),
        Row{tbPReg, tbRegA, tbRegS, tbUReg, Stretch, btImprim, tbFech},
    });
    LoadResGlyph(tbPReg, "first");
    LoadResGlyph(tbRegA, "previous");
    LoadResGlyph(tbRegS, "next");
    LoadResGlyph(tbUReg, "last");
    LoadResGlyph(btImprim, "print");
    LoadResGlyph(tbFech, "exit");
    SetCancelButton(tbFech);
    SetModalResult(tbFech, mrCancel);
    const auto move = [this](QPushButton *button, void (*walk)(TDataSet &)) {
        connect(button, &QPushButton::clicked, this, [this, walk] {
            try {
                walk(*m_list.QueryEdicao);
                ShowRecord();
            } catch (const EDatabaseError &error) {
                ShowGrlMessage(error.Text(), GrlKind::Error, gbOk, {.owner = this});
            }
        });
    };
    move(tbPReg, [](TDataSet &rows) { rows.First(); });
    move(tbRegA, [](TDataSet &rows) { rows.Prior(); });
    move(tbRegS, [](TDataSet &rows) { rows.Next(); });
    move(tbUReg, [](TDataSet &rows) { rows.Last(); });
    connect(btImprim, &QPushButton::clicked, this, [this] { PrintCards(m_list, {m_list.QueryEdicao->Row()}); });
}

QLabel *TGrlFichas::Value(const QString &field) const
{
    for (const Line &line : m_lines) {
        if (m_list.EditField(line.fieldNo).name == field.toUpper())
            return line.value;
    }
    return nullptr;
}

static void SetLink(QLabel *label, const QString &text, const QString &more = {})
{
    label->setTextFormat(Qt::RichText);
    label->setText("<a href=\"open\">" + text.toHtmlEscaped() + "</a>" + more);
}

void TGrlFichas::ShowRecord()
{
    const TListRows &rows = *m_list.QueryEdicao;
    for (const Line &line : m_lines) {
        const TEditField &field = m_list.EditField(line.fieldNo);
        const QVariant value = rows.Value(field.name);
        line.value->setTextFormat(Qt::PlainText);
        if (field.type != TFieldType::Blob) {
            const QString text = WithoutMarkup(rows.DisplayText(field.name), field.flags);
            const bool link = field.flags & (Fld::Link | Fld::FilePath) || LooksLikeLink(text);
            if (link && !text.isEmpty() && field.type == TFieldType::String)
                SetLink(line.value, text);
            else
                line.value->setText(text);
        } else if (value.isNull()) {
            line.value->setText({});
        } else if (field.flags & Fld::FileData) {
            SetLink(line.value, FileDataName(value.toByteArray()),
                    QString(" &nbsp; <a href=\"") + SaveAndOpen + "\">Guardar Como e Abrir</a>");
        } else if (const QImage picture = ReadPicture(value.toByteArray()); picture.isNull()) {
            SetLink(line.value, "(Imagem)");
        } else {
            line.value->setPixmap(
                QPixmap::fromImage(picture.scaled(240, 180, Qt::KeepAspectRatio, Qt::SmoothTransformation)));
        }
    }
    // Qt gives wrapped texts the heights of those before them until the layout starts afresh.
    QMetaObject::invokeMethod(
        m_scroll,
        [layout = m_scroll->widget()->layout()] {
            layout->invalidate();
            layout->activate();
        },
        Qt::QueuedConnection);
    const bool first = rows.Row() <= 0;
    const bool last = rows.AllFetched() && rows.Row() == rows.FetchedCount() - 1;
    tbPReg->setEnabled(!first);
    tbRegA->setEnabled(!first);
    tbRegS->setEnabled(!last);
    tbUReg->setEnabled(!last);
}

void TGrlFichas::Open(int fieldNo)
{
    const TEditField &field = m_list.EditField(fieldNo);
    ShowFieldContent(field, m_list.QueryEdicao->Value(field.name), this);
}

void TGrlFichas::SaveFileAndOpen(int fieldNo)
{
    const QString saved = SaveFileDataAs(m_list.QueryEdicao->Value(m_list.EditField(fieldNo).name).toByteArray(), this);
    if (!saved.isEmpty())
        ShowAddress(saved, this);
}

// "Caption : value" in a fixed pitch; further lines of a value stand under the first.
static QString CardText(const TGrlEdicao &list)
{
    static constexpr int CaptionWidth = 20;
    QStringList lines;
    for (const TListColumn &column : list.DBGridEdicao->Columns()) {
        const TEditField &field = list.EditField(column.fieldNo);
        if (field.type == TFieldType::Blob)
            continue;
        QString value = WithoutMarkup(list.QueryEdicao->DisplayText(field.name), field.flags);
        value.remove('\r').replace('\n', "\n" + QString(CaptionWidth + 3, ' '));
        lines << PadLeft(field.caption, CaptionWidth) + " : " + value + "\n";
    }
    return lines.join('\n');
}

void PrintCards(TGrlEdicao &list, const QList<int> &rows)
{
    const TListGrid::TPause pause(list.DBGridEdicao);
    GrlImpres->InitRep();
    const auto ready = qScopeGuard([] { GrlImpres->InitRep(); });
    const QString title = list.windowTitle() + " [Ficha]";
    GrlImpres->qrTitulo->text = GrlImpres->QuickRepEdicao->title = title;
    GrlImpres->bCabCol->enabled = false;
    auto *card = GrlImpres->bDetalhe->Add<TReportText>("qrFichSumario");
    card->font = QFont("Courier New", 8);
    card->width = GrlImpres->bDetalhe->Width();
    card->stretch = true;
    card->onPrint = [&list](QString &text) { text = CardText(list); };
    GrlImpres->bDetalhe->forceNewPage = rows.size() > 1;
    GrlImpres->QuickRepEdicao->rowCount = int(rows.size());
    GrlImpres->QuickRepEdicao->beforeRow = [&list, &rows](int row) { list.QueryEdicao->SetRow(rows[row]); };
    GrlImpres->SetQuickRep(*GrlImpres->QuickRepEdicao, {.allowed = list.CanExport()});
}
