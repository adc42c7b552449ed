#pragma once

#include <QTimeEdit>

// A time. What is typed over the whole of it begins with the hours.
class TTimeEdit : public QTimeEdit
{
    Q_OBJECT

public:
    explicit TTimeEdit(QWidget *parent = nullptr) : QTimeEdit(parent) {}

protected:
    void keyPressEvent(QKeyEvent *event) override;
};
