/*
 * Stands in for the program's main window in tests, with a real menu bar whose items write their
 * object names to a list when triggered.
 */
#pragma once

#include "frame/menus/mainwindow.h"

#include <QMainWindow>
#include <QMenuBar>

// A main window with a few menu items that remembers which were opened.
class FakeMainWindow : public TMainWindow
{
public:
    FakeMainWindow()
    {
        auto *tables = m_window.menuBar()->addMenu("&Tabelas");
        Add(tables, "&Clientes", "Clientes1");
        Add(tables, "&Artigos", "Artigos1");
        Add(m_window.menuBar()->addMenu("&Mapas"), "&Vendas", "Vendas1");
    }

    QWidget *Window() override { return &m_window; }
    QMenuBar *MainMenu() override { return m_window.menuBar(); }
    // Finds the item by its object name, not its caption. An unknown or disabled item gives false
    // and leaves the list of opened items as it was.
    bool ClickMenuItem(const QString &name) override
    {
        QAction *item = MainMenuItem(name);
        if (!item || !item->isEnabled())
            return false;
        item->trigger();
        return true;
    }
    TSelection Selection() const override { return selection; }
    void RefreshDocs() override {}
    void Carrega_Botao() override { ++barReloads; }
    void CloseProgram() override {}

    TSelection selection;
    QStringList opened;
    int barReloads = 0;

private:
    void Add(QMenu *menu, const QString &caption, const QString &name)
    {
        QAction *item = menu->addAction(caption);
        item->setObjectName(name);
        // The name is captured by value because the connection outlives this call.
        QObject::connect(item, &QAction::triggered, [this, name] { opened << name; });
    }

    QMainWindow m_window;
};
