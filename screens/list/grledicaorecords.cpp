/*
 * Every value list here has one entry for each editable field, in the order of EditFields, and
 * each loop steps its position past such fields alone, so these loops must skip the same fields.
 * EditUpd is the way in: it converts, looks for duplicates, lets the caller validate, repeats both
 * checks and then writes. It answers with a number instead of throwing database errors. Deleting
 * takes the rows one by one, each in a transaction of its own.
 */
#include "frame/forms/grlmessage.h"
#include "platform/forms/waitcursor.h"
#include "screens/cards/fieldvalue.h"
#include "screens/list/grledicao.h"
#include "screens/list/listgrid.h"
#include "screens/list/listrows.h"

// Checking and writing the records of a list.

// Converts the values to what their fields take. Answers the position of the first one that is missing or does not fit.
static int Convert(const QList<TEditField> &fields, QVariantList &values)
{
    // Raised before the value is checked, so the answer counts from 1 and 0 is free for success.
    // If the second editable field fails, the answer is 2, however many read-only fields stand
    // before it.
    int position = 0;
    for (const TEditField &field : fields) {
        if (!field.Editable())
            continue;
        QVariant &value = values[position++];
        const auto converted = IsMissing(field, value) ? std::nullopt : ToFieldValue(field, value);
        if (!converted || (field.IsText() && field.size > 0 && converted->toString().size() > field.size))
            return position;
        value = *converted;
    }
    return 0;
}

// All unique fields together form one key: two records may share one of the values as long as
// another differs. Fields of joined tables, blobs and floating-point numbers take no part.
bool TGrlEdicao::IsDuplicate(const QVariantList &values, bool inserting)
{
    TCondition same;
    QStringList captions;
    int position = 0;
    for (const TEditField &field : EditFields) {
        if (!field.Editable())
            continue;
        const QVariant &value = values[position++];
        const TField &column = QueryEdicao->FieldByName(field.name);
        if (!(field.flags & Fld::Unique) || column.table != EditTable || column.IsBlob()
            || column.type == TFieldType::Float)
            continue;
        const QString param = "UNIQUE" + QString::number(position);
        // In SQL nothing equals NULL, so a missing value needs its own test.
        if (value.isNull())
            same.And({column.column + " IS NULL"});
        else
            same.And({column.column + " = :" + param, {{param, value}}});
        if (!field.caption.isEmpty() && (field.InCard(true) || field.InCard(false)))
            captions << field.caption;
    }
    if (same.IsEmpty())
        return false;
    // A changed record would find itself, so its own key is excluded. Without a key that cannot be
    // said, and the check is left out.
    if (!inserting) {
        const TCondition key = QueryEdicao->RowKey();
        if (key.IsEmpty())
            return false;
        same.And({"NOT (" + key.sql + ")", key.params});
    }
    if (QueryEdicao->Source()
            .Row("SELECT COUNT(*) FROM " + EditTable + " WHERE " + same.sql, same.params)
            ->first()
            .toInt()
        == 0)
        return false;
    TellError(QString("Erro ao ") + (inserting ? "Inserir" : "Alterar") + " o Registo. Chave Duplicada."
              + (captions.isEmpty() ? QString() : " (" + captions.join(", ") + ")"));
    m_duplicate = true;
    return true;
}

// With zeroIsEmpty a 0 counts as no entry. WriteRecord passes false for a new record, so that a 0
// is stored there.
static bool IsEmptyEntry(const TEditField &field, const QVariant &value, bool zeroIsEmpty)
{
    return value.isNull() || (field.IsText() && value.toString().isEmpty())
           || (zeroIsEmpty && field.IsNumber() && value == 0);
}

// A value that went through its text, as cards show it, has not changed by that.
static bool HasChanged(const TEditField &field, const QVariant &before, const QVariant &after)
{
    // NULL that comes back as an empty text or 0 is no change, and the column stays NULL.
    if (before.isNull())
        return !IsEmptyEntry(field, after, true);
    if (field.type == TFieldType::Blob)
        return before.toByteArray() != after.toByteArray();
    return ToEditText(field, before) != ToEditText(field, after);
}

void TGrlEdicao::WriteRecord(const QVariantList &values, bool inserting)
{
    TWaitCursor wait;
    if (inserting)
        QueryEdicao->Insert();
    else
        QueryEdicao->Edit();
    try {
        int position = 0;
        for (const TEditField &field : EditFields) {
            if (!field.Editable())
                continue;
            const QVariant &value = values[position++];
            // A new record leaves its empty entries unset, and a changed one sets only the fields
            // that differ from the current row.
            if (inserting ? !IsEmptyEntry(field, value, false)
                          : HasChanged(field, QueryEdicao->Value(field.name), value))
                QueryEdicao->SetValue(field.name, value);
        }
        QueryEdicao->Post();
    } catch (...) {
        // Takes the query out of its editing state before EditUpd tells the error.
        QueryEdicao->Cancel();
        throw;
    }
}

