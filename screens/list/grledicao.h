#pragma once

#include "frame/data/typedvalue.h"
#include "frame/forms/grlform.h"
#include "screens/list/conditionsline.h"
#include "screens/list/editfield.h"
#include "screens/list/listlayouts.h"
#include "screens/list/listselect.h"

#include <QMenu>
#include <QTimer>

class QLabel;
class TDatabase;
class TGrlConsulta;
class TListGrid;
struct TFindPlace;
struct TListColumn;
class TListRows;

struct TEditEvents
{
    TEdRecordFnc onNew = {};
    TEdRecordFnc onEdit = {};
    TEdRecordFnc onDelete = {};
    TEdValidateFnc onValidate = {};
    TEdAfterNewProc onAfterNew = {};
    std::function<void()> onCard = {};    // instead of the read-only card
    std::function<void()> onRemove = {};  // instead of the question and the deletion
    // Instead of the search in the sorted column, until the user sorts otherwise; true when it has gone to a row. Next
    // is one behind the current row.
    std::function<bool(const QString &typed, bool next)> onFind = {};
    QString findHint = {};        // says what it finds
    QStringList findWithin = {};  // text fields that are searched when that of the order has no match
};

struct TAuxButton
{
    int index = 1;  // 1 to 3
    QString caption;
    std::function<void()> onClick;
    QIcon glyph = {};
    QString hint = {};
    bool needsRow = false;  // the list lights it while it has one
};

// The window in which any table or SELECT is listed, searched, edited, printed and exported. It is configured, not
// subclassed: SetEditCfg first, then SetEditFld for each field, then what else the list needs, then ShowModal. Without
// Cfg::KeepOpen it deletes itself when it closes.
class TGrlEdicao : public TGrlForm
{
    Q_OBJECT

public:
    explicit TGrlEdicao(QWidget *parent = nullptr);
    // The rows come from that database; layouts and rights are those of the program's own.
    explicit TGrlEdicao(TDatabase &database, QWidget *parent = nullptr);
    ~TGrlEdicao() override;

    void SetEditCfg(const TEditCfg &cfg);
    void EditFldClear();
    // A field that the rows do not have is left out.
    void SetEditFld(const TEditFld &field);
    void SetEditFldEvents(const TEditFldEvents &events);
    // The condition with which the list opens. The field is a name, or -1 for the field defined last.
    void SetEditFldCond(const QVariant &field, const QVariant &from, const QVariant &to);
    // The same for all fields of the grid in their order.
    void SetEditCond(const QVariantList &from, const QVariantList &to, bool wildcard, bool intervals, bool onlyFilled);
    void SetEditTotals(const QList<int> &offered, const QList<int> &selected, const QString &caption = "Totais:");
    void SetEditEvents(const TEditEvents &events);
    bool SetAuxButton(const TAuxButton &button);
    // Entries of the operations menu.
    QAction *SetEditMenu(const QString &caption, const std::function<void()> &onClick);

    // Returns mrOk when a record was chosen: it is the current row of QueryEdicao.
    int ShowModal();

    // For callbacks. Cell 0: a new record is being made; 1: a record card is open; 2: some fields are read-only;
    // 4 to 6: the options of the conditions.
    QVariant GetEditStat(int cell) const;
    void SetEditStat(bool newRecord, bool cardOpen);

    // Checks and writes a record: a value for each field that is not read-only, in the order of the fields. 0 =
    // written; n = the n-th value is missing or does not fit; -1 = refused, the user was told; -(n + 1) = the caller's
    // validation refused the n-th value.
    int EditUpd(const QVariantList &values, bool inserting = false);
    int EditIns(const QVariantList &values) { return EditUpd(values, true); }
    // Whether the last -1 was for values that another record has.
    bool WasDuplicate() const { return m_duplicate; }
    // Reads the current row, or the whole list, again.
    void RefreshLine();
    void btRelerClick();

