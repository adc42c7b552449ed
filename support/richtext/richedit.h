#pragma once

#include <QTextEdit>

// The address that a text from outside may lead to: a web page or a mail address. Invalid for anything else.
QUrl LinkAddress(const QString &text);

// Rich text that holds nothing but what RTF carries. It marks web addresses and opens them on a click.
class TRichEdit : public QTextEdit
{
    Q_OBJECT

public:
    explicit TRichEdit(QWidget *parent = nullptr);

    // Replaces the content; what is no RTF is taken as plain text. Raises EUnreadable.
    void Load(const QByteArray &data);
    // A page that carries its pictures in itself.
    QByteArray Html(const QString &title) const;
    // A photo is made as small as a screen.
    void AddPicture(const QImage &picture);

    int Zoom() const { return m_zoom; }
    void SetZoom(int percent);

protected:
    QMimeData *createMimeDataFromSelection() const override;
    bool canInsertFromMimeData(const QMimeData *source) const override;
    void insertFromMimeData(const QMimeData *source) override;
    void keyPressEvent(QKeyEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;

private:
    void BreakParagraph();
    QUrl AddressAt(QPoint position) const;

    int m_zoom = 100;
    class TTextMarker *m_marker;
};
