#include "screens/list/grledicao.h"

#include "frame/data/appprops.h"
#include "frame/data/shownsum.h"
#include "frame/data/sql.h"
#include "frame/forms/readwait.h"
#include "frame/users/rights.h"
#include "frame/values/text.h"
#include "platform/database/databaseerror.h"
#include "screens/cards/lookupbox.h"
#include "screens/list/grlconsulta.h"
#include "screens/list/listgrid.h"
#include "screens/list/listrows.h"

#include <QScrollBar>

static constexpr int LogoSize = 76;

TGrlEdicao::TGrlEdicao(QWidget *parent) : TGrlEdicao(TDatabase::Main(), parent) {}

TGrlEdicao::TGrlEdicao(TDatabase &database, QWidget *parent)
    : TGrlForm(parent), QueryEdicao(Make<TListRows>("QueryEdicao", database)), EditConsulta(new TGrlConsulta(this))
{
    BuildScreen();
    ConnectScreen();
    EditFldClear();
}

TGrlEdicao::~TGrlEdicao() = default;

static QPixmap FitLogo(const QPixmap &logo)
{
    return logo.isNull() ? logo : logo.scaled(LogoSize, LogoSize, Qt::KeepAspectRatio, Qt::SmoothTransformation);
}

void TGrlEdicao::SetEditCfg(const TEditCfg &cfg)
{
    m_cfg = cfg;
    m_shown = false;
    EditTable = cfg.table.toUpper();
    EditOrderFields = cfg.orderFields;
    EditBreakFlags = cfg.breakFlags.leftJustified(cfg.orderFields.size(), '0', true);
    EditLayoutColumns = cfg.layoutColumns;
    EditPrintFlags = DefaultPrintFlags;
    EditHeaderText = cfg.headerText;
    EditLogo = FitLogo(cfg.logo);
    EditLayoutName.clear();
    SetEditTotals({}, {});
    setWindowTitle(cfg.title.isEmpty() ? "Tabela - " + EditTable : cfg.title);
    lb2Cab->setText(cfg.subTitle);
    lb2Cab->setVisible(!cfg.subTitle.isEmpty());
    ApplyRights(cfg);
    m_hasSummary = !(cfg.flags & Cfg::NoSummary);
    SetEditStat(false, false);

    m_select = {};
    SetSource(cfg.sql);
    QueryEdicao->SetSelect(m_select, EditTable, {});
}

void TGrlEdicao::SetSource(QString sql)
{
    TDatabase &database = QueryEdicao->Source();
    sql.replace("\r\n", " ");
    m_select.SetSource(EditTable, sql, database);
    m_fixedWhere = {m_cfg.fixedWhere.trimmed()};
    if (!sql.isEmpty() && !m_fixedWhere.IsEmpty() && !m_select.Understands(m_fixedWhere.sql, database))
        m_select.SetSource(EditTable, WithCondition(sql, std::exchange(m_fixedWhere, {}).sql), database);
}

void TGrlEdicao::EditFldClear()
{
    m_shown = false;
    EditFields.clear();
    EditGridFields.clear();
    m_widths.clear();
    m_status.fill({});
    m_status[0] = m_status[1] = m_status[2] = false;
}

void TGrlEdicao::SetEditFld(const TEditFld &given)
{
    m_shown = false;
    const int index = QueryEdicao->FieldIndex(given.fieldName);
    if (index < 0)
        return;
    const TField &column = QueryEdicao->Field(index);
    TEditField field;
    field.type = column.type;
    field.size = column.size;
    field.name = given.fieldName.toUpper();
    field.caption = given.caption;
    field.displayFormat = given.displayFormat;
    field.width = given.width > 0 ? given.width : GetFieldWidth(column);
    field.flags = given.flags;
    if (field.IsText() && !field.displayFormat.isEmpty()) {
        field.lookup = ChoicesOfWords(field.displayFormat);
        field.keyField = "COD";
        field.displayField = "DESCR";
    }
    EditFields << field;
    if (field.InGrid())
        EditGridFields << int(EditFields.size());
    if (!field.Editable())
        m_status[2] = true;
}

