#pragma once

#include "screens/list/grledicao.h"
#include "screens/list/listrows.h"

#include <gtest/gtest.h>

using TColumnTexts = std::map<QString, QStringList>;

// Answers a list's window: expects these values in its columns, sorted as texts, and closes it.
inline std::function<void(QWidget *)> Sees(const TColumnTexts &expected)
{
    return [expected](QWidget *window) {
        auto *list = qobject_cast<TGrlEdicao *>(window);
        ASSERT_TRUE(list);
        TColumnTexts shown;
        TListRows &rows = *list->QueryEdicao;
        for (rows.First(); !rows.Eof(); rows.Next()) {
            for (const auto &[column, texts] : expected) {
                const QVariant value = rows.Value(column);
                shown[column] << (value.typeId() == QMetaType::Double ? QString::number(value.toDouble() + 0.0)
                                                                      : value.toString());
                shown[column].sort();
            }
        }
        EXPECT_EQ(shown, expected) << qPrintable(list->windowTitle());
        list->close();
    };
}

// Answers a list's window: clicks its first extra button on the row with this value, and closes it afterwards.
inline std::function<void(QWidget *)> OpensDetail(const QString &column, const QVariant &value)
{
    return [column, value](QWidget *window) {
        auto *list = qobject_cast<TGrlEdicao *>(window);
        ASSERT_TRUE(list);
        EXPECT_TRUE(list->QueryEdicao->Locate({column}, {value})) << qPrintable(value.toString());
        list->btReDef1->click();
        list->close();
    };
}
