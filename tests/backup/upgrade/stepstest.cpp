/*
 * Runs the whole conversion over data made old and compares what arrives. Each test first writes
 * rows or templates with the present schema, calls BecomeVersion, and then calls Convert, which
 * also connects the main database to the converted copy, so that later queries read the result.
 * The Add methods prepare many small cases at once, whose outcomes stand in the table of the first
 * test; whoever changes a row there has to look for its expected value as well.
 */
#include "printing/defaults/defaulttemplates.h"
#include "printing/template/templatestore.h"
#include "printing/template/validation.h"
#include "tests/backup/upgrade/oldestdata.h"

#include <gmock/gmock.h>

using namespace ClientType;
using testing::HasSubstr;

class Steps : public OldestDataTest
{
protected:
    static void AddOldCards()
    {
        // The expected values rely on details here. The nation of 'Padaria' gets the abbreviation
        // 'es' and must lead to nation 182, while clients left at 0 end at 68. The supplier's 9999
        // has to turn into 0. In CFGEDCOLUNAS 'ID' becomes 'Código Int.', but 'Idade', which
        // begins with the same letters, has to stay, so whole names count. The CONFIGEDIC row -1
        // is expected to vanish, and the batch with ACTIVO 'N' to drop from 3 to 0.
        Run("UPDATE LIVRO_NACION SET NAC_ABREV = 'es' WHERE ID_NACION = 1;"
            "UPDATE CLIENTES SET ID_NACION = 1 WHERE NOME STARTING 'Padaria';"
            "INSERT INTO CLI_LOCAIS_ENTREGA (CODIGO_CLIENTE, CLE_CODIGO) SELECT CODIGO_CLIENTE, 'A' FROM CLIENTES;"
            "UPDATE EMPRESA SET TXT_DEC_MOEDA1 = 'Centimos', TIPO_PRECO_CUSTO = 0, ESP_FISCAL = 0;"
            "INSERT INTO APP_PROPS (CODIGO_UTILIZADOR, PROPNAME, PROP1) VALUES (0, 'SAFT_EF', '0');"
            "INSERT INTO DOC_SERIES (SRS_ID_EMPRESA, SRS_CODIGO) VALUES (1, '50');"
            "UPDATE TIPOS_DOCUMENTO SET DESCRICAO = 'Factura' WHERE CODIGO_TIPO IN (1, 22);"
            "UPDATE DOC_DESCRICOES SET DD_DESCRICAO = REPLACE(DD_DESCRICAO, 'faturados', 'facturados');"
            "UPDATE MODOPAG SET CODIGO = '';"
            "UPDATE ARTIGOS SET TIPO_ARTIGO = 'O' WHERE REFERENCIA = 'AULA';"
            "INSERT INTO FORNECEDORES (ID_EMPRESA, NUMERO, NOME, ID_NACION) VALUES (1, 77, 'Longe', 9999);"
            "INSERT INTO MOVIMENTOS (ID_EMPRESA, MOV_DATA) VALUES (1, '2011-05-04');"
            "UPDATE IVAS SET IVA_TXT_IVAISE = 'Outro' WHERE IVA_ID = 17;"
            "UPDATE ARTIGOS SET TIPO_ARTIGO = '1', ART_DESC_MAX = 0 WHERE REFERENCIA = 'REPARACAO';"
            "UPDATE ARTIGOS SET TIPO_ARTIGO = 'X', COMPOSTO = 'S', IMP_COMPOS = 'S' WHERE REFERENCIA = 'VINHO';"
            "INSERT INTO TAXAS_RECICL (TXR_ID_EMPRESA, TXR_TTXR_ID, TXR_CODIGO, TXR_DESCR, TXR_TX_IVA)"
            " VALUES (1, 'ER', 'A', 'Pilhas', 21);"
            "INSERT INTO LOTES_DUMP (LOTE_VAL1, LOTE_VAL7, LOTE_QTD, ACTIVO) VALUES ('Tinto', '2011-05-04', 3, 'N');"
            "INSERT INTO CONFIGEDIC (CFGEDID, CFGEDID_UTILIZADOR, CFGEDID_VIEW, CFGEDDESCR, CFGEDCOLUNAS)"
            " VALUES (5, 1, 'A', 'Meu', 'Nº Contrib.\r\nID\r\nIdade\r\n');"
            "INSERT INTO CONFIGEDIC (CFGEDID, CFGEDID_UTILIZADOR, CFGEDID_VIEW, CFGEDDESCR) VALUES (-1, -1, 'A', 'Base');");
    }
    static void AddOldDocs()
    {
        // %1 serves as both code and number, %2 is the type, and %3 takes three values at once:
        // state, total and settled amount.
        const QString doc =
            "INSERT INTO DOC_CAB_CLI (CODIGO_DOCUMENTO, ID_EMPRESA, CODIGO_TIPO, NUMERO, DATA_EMISSAO, CODIGO_ESTADO,"
            " VALOR_TOTAL1, VALOR_LIQUIDADO1) VALUES (%1, 1, %2, %1, '2011-03-01', %3);";
        // Invoice 100 has nothing to pay and goes from state 1 to 3; 102 and 103, with 4 of 10
        // settled, go from 5 to 4; 101 stays at 6. Document 111 comes back as 110, while 120 keeps
        // its code. The compensation's line of 4 gets a second one of the same amount with DOC_ASS
        // 0. Of the unloading dates, '2021/03/05' is turned round to 05-03-2021, and 'amanhã',
        // which is no date, is left alone.
        Run(doc.arg(100).arg(Invoice).arg("1, 0, 0") + doc.arg(101).arg(Invoice).arg("6, 0, 0")
            + doc.arg(102).arg(Invoice).arg("5, 10, 4") + doc.arg(103).arg(CreditNote).arg("5, 10, 4")
            + doc.arg(104).arg(DebitEntry).arg("1, 10, 0") + doc.arg(105).arg(Compensation).arg("3, 0, 0")
            + doc.arg(111).arg(ComposedArticle).arg("5, 0, 0") + doc.arg(120).arg(ComposedArticle).arg("5, 0, 0")
            + "INSERT INTO DOC_DUMP_CLI (CODIGO_DOCUMENTO, ID_ARTIGO, QUANTIDADE, MOVIMENTA_STOCK)"
            + " SELECT 120, ID_ARTIGO, 2, 'S' FROM ARTIGOS WHERE REFERENCIA = 'MARTELO';"
            + "UPDATE TIPOS_DOCUMENTO SET STOCK = 'N' WHERE CODIGO_TIPO BETWEEN 31 AND 34;"
            + "INSERT INTO DOC_DUMP_CLI (CODIGO_DOCUMENTO, DOC_ASS, SUB_TOTAL1) VALUES (105, 102, 4);"
            + "INSERT INTO DOC_CAB_CLI_EXTRA (CODIGO_DOCUMENTO, DATA_DESCARGA) VALUES (100, '2021/03/05');"
            + "INSERT INTO DOC_CAB_CLI_EXTRA (CODIGO_DOCUMENTO, DATA_DESCARGA) VALUES (101, 'amanhã');"
            + "INSERT INTO DOC_CAB_CLI_TMP (CODIGO_DOCUMENTO, ID_EMPRESA, CODIGO_TIPO) VALUES (-1000, 1, 1);");
        // The twin tables need the same repairs as the main ones: the delivery address 'Quinta'
        // has to appear as DCC_MORADA_FAT too, and a line with rate 0 and no reason for it gets
        // M99.
        for (const QString twin : {"_AV", "_HIST", "_TMP"}) {
            Run(QString(
                    "INSERT INTO DOC_CAB_CLI%1 (CODIGO_DOCUMENTO, ID_EMPRESA, CODIGO_TIPO, DATA_EMISSAO, MORADA_ENT)"
                    " VALUES (7, 1, 1, '2012-06-01', 'Quinta');"
                    "INSERT INTO DOC_DUMP_CLI%1 (CODIGO_DOCUMENTO, CODIGO_DUMP, IVA) VALUES (7, 1, 0);")
                    .arg(twin));
        }
        // The first statement has no WHERE, so it has to run before document 8 is inserted with
        // client 98. Document 100 then gets client 99 through the CLIENTE_NIF they share, although
        // the blanks and the names differ. Document 101 has the same CLIENTE_NIF as document 8 but
        // must stay without a client.
        Run("UPDATE DOC_CAB_CLI_AV SET CODIGO_CLIENTE = 99, CLIENTE_NIF = '500 100 200', CLIENTE_NOME = 'Quinta';"
            "UPDATE DOC_CAB_CLI SET CLIENTE_NIF = '500100200', CLIENTE_NOME = 'Outro' WHERE CODIGO_DOCUMENTO = 100;"
            "INSERT INTO DOC_CAB_CLI_AV (CODIGO_DOCUMENTO, ID_EMPRESA, CODIGO_TIPO, CODIGO_CLIENTE, CLIENTE_NIF)"
            " VALUES (8, 1, 1, 98, '999999990');"
            "UPDATE DOC_CAB_CLI SET CLIENTE_NIF = '999999990', CLIENTE_NOME = 'Ana' WHERE CODIGO_DOCUMENTO = 101;");
    }
    // Type, day, state, total, settled, DOC_REF; numbered as their codes.
    static void AddOldPurchases()
    {
        int code = 0;
        // New numbers count by type and year in order of date: document 3 of January becomes
        // 2011000001 and document 1 of February 2011000002. Document 6 refers to document 2, which
        // is in state 6, and is expected to be gone. Document 7 goes from state 5 to 1, since its
        // 30 are unpaid, and document 8 with its total of 0 goes to 3.
        for (const char *values :
             {"1, '2011-02-01', 3, 100, 100, 0", "1, '2010-02-01', 6, 40, 40, 0", "1, '2011-01-01', 3, 60, 60, 0",
              "2, '2011-02-01', 1, 10, 0, 0", "90, '2011-03-01', 1, 140, 0, -5", "90, '2011-04-01', 1, 1, 0, 2",
              "1, '2012-01-01', 5, 30, 0, 0", "3, '2012-01-01', 5, 0, 0, 0"}) {
            Run(QString("INSERT INTO DOC_CAB_FORN (CODIGO_DOCUMENTO, NUMERO, ID_EMPRESA, CODIGO_TIPO, DATA_EMISSAO,"
                        " CODIGO_ESTADO, VALOR_TOTAL1, VALOR_LIQUIDADO1, DOC_REF) VALUES (%1, %1, 1, %2);")
                    .arg(++code)
                    .arg(values));
        }
        // Document 5 points to this group by its DOC_REF of -5 and amounts to 140 = 100 + 40. The
        // repeated row and the one for document 2 have to fall away, which leaves a single row and
        // a total of 100.
        for (const char *values : {"1, 100", "1, 100", "2, 40"})
            Run(QString("INSERT INTO RECIBOS_AGRUP_FORN VALUES (1, -5, %1, 1);").arg(values));
        // RET is a percentage: document 1 gets 40 x 25 % = 10 from its own line and 10 x 25 % =
        // 2.5 from the line of document 2 that names it, together 12.5. Document 2 itself ends
        // with 0.
        for (const char *values : {"1, 0, 40", "2, 1, 10"}) {
            Run(QString(
                    "INSERT INTO DOC_DUMP_FORN (CODIGO_DOCUMENTO, CODIGO_DOC_ASSOC, SUB_TOTAL1, RET) VALUES (%1, 25);")
                    .arg(values));
        }
    }
    static int AddOldTemplate(int type, QList<TTemplateItem> items, bool validated = false)
    {
        TTemplate old{
            .company = 1, .subType = type, .group = TemplateGroup::Sales, .description = "Meu", .items = items};
        // The code has to come last, since it is computed from the filled template. 'outro' does
        // not match the fingerprint, so such a template counts as not validated.
        old.validationCode = validated ? TemplateFingerprint(old) : "outro";
        StoreTemplate(old);
        return old.id;
    }
    static std::string Items(int id, const QString &columns)
    {
        return Rows(columns + " FROM CONFIG_IMPR_DET WHERE CID_CIC_ID = " + QString::number(id) + " ORDER BY CID_ID");
    }
};

