/*
 * Moves children between elements and fragments, and keeps the content of a template in a fragment
 * among its holder's resources. As that fragment is no child of the holder, walks through the page
 * pass it by; template_content() leads down to it, and holder() back up.
 */
#include "dom/fragment.h"

#include "dom/element_extras.h"

namespace html {

tool::array<tool::handle<node>> document_fragment::take_children() {
    // The copied handles keep the children alive once they are removed.
    tool::array<tool::handle<node>> all(children());
    remove_children(0, child_count());
    return all;
}

tool::handle<node> document_fragment::clone() const {
    tool::handle<document_fragment> copy = new document_fragment;
    copy->copy_children_from(nullptr, *this);
    return copy;
}

void hold_content(element& holder, tool::handle<document_fragment> content) {
    // The link back is weak, as the holder already owns the content: two strong ones would keep
    // each other alive.
    content->holder_ = &holder;
    holder.extras().resources.push(std::move(content));
}

void set_template_content(element& holder) {
    tool::handle<document_fragment> content = new document_fragment;
    tool::array<tool::handle<node>> all(holder.children());
    holder.remove_children(0, holder.child_count());
    content->insert_children_at(0, all);
    hold_content(holder, content);
}

const document_fragment* template_content(const element& holder) {
    if (holder.tag != tag::template_ || !holder.extras_if_any()) return nullptr;
    for (const tool::handle<tool::resource>& one : holder.extras_if_any()->resources) {
        if (auto* content = tool::as<document_fragment>(one.get())) return content;
    }
    return nullptr;
}

bool is_in_template(const element& e) {
    const element* top = &e;
    while (top->parent()) top = top->parent();
    // Parents end at the fragment, not at its template. A fragment without a holder is no
    // template's content.
    const auto* fragment = tool::as<document_fragment>(top);
    return fragment && fragment->holder();
}

void copy_template_content(const element& from, element& to) {
    const document_fragment* content = template_content(from);
    if (content) hold_content(to, tool::as<document_fragment>(content->clone().get()));
}

}  // namespace html