void TGrlEdicao::SetEditFldEvents(const TEditFldEvents &events)
{
    const int number = events.fieldNo < 0 ? int(EditFields.size()) : events.fieldNo;
    if (number < 1 || number > EditFields.size())
        return;
    TEditField &field = EditFields[number - 1];
    field.defaultValue = events.defaultValue;
    field.onDefault = events.onDefault;
    field.onPick = events.onPick;
    if (events.lookup.isEmpty())
        return;
    field.keyField = events.keyField;
    field.displayField = events.displayField;
    field.lookup = events.lookup;
    if (field.HasLookup() && !field.lookup.contains("SELECT ", Qt::CaseInsensitive))
        field.lookup = "SELECT " + field.keyField + ", " + field.displayField + " FROM " + field.lookup + " ORDER BY 2";
}

void TGrlEdicao::SetEditFldCond(const QVariant &given, const QVariant &from, const QVariant &to)
{
    TEditField *field = nullptr;
    if (given.typeId() == QMetaType::Int) {
        field = EditFields.isEmpty() ? nullptr : &EditFields.last();
    } else {
        const QString name = given.toString().trimmed().toUpper();
        const auto found = std::find_if(EditFields.begin(), EditFields.end(),
                                        [&name](const TEditField &f) { return f.InGrid() && f.name == name; });
        field = found == EditFields.end() ? nullptr : &*found;
    }
    if (!field)
        return;
    field->from = from;
    field->to = to;
    if (!m_status[4].isValid())
        SetEditCond({}, {}, true, true, false);
}

void TGrlEdicao::SetEditCond(const QVariantList &from, const QVariantList &to, bool wildcard, bool intervals,
                             bool onlyFilled)
{
    qsizetype k = 0;
    for (TEditField &field : EditFields) {
        if (!field.InGrid())
            continue;
        if (!from.isEmpty())
            field.from = from.value(k);
        if (!to.isEmpty())
            field.to = to.value(k);
        ++k;
    }
    m_status[4] = wildcard;
    m_status[5] = intervals;
    m_status[6] = onlyFilled;
}

void TGrlEdicao::SetEditTotals(const QList<int> &offered, const QList<int> &selected, const QString &caption)
{
    EditTotalsOffered = offered;
    EditTotalsSelected = selected;
    EditTotalsCaption = caption;
}

void TGrlEdicao::SetEditEvents(const TEditEvents &events)
{
    m_events = events;
}

QVariant TGrlEdicao::GetEditStat(int cell) const
{
    return cell >= 0 && cell < int(m_status.size()) ? m_status[size_t(cell)] : QVariant();
}

void TGrlEdicao::SetEditStat(bool newRecord, bool cardOpen)
{
    m_status[0] = newRecord;
    m_status[1] = cardOpen;
}

QList<int> TGrlEdicao::MarkedRows() const
{
    return DBGridEdicao->MarkedRows();
}

QList<int> TGrlEdicao::MarkedRowsInOrder() const
{
    return DBGridEdicao->RowsInOrderOfMarking();
}

QVariantList TGrlEdicao::Totals(const QList<int> &fields) const
{
    QStringList expressions;
    QVariantList sums;
    const bool here = QueryEdicao->AreAllHere();
    for (const int number : fields) {
        const TField &column = QueryEdicao->FieldByName(EditField(number).name);
        const int index = QueryEdicao->FieldIndex(column.name);
        expressions << ShownSum(column.name, column.displayFormat);
        long double sum = 0;
        for (int row = 0; here && row < QueryEdicao->FetchedCount(); ++row)
            sum += ShownAmount(QueryEdicao->ValueAt(row, index), column.displayFormat);
        sums << double(sum);
    }
    if (here || fields.isEmpty())
        return sums;
    const TReadWait wait;
    TQuery row(QueryEdicao->Source());
    row.Open(m_select.Sums(expressions), m_select.where.params);
    for (int i = 0; i < row.FieldCount(); ++i)
        sums[i] = row.Value(i);
    return sums;
}

QStringList TGrlEdicao::UsedFields() const
{
    QStringList names = EditConsulta->FilledFields();
    for (const QList<int> *numbers : {&EditGridFields, &EditTotalsSelected, &EditOrderFields}) {
        for (const int number : *numbers)
            names << EditField(number).name;
    }
    names.sort();
    names.removeDuplicates();
    return names;
}

// The engine sorts a column at its declared width, whatever it holds: by a line's description, a year of sales would
// fill hundreds of megabytes.
static QString SortedPart(const TEditField &text)
{
    constexpr int Long = 255, Telling = 100;
    return text.size > Long ? QString("CAST(LEFT(%1, %2) AS VARCHAR(%2))").arg(text.name).arg(Telling) : text.name;
}