TEST_F(Steps, TheOldestDataArriveConverted)
{
    AddOldCards();
    AddOldDocs();
    AddOldPurchases();
    // The first text moves from 100 to 0 and keeps its right edge, so its width becomes 100 + 17 =
    // 117; the second stays at 50 and gets width 0. Both turn into field 1000. The fixed field 24
    // grows from 15 to 21, and field 54 becomes 53 in an unchanged box.
    const int own = AddOldTemplate(Invoice, {{.box = {100, 0, 17, 4}, .description = "Processado por computador"},
                                             {.box = {50, 0, 17, 4}, .description = "Processado por computador"},
                                             {.code = "CC",
                                              .box = {1, 0, 15, 4},
                                              .description = "<Docum.: Número>",
                                              .fieldId = 24,
                                              .sizing = TTemplateItem::Fixed},
                                             {.code = "CC", .box = {2, 0, 15, 4}, .fieldId = 54}});
    // This has to precede the drops below, because Firebird refuses to drop a column that a view
    // or trigger still uses. Rows that need the present schema's tables and columns are added
    // before it.
    BecomeVersion(124);
    // Three taxes share the code 'NOR' and have to come apart as NOR, NOR4 and NOR5. The generator
    // goes back below the ids in use, so a step that took new ids from it as it stands would meet
    // existing ones.
    Run("DROP TABLE DESC_ISENTOS; UPDATE IVAS SET IVA_CODE = 'NOR' WHERE IVA_ID <= 3; SET GENERATOR GEN_IVAS_ID TO 0;");
    DropColumns("EMPRESA", {"MASKPR"});
    DropColumns("IVAS", {"IVA_TXT_IVAISE_COD"});
    DropColumns("DOC_CAB_CLI", {"DCC_DATA_HORA_EMIS", "DCC_IMPORTED"});
    DropColumns("DOC_DESCRICOES", {"DD_ID"});

    const TConversionReport report = Convert();
    // After a failed step the rest would say little, so the test ends here, whereas the EXPECTs
    // below report every difference in one run.
    ASSERT_EQ(Text(report.failures), "");
    const auto number = [](int code) { return std::to_string(code); };
    // All queries run while the table is built, before anything is compared. The client's credit
    // of 189 is 138 + 123 less the 72 that the receipts settled (10 + 20 + 30 + 5 + 7); the 12.30
    // of the credit note are not taken off. On the invoice DCC_MORADA_CAR is the company's second
    // address and MORADA_ENT is 'Obra'; on the credit note the two are exchanged.
    const std::pair<std::string, std::string> cases[] = {
        {Rows("MASKPR, TXT_DEC_MOEDA1, TIPO_PRECO_CUSTO, ESP_FISCAL FROM EMPRESA"), "#,##0.00 € Cêntimos 2 1"},
        {Rows("IVA_CODE FROM IVAS WHERE IVA_ID <= 3 ORDER BY IVA_ID"), "NOR; NOR4; NOR5"},
        {Rows("IVA_TXT_IVAISE_COD, IVA_TXT_IVAISE FROM IVAS WHERE IVA_ID = 17"), "M99 Não sujeito ou não tributado"},
        {Rows("ART_IVA_ID, TIPO_ARTIGO || CAT_ARTIGO, TIPO_COMPOSTO, ART_DESC_MAX FROM ARTIGOS ORDER BY ID_ARTIGO"),
         "3 PM 0 100; 1 PM 0 100; 2 PM 2 100; 3 S 0 100; 10 O 0 100"},
        {Rows("IVA_ID, IVA_TAX FROM TAXAS_RECICL JOIN IVAS ON IVA_ID = TXR_IVA_ID"), "18 21"},
        {Rows("COUNT(*) FROM DESC_ISENTOS WHERE DESC_ID_EMPRESA = 1"), "3"},
        {Rows("DESCRICAO FROM TIPOS_DOCUMENTO WHERE ID_EMPRESA = 1 AND CODIGO_TIPO IN (1, 22) ORDER BY CODIGO_TIPO"),
         "Fatura; Saida do Fornecedor"},
        {Rows("COUNT(*) FROM DOC_DESCRICOES WHERE DD_DESCRICAO CONTAINING 'faturados'"), "2"},
        {Rows("ID_NACION FROM FORNECEDORES WHERE NUMERO = 77"), "0"},
        {Rows("MOV_NEW_DATE, MOV_EDIT_DATE FROM MOVIMENTOS"), "2011-05-04T00:00:00.000 null"},
        {Rows("SRS_CODIGO FROM DOC_SERIES WHERE SRS_TIPO = 2"), "51"},
        {Rows("CODIGO FROM MODOPAG WHERE DESCRICAO = 'Numerário'"), "NU"},
        {Rows("CFGEDID, CFGEDCOLUNAS FROM CONFIGEDIC"), "5 NIF\r\nCódigo Int.\r\nIdade\r\n"},
        {Rows("LOTE_QTD, REPLACE(LOTE_ALL, ' ', '') FROM LOTES_DUMP"), "0 TintoDt.:04-05-2011"},
        {Rows("ID_NACION, CLI_ID_NACION_SEDE, CLE_ID_NACION FROM CLIENTES C JOIN CLI_LOCAIS_ENTREGA L"
              " ON L.CODIGO_CLIENTE = C.CODIGO_CLIENTE ORDER BY 1"),
         "68 68 68; 182 182 182"},
        // The credit note had no client when the credit was summed.
        {Rows("CREDITO_ACTUAL FROM CLIENTES WHERE NOME STARTING 'Oficina'"), "189"},

        {OfLines(invoice, "TXT_IVAISE_COD || TXT_IVAISE, MOVIMENTA_STOCK"), " S; M07Art. 9 CIVA S"},
        {OfLines(order, "MOVIMENTA_STOCK"), "N"},
        {OfLines(120, "MOVIMENTA_STOCK"), "S"},
        {OfDoc(invoice, "DCC_MORADA_FAT, DCC_MORADA_CAR, MORADA_ENT, DCC_DATA_HORA_EMIS"),
         "Rua Direita, 2 Armazém Obra 2026-03-02T10:00:00.000"},
        {OfDoc(note, "CODIGO_CLIENTE, DCC_MORADA_CAR, MORADA_ENT"), number(garage) + " Obra Armazém"},
        {OfDoc(100, "CODIGO_CLIENTE") + ' ' + OfDoc(101, "CODIGO_CLIENTE"), "99 null"},
        {OfDoc(order, "CODIGO_ESTADO, (SELECT SIT_DESCR FROM SITUACOES WHERE SIT_ID = DCC_SIT_ID)"), "5 A aguardar"},
        {OfDoc(quote, "CODIGO_ESTADO, DCC_IMPORTED, DCC_CHK"), "5 S null"},
        {OfDoc(single, "CODIGO_ESTADO, DOC_ASS, CLIENTE_NIF, DATA_REGISTO"), "3 0 245678905 2026-03-02T23:59:59.000"},
        {OfLines(single, "DOC_ASS, SUB_TOTAL1"), number(invoice) + " 10"},
        {OfLines(grouped, "DOC_ASS, SUB_TOTAL1"), number(invoice) + " 20; " + number(other) + " 30"},
        {OfDoc(oldReceipt, "CODIGO_TIPO, VALOR_TOTAL1"), "89 0"},
        {OfLines(oldReceipt, "DOC_ASS, SUB_TOTAL1"), number(other) + " 5; 0 5"},
        {OfLines(repeated, "SUB_TOTAL1") + ' ' + OfDoc(other, "VALOR_LIQUIDADO1"), "7 42"},
        {Rows("CODIGO_DOCUMENTO, CODIGO_ESTADO FROM DOC_CAB_CLI WHERE CODIGO_DOCUMENTO >= 100 ORDER BY 1"),
         "100 3; 101 6; 102 4; 103 4; 104 5; 105 3; 110 5; 120 5"},
        {OfLines(105, "DOC_ASS, SUB_TOTAL1"), "102 4; 0 4"},
        {Rows("DATA_DESCARGA FROM DOC_CAB_CLI_EXTRA WHERE CODIGO_DOCUMENTO >= 100 ORDER BY 1"), "05-03-2021; amanhã"},
        {Rows("1 FROM RECIBOS_AGRUP"), ""},
        {Rows("DCC_MORADA_FAT FROM DOC_CAB_CLI_AV UNION ALL SELECT DCC_MORADA_FAT FROM DOC_CAB_CLI_TMP"),
         "Quinta; null; Quinta"},
        {Rows("TXT_IVAISE_COD, TXT_IVAISE FROM DOC_DUMP_CLI_AV"), "M99 Não sujeito ou não tributado"},
        {Rows("TXT_IVAISE_COD FROM DOC_DUMP_CLI_HIST UNION ALL SELECT TXT_IVAISE_COD FROM DOC_DUMP_CLI_TMP"),
         "M99; M99"},

        {Rows("CAST(NUMERO AS INTEGER), CODIGO_ESTADO, VALOR_TOTAL1, VALOR_LIQUIDADO1, VALOR_RET1 FROM DOC_CAB_FORN"
              " ORDER BY CODIGO_DOCUMENTO"),
         "2011000002 3 100 100 12.5; 2010000001 6 40 40 0; 2011000001 3 60 60 0; 2011000001 3 10 10 0; "
         "2011000001 1 100 0 0; 2012000001 1 30 0 0; 2012000001 3 0 0 0"},
        {Rows("RA_CODIGO_DOCUMENTO, RA_DOC_ASS FROM RECIBOS_AGRUP_FORN"), "-2011000001 1"},

        {Items(own, "CID_CAMPO_ID, CID_ESQ, CID_LARG"), "1000 0 117; 1000 50 0; 24 1 21; 53 2 15"},
        {Rows("CIC_ACTIVO FROM CONFIG_IMPR_CAB WHERE CIC_ID_EMPRESA = 1 AND CIC_GRUPO = '1' AND CIC_SUBTIPO = 1"
              " ORDER BY CIC_ID"),
         "N; S; S"},
    };
    for (const auto &[found, expected] : cases)
        EXPECT_EQ(found, expected);
    // Purchase 7 has none of its 30 settled and is reported as owed; purchase 3 has 60 settled but
    // no payment that names it. Both appear under their new numbers, so these texts also depend on
    // the renumbering.
    EXPECT_THAT(Text(report.notices),
                testing::AllOf(HasSubstr("foram inativados"), HasSubstr("em dívida: Fatura 2012/000001."),
                               HasSubstr("sem haver pagamento: Fatura 2011/000001.")));

    // Rows inserted by plain SQL and the quote with its emptied DCC_CHK have no seal, so Absent is
    // right for them, and VerifyDocSeal has to accept them as well. For the others the seal has to
    // fit the fields as converted.
    for (const TRow &doc : ReadRows("SELECT CODIGO_DOCUMENTO, DCC_CHK FROM DOC_CAB_CLI")) {
        const int code = doc.At(0).toInt();
        EXPECT_TRUE(VerifyDocSeal(code, false)) << code;
        EXPECT_EQ(CheckDocSeal(code), doc.IsNull("DCC_CHK") ? SealState::Absent : SealState::Intact) << code;
    }
    for (const TRow &active : ReadRows("SELECT CIC_ID FROM CONFIG_IMPR_CAB WHERE CIC_ACTIVO = 'S'"))
        EXPECT_TRUE(IsTemplateValidated(active.Int("CIC_ID")));
    EXPECT_FALSE(CheckDataIntegrity());
    EXPECT_EQ(Rows("COUNT(*) FROM TIPOS_DOCUMENTO GROUP BY ID_EMPRESA"), "32; 32");

    // Numbering goes on after the fixture's two invoices, hence 3. The invoices 100 to 102, whose
    // numbers are just their codes, must not disturb it.
    const int next = Issue(Invoice, garage, {{hammer}, {lesson}});
    EXPECT_EQ(OfDoc(next, "NUMERO - 2601000000"), "3");
    Settle({{next}, {invoice}});
    // The grouped receipt paid 30 of this invoice, so 42 - 30 = 12 remain settled. This puts the
    // lines that were rebuilt from RECIBOS_AGRUP to use.
    Cancel(grouped);
    EXPECT_EQ(OfDoc(other, "VALOR_LIQUIDADO1"), "12");
}

