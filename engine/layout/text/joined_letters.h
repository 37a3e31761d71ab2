// Arabic and kindred letters join their neighbours, also where one of them is in an element of another font. Each of
// those is shaped by itself and has to be told so.
#pragma once

#include <string_view>

namespace html {

// Keeps a letter beside it joined where nothing that is shown follows.
constexpr std::u16string_view letter_joiner = u"\u200D";

bool joins_letter(std::u16string_view before, char16_t next);

}  // namespace html