    // What the list shows and how. Field numbers count from 1.
    QString EditTable;
    QList<TEditField> EditFields;
    QList<int> EditGridFields;     // the columns
    QList<int> EditLayoutColumns;  // the columns at first
    QList<int> EditOrderFields;    // negative = downwards
    QString EditBreakFlags;        // "1" for each order field that starts a group
    QList<int> EditTotalsOffered;
    QList<int> EditTotalsSelected;
    QString EditTotalsCaption;
    QList<int> EditInitialTotals;
    QList<int> EditInitialOrder;
    QString EditInitialBreaks;
    QString EditPrintFlags;
    QString EditHeaderText;
    QPixmap EditLogo;        // fitted into 76 x 76
    QString EditLayoutName;  // empty = none, LayoutChanged = changed since it was applied
    static constexpr char LayoutChanged[] = "!<<<>>>!";
    const TEditField &EditField(int number) const { return EditFields[std::abs(number) - 1]; }
    // The key under which layouts and print templates of this list are stored.
    QString EditViewId() const;

    TListRows *QueryEdicao;
    TGrlConsulta *EditConsulta;

    // Columns, order, totals and print options together; as they are, and as the program chose them.
    TListShape Shape() const;
    TListShape InitialShape() const;
    void SetShape(const TListShape &shape);
    // Reads the list again after its shape was changed.
    void ApplyShape();
    // The rows that the user marked; none = all rows are meant.
    QList<int> MarkedRows() const;
    // The same rows as the user marked them one after the other.
    QList<int> MarkedRowsInOrder() const;
    // "1234 Reg.", or "..." while the rows are being counted.
    QString CountText() const;
    // The sums over all rows of the list, of the amounts as it shows them.
    QVariantList Totals(const QList<int> &fields) const;
    bool CanExport() const { return m_canExport; }
    // Rows left the program from this window, as a file.
    bool WasExported() const { return m_exported; }
    void NoteExport() { m_exported = true; }
    bool HasSummary() const { return m_hasSummary; }
    void SetEditStatusText(const QString &text);

    QLabel *lb2Cab;
    TListGrid *DBGridEdicao;
    TConditionsLine *btTodos = Make<TConditionsLine>("btTodos");
    QToolButton *btPrimReg = Make<QToolButton>("btPrimReg");
    QToolButton *btRegAnt = Make<QToolButton>("btRegAnt");
    QToolButton *btRegSeg = Make<QToolButton>("btRegSeg");
    QToolButton *btUltReg = Make<QToolButton>("btUltReg");
    QPushButton *btNovo = Make<QPushButton>("btNovo", "&Novo");
    QPushButton *btEditar = Make<QPushButton>("btEditar", "E&ditar");
    QPushButton *btEliminar = Make<QPushButton>("btEliminar", "&Eliminar");
    QPushButton *btReDef1 = Make<QPushButton>("btReDef1");
    QPushButton *btReDef2 = Make<QPushButton>("btReDef2");
    QPushButton *btReDef3 = Make<QPushButton>("btReDef3");
    QToolButton *btFicha = Make<QToolButton>("btFicha");
    QToolButton *btLocalizar = Make<QToolButton>("btLocalizar");
    QToolButton *btConsultar = Make<QToolButton>("btConsultar");
    QToolButton *btImprim = Make<QToolButton>("btImprim");
    QToolButton *btConfig = Make<QToolButton>("btConfig");
    QToolButton *btOper = Make<QToolButton>("btOper");
    QPushButton *btSelec = Make<QPushButton>("btSelec", "&Selec.");
    QPushButton *btFechar = Make<QPushButton>("btFechar", "&Fechar");

