// The text of a subtree, as the tree has it: hidden text too, and no lines or blanks of its own.
#include "dom/document.h"
#include "dom/page_changes.h"

namespace html {

// Controls show their value in place of what they are made of; `forced` asks for the content all the same.
void element::collect_text(tool::array<char16_t>& out, html::view* v, bool forced) const {
    if (tag == tag::br) return out.push_range(tool::wchars(u"\r\n"));
    if (has_attribute(attr::alt)) return out.push_range(get_attribute(attr::alt).to_slice());
    if (!forced && is_atomic() && (!has_children() || element_count()))
        return out.push_range(get_attribute(attr::value).to_slice());
    if (document* page = forced && !has_children() ? readable_page_in(*this) : nullptr) page->collect_text(out, v);
    for (const tool::handle<node>& child : children()) {
        if (!child->is_comment()) child->collect_text(out, v);
    }
}

}  // namespace html
