#pragma once

#include "documents/imports.h"

#include <QDate>

// A job done for a client: its materials and labour, without prices, VAT or stock. Once closed it can be invoiced.

struct TWorkSheetLine
{
    int code = 0;     // 0 until it is stored
    int article = 0;  // 0: a free line
    int batch = 0;
    QString reference = {};
    QString description = {};
    long double quantity = 0;

    bool IsBlank() const { return (reference + description).trimmed().isEmpty(); }
    bool operator==(const TWorkSheetLine &) const = default;
};

struct TWorkSheet
{
    int code = 0;  // 0 until it is stored
    qint64 number = 0;
    int client = 0;
    QString description = {};
    QDate started = {};
    QDate ended = {};
    QString state = WorkSheetState::Open;
    QString previousState = {};
    bool checked = false;
    bool hasLabour = false;
    long double labourQuantity = 0;
    TMoney labourPrice = {};
    std::vector<TWorkSheetLine> lines = {};

    bool IsNew() const { return code == 0; }
    bool IsEditable() const { return state == WorkSheetState::Open && !checked; }
    bool MayReopen() const { return state == WorkSheetState::Closed; }
    bool MayCancel() const { return state == WorkSheetState::Open || state == WorkSheetState::Closed; }
    bool operator==(const TWorkSheet &) const = default;
};

// Begun today, with the number that it will get unless another workstation is quicker.
TWorkSheet NewWorkSheet();
std::optional<TWorkSheet> LoadWorkSheet(int code);

enum class TSheetStep { Save, Close, Cancel, Reopen };
// Stores header and lines, or nothing, and afterwards the sheet is as it is stored. One that is saved as checked is
// closed. Refuses when the stored sheet is no longer the one that was loaded: it may have been invoiced meanwhile.
// When the connection breaks at the commit, the caller gets a sheet that may be stored. Given back with the next
// attempt, it keeps the same from being done twice: what is stored is left to the caller, to tell. A refusal names the
// client as the user knows him.
[[nodiscard]] TVerdict StoreWorkSheet(TWorkSheet &sheet, const TWorkSheet &loaded, TSheetStep step,
                                      std::optional<TWorkSheet> *unconfirmed = nullptr, const QString &clientName = {});