    QAction *Imp_Fichas = Make<QAction>("Imp_Fichas", "Fich&as");
    QAction *Imp_Sumario = Make<QAction>("Imp_Sumario", "S&umário");
    QAction *Imp_MapasEtiquetas = Make<QAction>("Imp_MapasEtiquetas", "Ma&pas && Etiquetas");
    QAction *Cfg_Impressora = Make<QAction>("Cfg_Impressora", "I&mpressora");
    QAction *Cfg_MapasEtiquetas = Make<QAction>("Cfg_MapasEtiquetas", "Ma&pas && Etiquetas");
    QAction *Oper_MarcarTodos = Make<QAction>("Oper_MarcarTodos", "Marcar &Todos");
    QAction *Oper_DesmarcarTodos = Make<QAction>("Oper_DesmarcarTodos", "&Desmarcar Todos");
    QAction *Oper_InverterMarcados = Make<QAction>("Oper_InverterMarcados", "&Inverter Marcados");
    QAction *Oper_VerCelula = Make<QAction>("Oper_VerCelula", "&Ver Célula");
    QAction *Oper_CopiarCelula = Make<QAction>("Oper_CopiarCelula", "&Copiar Célula");
    QAction *Oper_RelerDados = Make<QAction>("Oper_RelerDados", "&Reler Dados");
    QAction *Oper_ExportarDados = Make<QAction>("Oper_ExportarDados", "E&xportar Dados");

protected:
    void OnShow() override;
    void OnClose() override;
    bool eventFilter(QObject *object, QEvent *event) override;

private:
    // Configuration and data.
    void BuildScreen();
    void ConnectScreen();
    void ApplyRights(const TEditCfg &cfg);
    bool FirstShow();
    bool AskConditions();
    void SetSource(QString sql);
    // Whatever the user's conditions.
    bool HasAnyRow() const;
    void OpenEditQuery();
    QStringList UsedFields() const;
    QStringList OrderBy() const;
    QStringList KeyFields() const;
    void BuildEditColumns();
    QList<TListColumn> ColumnsToShow() const;
    void KeepDraggedColumns();
    void SaveColumns();
    void LoadColumns();
    bool IsDuplicate(const QVariantList &values, bool inserting);
    QString NameRows(const QList<int> &rows) const;
    void WriteRecord(const QVariantList &values, bool inserting);

    // What the user does.
    void btNovoClick();
    void btEditarClick();
    void btEliminarClick();
    void btFichaClick();
    void btLocalizarClick();
    void btConsultarClick();
    void btTodosClick();
    void btConfigClick();
    void btImprimClick();
    void btSumarioClick();
    void btCfgImpClick();
    void btSelecClick();
    void Imp_FichasClick();
    void Oper_ExportarDadosClick();
    void Oper_CopiarCelulaClick();
    void TitleClick(int column);
    void CellButtonClick(const QModelIndex &cell);
    void ChooseRow();
    bool FindsForCaller() const { return m_events.onFind && EditOrderFields == EditInitialOrder; }
    void FindSoon();
    void ChooseFound();
    void FindTyped(bool next);
    // One after the other, each from its first row.
    QList<TFindPlace> PlacesToFind() const;
    // The column in which the current row was found, and the condition that leaves the rows alike.
    std::pair<QString, QString> FoundAs(const QString &typed) const;
    void ShowCount();
    void ShowSel();
    // Runs a click's work; a failed statement is told to the user here, once.
    void Guarded(const std::function<void()> &work);
    void TellError(const QString &text);

    TEditCfg m_cfg;
    TCondition m_fixedWhere;  // empty when it stands inside the SELECT
    TEditEvents m_events;
    TListSelect m_select;
    QHash<int, int> m_widths;  // pixels of columns that the user dragged, by field
    std::array<QVariant, 7> m_status;
    bool m_canExport = true;
    bool m_canConfigure = true;
    bool m_hasSummary = true;
    bool m_shown = false;
    bool m_exported = false;
    bool m_duplicate = false;
    QWidgetList m_rowButtons;
    bool m_typedUnfound = false;
    QString m_sought;           // the column that "Localiz." has last asked for something
    qsizetype m_findPlace = 0;  // where the current row was found
    bool m_dragged = false;
    QMenu *m_printMenu;
    QMenu *m_configMenu;
    QMenu *m_operationsMenu;
    bool m_hasCallerActions = false;
    QLineEdit *m_find;
    QTimer m_findLater;
    QLabel *m_count;
    QLabel *m_marks;
    QLabel *m_statusText;
};
