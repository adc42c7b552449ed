#pragma once

#include <QRect>

#include <span>

// An element of the older layout as the program knows it.
struct TOlderElement
{
    enum Kind { Text, Bold, Number, Total, Datum, Box, Band };

    int zone;
    int code;
    const char *description;
    QRect box;
    Kind kind = Text;
    const char *sample = nullptr;  // its description unless it is given; of a datum of the company, its item's code
};

std::span<const TOlderElement> OlderElements();
