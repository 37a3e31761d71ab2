#include "layout/text/first_letter.h"

#include "dom/document.h"
#include "layout/layout_record.h"
#include "style/style_bag.h"

#include <unicode/uchar.h>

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

bool first_letter::takes(char16_t c) {
    constexpr uint32_t marks = U_GC_PS_MASK | U_GC_PE_MASK | U_GC_PI_MASK | U_GC_PF_MASK | U_GC_PO_MASK;
    const bool is_mark = U_MASK(u_charType(c)) & marks;
    if (state_ == state::done || (state_ == state::before && c <= ' ')) return false;
    if (state_ == state::after && !is_mark) return state_ = state::done, false;
    if (!is_mark) state_ = state::after;
    return true;
}

}  // namespace html
