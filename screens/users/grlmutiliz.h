#pragma once

#include "frame/dialogs/acquireimage.h"
#include "frame/forms/grlform.h"
#include "frame/login/password.h"
#include "frame/users/users.h"

#include <QCheckBox>
#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QPlainTextEdit>
#include <QToolButton>
#include <QTreeWidget>

// The card of a user: who it is, how the user logs in, and what is withheld from the user. What is not ticked is
// withheld.
class TGrlMUtiliz : public TGrlForm
{
    Q_OBJECT

public:
    enum Mode { New, Edit, View };

    explicit TGrlMUtiliz(Mode mode, QWidget *owner = nullptr);

    // Shows a user. A new one starts with the rights and shortcuts of another user, or of the template (code 0).
    void ShowUser(int code);
    // The name, or the login of who has none, stays as it is once it stands on documents. That is asked when the cursor
    // comes to it: to find none, all documents are read.
    void FixNameIf(const std::function<bool()> &standsOnDocuments);
    // Of the user who was saved last; 0 when none was.
    int SavedCode() const { return m_savedCode; }

    QLabel *imgFoto = Make<QLabel>("imgFoto");
    QToolButton *btFoto = Make<QToolButton>("btFoto");
    QLineEdit *eNome = Make<QLineEdit>("eNome");
    QPlainTextEdit *eMorada = Make<QPlainTextEdit>("eMorada");
    QLineEdit *eLocal = Make<QLineEdit>("eLocal");
    QLineEdit *eCodPost = Make<QLineEdit>("eCodPost");
    QLineEdit *eTelef = Make<QLineEdit>("eTelef");
    QLineEdit *eUtiliz = Make<QLineEdit>("eUtiliz");
    QLineEdit *eSenha = Make<QLineEdit>("eSenha");
    QLabel *lbCurta = Make<QLabel>("lbCurta", ShortPasswordHint);
    QLineEdit *eConfSenha = Make<QLineEdit>("eConfSenha");
    QCheckBox *chkSuperv = Make<QCheckBox>("chkSuperv", "Supervisor");
    QCheckBox *chkInibido = Make<QCheckBox>("chkInibido", "Inibido");
    QCheckBox *chkRedef = Make<QCheckBox>("chkRedef", "Redefinir no arranque");
    QTabWidget *ftcAcessos = Make<QTabWidget>("ftcAcessos");
    QTreeWidget *MenuAcess = Make<QTreeWidget>("MenuAcess");
    QListWidget *lstTabRel = Make<QListWidget>("lstTabRel");
    QListWidget *lstOutros = Make<QListWidget>("lstOutros");
    QToolButton *tbPReg = Make<QToolButton>("tbPReg");
    QToolButton *tbRegA = Make<QToolButton>("tbRegA");
    QToolButton *tbRegS = Make<QToolButton>("tbRegS");
    QToolButton *tbUReg = Make<QToolButton>("tbUReg");
    QCheckBox *chkVariasIntrod = Make<QCheckBox>("chkVariasIntrod", "&Várias Introduções");
    QCheckBox *chkLimparAuto = Make<QCheckBox>("chkLimparAuto", "Limpar &Automaticamente");
    QPushButton *btBotoes = Make<QPushButton>("btBotoes", "A&talhos");
    QPushButton *btCores = Make<QPushButton>("btCores", "&Cores");
    QPushButton *btLimpar = Make<QPushButton>("btLimpar", "&Limpar");
    QPushButton *btGuardar = Make<QPushButton>("btGuardar", "&Guardar");
    QPushButton *btFech = Make<QPushButton>("btFech", "&Fechar");

protected:
    bool eventFilter(QObject *object, QEvent *event) override;

private:
    void BuildLayout();
    void BuildRights();
    void BuildPhotoMenu();
    void ShowMode();
    void FreezeRights();
    void ShowRights();
    void ShowSupervisorItems();
    bool HasShortPassword() const;
    void ShowPhoto();
    void LoadPhoto(PictureSource source);
    TUser ReadControls() const;
    void Save();
    void btLimparClick();

    const Mode m_mode;
    TUser m_user;
    int m_startFrom = 0;
    int m_savedCode = 0;
    QByteArray m_photo;
    std::function<bool()> m_standsOnDocuments;
};
