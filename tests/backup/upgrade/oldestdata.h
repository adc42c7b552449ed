/*
 * Issues documents and receipts as today and then rewrites their rows into the shape that the
 * conversion has to repair. Only rows change here: a test adds what else it needs and calls
 * BecomeVersion afterwards, which takes triggers, views and unique indexes away. Where a seal must
 * stay sound, TakeBack makes the change. The members keep the documents' codes, by which the tests
 * find the rows again after Convert.
 */
#pragma once

#include "tests/backup/upgrade/olderdata.h"

// Client documents as version 124 kept them, for which every step of the conversion has something to do.
class OldestDataTest : public OlderDataTest
{
protected:
    OldestDataTest()
    {
        using namespace ClientType;
        SetCompany({{"MORADA2", "Armazém"}, {"LOCALIDADE2", "Eiras"}, {"COD_POSTAL2", "3020-001"}});
        lesson = AddArticle("AULA", "Explicação", 15, Exempt);
        invoice = Issue(Invoice, garage, {{hammer, 10}, {lesson}});  // 138.00
        other = Issue(Invoice, garage, {{hammer, 10}});              // 123.00
        note = Issue(CreditNote, garage, {{hammer}});                // 12.30
        order = Issue(Order, bakery, {{hammer}});
        quote = Issue(Quote, bakery, {{wine}});
        single = Settle({{invoice, 10}});
        grouped = Settle({{invoice, 20}, {other, 30}});
        oldReceipt = Settle({{other, 5}});
        repeated = Settle({{other, 7}});
        TakeBackReceipts();
        for (const TRow &doc : ReadRows("SELECT CODIGO_DOCUMENTO FROM DOC_CAB_CLI")) {
            TakeBack(
                doc.At(0).toInt(),
                "UPDATE DOC_CAB_CLI SET DCC_MORADA_FAT = NULL, MORADA_ENT = 'Obra' WHERE CODIGO_DOCUMENTO = #;"
                "UPDATE DOC_DUMP_CLI SET TXT_IVAISE_COD = '', MOVIMENTA_STOCK = 'S',"
                " TXT_IVAISE = IIF(IVA = 0, 'Art. 9 CIVA', 'Resto') WHERE CODIGO_DOCUMENTO = # AND ID_ARTIGO > 0;");
        }
        TakeBack(note, "UPDATE DOC_CAB_CLI SET CODIGO_CLIENTE = NULL WHERE CODIGO_DOCUMENTO = #;");
        UpdateRow("DOC_CAB_CLI", {{"CODIGO_DOCUMENTO", order}}, {{"CODIGO_ESTADO", 9}});
        UpdateRow("DOC_CAB_CLI", {{"CODIGO_DOCUMENTO", quote}}, {{"CODIGO_ESTADO", 7}, {"DCC_CHK", {}}});
        // The subquery still sees the old ART_IVA_ID, because the right-hand sides of an UPDATE
        // read the row as it was. Each article thus keeps its rate while the reference becomes 0.
        Run("UPDATE CLIENTES SET CREDITO_ACTUAL = 0, ID_NACION = 0, CLI_ID_NACION_SEDE = 0;"
            "UPDATE ARTIGOS A SET ART_IVA_ID = 0, IVA_DEFEITO = (SELECT IVA_TAX FROM IVAS WHERE IVA_ID = A.ART_IVA_ID),"
            " TXT_IVAISE = 'Artigo 9';"
            "DELETE FROM TIPOS_DOCUMENTO WHERE CODIGO_TIPO IN (16, 40, 89, 96, 97);"
            "DELETE FROM SITUACOES;");
    }

    void TakeBackReceipts()
    {
        const QString intoHeader =
            "UPDATE DOC_CAB_CLI SET CLIENTE_NIF = '', DATA_REGISTO = NULL, CODIGO_ESTADO = 1, DOC_ASS = %1"
            " WHERE CODIGO_DOCUMENTO = #; DELETE FROM DOC_DUMP_CLI WHERE CODIGO_DOCUMENTO = #;";
        TakeBack(single, intoHeader.arg(invoice));
        // The lines have to be copied before intoHeader deletes them. The -4 in both places ties
        // the header to its rows in RECIBOS_AGRUP.
        TakeBack(grouped,
                 "INSERT INTO RECIBOS_AGRUP SELECT 1, -4, DOC_ASS, SUB_TOTAL1 FROM DOC_DUMP_CLI"
                 " WHERE CODIGO_DOCUMENTO = #;"
                     + intoHeader.arg(-4));
        TakeBack(oldReceipt,
                 intoHeader.arg(other) + "UPDATE DOC_CAB_CLI SET CODIGO_TIPO = 91 WHERE CODIGO_DOCUMENTO = #;");
        const QString again =
            QString("INSERT INTO DOC_DUMP_CLI (CODIGO_DOCUMENTO, DOC_ASS, SUB_TOTAL1) VALUES (#, %1, 7);").arg(other);
        TakeBack(repeated, again + again);
        // The receipts settled 30 + 5 + 7 = 42 of this invoice. With 7 more the header says 49,
        // and the conversion has to come back to 42 and to a single line of 7.
        ExecSQL("UPDATE DOC_CAB_CLI SET VALOR_LIQUIDADO1 = VALOR_LIQUIDADO1 + 7 WHERE CODIGO_DOCUMENTO = :DOC",
                {{"DOC", other}});
    }

    int lesson, invoice, other, note, order, quote;
    int single, grouped, oldReceipt, repeated;  // receipts
};
