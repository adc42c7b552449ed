#include "support/maker/catalogue.h"

#include "frame/data/rows.h"
#include "frame/start/contacts.h"
#include "frame/start/session.h"
#include "platform/files/outputfile.h"
#include "platform/files/pictures.h"
#include "platform/system/settings.h"
#include "platform/text/text1252.h"

#include <QRegularExpression>
#include <QUrl>

TCatalogueAccount ReadCatalogueAccount()
{
    const TContactos contacts = ReadContactData();
    const QUrl server("ftp://" + contacts.webNovadados.section("://", -1));
    const QString name = WorkstationSetting("Catalogo/Conta").trimmed();
    return {.name = name,
            .login = {.host = server.host(),
                      .port = server.port(TFtpLogin().port),
                      .user = WorkstationSetting("Catalogo/Utilizador", "ftp_dizudoDeve"),
                      .password = WorkstationSetting("Catalogo/Senha"),
                      .secure = WorkstationSetting("Catalogo/SemTLS") != "1"},
            .commandPage = contacts.webNovacmd.isEmpty() ? QString() : contacts.webNovacmd + name};
}

QStringList MissingCatalogueSettings(const TCatalogueAccount &account)
{
    // It names a file here and on the server, and ends an address.
    static const QRegularExpression plainName(R"(\A\w[\w.-]*\z)");
    QStringList missing;
    if (account.login.host.isEmpty())
        missing << "o servidor (\"WebNovadados\", secção [Contactos] de Contactos.dat)";
    if (account.commandPage.isEmpty())
        missing << "a página que recebe o envio (\"WebNovacmd\", secção [Contactos] de Contactos.dat)";
    if (!plainName.match(account.name).hasMatch())
        missing << "o nome da conta, em letras e algarismos (\"Conta\", secção [Catalogo] de settings.ini)";
    if (account.login.password.isEmpty())
        missing << "a senha (\"Senha\", secção [Catalogo] de settings.ini)";
    return missing;
}

namespace {

enum class LineBreaks { Kept, AsHtml };

QString Quoted(QString text, LineBreaks breaks)
{
    static const QRegularExpression lineBreak("\r\n?|\n");
    if (breaks == LineBreaks::AsHtml)
        text.replace(lineBreak, "<br>");
    return '"' + text.replace('"', "\"\"") + '"';
}

QString Decimal(long double value)
{
    QLocale locale(QLocale::Portuguese, QLocale::Portugal);
    locale.setNumberOptions(QLocale::OmitGroupSeparator);
    // Sums of fractions leave a dust that is no stock.
    return locale.toString(std::round(double(value) * 1e6) / 1e6 + 0.0, 'f', QLocale::FloatingPointShortest);
}

class TCatalogueWriter
{
public:
    explicit TCatalogueWriter(const QString &folder) : m_folder(folder) {}

    void WriteCompany()
    {
        const TRow company =
            ReadRow(
                "SELECT E.ID_EMPRESA, E.NOME, E.MORADA, E.LOCALIDADE, E.COD_POSTAL, E.CONTRIBUINTE, E.TELEFONE, E.FAX,"
                " E.WWW, E.EMAIL, E.DESIGN, E.CODIGO_CAE, C.DESIGNACAO AS DESC_CAE, E.LOGO"
                " FROM EMPRESA E LEFT JOIN CAE C ON C.CODIGO_CAE = E.CODIGO_CAE"
                " WHERE E.ID_EMPRESA = :EMPRESA",
                {{"EMPRESA", CurrentCompanyId()}})
                .value();
        QStringList values{company.Text("ID_EMPRESA")};
        for (const char *column : {"NOME", "MORADA", "LOCALIDADE", "COD_POSTAL", "CONTRIBUINTE", "TELEFONE", "FAX",
                                   "WWW", "EMAIL", "DESIGN", "CODIGO_CAE", "DESC_CAE"})
            values << Quoted(company.Text(column), LineBreaks::Kept);
        WriteJpeg("logotipo.jpg", company.Bytes("LOGO"), "logótipo");
        WriteFile("empresa.csv", Line(values));
    }

    void WriteArticles(int priceList, const TTransferProgress &progress)
    {
        const QString chosen =
            " FROM ARTIGOS A"
            " JOIN PRECARIOS P ON P.CODIGO_PRECO = A.ID_ARTIGO AND P.CODIGO_PRECARIO = :LISTA"
            " LEFT JOIN UNIDADES U ON U.ID_UNIDADE = A.CODIGO_UNIDADE"
            " LEFT JOIN FAMILIAS F ON F.CODIGO_FAMILIA = A.CODIGO_FAMILIA"
            " WHERE A.DIZUDODEVE = 'S' AND A.ACTIVO = 'S'";
        const TParams params{{"LISTA", priceList}};
        const qint64 total = ReadValue("SELECT COUNT(*)" + chosen, params).toLongLong();
        qint64 done = 0;
        TOutputFile file(m_folder + "/artigos.csv");
        ForEachRow(
            "SELECT A.CODIGO_ARTIGO, U.UNIDADE, F.DESCRICAO AS FAMILIA, A.DESCRICAO, A.REFERENCIA, A.ARTIGO_CAMPANHA,"
            " A.ARTIGO_SALDO, A.STOCK_EXISTENTE, A.OBSERVACOES, P.PRECO_MOEDA1 AS PRECO, A.FOTOGRAFIA"
                + chosen,
            params, [&](const TRow &article) {
                file.write(ArticleLine(article));
                WriteJpeg(QString::number(article.Int("CODIGO_ARTIGO")) + ".jpg", article.Bytes("FOTOGRAFIA"),
                          article.Text("REFERENCIA"));
                if (progress && !progress(++done, total))
                    throw ETransferError(ETransferError::Cancelled, "Operação cancelada.");
            });
        Keep(file);
    }

    const TCatalogueFiles &Files() const { return m_files; }

private:
    static QByteArray Line(const QStringList &values) { return ToAnsi(values.join(';') + "\r\n", '?'); }

    static QByteArray ArticleLine(const TRow &article)
    {
        const auto text = [&article](const char *column) { return Quoted(article.Text(column), LineBreaks::AsHtml); };
        return Line({article.Text("CODIGO_ARTIGO"), text("UNIDADE"), text("FAMILIA"), text("DESCRICAO"),
                     text("REFERENCIA"), text("ARTIGO_CAMPANHA"), text("ARTIGO_SALDO"),
                     Decimal(article.Number("STOCK_EXISTENTE")), text("OBSERVACOES"),
                     Decimal(article.Number("PRECO"))});
    }

    void WriteJpeg(const QString &name, const QByteArray &stored, const QString &whose)
    {
        if (stored.isEmpty())
            return;
        const QImage picture = ReadPicture(stored);
        if (picture.isNull())
            m_files.unreadPictures << whose;
        else
            WriteFile(name, PictureSuffix(stored) == "jpg" ? stored : WritePicture(picture, "JPG"));
    }

    void WriteFile(const QString &name, const QByteArray &content)
    {
        TOutputFile file(m_folder + '/' + name);
        file.write(content);
        Keep(file);
    }

    void Keep(TOutputFile &file)
    {
        file.Commit();
        m_files.paths << file.fileName();
    }

    QString m_folder;
    TCatalogueFiles m_files;
};

}  // namespace

TCatalogueFiles WriteCatalogue(const QString &folder, int priceList, const TTransferProgress &progress)
{
    TCatalogueWriter writer(folder);
    writer.WriteCompany();
    writer.WriteArticles(priceList, progress);
    return writer.Files();
}
