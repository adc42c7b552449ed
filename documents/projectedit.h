#pragma once

#include "platform/forms/checkededit.h"

// The line for a project of the company, which is typed by its code.
class TProjectEdit : public TCheckedEdit
{
    Q_OBJECT

public:
    explicit TProjectEdit(QWidget *parent);

    // 0 = none.
    int Project() const { return m_projects.value(text()); }
    void SetProject(int project);
    // Lets the user choose in the list of projects; CodeEdited tells of a choice.
    void Pick();

private:
    void LoadProjects();

    QHash<QString, int> m_projects;
};
