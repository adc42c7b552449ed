/*
 * Turns a typed project code into the project's id: the company's codes are read into a map at the
 * start and again after a choice from the list, and both the check of the typed text and Project()
 * look there.
 */
#include "documents/projectedit.h"

#include "frame/company/company.h"
#include "frame/data/rows.h"
#include "frame/links.h"

static constexpr int LongestCode = 10;

TProjectEdit::TProjectEdit(QWidget *parent) : TCheckedEdit(parent)
{
    setMaxLength(LongestCode);
    SetRule(
        [this](const QString &typed) {
            return m_projects.contains(typed.toUpper()) ? std::optional(typed.toUpper()) : std::nullopt;
        },
        "Código não existe!");
    LoadProjects();
}

void TProjectEdit::LoadProjects()
{
    for (const TRow &project : ReadRows("SELECT PRJ_ID, PRJ_CODIGO FROM PROJECTOS WHERE PRJ_ID_EMPRESA = :EMPRESA",
                                        {{"EMPRESA", Company().id}}))
        m_projects[project.Text("PRJ_CODIGO")] = project.Int("PRJ_ID");
}

void TProjectEdit::SetProject(int project)
{
    // An id that is not in the map, such as 0, has an empty code and so clears the line.
    if (const QString code = m_projects.key(project); code != text())
        setText(code);
}

void TProjectEdit::Pick()
{
    const int project = Links().pickProject(window());
    if (project == 0)
        return;
    // Read again before the code is set, or a project added since the last reading would leave the
    // line empty.
    LoadProjects();
    SetProject(project);
    Q_EMIT CodeEdited();
}
