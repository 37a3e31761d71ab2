/*
 * Rebuilds a page as an optional head followed by a body. The stray head parts are gathered first,
 * then the children are compared with that shape, and only a page that differs is taken apart and
 * put together again, with neighbouring texts joined. The nodes are changed directly, without an
 * entry of the undo history.
 */
#include "controls/editor/commands/document_structure.h"

#include "dom/document.h"

#include <algorithm>

namespace html::behavior {

namespace {

element* find_child(const element& e, int tag) {
    for (const tool::handle<node>& n : e.children()) {
        if (element* child = n->as_element(); child && child->tag == tag) return child;
    }
    return nullptr;
}

void move_to_end(node& n, element& to) {
    // Removing the node may drop the last reference to it; the handle holds it until it is
    // appended.
    const tool::handle<node> keep(&n);
    n.remove();
    to.append_child(keep);
}

// With the white space behind each of them. What stands deeper may be quoted, and so may sheets behind the first line:
// they are none of the page's own.
tool::array<tool::handle<node>> find_stray_head_parts(const element& page) {
    tool::array<tool::handle<node>> stray;
    const element* first = page.first_element();
    while (first && (is_head_part(*first) || first->tag == tag::head)) first = first->next_element();
    for (const tool::handle<element>& e : page.select_all(u"style, link, meta, title, base")) {
        const bool is_sheet = e->tag == tag::style || e->tag == tag::link;
        const bool is_at_start = e->parent() == &page && (!first || e->index() < first->index());
        // Sheets move only from the start of the page: of style, p, style the first has index 0,
        // before the p at 1, and goes, while the last at 2 stays. The other parts move when they
        // are children of the page or of a body.
        if (is_sheet ? !is_at_start : e->parent() != &page && e->parent()->tag != tag::body) continue;
        stray.push(e);
        node* next = e->next_sibling();
        if (next && next->is_text() && next->is_space()) stray.push(next);
    }
    return stray;
}

void join_texts(element& around) {
    // The count is read anew each time, as merging shrinks it. Three texts in a row become one
    // while i stays in place.
    for (int i = 0; i < around.child_count(); ++i) {
        node& n = *around.children()[size_t(i)];
        if (element* e = n.as_element()) join_texts(*e);
        while (n.is_text() && n.next_sibling() && n.next_sibling()->is_text()) n.merge_next(nullptr);
    }
}

}  // namespace

bool is_head_part(const element& e) {
    constexpr int all[] = {tag::style, tag::link, tag::meta, tag::title, tag::base};
    return std::ranges::count(all, e.tag);
}

bool normalize_document_structure(view&, element& editor) {
    element* page = editor.first_element();
    if (!page || !page->is_document()) return false;
    tool::handle<element> head = find_child(*page, tag::head), body = find_child(*page, tag::body);
    // Gathered before anything moves, because the choice depends on parents and indexes.
    const tool::array<tool::handle<node>> stray = find_stray_head_parts(*page);
    const bool is_sound = body && stray.is_empty() &&
                          std::all_of(page->children().begin(), page->children().end(),
                                      [&](const auto& n) { return n == head || n == body || n->is_space(); });
    if (!is_sound) {
        // A head is made only when something has to go into it, so it is never null in the loop
        // over the stray parts.
        if (!head && !stray.is_empty()) head = new element(tag::head);
        if (!body) body = new element(tag::body);
        for (const tool::handle<node>& n : stray) move_to_end(*n, *head);
        // Copied after the stray parts have left, so they don't get into the body. The handles
        // keep the nodes alive while the page is emptied.
        const tool::array<tool::handle<node>> all(page->children());
        page->remove_children(0, page->child_count());
        if (head) page->append_child(head);
        page->append_child(body);
        for (const tool::handle<node>& n : all) {
            if (n != head && n != body) body->append_child(n);
        }
        join_texts(*page);
    }
    // Happens for a sound page too; the result speaks only of the rebuilding.
    body->normalize_content();
    return !is_sound;
}

}  // namespace html::behavior
