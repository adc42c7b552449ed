/*
 * Draws the objects of a report, works out the widths of its bands and starts layout and printing.
 * Print either calls printRaw or has Generate run a TReportLayout over the report, and then passes
 * the pages on to the printer. An object's Draw records text, shapes or pictures in a
 * TReportRecorder at its place on the band and answers the height it took. Text objects reach
 * their default font and data through the band that owns them, so they must be inserted in a band
 * before they are measured or drawn.
 */
#include "platform/paper/report.h"

#include "platform/database/dataset.h"
#include "platform/paper/reportlayout.h"

#include <QPainter>

using TMark = TReportPages::TMark;

// ---- Text

const QFont &TReportText::Font() const
{
    return font ? *font : Band()->font;
}

std::vector<TBrokenLine> TReportText::Rows(const QString &value, double wrapWidth) const
{
    const TReportFont &face = TReportFont::Of(Font());
    // Control characters, such as line breaks and tabs, need the slower way below. A wrapWidth of
    // 0 or less means that lines do not wrap.
    const bool plain = std::none_of(value.begin(), value.end(), [](QChar character) { return character < ' '; });
    if (plain && (wrapWidth <= 0 || face.Width(value) <= wrapWidth))
        return {{value, TBrokenLine::NewText}};
    QString clean = value;
    // Where there is a \n, each \r is dropped, so "a\r\nb" gives two rows and not three. A \r
    // without any \n in the text counts as a line break itself.
    if (clean.contains('\n'))
        clean.remove('\r');
    clean.replace('\r', '\n').replace('\t', "    ");
    std::vector<TBrokenLine> rows;
    for (const QString &paragraph : clean.split('\n')) {
        // Break has to answer at least one line, even for an empty paragraph, because front() is
        // taken unchecked.
        std::vector<TBrokenLine> lines = face.Break(paragraph, wrapWidth);
        // A value stays one text. Each line of a block, as of totals, is its own.
        if (!rows.empty() && Content() == TReportLine::Words)
            lines.front().joint = TBrokenLine::NewLine;
        std::ranges::move(lines, std::back_inserter(rows));
    }
    return rows;
}

double TReportText::WrappedHeight() const
{
    // Measures the text as it was set, not Value() or what onPrint makes of it, and wraps at the
    // end of the band rather than at the object's own width.
    return double(Rows(text, Band()->Width() - left).size()) * TReportFont::Of(Font()).LineHeight();
}

void TReportText::DrawRow(TReportRecorder &recorder, const QRectF &place, const TBrokenLine &row) const
{
    const TReportFont &face = TReportFont::Of(Font());
    const TReportLine::Content content = Content();
    // Draw has already made an autoSize object as wide as its widest row, so it is neither shrunk
    // nor cut.
    const double used = autoSize ? 0 : face.Width(row.text);
    if (used <= place.width() + 0.01) {
        recorder.Line(place, row.text, face, color, alignment, content, row.joint);
    } else if (content == TReportLine::Number || ReadShownNumber(row.text)
               || (alignment & Qt::AlignRight && used < 2 * place.width())) {
        // A number without its first or last digits would be read as another one. Sums with their currency, and the
        // headings of numbers, are known by standing right.
        QFont smaller = Font();
        // Rounded down to a quarter point, so that rounding does not make the text too wide again:
        // 10 points, 80 wide in a place of 65, gives 8.125 and so 8. The size never goes below 1
        // point.
        smaller.setPointSizeF(std::max(1.0, std::floor(Font().pointSizeF() * place.width() / used * 4) / 4));
        recorder.Line(place, row.text, TReportFont::Of(smaller), color, alignment, content);
    } else {
        recorder.Line(place, face.Cut(row.text, place.width()), face, color, alignment, content, row.joint);
    }
}

