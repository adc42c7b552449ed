#pragma once

#include "frame/forms/grlform.h"

#include <QLabel>

// Names the program while it starts, and again when the user asks about it.
class TGrlSplashDlg : public TGrlForm
{
    Q_OBJECT

public:
    explicit TGrlSplashDlg(const QString &text = {}, QWidget *owner = nullptr);

    QLabel *imgAppLogo = Make<QLabel>("imgAppLogo");
    QLabel *lbProgName = Make<QLabel>("lbProgName");
    QLabel *lbVersion = Make<QLabel>("lbVersion");
    QLabel *lbCopyright = Make<QLabel>("lbCopyright");
    QLabel *lbCountry = Make<QLabel>("lbCountry", "PORTUGAL");
    QLabel *lbTelef = Make<QLabel>("lbTelef");
    QLabel *lbWebSite = Make<QLabel>("lbWebSite");
    QPushButton *btFechar = Make<QPushButton>("btFechar", "&Fechar");

    // Without a frame, until the program's next window stands or the user is tired of it.
    void ShowWhileStarting();

protected:
    void paintEvent(QPaintEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    bool eventFilter(QObject *object, QEvent *event) override;

private:
    void BuildLayout();

    bool m_starting = false;
};

void ShowSplash();
// The text stands below the copyright.
void ShowAboutBox(const QString &text = {});