TEST_F(Steps, SheetsGetTheFootThatPrintersLeaveWhite)
{
    EnsureTemplates(TTemplateKind::Document, TemplateGroup::Sales, Invoice);
    // Here the name means a template's id and hides the fixture's document of the same name.
    const int invoice = ListTemplates(1, TTemplateKind::Document, TemplateGroup::Sales).first().id;
    TTemplate older = LoadTemplate(invoice).value();
    const QString present = older.validationCode;
    older.margins.setBottom(8);
    // Taken after the margin is changed, so that the template counts as validated in its older
    // form.
    older.validationCode = TemplateFingerprint(older);
    StoreTemplate(older);
    TTemplate changed = older;
    // With id 0 the copy is stored as a template of its own, and StoreTemplate fills in the id
    // used below. The copy keeps the fingerprint made before its last item went, so the code no
    // longer fits.
    changed.id = 0;
    changed.items.removeLast();
    changed.description = "Meu";
    StoreTemplate(changed);
    BecomeVersion(213);

    EXPECT_EQ(Text(Convert().failures), "");
    EXPECT_TRUE(IsTemplateValidated(invoice));
    EXPECT_EQ(LoadTemplate(invoice)->validationCode, present) << "it is what a new company gets";
    // The changed template gets the larger margin too, 15 instead of 8, but the conversion must
    // not make it pass for validated.
    EXPECT_EQ(LoadTemplate(changed.id)->margins.bottom(), 15);
    EXPECT_FALSE(IsTemplateValidated(changed.id));
}

