/*
 * Keeps finished pages as compact marks that refer to shared lists of styles, images and drawings,
 * and gives them out in several ways. The layout fills the lists through Style, AddImage and
 * AddDrawing, whose results are stored in the marks as indexes, so entries must not be removed or
 * reordered. Paint draws a page with any painter, Lines and Find read its texts, and WritePdf
 * paints a range of pages into a file. Print writes such a file into a temporary folder and hands
 * it to the printer.
 */
#include "platform/paper/reportpages.h"

#include <QPdfWriter>
#include <QTemporaryDir>

void TReportPages::TPage::Append(const TPage &part, double x, double y)
{
    // The added text lands behind what is there, so its marks move by the old length: with 120
    // characters on the page, a start of 5 becomes 125. Pictures keep their start, which is an
    // index into a list shared by all pages.
    const quint32 offset = quint32(text.size());
    text += part.text;
    marks.reserve(marks.size() + part.marks.size());
    for (TMark mark : part.marks) {
        mark.x += float(x);
        mark.y += float(y);
        if (mark.kind == TMark::Text)
            mark.start += offset;
        marks.push_back(mark);
    }
}

quint16 TReportPages::Style(const TStyle &style)
{
    // Searched from the newest, as neighbouring marks often share a style. Fonts are compared by
    // pointer, so equal fonts in different objects make different styles.
    const auto found = std::find(m_styles.rbegin(), m_styles.rend(), style);
    if (found != m_styles.rend())
        return quint16(m_styles.rend() - found - 1);
    // Marks keep the index in 16 bits: 65536 styles fit, with 65535 as the last index.
    if (m_styles.size() > 0xffff)
        throw EOutputError("O mapa tem demasiados tipos de letra e cores diferentes.");
    m_styles.push_back(style);
    return quint16(m_styles.size() - 1);
}

quint32 TReportPages::AddImage(const QImage &image)
{
    // Copies of one QImage share their cache key, so a picture repeated on many pages is stored
    // once. Equal pixels loaded separately are stored twice.
    const auto same = [&](const QImage &known) { return known.cacheKey() == image.cacheKey(); };
    const auto found = std::find_if(m_images.begin(), m_images.end(), same);
    const quint32 index = quint32(found - m_images.begin());
    if (index == m_images.size())
        m_images.push_back(image);
    return index;
}

quint32 TReportPages::AddDrawing(const QPicture &drawing)
{
    m_drawings.push_back(drawing);
    return quint32(m_drawings.size() - 1);
}

static void PaintImage(QPainter &painter, const QRectF &box, const QImage &image)
{
    // Codes that are read by machines keep their hard edges, and are not stored as photographs in a PDF file.
    const bool code = image.depth() <= 8;
    // Both hints are set either way for each image, because the painter would keep those of the
    // image before.
    painter.setRenderHint(QPainter::SmoothPixmapTransform, !code);
    painter.setRenderHint(QPainter::LosslessImageRendering, code || image.hasAlphaChannel());
    painter.drawImage(box, image);
}

static void PaintDrawing(QPainter &painter, const QPointF &corner, const QPicture &drawing)
{
    // QPicture enlarges itself by the resolution of the device, which the painter's scale does already.
    const double scale = TReportFont::Scale * double(drawing.logicalDpiX()) / painter.device()->logicalDpiX();
    painter.save();
    painter.translate(corner);
    painter.scale(scale, scale);
    painter.drawPicture(0, 0, drawing);
    painter.restore();
}

void TReportPages::Paint(QPainter &painter, int page) const
{
    painter.save();
    constexpr double scale = TReportFont::Scale;
    // The fonts are made Scale times larger than the page unit. The painter shrinks by that
    // factor, and all coordinates below are multiplied by it.
    painter.scale(1 / scale, 1 / scale);
    const TPage &marks = m_pages[size_t(page)];
    // The style whose pen is set for text, or -1 when a shape has changed the pen. It saves
    // setting the pen again for each line, and relies on TReportFont::Paint leaving the pen as it
    // was.
    int current = -1;
    for (const TMark &mark : marks.marks) {
        const TStyle &style = m_styles[mark.style];
        const QRectF box(mark.x * scale, mark.y * scale, mark.width * scale, mark.height * scale);
        if (mark.kind == TMark::Text) {
            if (current != mark.style)
                painter.setPen(style.color);
            current = mark.style;
            style.font->Paint(painter, {box.left() + mark.shift * scale, box.top() + style.font->Ascent() * scale},
                              marks.text.mid(mark.start, mark.length));
            continue;
        }
        current = -1;
        // A width of 0 must mean no pen at all, since Qt would draw a pen of width 0 as a
        // hairline.
        painter.setPen(style.lineWidth > 0
                           ? QPen(style.color, style.lineWidth * scale, Qt::SolidLine, Qt::FlatCap, Qt::MiterJoin)
                           : QPen(Qt::NoPen));
        painter.setBrush(style.fill.isValid() ? QBrush(style.fill) : QBrush(Qt::NoBrush));
        switch (mark.kind) {
        case TMark::Line: painter.drawLine(box.topLeft(), box.bottomRight()); break;
        case TMark::Rectangle: painter.drawRect(box); break;
        case TMark::Ellipse: painter.drawEllipse(box); break;
        case TMark::Image: PaintImage(painter, box, m_images[mark.start]); break;
        case TMark::Drawing: PaintDrawing(painter, box.topLeft(), m_drawings[mark.start]); break;
        case TMark::Text: break;
        }
    }
    painter.restore();
}

