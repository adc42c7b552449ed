#pragma once

#include "printing/template/template.h"

// What a template may hold. The designer's controls end here, and a file that goes beyond is refused.
namespace TemplateLimits {
constexpr int Description = 50;  // characters
constexpr int ItemDescription = 250;
constexpr int ItemText = 20'000;
constexpr int Items = 2000;
constexpr int Copies = 99;
constexpr int Columns = 30;
constexpr int FontSize = 300;
constexpr int LineWidth = 50;
constexpr int Characters = 99'999;
constexpr int PictureSide = 2400;  // pixels
constexpr double Length = 1000;    // millimetres
}  // namespace TemplateLimits

bool IsWithinLimits(const TTemplate &checked);
