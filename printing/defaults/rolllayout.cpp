/*
 * Lays out a document form as a template for a till roll, in rows of 42 characters. Build runs the
 * sections from top to bottom, and they share the zone being filled and its height, which serves
 * as the cursor. Put places an item at the cursor without moving it, so several can share a row;
 * EndRow then goes down to the next. A section that sets no zone goes on in the one before it, so
 * the order of the sections matters.
 */
#include "printing/defaults/documentform.h"

namespace {

// What every printer for rolls of 80 mm has room for.
constexpr int Columns = 42;

class TRollLayout
{
public:
    explicit TRollLayout(const TDocumentForm &form) : m_form(form) {}

    TTemplate Build()
    {
        const double margin = (80 - Columns * TicketColumnWidth) / 2;
        m_roll = {.kind = TTemplateKind::Ticket,
                  .preview = false,
                  .ticketMode = TTicketMode::Epson,
                  .openDrawer = !m_form.payment.isEmpty(),
                  .cutPaper = true,
                  .lineBreaks = true,
                  .margins = {margin, 6, margin, 6}};
        AddIssuer();
        AddHead();
        AddLines();
        AddTotals();
        AddTransport();
        AddEnd();
        return m_roll;
    }

private:
    // Into the row that is being filled.
    TTemplateItem &Put(TTemplateItem item, int column, int width, Qt::Alignment alignment)
    {
        item.zone = m_zone;
        item.box = {column * TicketColumnWidth, m_roll.Zone(m_zone).height, width * TicketColumnWidth, 3.4};
        item.characters = width;
        item.alignment = alignment;
        item.sizing = item.code == "T." ? TTemplateItem::Fixed : TTemplateItem::Flowing;
        item.fontName = "Courier New";
        item.fontSize = 7;
        // The reference is good only until the next item is added, which may move the whole list,
        // so callers finish with it first.
        return m_roll.items.emplace_back(item);
    }

    void EndRow() { m_roll.Zone(m_zone).height += TicketRowHeight; }

    TTemplateItem &Row(const TTemplateItem &item, Qt::Alignment alignment = Qt::AlignLeft)
    {
        TTemplateItem &added = Put(item, 0, Columns, alignment);
        EndRow();
        return added;
    }

    // The ending parts the caption from the value. Without a caption it is dropped as well, so a
    // bare field gets no stray separator.
    TTemplateItem &FieldRow(const TFormEntry &entry, const char *ending = "", Qt::Alignment alignment = Qt::AlignLeft)
    {
        TTemplateItem &added = Row(m_form.Item(entry.field), alignment);
        added.text = entry.caption.isEmpty() ? QString() : entry.caption + ending;
        return added;
    }

    // The caption at the left and the value at the right.
    void PairRow(const TFormEntry &entry, bool bold = false)
    {
        // An entry that may vanish is one item with the caption as its text, so both go together.
        // One that must stay is two items of 21 characters each, and bold applies to this form
        // alone.
        if (!entry.always) {
            FieldRow(entry, "\t", Qt::AlignRight);
            return;
        }
        Put(TextItem(entry.caption), 0, Columns / 2, Qt::AlignLeft).bold = bold;
        Put(m_form.Item(entry.field), Columns / 2, Columns / 2, Qt::AlignRight).bold = bold;
        EndRow();
    }

    void Picture(const TTemplateItem &item, const QSizeF &size)
    {
        // The box of one text row is replaced by the picture's size, and the zone grows by the
        // picture's height instead of through EndRow.
        TTemplateItem &added = Put(item, 0, 0, Qt::AlignHCenter);
        added.box.setSize(size);
        added.stretch = true;
        m_roll.Zone(m_zone).height += size.height();
    }

    void Rule() { Row(TextItem(QString(Columns, '-'))); }

    void AddIssuer()
    {
        m_zone = TZone::Title;
        Picture(CompanyItem({'I', "Logo"}), {44, 12});
        Row(CompanyItem({'3', "Nome"}), Qt::AlignHCenter).bold = true;
        for (const TCompanyLine &entry : CompanyAddress)
            Row(CompanyItem(entry), Qt::AlignHCenter);
        Row(CompanyItem(CompanyContacts[0]), Qt::AlignHCenter);
        Row(CompanyItem({'B', "Texto Livre Cab."}), Qt::AlignHCenter);
        EndRow();
    }