double TReportText::Draw(TReportRecorder &recorder)
{
    // The value is fetched and shown to onPrint before font, width and alignment are read, so the
    // event may change those as well for this drawing.
    QString value = Value();
    if (onPrint)
        onPrint(value);
    const TReportFont &face = TReportFont::Of(Font());
    // Numbers stay on one line even when wrapping is on; DrawRow makes them smaller instead.
    const bool wraps = (wordWrap || stretch) && Content() != TReportLine::Number;
    std::vector<TBrokenLine> rows = Rows(value, !wraps ? 0 : autoSize ? recorder.BandWidth() - left : width);

    QRectF place(left, top, width, height);
    if (autoSize) {
        double widest = 0;
        for (const TBrokenLine &row : rows)
            widest = std::max(widest, face.Width(row.text));
        // The right edge stays where the object was placed and the text grows to the left: left
        // 100, width 65 and a text of 80 give a place from 85 to 165.
        if (alignment & Qt::AlignRight)
            place.setLeft(place.right() - widest);
        else if (alignment & Qt::AlignHCenter)
            place.moveLeft(left + (width - widest) / 2);
        place.setWidth(widest);
    }
    // Must follow the autoSize step, since the spare room depends on the final width.
    if (alignToBand) {
        const double spare = recorder.BandWidth() - place.width();
        place.moveLeft(alignment & Qt::AlignRight ? spare : alignment & Qt::AlignHCenter ? spare / 2 : 0);
    }
    // A fixed height keeps at least one row, and a last row when some 70% of it fits: with lines
    // of 15, a height of 26 gives 2.03 and so two rows, a height of 25 only one.
    if (autoSize || stretch)
        place.setHeight(std::max(autoSize ? 0.0 : height, double(rows.size()) * face.LineHeight()));
    else
        rows.resize(std::min(rows.size(), size_t(std::max(1.0, height / face.LineHeight() + 0.3))));

    if (background.isValid())
        recorder.Shape(TMark::Rectangle, place, {}, 0, background);
    double y = place.top();
    for (const TBrokenLine &row : rows) {
        DrawRow(recorder, QRectF(place.left(), y, place.width(), face.LineHeight()), row);
        y += face.LineHeight();
    }
    recorder.Frame(place, frame);
    return place.height();
}

TDataSet *TReportField::Source() const
{
    if (dataSet)
        return dataSet;
    return Band()->dataSet ? Band()->dataSet : Band()->Report().dataSet;
}

QString TReportField::Value()
{
    TDataSet *rows = Source();
    if (!rows || !rows->Active())
        return {};
    const TField &shown = rows->FieldByName(field);
    const QVariant value = rows->Value(field);
    if (mask.isEmpty())
        return shown.Display(value);
    TField masked = shown;
    // Set on a copy, so the mask holds for this object and the data set's own field keeps its
    // format.
    masked.displayFormat = mask;
    return masked.Display(value);
}

TReportLine::Content TReportField::Content() const
{
    // DrawRow shrinks a Number that is too wide, and Rows joins the lines of Words into one value;
    // Unknown gets neither on this ground.
    TDataSet *rows = Source();
    if (!rows || rows->FieldIndex(field) < 0)
        return TReportLine::Unknown;
    return rows->FieldByName(field).IsNumber() ? TReportLine::Number : TReportLine::Words;
}

QString TReportSystemText::Value()
{
    const TReport &report = Band()->Report();
    switch (kind) {
    case Date: return text + report.Started().toString("dd-MM-yyyy");
    case Time: return text + report.Started().toString("HH:mm");
    case DateTime: return text + report.Started().toString("dd-MM-yyyy HH:mm");
    case PageNumber: return text + QString::number(report.PageNumber());
    case PageCount: return text + QString::number(report.PageCount());
    // With the text "Page ", page 3 of 12 reads "Page 3/12".
    case PageOfPages: return text + QString::number(report.PageNumber()) + "/" + QString::number(report.PageCount());
    case DetailNumber: return text + QString::number(report.DetailNumber());
    case DetailCount: return text + QString::number(report.DetailCount());
    }
    return text;
}

// ---- Pictures

double TReportImage::Draw(TReportRecorder &recorder)
{
    // A copy, so what onPrint does to the picture does not carry over to the next drawing.
    QImage shown = image;
    if (onPrint)
        onPrint(shown);
    QRectF place(left, top, width, height);
    if (!shown.isNull()) {
        QSizeF size = shown.size();
        // With proportional, a picture of 200 by 100 in a place of 65 by 17 becomes 34 by 17.
        // Without stretch, one that is too large loses its right and lower parts.
        if (stretch && !proportional)
            size = place.size();
        else if (stretch)
            size.scale(place.size(), Qt::KeepAspectRatio);
        else if (size.width() > width || size.height() > height)
            shown = shown.copy(0, 0, int(width), int(height));
        if (!stretch)
            size = shown.size();
        const QPointF corner = center ? QPointF((width - size.width()) / 2, (height - size.height()) / 2) : QPointF();
        recorder.Image(QRectF(place.topLeft() + corner, size), shown);
    }
    recorder.Frame(place, frame);
    return height;
}

