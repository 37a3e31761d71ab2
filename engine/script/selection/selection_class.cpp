/*
 * Lets scripts read and move the selection that a control keeps. An element's `selection` getter
 * climbs to the nearest control with a selection model and wraps that control. The members then
 * ask the control for its model on every call, so no copy of the selection is held here. Members
 * that depend on the page find their view through view_of, which throws when there is none. The
 * methods that place both ends by node funnel through select, while collapse_to sets the model
 * directly.
 */
#include "script/selection/selection_class.h"

#include "controls/selection/selection_model.h"
#include "dom/element.h"
#include "script/dom/element_members.h"
#include "script/dom/wrapper_cache.h"
#include "script/presentation/measured_view.h"
#include "script/selection/range_class.h"
#include "view/events/behavior.h"
#include "view/view.h"

namespace qjs {

namespace {

using html::bookmark, html::element, html::node;
using given_node = std::optional<node*>;

// Keeps the control, and thereby its selection, also when that has left its element.
class selection final : public tool::resource_x<selection> {
public:
    // The handle must not be null, as model() and control() dereference it without a test.
    explicit selection(tool::handle<html::ctl> control) : control_(std::move(control)) {}
    // Relies on the control having a model; selection_of tests for that before it makes the
    // object.
    html::selection_model& model() const { return *html::selection_model::of(*control_); }
    html::ctl& control() const { return *control_; }

private:
    // Const, so one selection object speaks for the same control as long as it lives.
    const tool::handle<html::ctl> control_;
};

// With a root element the view around it counts; without one the context's own view has to do.
// Callers get a reference and need no null test, since a missing view ends in the script error.
html::view& view_of(const xcontext& c, const selection& s) {
    const element* at = s.model().root_element();
    if (html::view* v = at ? view_around(c, *at) : c.view()) return *v;
    throw om::type_error("Element was deleted");
}

// That of the nearest control around the element that shows one.
tool::handle<selection> selection_of(element& e) {
    // The element itself comes first, so an inner control wins over an outer one. Within one
    // element the first control in the chain that has a model is taken.
    for (element* at = &e; at; at = at->parent()) {
        for (tool::handle<html::ctl> c = at->behaviors(); c; c = c->next) {
            if (html::selection_model::of(*c)) return new selection(c);
        }
    }
    return nullptr;
}

// ---- What it is

bool is_collapsed(selection& s) { return s.model().anchor == s.model().caret; }
// Both ends are tested before their nodes are dereferenced; with either unset the script gets
// null.
element* common_ancestor(selection& s) {
    const bookmark &a = s.model().anchor, &b = s.model().caret;
    return a.is_valid() && b.is_valid() ? node::common_ancestor(*a.node, *b.node) : nullptr;
}
// End is a pointer to member fixed at compile time, so one body serves both anchorNode and
// focusNode. An end without a node gives null.
template <bookmark html::selection_ctx::* End>
node* node_at(selection& s) {
    return (s.model().*End).node.get();
}
template <bookmark html::selection_ctx::* End>
int offset_at(selection& s) {
    return (s.model().*End).linear();
}
const char* type(const xcontext& c, selection& s) {
    static constexpr const char* names[] = {"", "Caret", "Range", "Element", "TableCells"};
    // The kind is the index, so the names must stay in the order of html::selection_kind, and a
    // new kind needs its name here.
    return names[int(s.model().kind(view_of(c, s)))];
}
int range_count(const xcontext& c, selection& s) { return s.model().range_count(view_of(c, s)); }
tool::handle<range> range_at(const xcontext& c, selection& s, int index) {
    const html::bookmark_range at = s.model().range_at(view_of(c, s), index);
    return new range(at.start, at.end);
}
tool::ustring text(const xcontext& c, selection& s) { return s.model().selected_text(view_of(c, s)); }
// Scripts read this as isInTableCell: they get the cell itself or null, which also works as a
// condition.
element* current_cell(selection& s) { return s.model().current_cell(); }
// Columns come before rows: cells from column 1, row 2 to column 3, row 4 give [1, 2, 3, 4]. Any
// other kind of selection gives no list.
std::optional<std::vector<int>> cell_range(const xcontext& c, selection& s) {
    if (s.model().kind(view_of(c, s)) != html::selection_kind::cells) return {};
    const html::cell_selection& cells = s.model().cells();
    return std::vector{cells.first_column, cells.first_row, cells.last_column, cells.last_row};
}

template <bool OnlyFirst>
auto select_around(const xcontext& c, selection& s, tool::wchars selectors) {
    const tool::array<tool::handle<element>> found = s.model().select_around(view_of(c, s), selectors, OnlyFirst);
    // It has to be `if constexpr`: the two returns differ in type, a single element for `$` and an
    // array for `$$`, and `auto` can be deduced only when one of them is dropped.
    if constexpr (OnlyFirst)
        return found.at(0);
    else
        return found;
}

// Judged by the node's two ends alone. If its start is selected and its end isn't, the answer is
// false, or true with `partly`. A missing or null node is never contained.
bool contains(const xcontext& c, selection& s, given_node n, bool partly) {
    if (!n.value_or(nullptr)) return false;
    auto has = [&](const bookmark& at) { return s.model().is_position_selected(view_of(c, s), at); };
    const bool has_start = has((*n)->start_position()), has_end = has((*n)->end_position());
    return partly ? has_start || has_end : has_start && has_end;
}

// ---- Changes; the page hears of them later

bool select(const xcontext& c, selection& s, const bookmark& caret, const bookmark& anchor) {
    const html::ctl::call_scope called(s.control());  // a new style may take it from its element
    // Without a root element nothing changes, yet the answer is still true. Mind the order of
    // arguments: caret first, then anchor.
    if (s.model().root_element()) s.model().select(view_of(c, s), caret, anchor);
    return true;
}
bool collapse(const xcontext& c, selection& s, given_node n, std::optional<int> offset) {
    // A missing offset counts as 0 and place_in raises a negative one, so collapse(n, -3) starts
    // from place 0 of n. One bookmark then serves as both ends.
    const bookmark at = nearest_place(place_in(n.value_or(nullptr), offset.value_or(0)));
    return select(c, s, at, at);
}
bool empty(const xcontext& c, selection& s) { return select(c, s, {}, {}); }
// Only the caret moves; the anchor is passed back as it stands. Without a node nothing is changed
// and the script gets false.
bool extend(const xcontext& c, selection& s, given_node n, int offset) {
    return n.value_or(nullptr) && select(c, s, place_in(*n, offset), s.model().anchor);
}
bool set_base_and_extent(const xcontext& c, selection& s, given_node from, int from_offset, given_node to,
                         int to_offset) {
    // Scripts name the anchor first but select wants the caret first, hence the crossed order:
    // setBaseAndExtent(a, 2, b, 5) puts the anchor near place 2 of a and the caret near place 5 of
    // b.
    return select(c, s, nearest_place(place_in(to.value_or(nullptr), to_offset)),
                  nearest_place(place_in(from.value_or(nullptr), from_offset)));
}
// The caret goes to the end of the node and the anchor to its start, so a later extend() keeps the
// start.
bool select_contents(const xcontext& c, selection& s, given_node n) {
    return n.value_or(nullptr) && select(c, s, (*n)->end_position(), (*n)->start_position());
}
template <bool ToEnd>
bool collapse_to(const xcontext& c, selection& s) {
    if (!s.model().caret.is_valid()) return false;
    // The caret may stand before the anchor, so the ends are taken in order and not by their
    // roles.
    const html::bookmark_range ends = s.model().ordered_range();
    s.model().set_selection(view_of(c, s), ToEnd ? ends.end : ends.start);
    return true;
}

constexpr uint8_t visible = JS_PROP_CONFIGURABLE | JS_PROP_ENUMERABLE;

constinit const auto rows =
    members(tag("Selection"), getter<is_collapsed>("isCollapsed", visible),
            getter<common_ancestor>("commonAncestorContainer", visible),
            getter<node_at<&html::selection_ctx::anchor>>("anchorNode", visible),
            getter<offset_at<&html::selection_ctx::anchor>>("anchorOffset", visible),
            getter<node_at<&html::selection_ctx::caret>>("focusNode", visible),
            getter<offset_at<&html::selection_ctx::caret>>("focusOffset", visible),
            getter<range_count>("rangeCount", visible), getter<type>("type", visible),
            getter<current_cell>("isInTableCell", visible), getter<cell_range>("isTableCellRange", visible),
            method<collapse>("collapse", 2), method<collapse_to<true>>("collapseToEnd", 0),
            method<collapse_to<false>>("collapseToStart", 0), method<contains>("containsNode", 2),
            method<empty>("empty", 0), method<extend>("extend", 2), method<range_at>("getRangeAt", 1),
            method<select_contents>("selectElement", 1), method<select_contents>("selectNodeContent", 1),
            alias("selectAllChildren", "selectNodeContent"), method<set_base_and_extent>("setBaseAndExtent", 4),
            method<select_around<true>>("$", 1), method<select_around<false>>("$$", 1), method<text>("toString", 0));

// Ties the script class to the native type that find_native<selection> looks for.
constinit const script_class selection_class{.name = "Selection", .holds = holds<selection>, .members = rows};

// ---- Of elements

tool::handle<range> range_from_point(const xcontext& c, element& e, double x, double y) {
    // The script's point is in dips and position_at takes device pixels. Both ends of the range
    // are the place found; a point that meets no place gives null.
    html::view& v = measured_view(c, e);
    const bookmark at = e.position_at(v, v.dips_to_pixels(float(x), float(y)));
    return at.is_valid() ? new range(at, at) : nullptr;
}

constinit const auto element_rows =
    members(getter<selection_of>("selection"), method<range_from_point>("rangeFromPoint", 2));

}  // namespace

// The pointer is borrowed from the selection object, whose handle keeps the control alive; a
// caller that needs it for longer must take a handle of its own.
html::ctl* control_of_selection(native_link link) {
    const selection* found = find_native<selection>(link);
    return found ? &found->control() : nullptr;
}

constinit const member_rows selection_members = element_rows;

// Element.Selection is another name for it.
void declare_selection_class(JSContext* context) {
    // This has to come first, because the class is read back from the global object below.
    declare(context, selection_class);
    const xcontext c(context);
    const hvalue global(JS_GetGlobalObject(context));
    // Defining the property takes over the reference to the value, hence release(); the Element
    // object is only lent, hence get(). Element must already be declared on the global object.
    JS_DefinePropertyValueStr(context, c.get(global.get(), "Element").get(), "Selection",
                              c.get(global.get(), "Selection").release(), JS_PROP_CONFIGURABLE);
}

}  // namespace qjs