int TGrlEdicao::EditUpd(const QVariantList &given, bool inserting)
{
    const QString failed = QString("Erro ao ") + (inserting ? "Inserir" : "Alterar") + " o Registo.";
    m_duplicate = false;
    try {
        QVariantList values = given;
        int refused = Convert(EditFields, values);
        if (refused != 0)
            return refused;
        if (IsDuplicate(values, inserting))
            return -1;
        if (m_events.onValidate) {
            // Convert has replaced the values in place, but the caller's check gets them as they
            // were given. Hence both checks are made again afterwards.
            values = given;
            const int answer = m_events.onValidate(*this, EditTable, values);
            // Moved by one, so that a refused value is not taken for the plain -1: answer 1
            // becomes -2, answer 2 becomes -3. A negative answer becomes -1.
            if (answer != 0)
                return answer > 0 ? -(answer + 1) : -1;
            // The caller may have changed them.
            refused = Convert(EditFields, values);
            if (refused != 0)
                return refused;
            if (IsDuplicate(values, inserting))
                return -1;
        }
        WriteRecord(values, inserting);
        return 0;
    } catch (const EDatabaseError &error) {
        if (error.GetKind() == EDatabaseError::DuplicateKey)
            TellError(failed + "\r\nChave Duplicada ou Inválida.");
        else if (error.GetKind() == EDatabaseError::RecordChanged)
            TellError(failed + "\r\n\r\n(Registo alterado ou eliminado por outro utilizador)");
        else
            TellError(failed + "\r\n\r\n(" + error.Text() + ")");
        return -1;
    }
}

// One record goes by the first texts that the grid shows of it, several by their count.
QString TGrlEdicao::NameRows(const QList<int> &rows) const
{
    if (rows.size() > 1)
        return QString("%1 registos marcados").arg(rows.size());
    // Needs at least one row. Texts "Bolt", "" and "M8" give "Bolt - M8", as empty ones are
    // dropped before the first two are taken.
    QStringList texts;
    for (const int number : EditGridFields) {
        const TEditField &field = EditField(number);
        if (field.type == TFieldType::String && field.displayFormat.isEmpty())
            texts << QueryEdicao->ValueAt(rows.first(), QueryEdicao->FieldIndex(field.name)).toString();
    }
    texts.removeAll(QString());
    return texts.mid(0, 2).join(" - ");
}

void TGrlEdicao::btEliminarClick()
{
    // The Del key clicks the button from code, which Qt allows on a hidden one, so a button that
    // is not offered has to be checked here.
    if (btEliminar->isHidden() || QueryEdicao->IsEmpty())
        return;
    if (m_events.onRemove) {
        m_events.onRemove();
        return;
    }
    QList<int> rows = MarkedRows();
    if (rows.isEmpty())
        rows << QueryEdicao->Row();
    if (ShowGrlMessage(("Confirma Eliminar Registo(s)?\r\r" + NameRows(rows)).trimmed(), GrlKind::Confirmation,
                       gbYes | gbNo | gbEnterNo, {.owner = this})
        != mrYes)
        return;
    // In one transaction: what the check has locked, nobody takes into use before it is gone.
    const auto deleteUnused = [this] {
        // A refusal by onDelete leaves this block before Commit and before the row is deleted.
        TTransaction transaction;
        if (m_events.onDelete && !m_events.onDelete(*this, EditTable))
            return false;
        QueryEdicao->Delete();
        transaction.Commit();
        return true;
    };
    // From the end, because the rows behind a deleted one move up.
    for (auto row = rows.crbegin(); row != rows.crend(); ++row) {
        // Marked rows 2, 5 and 7 go as 7, 5, 2, so the numbers still to come stay right. This
        // relies on ascending numbers from MarkedRows. A row that is refused or fails is told, and
        // the next one is tried.
        QueryEdicao->SetRow(*row);
        try {
            if (!deleteUnused())
                TellError(
                    ("Erro ao Eliminar o Registo.\r\n\r\nEm uso noutra tabela.\r\n" + NameRows({*row})).trimmed());
        } catch (const EDatabaseError &error) {
            // No other row fares better then.
            if (error.GetKind() == EDatabaseError::ConnectionLost)
                throw;
            qWarning("%s (%s)", error.what(), qPrintable(error.Detail()));
            TellError("Erro ao Eliminar o Registo.\r\n\r\nEm edição ou em uso noutra tabela.");
        }
    }
    Oper_DesmarcarTodos->trigger();
    DBGridEdicao->setFocus();
}
