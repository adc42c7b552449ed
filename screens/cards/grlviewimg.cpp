#include "screens/cards/grlviewimg.h"

#include "frame/forms/grlmessage.h"
#include "platform/files/pictures.h"

#include <QLabel>
#include <QScrollArea>

TGrlViewImg::TGrlViewImg(const QPixmap &picture, QWidget *owner) : TGrlForm(owner), m_picture(picture)
{
    imgFoto->setAlignment(Qt::AlignCenter);
    Panel1->setWidget(imgFoto);
    Panel1->setWidgetResizable(true);
    SetLayout(Column{
        Fill(Panel1),
        Row{chkZoom, Stretch, btFech},
    });
    SetModalResult(btFech, mrCancel);
    connect(chkZoom, &QCheckBox::toggled, this, &TGrlViewImg::FitPicture);
    setMinimumSize(300, 300);
    resize(620, 530);
    FitPicture();
}

void TGrlViewImg::FitPicture()
{
    const QSize room = Panel1->maximumViewportSize();
    imgFoto->setPixmap(chkZoom->isChecked() ? m_picture.scaled(room, Qt::KeepAspectRatio, Qt::SmoothTransformation)
                                            : m_picture);
}

void TGrlViewImg::resizeEvent(QResizeEvent *event)
{
    TGrlForm::resizeEvent(event);
    FitPicture();
}

void ShowImageViewer(const QString &title, const QByteArray &data, QWidget *owner)
{
    const QImage picture = ReadPicture(data);
    if (picture.isNull()) {
        ShowGrlMessage("Não foi possível mostrar a imagem.", GrlKind::Warning, gbOk, {.owner = owner});
        return;
    }
    TGrlViewImg viewer(QPixmap::fromImage(picture), owner);
    viewer.setWindowTitle(title + " [Ver]");
    viewer.ShowModal();
}
