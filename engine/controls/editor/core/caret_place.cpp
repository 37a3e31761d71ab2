/*
 * Gives a caret one name, seen from outside of pictures, lists and tables, and tells from it
 * whether text can stand there and in which cell it lies. caret_place names the place first and
 * asks the rest about that name; find_neighbour moves on until such a place has a line or a
 * picture.
 */
#include "controls/editor/core/caret_place.h"

#include "controls/editor/core/paragraphs.h"
#include "controls/editor/core/positions.h"
#include "view/view.h"

namespace html::behavior {

namespace {

// In an element that holds blocks, a caret has a line only if the element is blank or something
// inline other than white space stands next to it.
bool has_line_at(view& v, const bookmark& at) {
    const element* e = at.node->as_element();
    if (!e || tag::get_content_model(e->tag) != tag::content_model::blocks) return true;
    if (holds_only_parts(*e)) return false;
    const int place = at.normalized().linear();
    auto is_text = [&](int index) {
        const node* n = index >= 0 && index < e->child_count() ? e->children()[size_t(index)].get() : nullptr;
        return n && !n->is_space() && stands_in_line(v, *n);
    };
    return is_blank_element(*e) || is_text(place - 1) || is_text(place);
}

}  // namespace

bookmark name_from_outside(const bookmark& at, const element& root) {
    bookmark name = at;
    if (!at.is_valid()) return name;
    for (const node* n = at.node.get(); n && n != &root; n = n->parent()) {
        // The climb goes on up to the root, so the outermost atomic element gives the name.
        if (n->is_atomic()) name = n->position_in_parent(at.node != n || !n->is_at_start(at)).normalized();
    }
    const bool is_between_parts = name.node->is_space() && holds_only_parts(*name.node->parent());
    if (name.node->is_comment() || is_between_parts) name = name.node->position_in_parent(true).normalized();
    while (name.node != &root) {
        const element* e = name.node->as_element();
        if (!e || !holds_only_parts(*e) || tag::get_kind(e->tag) == tag::kind::table_row) break;
        const int place = name.normalized().linear(), count = e->child_count();
        // In a list of three items, place 0 becomes the one in front of the list and place 3 the
        // one behind it, while place 1 stays. The loop repeats this for a list that is itself a
        // part of something.
        const bool is_first = place <= 0 || (place < count && is_blank(e->children().sub_range(0, place)));
        if (!is_first && place < count && !is_blank(e->children().sub_range(place, count))) break;
        name = e->position_in_parent(!is_first).normalized();
    }
    return name;
}

caret_place::caret_place(view& v, const bookmark& place, const element& root)
    : at(name_from_outside(place, root)),
      has_line(at.is_valid() && has_line_at(v, at)),
      cell(at.node ? find_cell_within(*at.node, root) : nullptr) {}

bool are_in_one_cell(view& v, const bookmark& a, const bookmark& b, const element& root) {
    return caret_place(v, a, root).cell == caret_place(v, b, root).cell;
}

bookmark find_neighbour(view& v, editing_ctx& editor, const bookmark& from, bool forwards) {
    bookmark at = from;
    while (true) {
        const bookmark last = at;
        if (!editor.move_position(v, at, forwards ? caret_move::next : caret_move::previous, {})) return {};
        if (at.node->is_atomic() || caret_place(v, at, *editor.root()).has_line) return at;
        if (at == last) return {};
        // A picture that stands alone in its figure.
        const int beside = at.normalized().linear() - !forwards;
        // Forwards this is the child at the place, backwards the one before it: from place 1,
        // child 0.
        const auto held = at.node->children();
        if (beside >= 0 && size_t(beside) < held.length() && held[size_t(beside)]->is_atomic())
            return forwards ? held[size_t(beside)]->start_position() : held[size_t(beside)]->end_position();
    }
}

}  // namespace html::behavior
