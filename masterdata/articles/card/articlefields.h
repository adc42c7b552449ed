#pragma once

#include "masterdata/articles/article.h"

#include <vector>

class QCheckBox;
class QComboBox;
class QLineEdit;
class QPlainTextEdit;
class TKeyCombo;
class TNumberEdit;

// Ties controls to the members of an article. Only what the user changed goes back into it, so a cost keeps the
// decimals that its mask hides and notes keep their line ends.
class TArticleFields
{
public:
    void Add(QLineEdit *edit, QString TArticle::*member);
    void Add(QPlainTextEdit *edit, QString TArticle::*member);
    void Add(TNumberEdit *edit, double TArticle::*member, const QString &mask);
    void Add(TNumberEdit *edit, int TArticle::*member);
    void Add(QCheckBox *box, bool TArticle::*member);
    void Add(TKeyCombo *list, int TArticle::*member);
    // The entries carry codes as their data.
    void Add(QComboBox *list, QString TArticle::*member);

    void Show(const TArticle &article);
    // The article that was shown, with the user's changes.
    TArticle Read() const;
    // Texts and numbers can still be selected and copied.
    void SetReadOnly();

private:
    struct TBinding
    {
        QWidget *control;
        std::function<void(const TArticle &)> show;
        std::function<void(TArticle &)> read;
    };
    template <class T, class Show, class Read>
    void Bind(QWidget *control, T TArticle::*member, Show show, Read read);

    std::vector<TBinding> m_bindings;
    TArticle m_article;
    TArticle m_asShown;
};
