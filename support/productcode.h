#pragma once

// By which the maker's servers know this program.
constexpr const char *ProductCode = "K";
