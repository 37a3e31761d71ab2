/*
 * Finds how much of a block's text belongs to its first letter, piece by piece. The constructor
 * opens the search only where a style sheet asks for it and the text begins its block; take is
 * then called with what is left of the text, and moves from the marks before the letter to the
 * letter and on to the marks behind it.
 */
#include "layout/text/first_letter.h"

#include "dom/document.h"
#include "layout/layout_record.h"
#include "style/style_bag.h"

#include <unicode/uchar.h>
#include <unicode/utf16.h>

namespace html {

bool begins_block(const element& block) {
    const element* around = block.is_synthetic() ? block.layout_parent() : nullptr;
    return !around || (around->has_box() && around->layout().items.at(0) == &block) || !around->has_layout();
}

first_letter::first_letter(view&, element& block) {
    const document* page = block.get_document();
    if (!page || !const_cast<document*>(page)->styles().has_first_letters()) return;
    if (begins_block(block)) state_ = state::before;
}

namespace {

// A character with what is written on it; in some scripts letters grow together.
size_t length_of_character(std::u16string_view text) {
    constexpr UChar32 joiner = 0x200D;
    constexpr int joins_letters = 9;
    int32_t end = 0;
    UChar32 last = 0, c = 0;
    U16_NEXT(text.data(), end, int32_t(text.size()), last);
    // A character is counted in only after it has proved to belong to the one before, so the end
    // stays in front of the first that doesn't.
    for (int32_t next = end; next < int32_t(text.size()); end = next, last = c) {
        U16_NEXT(text.data(), next, int32_t(text.size()), c);
        const bool is_on_it = U_MASK(u_charType(c)) & U_GC_M_MASK || c == joiner;
        const bool is_joined = last == joiner || (u_getCombiningClass(last) == joins_letters && u_isalpha(c));
        if (!is_on_it && !is_joined) break;
    }
    return size_t(end);
}

}  // namespace

// The text must not be empty. For a quotation mark, "H" and "i", the calls return 1, 1 and 0, and
// the last one closes the search. Leading spaces return 0 but leave it open.
size_t first_letter::take(std::u16string_view text) {
    constexpr char16_t no_break_space = 0xA0;
    const char16_t c = text[0];
    const uint32_t kind = U_MASK(u_charType(c));
    const bool may_begin = kind & U_GC_PD_MASK || c == no_break_space;
    const bool is_mark = kind & (U_GC_PS_MASK | U_GC_PE_MASK | U_GC_PI_MASK | U_GC_PF_MASK | U_GC_PO_MASK) ||
                         (state_ == state::before && may_begin);
    if (state_ == state::done || (state_ == state::before && c <= ' ')) return 0;
    if (state_ == state::after && !is_mark) return state_ = state::done, 0;
    if (is_mark) return 1;
    state_ = state::after;
    return length_of_character(text);
}

}  // namespace html