    void AddHead()
    {
        FieldRow({m_form.type}).bold = true;
        // Number and copy share a row, with 26 and 16 characters. The number is finished before
        // the next Put, which may move it.
        TTemplateItem &number = Put(m_form.Item(m_form.number), 0, 26, Qt::AlignLeft);
        number.text = "N.º ";
        number.bold = true;
        Put(m_form.Item(m_form.copy), 26, Columns - 26, Qt::AlignRight);
        EndRow();
        if (!m_form.notice.isEmpty())
            Row(TextItem(m_form.notice)).sizing = TTemplateItem::Flowing;
        FieldRow({m_form.cancelled}, "", Qt::AlignHCenter).bold = true;
        for (const TFormEntry &entry : m_form.facts)
            PairRow(entry);
        EndRow();
        if (m_form.partyName)
            FieldRow({m_form.partyName, m_form.partyCaption}, ": ");
        for (const TFormEntry &entry : m_form.party)
            FieldRow(entry);
    }

    void AddLines()
    {
        m_zone = TZone::ColumnHeader;
        Rule();
        AddCells([](const TFormColumn &column) { return TextItem(column.caption); });
        Rule();
        m_zone = TZone::Detail;
        // These rows come before the cells. The first field is taken without a test, so a column
        // that prints on the roll must have at least one.
        for (const TFormColumn &column : m_form.columns) {
            if (column.characters == TFormColumn::WholeRow)
                FieldRow({column.fields.first()});
        }
        AddCells([this](const TFormColumn &column) {
            TTemplateItem item = m_form.Item(column.fields.first());
            // A caption of no words: it hides a discount of zero.
            item.text = column.fields.size() > 1 ? "\t" : "";
            return item;
        });
        // Further discounts, which most lines lack.
        for (const TFormColumn &column : m_form.columns) {
            // Runs over all the columns, also those without a cell, so a second field prints even
            // where characters is 0.
            for (const TFieldId &field : column.fields.mid(1))
                FieldRow({field, "  + " + column.caption}, "\t", Qt::AlignRight);
        }
    }

    void AddCells(const std::function<TTemplateItem(const TFormColumn &)> &itemOf)
    {
        int left = 0;
        for (const TFormColumn &column : m_form.columns) {
            if (column.characters <= 0)
                continue;
            Put(itemOf(column), left, column.characters, m_form.Side(column));
            // One blank parts the cells: widths of 10, 12 and 18 start at 0, 11 and 24 and end at
            // 42, the full row. Widths and blanks together must not exceed that.
            left += column.characters + 1;
        }
        EndRow();
    }

    void AddTotals()
    {
        m_zone = TZone::Summary;
        Rule();
        for (const TFormEntry &entry : m_form.totals) {
            // onRoll is asked for the totals alone; payment and remarks print whatever it says.
            if (entry.onRoll)
                PairRow(entry);
        }
        if (m_form.total.field)
            PairRow({m_form.total.field, m_form.total.caption.toUpper(), true}, true);
        for (const TFormEntry &entry : m_form.payment)
            PairRow(entry);
        if (m_form.vat.table.field) {
            EndRow();
            FieldRow(m_form.vat.table, "\n");
        }
        for (const TFormEntry &entry : m_form.remarks)
            FieldRow(entry, ": ");
    }

    void AddTransport()
    {
        // Without transport entries the places are left out too. Guides also get this block after
        // the totals, since isGuide plays no part on the roll.
        if (m_form.transport.isEmpty())
            return;
        EndRow();
        for (const TFormEntry &place : m_form.places)
            FieldRow(place, ":\n");
        for (const TFormEntry &entry : m_form.transport)
            PairRow(entry);
    }

    void AddEnd()
    {
        constexpr double QrSide = 36;
        EndRow();
        // The atcud field hangs on the QR code: without the one, the other is not printed.
        if (m_form.qrCode) {
            FieldRow({m_form.atcud}, "", Qt::AlignHCenter);
            Picture(m_form.Item(m_form.qrCode), {QrSide, QrSide});
        }
        if (m_form.certificate)
            FieldRow({m_form.certificate}, "", Qt::AlignHCenter);
        for (const TCompanyLine &entry : CompanyRegistration)
            Row(CompanyItem(entry), Qt::AlignHCenter);
        Row(CompanyItem({'C', "Texto Livre Rod."}), Qt::AlignHCenter);
    }

    // The caller's form, not a copy: it must outlive the layout.
    const TDocumentForm &m_form;
    TTemplate m_roll;
    TZone m_zone = TZone::Title;
};

}  // namespace

TTemplate OnRoll(const TDocumentForm &form)
{
    return TRollLayout(form).Build();
}
