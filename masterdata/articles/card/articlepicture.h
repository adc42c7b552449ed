#pragma once

#include <QMenu>
#include <QToolButton>

// The picture of an article. A click opens the menu of its sources.
class TArticlePicture : public QToolButton
{
    Q_OBJECT

public:
    explicit TArticlePicture(QWidget *parent = nullptr);

    // As it is stored; empty for none.
    const QByteArray &Data() const { return m_data; }
    void SetData(const QByteArray &data);
    void SetReadOnly();

    QMenu *Menu = new QMenu(this);
    QAction *Colar1 = Menu->addAction("Colar");
    QAction *Ficheiro1 = Menu->addAction("Ficheiro");
    QAction *Importaodeimagem1 = Menu->addAction("Scanner ou Câmara");
    QAction *GoogleImagens1 = Menu->addAction("Google Imagens (copiar e colar)");
    QAction *RemoverImagem1 = Menu->addAction("Remover Imagem");

Q_SIGNALS:
    // The user chose another picture, or none.
    void Edited();

private:
    void Paste();
    void Take(const QImage &picture);
    void Change(const QByteArray &data);

    QByteArray m_data;
};
