/*
 * Declares a window that gives its parts one session to work on and rebuilds what it shows from
 * that session. The widgets are made as the members are initialised; the Build and Connect
 * functions run once, in the constructor, to arrange them and tie them to commands. After that
 * control goes from an action to Run and on to the Show functions. A command carries its own
 * condition, so a new one needs no further code to be enabled or disabled.
 */
#pragma once

#include "frame/forms/grlform.h"
#include "printing/designer/designcommands.h"
#include "printing/designer/designlist.h"
#include "printing/designer/panels/itempanel.h"
#include "printing/designer/panels/templatepanel.h"
#include "printing/designer/panels/zonepanel.h"
#include "printing/designer/surface/designsurface.h"

#include <QTabWidget>

// The template designer: the templates and items at the left, the sheet in the middle, properties at the right. All
// parts show one TDesignSession and none knows another.
class TGrlCfgDocDlg : public TGrlForm
{
    Q_OBJECT

    TDesignSession m_session;
    // Members are made in the order of their declaration and destroyed in reverse. The session
    // must stay above this one and above the sheet, the panels and the new-item menu, which are
    // all made from it.
    TDesignCommands m_commands{m_session, this};

public:
    explicit TGrlCfgDocDlg(const TTemplateDesign &design, QWidget *owner = nullptr);

    // Lets others look at the session but not change it.
    const TDesignSession &Session() const { return m_session; }

    QToolButton *btnEditarModelo = Make<QToolButton>("btnEditarModelo");
    QToolButton *btGuardar = Make<QToolButton>("btGuardar");
    QToolButton *btDesfazer = Make<QToolButton>("btDesfazer");
    QToolButton *btRefazer = Make<QToolButton>("btRefazer");
    QToolButton *btPrever = Make<QToolButton>("btPrever");
    QToolButton *btExemplos = Make<QToolButton>("btExemplos");
    QToolButton *btReduzir = Make<QToolButton>("btReduzir");
    QToolButton *btAjustar = Make<QToolButton>("btAjustar");
    QToolButton *btAmpliar = Make<QToolButton>("btAmpliar");
    QToolButton *btFechar = Make<QToolButton>("btFechar");

    QComboBox *lstSubTipo = Make<QComboBox>("lstSubTipo");
    TDesignList *DBGridDocum = Make<TDesignList>("DBGridDocum", QStringList{"Descrição", "Ativo", "Ordem"});
    QToolButton *btNovoDocum = Make<QToolButton>("btNovoDocum");
    QToolButton *btEliminarDocum = Make<QToolButton>("btEliminarDocum");
    QToolButton *btConfDocum = Make<QToolButton>("btConfDocum");

    QComboBox *lstZonas = Make<QComboBox>("lstZonas");
    QToolButton *btConfZona = Make<QToolButton>("btConfZona");
    TDesignList *DBGridItens = Make<TDesignList>("DBGridItens", QStringList{"Descrição", "Ativo"});
    QToolButton *btNovoItem = Make<QToolButton>("btNovoItem");
    QToolButton *btEliminarItem = Make<QToolButton>("btEliminarItem");
    QToolButton *btConfItem = Make<QToolButton>("btConfItem");

    TDesignSurface *pConf = Make<TDesignSurface>("pConf", m_session);
    QTabWidget *pPaineis = Make<QTabWidget>("pPaineis");
    TItemPanel *pConfItem = Make<TItemPanel>("pConfItem", m_session);
    TZonePanel *pConfZona = Make<TZonePanel>("pConfZona", m_session);
    TTemplatePanel *pConfDocum = Make<TTemplatePanel>("pConfDocum", m_session);
    QLabel *lbDica = Make<QLabel>("lbDica");
    QLabel *lbValidacao = Make<QLabel>("lbValidacao");

protected:
    bool OnCloseQuery() override;

private:
    using TWork = std::function<void()>;
    // Something that the user can do, and when.
    struct TCommand
    {
        const char *name;
        QString caption;
        TWork work;
        // Asked again at each ShowSession. Left empty, the action stays enabled.
        std::function<bool()> possible = {};
        // Without a glyph the action gets no icon. A button with an empty caption shows its icon
        // alone, so it needs one.
        QString glyph = {};
        QKeySequence keys = {};
    };

    void BuildLayout();
    void BuildToolBar();
    void BuildTemplateCommands();
    void BuildItemCommands();
    void ConnectLists();
    void ConnectSurface();
    // For entries of menus; Give calls it too and then dresses a button with the result.
    QAction *Add(const TCommand &command);
    void Give(QToolButton *button, const TCommand &command, const QString &hint = {});
    // Whatever fails is told, and the window goes on showing what is pending.
    void Run(const TWork &work);

    void ShowSession();
    void ShowTemplates();
    void ShowItems();
    void ShowSamples();
    void ShowValidation();
    // An empty hint stands for the usual text of the mode.
    void ShowHint(const QString &hint);
    void ShowPanel(TPanel *panel);
    void PopUp(QMenu *menu, const QWidget *button);

    QMenu *mnConfDocum = Make<QMenu>("mnConfDocum");
    QMenu *mnConfItem = Make<QMenu>("mnConfItem");
    QMenu *mnFolha = Make<QMenu>("mnFolha");
    // Names itself in its constructor, and belongs to this window as its Qt parent.
    TNewItemMenu *mnNovoItem = new TNewItemMenu(m_session.Design(), this);
    // Filled by Add while the commands are built, then read by ShowSession.
    QList<std::pair<QAction *, std::function<bool()>>> m_conditions;
    // Where the last right click on the sheet was; null after "Novo" was used, when no place was
    // pointed at.
    QPointF m_newItemCorner;
    // What ShowItems saw the last time. A difference is the sign to bring the item page forward.
    TDesignSession::TSelection m_shownSelection;
};