std::vector<TReportLine> TReportPages::Lines(int page) const
{
    std::vector<TReportLine> lines;
    const TPage &marks = m_pages[size_t(page)];
    for (const TMark &mark : marks.marks) {
        // Empty texts do have marks, but they are of no use to a reader of lines.
        if (mark.kind != TMark::Text || mark.length == 0)
            continue;
        const TStyle &style = m_styles[mark.style];
        TReportLine line;
        line.text = marks.text.mid(mark.start, mark.length);
        line.box = QRectF(mark.x, mark.y, mark.width, mark.height);
        line.extent = QRectF(mark.x + mark.shift, mark.y, style.font->Width(line.text), mark.height);
        line.alignment = style.alignment;
        line.content = TReportLine::Content(mark.content);
        line.repeated = mark.repeated;
        line.joint = TBrokenLine::Joint(mark.joint);
        // Asks the font that is really painted, so a heavy face that was replaced by a bold one
        // counts as bold.
        line.bold = style.font->Painted().weight() >= QFont::Bold;
        lines.push_back(line);
    }
    return lines;
}

std::vector<TReportPages::TMatch> TReportPages::Find(const QString &text) const
{
    std::vector<TMatch> matches;
    const QString wanted = FoldForSearch(text);
    if (wanted.isEmpty())
        return matches;
    for (int page = 0; page < Count(); ++page) {
        // Folding keeps one character for each character, so the offsets of the marks are valid in
        // the folded text too.
        const QString all = FoldForSearch(m_pages[size_t(page)].text);
        // A quick test for the whole page. It may also hit where two lines meet, but matches are
        // taken from single lines below.
        if (!all.contains(wanted))
            continue;
        for (const TMark &mark : m_pages[size_t(page)].marks) {
            if (mark.kind != TMark::Text)
                continue;
            const QStringView line = QStringView(all).mid(mark.start, mark.length);
            const QStringView shown = QStringView(m_pages[size_t(page)].text).mid(mark.start, mark.length);
            const TReportFont &font = *m_styles[mark.style].font;
            // The search goes on behind each match, so matches do not overlap: "aa" is found twice
            // in "aaaa". Places are measured with the letters as shown, because folded ones have
            // other widths.
            for (qsizetype at = line.indexOf(wanted); at >= 0; at = line.indexOf(wanted, at + wanted.size())) {
                const double left = mark.x + mark.shift + font.Width(shown.first(at));
                matches.push_back({page, QRectF(left, mark.y, font.Width(shown.mid(at, wanted.size())), mark.height)});
            }
        }
    }
    return matches;
}

bool TReportPages::WritePdf(const QString &fileName, const QString &title, int first, int last,
                            const Progress &progress, TSheets sheets) const
{
    TOutputFile file(fileName);
    {
        QPdfWriter writer(&file);
        writer.setTitle(title);
        writer.setCreator("Mercalo");
        writer.setResolution(96 * TReportFont::Scale);
        // No margins here, because the marks already stand at their distance from the edge of the
        // paper.
        writer.setPageLayout(QPageLayout(m_setup.paper, m_setup.orientation, QMarginsF()));
        QPainter painter(&writer);
        // Brings the painter back to the page unit of 1/96 inch, which Paint expects.
        painter.scale(TReportFont::Scale, TReportFont::Scale);
        int written = 0;
        // Adds a blank back when the count is odd. After a first run of 3 pages the blank is the
        // fourth, and the next run opens on the front of the third sheet.
        const auto fillSheet = [&] {
            if (sheets != OneSided && written % 2 != 0 && writer.newPage())
                ++written;
        };
        for (int page = first; page <= last; ++page) {
            file.Check();
            if (progress && !progress(page))
                return false;
            if (m_pages[size_t(page - 1)].opensRun)
                fillSheet();
            if (written++ > 0)
                writer.newPage();
            Paint(painter, page - 1);
        }
        // The printer repeats the whole file for each copy, so the file must end with a full
        // sheet.
        if (sheets == TwoSidedCopies)
            fillSheet();
    }
    file.Commit();
    return true;
}

bool TReportPages::SavePdf(const QString &fileName, const QString &title, const Progress &progress) const
{
    return WritePdf(fileName, title, 1, Count(), progress);
}

bool TReportPages::Print(const TPrinterSettings &settings, const TPrintJob &job, int firstPage, int lastPage,
                         const Progress &progress) const
{
    // There must be at least one page, as std::clamp needs its limits in order. Of 10 pages, a
    // range from 4 to 2 prints page 4, and a last page of 0 means 10.
    const int first = std::clamp(firstPage, 1, Count());
    const int last = lastPage <= 0 ? Count() : std::clamp(lastPage, first, Count());
    // The folder and the PDF in it are deleted when this method returns, so PrintPdfFile must be
    // done with the file by then.
    const QTemporaryDir folder;
    const QString file = folder.filePath("impressao.pdf");
    const TSheets sheets = !settings.duplex ? OneSided : settings.copies > 1 ? TwoSidedCopies : TwoSided;
    if (!WritePdf(file, job.title, first, last, progress, sheets))
        return false;
    const QString failure = PrintPdfFile(file, job, settings, m_setup);
    if (!failure.isEmpty())
        throw EOutputError(failure);
    return true;
}
