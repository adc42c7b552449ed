/*
 * A button that shows an article's picture as its icon and holds the encoded bytes. Pasting,
 * taking one from a file or scanner, and removing all end in Change(), which sets the data and
 * then emits Edited(). SetData() alone emits nothing, so a stored picture can be shown without
 * counting as a change.
 */
#include "masterdata/articles/card/articlepicture.h"

#include "frame/dialogs/acquireimage.h"
#include "frame/forms/grlmessage.h"
#include "platform/files/pictures.h"

#include <QClipboard>
#include <QGuiApplication>

static constexpr QSize PictureSize(160, 100);
// A pasted picture is kept as a bitmap, in which a whole screen would take tens of megabytes.
static constexpr int LargestPastedSide = 640;

TArticlePicture::TArticlePicture(QWidget *parent) : QToolButton(parent)
{
    setIconSize(PictureSize);
    setFixedSize(PictureSize + QSize(8, 8));
    setStyleSheet(
        "QToolButton { border: 1px solid palette(mid); background: palette(base); padding: 0; }"
        "QToolButton:focus { border-color: palette(highlight); }");
    // Shown in place of the icon as long as that is empty.
    setText("Sem imagem");
    setToolTip("Imagem do artigo");
    Menu->insertSeparator(RemoverImagem1);
    setMenu(Menu);
    setPopupMode(InstantPopup);
    setContextMenuPolicy(Qt::CustomContextMenu);
    connect(this, &QWidget::customContextMenuRequested, this, &QToolButton::showMenu);
    // GoogleImagens1 gets no handler here, because the search needs the article's description; the
    // card connects it.
    connect(Colar1, &QAction::triggered, this, &TArticlePicture::Paste);
    connect(Ficheiro1, &QAction::triggered, this, [this] { Take(AcquireImage(PictureSource::File, window())); });
    connect(Importaodeimagem1, &QAction::triggered, this,
            [this] { Take(AcquireImage(PictureSource::Scanner, window())); });
    connect(RemoverImagem1, &QAction::triggered, this, [this] { Change({}); });
}

static QImage Fitted(const QImage &picture, const QSize &size)
{
    return picture.scaled(size, Qt::KeepAspectRatio, Qt::SmoothTransformation);
}

void TArticlePicture::SetData(const QByteArray &data)
{
    m_data = data;
    const QImage picture = ReadPicture(data);
    // Scaled in device pixels: at a ratio of 2 the picture may fill 320 by 200. Bytes that cannot
    // be read give no icon but stay in m_data, and can still be removed.
    setIcon(picture.isNull() ? QIcon() : QPixmap::fromImage(Fitted(picture, PictureSize * devicePixelRatioF())));
    RemoverImagem1->setEnabled(!data.isEmpty());
}

void TArticlePicture::SetReadOnly()
{
    setMenu(nullptr);
    setFocusPolicy(Qt::NoFocus);
    setAttribute(Qt::WA_TransparentForMouseEvents);
}

void TArticlePicture::Paste()
{
    const QImage picture = QGuiApplication::clipboard()->image();
    if (picture.isNull())
        ShowGrlMessage("Não foi copiada nenhuma imagem.", GrlKind::Warning, gbOk, {.owner = window()});
    else
        Change(WritePicture(picture, "BMP", LargestPastedSide));
}

void TArticlePicture::Take(const QImage &picture)
{
    // An empty image leaves the present picture alone. Others are fitted into 160 by 100 before
    // they are encoded.
    if (!picture.isNull())
        Change(WritePicture(Fitted(picture, PictureSize), "JPG"));
}

void TArticlePicture::Change(const QByteArray &data)
{
    SetData(data);
    Q_EMIT Edited();
}
