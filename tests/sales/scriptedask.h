#pragma once

#include "sales/import/sourcedoc.h"
#include "sales/lineask.h"

#include <gtest/gtest.h>

#include <deque>

// Answers a routine's questions from a list, in order. A message that nobody expected, one with another text, and one
// that never came fail the test:
//
//     ask.Expect("Continuar?", TScriptedAsk::No);
class TScriptedAsk : public TImportAsk, public TIssueAsk
{
public:
    static constexpr char Yes[] = "Sim";
    static constexpr char No[] = "Não";
    static constexpr char Cancel[] = "Cancelar";
    static constexpr char Enter[] = "Enter";  // what whoever does not read a question answers

    ~TScriptedAsk() override
    {
        for (const auto &[text, answer] : m_expected)
            ADD_FAILURE() << "Never asked: " << text.toStdString();
    }

    // The next message says this, somewhere. The answer of an input is the typed text, or Cancel. The choices of a
    // sale's lines are expected as "IVA" (the rate's key), "Preço" (the price), "Alternativa" (its place in the list),
    // "Números de série" (joined by commas) and the operation that a supervisor authorises; those to import as "Linhas"
    // (their places in the source, joined by commas).
    void Expect(const QString &text, const QString &answer = Yes) { m_expected.emplace_back(text, answer); }
    // What was said so far.
    QStringList heard;

    void Tell(const QString &text, Tone) override { Next(text); }
    bool Confirm(const QString &question, Preset preset) override
    {
        return ConfirmOrCancel(question, preset).value_or(false);
    }
    std::optional<bool> ConfirmOrCancel(const QString &question, Preset preset) override
    {
        const auto answer = Next(question);
        return !answer ? std::nullopt : std::optional(answer == Enter ? preset == Preset::Yes : answer == Yes);
    }
    std::optional<QString> Input(const QString &prompt, const QString &, int) override { return Next(prompt); }

    bool Authorise(const QString &operation) override { return Next(operation) == Yes; }
    int ChooseVATRate(long double) override { return Next("IVA").value_or("0").toInt(); }
    std::optional<long double> ChoosePrice(int) override
    {
        const auto price = Next("Preço");
        return price ? std::optional<long double>(price->toDouble()) : std::nullopt;
    }
    std::optional<TArticleKey> ChooseAlternative(const std::vector<TArticleKey> &alternatives) override
    {
        const auto place = Next("Alternativa");
        return place ? std::optional(alternatives.at(place->toInt())) : std::nullopt;
    }
    QStringList ChooseSerialNumbers(const TDocLine &) override
    {
        return Next("Números de série").value_or("").split(',', Qt::SkipEmptyParts);
    }

    std::optional<bool> WantsWhole(const QString &question) override { return ConfirmOrCancel(question, Preset::Yes); }
    std::optional<QList<int>> ChooseLines(const TSourceDoc &source) override
    {
        const auto places = Next("Linhas");
        if (!places)
            return {};
        QList<int> codes;
        for (const QString &place : places->split(',', Qt::SkipEmptyParts))
            codes << source.doc.lines.rows.at(place.toInt()).code;
        return codes;
    }
    std::optional<QString> InputReason(const QString &prompt, const QString &, int) override { return Next(prompt); }

    Answer AskYesOrCancel(const QString &question, bool) override
    {
        const auto answer = Next(question);
        return !answer ? Answer::Cancel : answer == Yes ? Answer::Yes : Answer::No;
    }
    bool AcceptWarnings(const QString &question) override { return ignoresWarnings || Next(question) == Yes; }

    // Whoever issues anything, such as gifts, is warned in too many ways to name.
    bool ignoresWarnings = false;

private:
    // Nothing for Cancel.
    std::optional<QString> Next(const QString &said)
    {
        heard << said;
        if (m_expected.empty()) {
            ADD_FAILURE() << "Nobody expected: " << said.toStdString();
            return {};
        }
        const auto [text, answer] = m_expected.front();
        m_expected.pop_front();
        EXPECT_TRUE(said.contains(text)) << "Expected: " << text.toStdString() << "\nSaid: " << said.toStdString();
        return answer == Cancel ? std::nullopt : std::optional(answer);
    }

    std::deque<std::pair<QString, QString>> m_expected;
};

// "ok", or the text of the refusal: what a test compares.
inline std::string Outcome(const TVerdict &verdict)
{
    return verdict ? verdict->text.toStdString() : "ok";
}
