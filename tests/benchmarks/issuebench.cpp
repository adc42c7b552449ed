// Writes and issues sales in a copy of a database: issuebench DATABASE [DOCUMENTS]. It is one of makevolume, or a name
// that does not exist for a young database: 20,000 articles, no documents and no index statistics.

#include "tests/benchmarks/benchbusiness.h"

#include <iostream>

namespace {

// Times the search for an article and the adding of a line, first in a short sale and then in one
// of nearly 1,000 lines, so a cost that grows with the lines shows as a difference. The last of
// the 20 new sales is the one used from there on. The articles must not be empty, as AnyOf draws
// from them.
void MeasureScanning(const std::vector<TRow> &articles)
{
    TSale sale;
    Measure("New sale", 20, [&](int) { sale = NewSale({}, ask); });
    sale.referenceKind = TReferenceKind::Internal;
    Measure("Find by reference", 1000, [&](int) { FindSaleArticles(sale, AnyOf(articles).Text("REFERENCIA")); });
    sale.referenceKind = TReferenceKind::Barcode;
    const auto barcode = [&] { return AnyOf(articles).Text("REFERENCIA_COD_BARRAS"); };
    Measure("Find by barcode", 1000, [&](int) { FindSaleArticles(sale, barcode()); });

    sale.doc.lines.pricing.includesVAT = true;
    Measure("Scan lines 1 to 20, VAT included", 20, [&](int) { Scan(sale, barcode()); });
    while (sale.doc.lines.rows.size() < 980)
        sale.doc.lines.rows.push_back(sale.doc.lines.rows[dice() % 20]);
    Measure("Scan lines 981 to 1,000", 20, [&](int) { Scan(sale, barcode()); });
}

// The engine's running count for the whole database, which means something only as the difference
// between two calls. Firebird keeps one monitoring snapshot for a whole transaction, so the two
// readings have to fall in different ones.
qint64 PageWrites()
{
    return ReadValue(
               "SELECT I.MON$PAGE_WRITES FROM MON$DATABASE D JOIN MON$IO_STATS I ON I.MON$STAT_ID = D.MON$STAT_ID")
        .toLongLong();
}

// Writes all the invoices first and posts them afterwards, so that entering and issuing are timed
// apart. Answers how many were posted a second. It needs a count above 0 and at least one client
// in company 1.
double MeasureIssuing(const std::vector<TRow> &articles, int count)
{
    const auto clients = ReadRows("SELECT CODIGO_CLIENTE FROM CLIENTES WHERE ID_EMPRESA = 1");
    // Sized at once, so that the posting finds by the same index the sale that the writing left
    // there.
    std::vector<TSale> sales(count);
    Measure("Write a five-line invoice", count, [&](int i) {
        TSale &sale = sales[i] = NewSale({}, ask);
        Carrega_Cliente(sale, AnyOf(clients).Int("CODIGO_CLIENTE"), ask);
        sale.referenceKind = TReferenceKind::Internal;
        for (int line = 0; line < 5; ++line)
            Scan(sale, AnyOf(articles).Text("REFERENCIA"));
    });
    // Read after the writing, so that only the posting counts: 3,000 more writes over 1,000
    // invoices print 3.00.
    const qint64 before = PageWrites();
    const double rate = Measure("Check and post it", count, [&](int i) {
        // A refused sale ends the program, since a rate that counted it would not be one of issued
        // documents.
        if (const TVerdict refusal = IssueSale(sales[i], ask))
            qFatal("%s", qPrintable(refusal->text));
    });
    std::printf("%.2f page writes each\n", double(PageWrites() - before) / count);
    return rate;
}

}  // namespace

int main(int argc, char **argv)
{
    QCoreApplication application(argc, argv);
    if (argc < 2) {
        std::cerr << "issuebench DATABASE [DOCUMENTS]\n";
        return 1;
    }
    // Beside the original: the disk is part of what is measured.
    const QFileInfo original(QFile::decodeName(argv[1]));
    // The folder gets a unique name and is deleted, with the copy in it, when main returns.
    const QTemporaryDir folder(original.absoluteDir().filePath("issuebench"));
    qputenv("MERCALO_DATA", folder.path().toUtf8());
    if (const QString problem = Open(original.filePath(), folder.filePath("dados.fdb")); !problem.isEmpty()) {
        std::cerr << problem.toStdString() << '\n';
        return 1;
    }
    // The same rows serve the searches by reference and by barcode, so each must have a barcode.
    const auto articles = ReadRows(
        "SELECT REFERENCIA, REFERENCIA_COD_BARRAS FROM ARTIGOS"
        " WHERE ID_EMPRESA = 1 AND ACTIVO = 'S' AND REFERENCIA_COD_BARRAS <> ''");
    MeasureScanning(articles);
    // Without a second argument 1,000 documents are issued.
    std::printf("%.0f documents/s\n", MeasureIssuing(articles, argc > 2 ? std::atoi(argv[2]) : 1000));
    // Closed before the folder goes out of scope and takes the database file with it.
    TDatabase::Main().Disconnect();
    return 0;
}