TEST_F(Steps, ValidatedTemplatesStaySo)
{
    // 'ED' is converted to a 'CC' field. On the delivery guide it becomes 10 and the 13 stays; on
    // the return note it becomes 13 and the former 13 becomes 10.
    const QList<TTemplateItem> addresses{{.code = "ED"}, {.code = "CC", .fieldId = 13}};
    const int returns = AddOldTemplate(ReturnNote, addresses, true);
    const int guide = AddOldTemplate(DeliveryGuide, addresses);
    const int receipt = AddOldTemplate(Receipt, {{.code = "CC", .fieldId = 24, .sizing = TTemplateItem::Fixed}}, true);
    const int closing = AddOldTemplate(0, {{.description = "Resumo de fecho"}});
    UpdateRow("CONFIG_IMPR_CAB", {{"CIC_ID", closing}}, {{"CIC_DESCRICAO", "Fecho POS"}});
    // The item's id is forced to 1 so that SIGN(CID_ID - 1) below gives 1 only if the conversion
    // has assigned a higher one.
    UpdateRow("CONFIG_IMPR_DET", {{"CID_CIC_ID", closing}}, {{"CID_ID", 1}});
    const int ofTill = AddOldTemplate(0, {});
    UpdateRow("CONFIG_IMPR_CAB", {{"CIC_ID", ofTill}}, {{"CIC_GRUPO", "111"}});
    BecomeVersion(144);

    const TConversionReport report = Convert();
    EXPECT_EQ(Text(report.failures), "");
    // Of the four templates that remain, just the two stored without a matching code are named,
    // the second already by its new description.
    EXPECT_THAT(Text(report.notices), HasSubstr("Modelos: Meu, Resumo de vendas."));
    EXPECT_FALSE(LoadTemplate(ofTill));
    EXPECT_EQ(Items(returns, "CID_TIPO, CID_CAMPO_ID"), "CC 13; CC 10");
    EXPECT_EQ(Items(guide, "CID_TIPO, CID_CAMPO_ID"), "CC 10; CC 13");
    EXPECT_EQ(Items(receipt, "CID_TAM_AUTO"), "S");
    EXPECT_EQ(Items(closing, "CID_DESCRICAO, SIGN(CID_ID - 1)"), "Resumo de vendas 1");
    EXPECT_EQ(LoadTemplate(closing)->description, "Resumo de vendas");
    // Being active and being validated are separate: the receipt is switched off, yet its code has
    // to match after its item was changed.
    EXPECT_EQ(LoadTemplate(receipt)->state, TTemplate::Inactive);
    EXPECT_TRUE(IsTemplateValidated(returns));
    EXPECT_TRUE(IsTemplateValidated(receipt));
    EXPECT_FALSE(IsTemplateValidated(guide));
    EXPECT_EQ(Rows("COUNT(*) FROM CONFIG_IMPR_CAB WHERE CIC_ID_EMPRESA = -1"),
              std::to_string(DefaultTemplates().size()));
}
