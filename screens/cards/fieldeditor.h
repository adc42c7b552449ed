#pragma once

#include "frame/dialogs/acquireimage.h"
#include "screens/list/editfield.h"

#include <QWidget>

class QLabel;
class QToolButton;

// The control in which a record card shows and changes one field: a line, a date, a pick list, a text, a picture or a
// file, by what the field holds.
class TFieldEditor : public QWidget
{
    Q_OBJECT

public:
    explicit TFieldEditor(const TEditField &field, QWidget *parent = nullptr);

    const TEditField &Field() const { return m_field; }
    // As long as the user changes nothing, the value comes back as it was given.
    void SetValue(const QVariant &value);
    QVariant Value() const;
    void Clear();
    void SetReadOnly();
    // Where the user types.
    QWidget *Control() const { return m_control; }

    // A button beside the control that lets the caller pick a value.
    void SetPick(const std::function<bool(QVariant &value)> &pick);

private:
    void MakeControl();
    void MakeDataButtons();
    void LoadFile();
    void LoadPicture(PictureSource source);
    void ShowData();
    QVariant Shown() const;
    void Show(const QVariant &value);
    QToolButton *AddButton(const QString &caption, const QString &hint, const std::function<void()> &onClick);

    const TEditField m_field;
    QWidget *m_control = nullptr;
    QVariant m_given;
    QVariant m_shown;   // what the control answered right after it was given the value
    QByteArray m_data;  // of a picture or a file
};
