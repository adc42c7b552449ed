#pragma once

#include "frame/forms/grlform.h"

#include <QCheckBox>

class QLabel;
class QScrollArea;

// Shows a picture at its own size or fitted to the window.
class TGrlViewImg : public TGrlForm
{
    Q_OBJECT

public:
    TGrlViewImg(const QPixmap &picture, QWidget *owner);

    QScrollArea *Panel1 = Make<QScrollArea>("Panel1");
    QLabel *imgFoto = new QLabel;
    QCheckBox *chkZoom = Make<QCheckBox>("chkZoom", "&Redimensionar");
    QPushButton *btFech = Make<QPushButton>("btFech", "&Fechar");

protected:
    void resizeEvent(QResizeEvent *event) override;

private:
    void FitPicture();

    QPixmap m_picture;
};

void ShowImageViewer(const QString &title, const QByteArray &data, QWidget *owner);
