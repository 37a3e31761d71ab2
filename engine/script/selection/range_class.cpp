/*
 * Gives scripts the Range class: a stretch of a document between two bookmarks, start and end.
 * Scripts name a place by a node and an offset; place_in turns that into a bookmark on the way in,
 * and offset_of turns it back on the way out. Templates over a pointer to member serve both ends
 * with the same code. The table of rows binds these functions to their script names, and
 * range_class adds the constructor. Marks belong to the document's text rather than to the range,
 * which only says where to set, clear or find them.
 */
#include "script/selection/range_class.h"

#include "dom/document.h"
#include "dom/text_marks.h"
#include "dom/tree_order.h"
#include "script/dom/wrapper_cache.h"
#include "script/script_errors.h"
#include "style/style_bag.h"

namespace qjs {

using html::bookmark, html::element, html::node;

// The script object that holds a range may end during a garbage collection, so the nodes are
// handed to release_later instead of being let go of on the spot.
range::~range() {
    for (const bookmark* place : {&start, &end}) release_later(place->node);
}

// Works on its own copy, so the stored bookmark stays as it is even when its text has become
// shorter. The temporary handle keeps the node alive during the call. An invalid place comes back
// unchanged.
bookmark nearest_place(bookmark place) {
    if (place.is_valid()) tool::handle(place.node)->clamp_position(place);
    return place;
}

namespace {

// Null and nothing are the same here.
using given_node = std::optional<node*>;

// ---- Places as scripts know them: a node, and how many children or characters stand before it

int offset_of(const bookmark& place) { return nearest_place(place).linear(); }

// The pair is const, so the last line copies it: the count goes from 1 to 2, release hands one
// reference to the caller, and the destructor of pair drops the other.
JSValue to_pair(call& c, const bookmark& place) {
    const hvalue pair(new_array(c.context));
    add_item(c.context, pair.get(), 0, wrap_node(c.context, place.node.get()));
    add_item(c.context, pair.get(), 1, to_script(c, offset_of(place)));
    return hvalue(pair).release();
}

// A null or missing node is passed on to place_in as a null pointer.
bookmark from_pair(call& c, JSValueConst pair) {
    const hvalue first = item_of_array(c.context, pair, 0), second = item_of_array(c.context, pair, 1);
    return place_in(from_script<given_node>(c, first.get()).value_or(nullptr), from_script<int>(c, second.get()));
}

// Without places, the whole document.
tool::handle<range> make_range(call& c, JSValueConst start, JSValueConst end) {
    // Each end is decided by itself. With [p, 2] as the only argument, the range starts at offset
    // 2 in p and ends where the document ends. Without a document, an end that isn't given stays
    // an empty bookmark.
    const tool::handle<range> made = new range;
    html::document* page = c.context.document();
    made->start = JS_IsArray(c.context, start) > 0 ? from_pair(c, start) : page ? page->start_position() : bookmark();
    made->end = JS_IsArray(c.context, end) > 0 ? from_pair(c, end) : page ? page->end_position() : bookmark();
    return made;
}

template <bookmark range::* End>
node* container(range& r) {
    return (r.*End).node.get();
}
template <bookmark range::* End>
int offset(range& r) {
    return offset_of(r.*End);
}
template <bookmark range::* End>
JSValue pair_of(call& c, range& r) {
    return to_pair(c, r.*End);
}

bool is_collapsed(range& r) { return r.start == r.end; }
// Null as soon as one end has no node; nodes then answers an empty list.
element* common_ancestor(range& r) {
    return r.start.node && r.end.node ? node::common_ancestor(*r.start.node, *r.end.node) : nullptr;
}

// ---- Changing the ends

template <bookmark range::* End>
bool set_end(range& r, given_node n, int offset) {
    r.*End = place_in(n.value_or(nullptr), offset);
    return true;
}
// Behind chooses the side of the node: false puts the end before it, true after it. Without a node
// the range stays as it was, and the answer is false.
template <bookmark range::* End, bool Behind>
bool set_beside(range& r, given_node n) {
    if (!n.value_or(nullptr)) return false;
    r.*End = (*n)->position_in_parent(Behind);
    return true;
}
// Puts the ends around the node, in its parent, whereas select_contents puts them inside it. Given
// null, the first call fails and the second isn't made, so neither end moves.
bool select_node(range& r, given_node n) {
    return set_beside<&range::start, false>(r, n) && set_beside<&range::end, true>(r, n);
}
bool select_contents(range& r, given_node n) {
    if (!n.value_or(nullptr)) return false;
    r.start = (*n)->start_position();
    r.end = (*n)->end_position();
    return true;
}
// The end that is named stays, and the other one is set to it: true moves the end to the start,
// false the start to the end.
bool collapse(range& r, bool to_start) {
    (to_start ? r.end : r.start) = to_start ? r.start : r.end;
    return true;
}
tool::handle<range> clone(range& r) { return new range(r.start, r.end); }

// All that it touches, the nodes around it left out.
std::vector<tool::handle<node>> nodes(range& r) {
    std::vector<tool::handle<node>> touched;
    const element* top = common_ancestor(r);
    for (node* n = top ? html::next_node(const_cast<element&>(*top), *top) : nullptr; n;
         n = html::next_node(*n, *top)) {
        // Both comparisons include equality, so a node that merely touches an end counts. For a
        // range from 3 to 5 in a text of 10 characters, the text ends at 10, not before 3, and
        // starts at 0, not after 5: it is taken.
        if (bookmark::compare(n->end_position(), r.start) >= 0 && bookmark::compare(n->start_position(), r.end) <= 0)
            touched.push_back(n);
    }
    return touched;
}

// ---- Marks, which style sheets show by ::mark(name)

tool::array<tool::string> read_names(call& c, JSValueConst names, bool are_needed) {
    // A single string counts as a list of one. Anything that is neither string nor array throws if
    // names are needed, and otherwise means no names.
    if (JS_IsString(names)) return {to_string(c.context, names)};
    if (JS_IsArray(c.context, names) > 0) return from_script<tool::array<tool::string>>(c, names);
    if (are_needed) throw om::type_error("Array expected");
    return {};
}

bool apply_mark(call& c, range& r, JSValueConst names) {
    const tool::array<tool::string> which = read_names(c, names, true);
    html::view* v = c.context.view();
    return v && html::add_marks(*v, r.start, r.end, which) > 0;
}
bool clear_mark(call& c, range& r, JSValueConst names) {
    const tool::array<tool::string> which = read_names(c, names, false);
    html::view* v = c.context.view();
    if (!v) return false;
    // Without names, the marks of the stretch are replaced by an empty list, which clears them
    // all; with names, only those are removed.
    return (which.is_empty() ? html::replace_marks : html::remove_marks)(*v, r.start, r.end, which) > 0;
}
tool::array<tool::string> marks(range& r) { return html::mark_registry::names_of(html::get_marks(r.start, r.end)); }

// Takes all of the marked text around its start, and answers it.
tool::ustring set_to_mark(range& r, tool::string name) {
    // If the start isn't in text with this mark, the range doesn't move and the answer is an empty
    // string.
    html::marked_text found;
    if (!html::find_marked_text(r.start, name, found)) return {};
    r.start = found.start;
    r.end = found.end;
    return found.text;
}

constexpr uint8_t visible = JS_PROP_CONFIGURABLE | JS_PROP_ENUMERABLE;

// The number behind a method's name counts the arguments that scripts pass; the call and the range
// itself are left out. An alias gives a second name to a method of this table.
constinit const auto rows = members(
    tag("Range"), getter<is_collapsed>("collapsed", visible),
    getter<common_ancestor>("commonAncestorContainer", visible),
    getter<container<&range::end>>("endContainer", visible),
    getter<container<&range::start>>("startContainer", visible), getter<offset<&range::end>>("endOffset", visible),
    getter<offset<&range::start>>("startOffset", visible), getter<pair_of<&range::start>>("start", visible),
    getter<pair_of<&range::end>>("end", visible), method<set_end<&range::start>>("setStart", 2),
    method<set_end<&range::end>>("setEnd", 2), method<set_beside<&range::start, false>>("setStartBefore", 1),
    method<set_beside<&range::start, true>>("setStartAfter", 1),
    method<set_beside<&range::end, false>>("setEndBefore", 1), method<set_beside<&range::end, true>>("setEndAfter", 1),
    method<select_node>("selectNode", 1), method<select_contents>("selectNodeContents", 1),
    method<collapse>("collapse", 1), method<clone>("cloneRange", 0), method<apply_mark>("applyMark", 1),
    alias("highlight", "applyMark"), method<clear_mark>("clearMark", 1), alias("clearHighlight", "clearMark"),
    method<marks>("marks", 0), method<set_to_mark>("setToMark", 1), method<nodes>("nodes", 0));

}  // namespace

constinit const script_class range_class{
    .name = "Range", .holds = holds<range>, .constructor = made_by<make_range>, .members = rows};

}  // namespace qjs
