/*
 * Builds the rows of template field lists: a form gives kind, size and perhaps a default sample,
 * and Entry joins it with an id, a caption and the caller's samples. Separator makes a dividing
 * row, and Without takes rows out of a finished list by their ids.
 */
#pragma once

#include "printing/templates.h"

#include <algorithm>

// The words in which the lists of template fields are written.
namespace FieldForms {

struct TFieldForm
{
    const char *kind;
    int size = 0;
    const char *sample = nullptr;  // for fields that bring none
};

constexpr TFieldForm Text(int size)
{
    return {"C", size};
}

constexpr TFieldForm Digits(int size)
{
    return {"N", size};
}

inline constexpr TFieldForm Code = Text(20);
inline constexpr TFieldForm Date = Text(10);
inline constexpr TFieldForm Name = Text(100);
inline constexpr TFieldForm Street = Text(250);
inline constexpr TFieldForm Town = Text(150);
inline constexpr TFieldForm Postcode = Text(50);
inline constexpr TFieldForm Remarks = Text(250);
inline constexpr TFieldForm Quantity = Digits(10);
inline constexpr TFieldForm Percent = {"N", 7, "0%"};
inline constexpr TFieldForm Amount = {"N", 15, "0,00"};
inline constexpr TFieldForm Picture = {"I"};
inline constexpr TFieldForm QRPicture = {"IR"};

template <class TId>
TTemplateField Entry(TId id, const char *caption, const TFieldForm &form, QStringList samples = {})
{
    // The caller's samples win: Amount brings its "0,00" just where none are given, and a form
    // without a sample leaves the list empty.
    if (samples.isEmpty() && form.sample)
        samples << form.sample;
    return {caption, form.kind, int(id), form.size, samples};
}

inline TTemplateField Separator(int id)
{
    return {"-", {}, id};
}

template <class TId>
TTemplateFields Without(TTemplateFields fields, std::initializer_list<TId> ids)
{
    // Ids that the list does not hold are passed over, and the remaining rows keep their order.
    fields.removeIf([ids](const TTemplateField &field) { return std::ranges::count(ids, TId(field.fieldId)) > 0; });
    return fields;
}

}  // namespace FieldForms
