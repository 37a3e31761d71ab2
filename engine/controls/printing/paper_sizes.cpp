/*
 * Turns text into the width and height of a sheet. The text is first looked up as a name in a
 * fixed table, and only if none fits is it read as two lengths. This order matters for names such
 * as "10x14", which begin like a number.
 */
#include "controls/printing/paper_sizes.h"

namespace html {

namespace {

using enum length_unit;

// Names must be in lower case here, because only the text looked for is lowered: "A4" finds "a4".
// Width comes first, so "ledger" is "tabloid" turned on its side.
constexpr struct {
    std::string_view name;
    double width, height;
    length_unit unit;
} paper_sizes[] = {
    {"letter", 8.5, 11, in},
    {"legal", 8.5, 14, in},
    {"c-sheet", 17, 22, in},
    {"d-sheet", 22, 34, in},
    {"e-sheet", 34, 44, in},
    {"tabloid", 11, 17, in},
    {"ledger", 17, 11, in},
    {"statement", 5.5, 8.5, in},
    {"executive", 7.25, 10.5, in},
    {"a3", 297, 420, mm},
    {"a4", 210, 297, mm},
    {"a5", 148, 210, mm},
    {"b4", 250, 354, mm},
    {"b5", 182, 257, mm},
    {"folio", 8.5, 13, in},
    {"quarto", 215, 275, mm},
    {"10x14", 10, 14, in},
    {"10x17", 10, 17, in},
    {"note", 8.5, 11, in},
    {"envelope-9", 3.875, 8.875, in},
    {"envelope-10", 4.125, 9.5, in},
    {"envelope-11", 4.5, 10.375, in},
    {"envelope-12", 4.75, 11, in},
    {"envelope-14", 5, 11.5, in},
    {"envelope-dl", 110, 220, mm},
    {"envelope-c5", 162, 229, mm},
    {"envelope-c3", 324, 458, mm},
    {"envelope-c4", 229, 324, mm},
    {"envelope-c6", 114, 162, mm},
    {"envelope-c65", 114, 229, mm},
    {"envelope-b4", 250, 353, mm},
    {"envelope-b5", 176, 250, mm},
    {"envelope-b6", 176, 125, mm},
    {"envelope-italy", 110, 230, mm},
    {"envelope-monarch", 3.875, 7.5, in},
    {"envelope-personal", 3.625, 6.5, in},
    {"fanfold-us", 14.875, 11, in},
    {"fanfold-std-german", 8.5, 12, in},
    {"fanfold-lgl-german", 8.5, 13, in},
};

}  // namespace

std::optional<paper_size> parse_page_size(tool::wchars text) {
    const tool::ustring name = tool::ustring(text).to_lower();
    for (const auto& size : paper_sizes) {
        if (tool::equals_ascii(name, size.name))
            return paper_size{size_v::of(size.width, size.unit), size_v::of(size.height, size.unit)};
    }
    tool::array<size_v> lengths;
    tool::tokens<char16_t> words(text, u" ,");
    for (tool::wchars word; words.next(word);) {
        // Both space and comma separate, so "210mm, 297mm" can yield an empty word between them,
        // which is skipped. Numbers without a unit are pixels.
        if (!word.is_empty()) lengths.push(parse_length(word, bare_number::pixels));
    }
    // Exactly two lengths are needed: "210mm" alone gives none, and neither does "0 297mm".
    const bool is_paper = lengths.size() == 2 && std::all_of(lengths.begin(), lengths.end(), [](const size_v& l) {
                              return l.is_definite_length() && l.number() > 0;
                          });
    return is_paper ? std::optional(paper_size{lengths[0], lengths[1]}) : std::nullopt;
}

}  // namespace html