double TReportShape::Draw(TReportRecorder &recorder)
{
    const QRectF place(left, top, width, height);
    const QPointF middle = place.center();
    // Single lines run through the middle of the object, not along its edge: one with top 0 and
    // height 17 has its horizontal line at 8.5. Only Rectangle and Ellipse use fill.
    switch (kind) {
    case Rectangle: recorder.Shape(TMark::Rectangle, place, color, lineWidth, fill); break;
    case Ellipse: recorder.Shape(TMark::Ellipse, place, color, lineWidth, fill); break;
    case HorizontalLine: recorder.Stroke(place.left(), middle.y(), place.right(), middle.y(), color, lineWidth); break;
    case VerticalLine: recorder.Stroke(middle.x(), place.top(), middle.x(), place.bottom(), color, lineWidth); break;
    case LeftAndRight:
        recorder.Stroke(place.left(), place.top(), place.left(), place.bottom(), color, lineWidth);
        recorder.Stroke(place.right(), place.top(), place.right(), place.bottom(), color, lineWidth);
        break;
    case TopAndBottom:
        recorder.Stroke(place.left(), place.top(), place.right(), place.top(), color, lineWidth);
        recorder.Stroke(place.left(), place.bottom(), place.right(), place.bottom(), color, lineWidth);
        break;
    }
    return height;
}

double TReportDrawing::Draw(TReportRecorder &recorder)
{
    const QRectF place(left, top, width, height);
    QPicture drawing;
    QPainter painter(&drawing);
    if (paint)
        paint(painter, QRectF(0, 0, width, height));
    // Ends the recording before the picture is handed on. The routine paints from (0, 0); place
    // gives the position on the band.
    painter.end();
    recorder.Drawing(place, drawing);
    recorder.Frame(place, frame);
    return height;
}

// ---- Bands

double TReportBand::Width() const
{
    // The other kinds, Summary among them, are as wide as one column. With a single column both
    // widths are the same.
    const bool whole = m_kind == Page || m_kind == PageHeader || m_kind == Title || m_kind == PageFooter;
    return whole ? m_report.PrintableWidth() : m_report.ColumnWidth();
}

void TReportBand::Insert(std::unique_ptr<TReportItem> item)
{
    item->m_band = this;
    m_items.push_back(std::move(item));
}

TReportItem *TReportBand::Find(const QString &itemName) const
{
    // Names need not be unique: the first object added with this name is found.
    for (const auto &item : m_items) {
        if (item->name == itemName)
            return item.get();
    }
    return nullptr;
}

void TReportBand::Clear(std::initializer_list<const TReportItem *> keep)
{
    // Compares addresses, not names. Pointers that callers still hold to the freed objects are no
    // longer valid.
    std::erase_if(m_items,
                  [&](const auto &item) { return std::find(keep.begin(), keep.end(), item.get()) == keep.end(); });
}

QVariantList GroupValues(const TDataSet &rows, const QStringList &fields)
{
    QVariantList values;
    for (const QString &field : fields) {
        const QVariant value = rows.Value(field);
        values << (value.isNull() ? QVariant(QString()) : value);
    }
    return values;
}

// ---- Report

TReportBand *TReport::AddBand(TReportBand::Kind kind, const QString &name)
{
    // Bands are held by pointer, so the answered address stays valid when more bands are added.
    m_bands.push_back(std::make_unique<TReportBand>(*this, kind));
    m_bands.back()->name = name;
    return m_bands.back().get();
}

double TReport::PrintableWidth() const
{
    // PaperSize is already in 1/96 inch, the margins are in millimetres. A4 upright with 10 mm on
    // both sides leaves 190 mm, about 718.
    return page.PaperSize().width() - Mm(page.margins.left() + page.margins.right());
}

double TReport::ColumnWidth() const
{
    // Fewer than one column counts as one, which also avoids dividing by zero. Three columns 5 mm
    // apart on 190 mm are 60 mm each.
    const int columns = std::max(1, page.columns);
    return (PrintableWidth() - Mm(page.columnSpacing) * (columns - 1)) / columns;
}

std::shared_ptr<const TReportPages> TReport::Generate(const TReportPages::Progress &progress)
{
    return TReportLayout(*this).Run(progress);
}

bool TReport::Print()
{
    // Skips the layout altogether, so no pages are made. An error raised by printRaw goes on to
    // the caller.
    if (printRaw) {
        printRaw({title, onLost});
        return true;
    }
    // Run without progress, so nothing can cancel it and the pages are used without a check for
    // null.
    const auto pages = Generate();
    return pages->Print(printer, {title, onLost});
}

int TReport::DetailCount() const
{
    // A data set that is not active counts as no rows; rowCount matters only without a data set.
    return !dataSet ? rowCount : dataSet->Active() ? dataSet->RecordCount() : 0;
}
