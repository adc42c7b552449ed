/*
 * Registers one series for several document types in a row, under a single lock, and collects by
 * type why one was refused; types that went well are missing from the answer. Typed codes go
 * straight through RegisterSeriesCodes. The online way asks the service first, then lets the user
 * confirm the codes that it already had, and stores those by the same path as typed ones.
 */
#include "certification/seriesonline.h"

#include "certification/ataccess.h"
#include "certification/series.h"
#include "certification/seriesregistrar.h"
#include "frame/forms/grlmessage.h"
#include "frame/values/period.h"
#include "platform/forms/waitcursor.h"

// No question waits while the lock is held.
static QMap<int, QString> RegisterLocked(const QList<int> &docTypes, const std::function<QString(int)> &registerType)
{
    // The lock and the wait cursor last until the return. A caller that has to ask the user does
    // so after this function, when both are gone.
    const TWaitCursor wait;
    const auto lock = BloquearComunicacao(SeriesLock);
    QMap<int, QString> refused;
    for (const int docType : docTypes) {
        // Without the lock nothing is tried, and every type gets the same refusal.
        const QString problem = lock ? registerType(docType) : LockedElsewhere;
        if (!problem.isEmpty())
            refused[docType] = problem;
    }
    return refused;
}

static bool AreTheseOurs(const QMap<int, THeldSeries> &held, QWidget *owner)
{
    QString text = "A AT já tem esta série registada:\r";
    for (const auto &[docType, series] : held.asKeyValueRange())
        text += "\r• " + SeriesTypeName(docType) + ": código " + series.code + ", de " + DateText(series.registered)
                + ", a partir do nº " + QString::number(series.firstNumber) + ", programa nº " + series.program;
    text +=
        "\r\rUsar estes códigos? Só se a série não é usada noutra base de dados nem noutro programa: daria o mesmo ATCUD a"
        " documentos diferentes.";
    // Enter answers no, so that a hasty key press does not take over a code that another database
    // may be using.
    return ShowGrlMessage(text, GrlKind::Warning, gbYes | gbNo | gbEnterNo, {.owner = owner}) == mrYes;
}

QMap<int, QString> RegisterSeriesCodes(int seriesId, const QMap<int, QString> &codes, int year)
{
    return RegisterLocked(codes.keys(), [&](int docType) {
        // Each type has its own code and so its own registrar.
        TManualRegistrar registrar(codes[docType]);
        return RegisterSeries(registrar, seriesId, docType, year);
    });
}

QMap<int, QString> RegisterSeriesOnline(int seriesId, const QList<int> &docTypes, int year, QWidget *owner)
{
    // One registrar serves all the types, so that a refused login or a dead connection at the
    // first is not tried again for the others.
    TOnlineRegistrar registrar;
    QMap<int, THeldSeries> held;
    QMap<int, QString> refused = RegisterLocked(docTypes, [&](int docType) {
        const QString problem = RegisterSeries(registrar, seriesId, docType, year);
        if (!problem.isEmpty() && registrar.Held())
            held[docType] = *registrar.Held();
        return problem;
    });
    if (held.isEmpty() || !AreTheseOurs(held, owner))
        return refused;
    QMap<int, QString> codes;
    for (const auto &[docType, series] : held.asKeyValueRange()) {
        codes[docType] = series.code;
        refused.remove(docType);
    }
    // The lock is taken anew and RegisterSeries repeats its checks, since things may have changed
    // while the question was open. The earlier refusals of these types are gone by now, so only
    // what this second round refuses is reported for them.
    refused.insert(RegisterSeriesCodes(seriesId, codes, year));
    return refused;
}