QStringList TGrlEdicao::OrderBy() const
{
    QStringList order;
    for (const int number : EditOrderFields) {
        const TEditField &field = EditField(number);
        // People look for "Água" and "abacate" under A.
        const QString term = field.type == TFieldType::String ? SortedPart(field) + " COLLATE WIN_PTBR" : field.name;
        order << (number < 0 ? term + " DESC" : term);
    }
    return order;
}

QStringList TGrlEdicao::KeyFields() const
{
    QStringList keys;
    for (const TEditField &field : EditFields) {
        if (field.flags & Fld::Key)
            keys << field.name;
    }
    return keys;
}

bool TGrlEdicao::HasAnyRow() const
{
    TListSelect all = m_select;
    all.where = m_fixedWhere;
    all.order.clear();
    return QueryEdicao->Source().Row(all.Rows(), all.where.params).has_value();
}

void TGrlEdicao::OpenEditQuery()
{
    const TReadWait wait;
    if (m_cfg.onBuildSQL)
        SetSource(m_cfg.onBuildSQL(*this, EditTable, UsedFields()));
    m_select.where = EditConsulta->GetWhereCons();
    m_select.where.And(m_fixedWhere);
    m_select.order = OrderBy();

    QueryEdicao->SetSelect(m_select, EditTable, KeyFields());
    for (const TEditField &field : EditFields) {
        const int index = QueryEdicao->FieldIndex(field.name);
        if (index < 0 || !field.InGrid())
            continue;
        TField &column = QueryEdicao->Field(index);
        column.caption = field.caption;
        column.displayFormat = field.displayFormat;
        column.mayLieAhead = field.flags.testFlag(Fld::Ahead);
        if (field.flags & Fld::TimeOfDay)
            column.alignment = Qt::AlignRight;
    }
    SetEditStatusText({});
    const QString conditions = EditConsulta->Description();
    btTodos->SetConditions(conditions);
    DBGridEdicao->SetEmptyText("Os registos não foram lidos.\nF5 volta a lê-los; \"Consul.\" permite limitá-los.");
    QueryEdicao->Open();
    // A new table's only condition is often the program's own.
    const bool makes = !btNovo->isHidden();
    const bool hidesRows = !conditions.isEmpty() && !(makes && QueryEdicao->IsEmpty() && !HasAnyRow());
    DBGridEdicao->SetEmptyText(hidesRows ? "Não há registos com estas condições:\n" + conditions
                               : makes   ? "Ainda não há registos. \"Novo\" cria o primeiro."
                                         : "Não há registos.");
}

TListShape TGrlEdicao::Shape() const
{
    return {EditGridFields, m_widths, EditTotalsSelected, EditOrderFields, EditBreakFlags, EditPrintFlags};
}

TListShape TGrlEdicao::InitialShape() const
{
    return {EditLayoutColumns, {}, EditInitialTotals, EditInitialOrder, EditInitialBreaks, DefaultPrintFlags};
}

void TGrlEdicao::SetShape(const TListShape &shape)
{
    // A layout may be older than all the fields of its list.
    if (!shape.columns.isEmpty())
        EditGridFields = shape.columns;
    m_widths = shape.widths;
    EditTotalsSelected = shape.totals;
    EditOrderFields = shape.order;
    EditBreakFlags = shape.breaks;
    EditPrintFlags = shape.printFlags;
    m_dragged = true;
}

void TGrlEdicao::ApplyShape()
{
    EditBreakFlags = EditBreakFlags.leftJustified(EditOrderFields.size(), '0', true);
    OpenEditQuery();
    BuildEditColumns();
}

void TGrlEdicao::btRelerClick()
{
    Guarded([this] {
        const int row = QueryEdicao->Row();
        QScrollBar *scroll = DBGridEdicao->verticalScrollBar();
        const int top = scroll->value();
        OpenEditQuery();
        if (row > 0)
            QueryEdicao->SetRow(row);
        // The next click is meant for the row that stood there before.
        QueryEdicao->FetchMore(top + scroll->pageStep() + 1 - QueryEdicao->FetchedCount());
        scroll->setValue(top);
        DBGridEdicao->setFocus();
    });
}

