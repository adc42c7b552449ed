/*
 * Lays the groundwork for tests that import one document into another and compare the lines that
 * result. A test stores a source, such as a work sheet from AddWorkSheet, and Imported makes a
 * sale of the wanted type from it. SetQuantity then edits a line, and Lines turns the rows into
 * short texts to compare. The import asks questions, so their answers are queued in the shared ask
 * before the call that raises them.
 */
#pragma once

#include "sales/import/saleimport.h"
#include "tests/sales/business.h"

// The small business, making documents out of others.
class SourcesTest : public BusinessTest
{
protected:
    // "quantity description x price @ rate" of each line, and the description of a text.
    static QStringList Lines(const TSale &sale)
    {
        // The exemption code follows the rate without a space, so a line at 0 with M07 ends in "@
        // 0M07". Prices show four significant digits.
        QStringList lines;
        for (const TDocLine &line : sale.doc.lines.rows) {
            const QString amounts = QString("%1 %2 x %3 @ %4")
                                        .arg(double(line.quantity))
                                        .arg(line.description)
                                        .arg(double(line.price.first), 0, 'g', 4)
                                        .arg(double(line.vat.rate));
            // A text may carry a quantity: 2 of "Forno" gives "2 Forno", and a quantity of 0 gives
            // just "Forno".
            const QString title = line.quantity == 0 ? "" : QString::number(double(line.quantity)) + ' ';
            lines << (line.IsText() ? title + line.description : amounts + line.vat.exemptionCode);
        }
        return lines;
    }

    // A new sale with all that is open in the source, without its header; a note for the reason "Engano".
    TSale Imported(TClientType type, int source)
    {
        using namespace ClientType;
        TSale sale = NewSale({type}, ask);
        // A credit note is asked two things, first this and then the reason. An inbound sale that
        // is no note is asked nothing.
        if (type == CreditNote)
            ask.Expect("Importar todo o documento?");
        if (IsOneOf(type, {CreditNote, DebitNote}))
            ask.Expect("Motivo", "Engano");
        else if (!sale.IsInbound())
            ask.Expect("Importar informação extra?", TScriptedAsk::No);
        EXPECT_EQ(Outcome(ImportDocs(sale, Stored(source).type, {source}, ask)), "ok");
        return sale;
    }
    void SetQuantity(TSale &sale, int row, long double quantity)
    {
        // Works on a copy, so that the change goes through PutSaleLine like any typed line.
        TDocLine line = sale.doc.lines.rows.at(size_t(row));
        line.quantity = quantity;
        EXPECT_EQ(Outcome(PutSaleLine(sale, row, line, ask)), "ok");
    }

    // Closed, of the bakery, with two hours of labour at 15.
    int AddWorkSheet(const std::vector<std::tuple<int, QString, double>> &lines)
    {
        const int sheet = InsertRow("OBRAS",
                                    {{"ID_EMPRESA", 1},
                                     {"NUMERO", 2026000001},
                                     {"CODIGO_CLIENTE", bakery},
                                     {"DESCRICAO", "Forno"},
                                     {"DATA_INICIO", QDate(2026, 2, 27)},
                                     {"SITUACAO", "Fechada"},
                                     {"MAO_OBRA", true},
                                     {"QUANTIDADE_MO", -2},
                                     {"VALOR", 15}},
                                    "CODIGO_FOLHA_OBRA");
        for (const auto &[article, description, quantity] : lines) {
            InsertRow("OBRAS_REGISTOS", {{"ID_EMPRESA", 1},
                                         {"CODIGO_FOLHA_OBRA", sheet},
                                         {"ID_ARTIGO", article},
                                         {"DESCRICAO", description},
                                         {"QUANTIDADE", quantity}});
        }
        // The key of the new sheet, to be used as the source in Imported.
        return sheet;
    }
};
