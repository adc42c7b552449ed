/*
 * Carries an article into edit controls and back through a list of bindings, each a pair of
 * functions for one control and one member. Add() registers them, Show() fills the controls and
 * notes what each gives back, and Read() starts from the article shown and replaces the members
 * whose control now gives something else. Every Add() must therefore come before the first Show().
 */
#include "masterdata/articles/card/articlefields.h"

#include "masterdata/cards/keycombo.h"
#include "platform/forms/numberedit.h"

#include <QCheckBox>
#include <QPlainTextEdit>

// m_asShown keeps the value as the control returns it, not as the article has it. If a cost of
// 1.23456 reads back as 1.23, it stays 1.23456 until the control gives another number. The
// functions capture this object, so a copy of it would still work on the original's m_asShown.
template <class T, class Show, class Read>
void TArticleFields::Bind(QWidget *control, T TArticle::*member, Show show, Read read)
{
    m_bindings.push_back({control,
                          [this, member, show, read](const TArticle &article) {
                              show(article.*member);
                              m_asShown.*member = T(read());
                          },
                          [this, member, read](TArticle &article) {
                              if (const T value(read()); value != m_asShown.*member)
                                  article.*member = value;
                          }});
}

void TArticleFields::Add(QLineEdit *edit, QString TArticle::*member)
{
    const auto show = [edit](const QString &text) {
        edit->setText(text);
        edit->setCursorPosition(0);
    };
    // Trimmed both when shown and when read, so outer spaces in a stored text do not count as a
    // change.
    Bind(edit, member, show, [edit] { return edit->text().trimmed(); });
}

void TArticleFields::Add(QPlainTextEdit *edit, QString TArticle::*member)
{
    Bind(edit, member, std::bind_front(&QPlainTextEdit::setPlainText, edit), [edit] { return edit->toPlainText(); });
}

void TArticleFields::Add(TNumberEdit *edit, double TArticle::*member, const QString &mask)
{
    edit->SetMask(mask);
    Bind(edit, member, std::bind_front(&TNumberEdit::SetValue, edit), [edit] { return edit->Value(); });
}

void TArticleFields::Add(TNumberEdit *edit, int TArticle::*member)
{
    // Nine digits reach 999,999,999, which still fits into an int.
    constexpr int IntegerDigits = 9;
    edit->SetMask("0");
    edit->SetWholeDigits(IntegerDigits);
    Bind(edit, member, std::bind_front(&TNumberEdit::SetValue, edit), [edit] { return edit->Value(); });
}

void TArticleFields::Add(QCheckBox *box, bool TArticle::*member)
{
    Bind(box, member, std::bind_front(&QCheckBox::setChecked, box), [box] { return box->isChecked(); });
}

void TArticleFields::Add(TKeyCombo *list, int TArticle::*member)
{
    Bind(list, member, std::bind_front(&TKeyCombo::SetKey, list), [list] { return list->Key(); });
}

void TArticleFields::Add(QComboBox *list, QString TArticle::*member)
{
    // A code that is not in the list selects nothing and reads back as empty. That is also what
    // was noted when shown, so the article keeps its code until the user chooses an entry.
    const auto show = [list](const QString &code) { list->setCurrentIndex(list->findData(code)); };
    Bind(list, member, show, [list] { return list->currentData().toString(); });
}

void TArticleFields::Show(const TArticle &article)
{
    m_article = article;
    for (const TBinding &binding : m_bindings)
        binding.show(article);
}

TArticle TArticleFields::Read() const
{
    // Starting from the whole article preserves the members that no control is bound to.
    TArticle article = m_article;
    for (const TBinding &binding : m_bindings)
        binding.read(article);
    return article;
}

void TArticleFields::SetReadOnly()
{
    for (const TBinding &binding : m_bindings) {
        if (auto *line = qobject_cast<QLineEdit *>(binding.control))
            line->setReadOnly(true);
        else if (auto *text = qobject_cast<QPlainTextEdit *>(binding.control))
            text->setReadOnly(true);
        else
            binding.control->setEnabled(false);
    }
}