void TGrlEdicao::RefreshLine()
{
    QueryEdicao->Reread();
}

void TGrlEdicao::ApplyRights(const TEditCfg &cfg)
{
    const QString rights = GetBrowseRights();
    const auto may = [&](int right) { return cfg.flags.testFlag(Cfg::AllRights) || rights.at(right - 1) == '1'; };
    btNovo->setVisible(!(cfg.flags & Cfg::NoNew) && may(BrowseRight::New));
    btEditar->setVisible(!(cfg.flags & Cfg::NoEdit) && may(BrowseRight::Edit));
    btEliminar->setVisible(!(cfg.flags & Cfg::NoDelete) && may(BrowseRight::Delete));
    // The printer may be chosen all the same.
    m_canConfigure = may(BrowseRight::ConfigureView);
    btConfig->setPopupMode(m_canConfigure ? QToolButton::MenuButtonPopup : QToolButton::InstantPopup);
    btSelec->setVisible(cfg.flags.testFlag(Cfg::Select));
    m_canExport = cfg.allowExport && may(BrowseRight::Export);
    Oper_ExportarDados->setVisible(m_canExport);
    const bool templates = cfg.allowTemplates && !cfg.onBuildSQL;
    Imp_MapasEtiquetas->setVisible(templates && may(BrowseRight::PrintMaps));
    Cfg_MapasEtiquetas->setVisible(templates && may(BrowseRight::DesignMaps));
}

bool TGrlEdicao::SetAuxButton(const TAuxButton &given)
{
    if (given.index < 1 || given.index > 3)
        return false;
    QPushButton *button = std::array{btReDef1, btReDef2, btReDef3}[size_t(given.index - 1)];
    button->disconnect(this);
    button->setText(given.caption);
    button->setIcon(given.glyph);
    button->setToolTip(given.hint);
    button->setVisible(given.onClick != nullptr);
    m_rowButtons.removeOne(button);
    if (given.needsRow)
        m_rowButtons << button;
    if (given.onClick)
        connect(button, &QPushButton::clicked, this, [this, onClick = given.onClick] { Guarded(onClick); });
    return true;
}

QAction *TGrlEdicao::SetEditMenu(const QString &caption, const std::function<void()> &onClick)
{
    if (!std::exchange(m_hasCallerActions, true))
        m_operationsMenu->addSeparator();
    QAction *action = m_operationsMenu->addAction(caption);
    connect(action, &QAction::triggered, this, [this, onClick] { Guarded(onClick); });
    return action;
}

QString TGrlEdicao::EditViewId() const
{
    return CRC32Hex("Edicao: " + windowTitle());
}

// Columns that the user dragged stay so the next time, for this user and list. A line each: caption, width.
static QString ColumnsProp(const TGrlEdicao &list)
{
    return "EditColumns" + list.EditViewId();
}

void TGrlEdicao::KeepDraggedColumns()
{
    QList<int> shown;
    for (const TListColumn &column : DBGridEdicao->Columns()) {
        shown << column.fieldNo;
        m_widths[column.fieldNo] = column.width;
    }
    m_dragged = true;
    if (shown == EditGridFields)
        return;
    EditGridFields = shown;
    EditLayoutName = LayoutChanged;
    BuildEditColumns();
}

void TGrlEdicao::SaveColumns()
{
    if (!m_dragged)
        return;
    m_dragged = false;
    QStringList lines;
    for (const int number : EditGridFields)
        lines << EditField(number).name + "\t" + QString::number(m_widths.value(number));
    if (!SetAppPropHuge(ColumnsProp(*this), lines.join('\n')))
        qWarning("The columns of \"%s\" could not be kept.", qPrintable(windowTitle()));
}

void TGrlEdicao::LoadColumns()
{
    QList<int> shown;
    for (const QString &line : GetAppPropHuge(ColumnsProp(*this)).split('\n', Qt::SkipEmptyParts)) {
        const QString name = line.section('\t', 0, 0);
        for (int number = 1; number <= EditFields.size(); ++number) {
            if (EditField(number).name != name || !EditField(number).InGrid() || shown.contains(number))
                continue;
            shown << number;
            if (const int width = line.section('\t', 1).toInt(); width > 0)
                m_widths[number] = width;
            break;
        }
    }
    if (!shown.isEmpty())
        EditGridFields = shown;
}
