// Which positioned elements, and boxes that are shown as one picture, are painted above which.
#include "dom/vocabulary.h"
#include "layout/out_of_flow_list.h"
#include "layout/paint/masks.h"
#include "layout/paint/paint_box.h"
#include "layout/painted_alone.h"
#include "layout/positioned_elements.h"
#include "style/computed_style.h"
#include "style/effects/filter_list.h"
#include "style/effects/transform.h"
#include "style/rare_style.h"
#include "view/view.h"

#include <climits>

namespace html {

static thread_local const element* alone = nullptr;

// Remembers who was painted alone before, so that nested objects must end in reverse order.
painted_alone::painted_alone(const element& e) : before_(std::exchange(alone, &e)) {}
painted_alone::~painted_alone() { alone = before_; }
bool painted_alone::is(const element& e) { return alone == &e; }

namespace {

// "z-index" is for what is positioned.
int z_index_of(const style& s) { return s.is_positioned() ? s.z_index.or_default() : 0; }

// What rules generate stands around its owner's children.
int place_in_owner(const element& e) { return e.parent() ? e.index() : e.tag == tag::pseudo_after ? INT_MAX : -1; }

// Order in the tree of style parents. The deeper element is lifted to the depth of the other, then
// both climb until they are siblings, whose places decide. An element doesn't stand before itself,
// as sorting requires.
bool stands_before(const element& a, const element& b) {
    auto depth_of = [](const element* e) {
        int depth = 0;
        for (; e; e = e->style_parent()) ++depth;
        return depth;
    };
    const element *first = &a, *second = &b;
    const int difference = depth_of(first) - depth_of(second);
    for (int i = 0; i < difference; ++i) first = first->style_parent();
    for (int i = 0; i < -difference; ++i) second = second->style_parent();
    if (first == second) return difference < 0;  // an ancestor comes first
    while (first->style_parent() != second->style_parent())
        first = first->style_parent(), second = second->style_parent();
    return place_in_owner(*first) < place_in_owner(*second);
}

}  // namespace

const tool::array<out_of_flow_list::entry>& out_of_flow_list::in_painting_order(view& v, element& container) {
    if (!is_laid_out_) lay_out(v, container);
    if (has_waiting_) lay_out_waiting(v, container);
    if (!are_places_known_) place_those_in_flow(v, container);
    if (!is_sorted_) {
        // A style that is resolved may take entries away.
        for (int i = 0; i < entries_.size(); ++i) tool::handle<element>(entries_[i].box)->used_style(v);
        // Compares styles that the loop above has resolved. Equal z-indexes, and 0 counts the same
        // as none, fall back to the order in the tree.
        std::sort(entries_.begin(), entries_.end(), [&](const entry& a, const entry& b) {
            const int first = z_index_of(a.box->used_style()), second = z_index_of(b.box->used_style());
            return first != second ? first < second : stands_before(*a.box, *b.box);
        });
        is_sorted_ = true;
    }
    return entries_;
}

namespace layout {

bool is_one_picture(const style& s) {
    if (s.opacity.or_opaque() < 255 || has_items(s.transform) || has_items(s.filter) || has_items(s.backdrop_filter))
        return true;
    return s.rare.is_set() &&
           (!s.rare->clip_path.is_undefined() || s.rare->isolation == isolation::isolate || has_mask(s));
}

namespace {

bool is_stacking_context(const style& s) {
    // A z-index that is set to 0 makes a context, though it sorts like one that isn't set.
    return is_one_picture(s) || s.position == position::fixed || (s.is_positioned() && s.z_index.is_set());
}

// Whether a box paints all of its stacked content itself. If not, what has a z-index other than 0
// goes to the stack of a container around it.
bool keeps_stack(const element& e) {
    const style& s = e.used_style();
    return !s.is_positioned() || is_stacking_context(s) || s.clips_overflow() || e.is_document() ||
           e.stored_state().has(element_state::popup) || !e.layout_parent();
}

bool may_be_seen(const out_of_flow_list::entry& entry, gool::point at, const gool::rect& area) {
    const style& s = entry.box->used_style();
    // The recorded offset doesn't settle where these are seen, so they pass without a test against
    // the area.
    const bool moves_by_itself = s.position == position::fixed || sticks(s);
    return moves_by_itself || may_reach_into(area, *entry.box, at + entry.offset);
}

// Needs a stack sorted by z-index and puts the box after its equals, so that those met first are
// painted first: 0 goes into -1, 0, 2 as the third.
void insert(std::vector<stacked_element>& stack, element& box, gool::point at) {
    const int z = z_index_of(box.used_style());
    auto above =
        std::upper_bound(stack.begin(), stack.end(), z, [](int z, const stacked_element& e) { return z < e.z_index; });
    stack.insert(above, {&box, at, z});
}

enum class wanted { all, without_z_index, with_z_index };

// The values of which split the work so that a box isn't painted twice. If a positioned box
// without a z-index holds one with 5, the container around them collects the 5 by recursion, while
// the box in between asks for its own stack without it.
void add_to_stack(view& v, element& container, gool::point at, wanted which, const gool::rect* area,
                  std::vector<stacked_element>& out) {
    out_of_flow_list* list = container.layout().out_of_flow.get();
    if (!list) return;
    // Whoever is asked for a place may change the list.
    tool::array<out_of_flow_list::entry> entries;
    for (const out_of_flow_list::entry& entry : list->in_painting_order(v, container)) {
        if (entry.is_shown && (!area || may_be_seen(entry, at, *area))) entries.push(entry);
    }
    for (const out_of_flow_list::entry& entry : entries) {
        element& box = *entry.box;
        const int z = z_index_of(box.used_style(v));
        const gool::point place = at + entry.get_place(v, container);
        if (which == wanted::all || (which == wanted::with_z_index) == (z != 0)) insert(out, box, place);
        // Places in a list are counted from the point that content_offset is counted from, so this
        // gives the start for the box's own list. With a place of 50 and an offset of 10, it
        // starts at 40, and an entry at 15 lands at 55.
        if (which != wanted::without_z_index && box.has_box() && !keeps_stack(box))
            add_to_stack(v, box, place - box.layout().content_offset, wanted::with_z_index, area, out);
    }
}

// Only for what is truly inside: an element doesn't stand in itself.
bool stands_in(const element& box, const element& around) {
    const element* at = &box;
    while (at && at != &around) at = at->layout_parent();
    return at && at != &box;
}

// What stands in an element, and is painted by those around it.
void add_from_outside(view& v, element& e, std::vector<stacked_element>& out) {
    for (element* around = e.layout_parent(); around; around = around->layout_parent()) {
        out_of_flow_list* list = around->has_box() ? around->layout().out_of_flow.get() : nullptr;
        if (!list) continue;
        // Takes an entry from the coordinates of the outer list to those of the element. If the
        // element's content begins at 100, and the offsets are 5 around it and 10 in it, an entry
        // at 120 comes out at 120 - 105 + 10 = 25.
        const gool::point start = layout::get_offset_from(v, e, *around) + around->layout().content_offset;
        const tool::array<out_of_flow_list::entry> entries(list->in_painting_order(v, *around));
        for (const out_of_flow_list::entry& entry : entries) {
            if (!entry.is_shown || !stands_in(*entry.box, e)) continue;
            insert(out, *entry.box, entry.get_place(v, *around) - start + e.layout().content_offset);
        }
    }
}

}  // namespace

std::vector<stacked_element> get_stack(view& v, element& container, const gool::rect* area) {
    std::vector<stacked_element> all;
    // An element painted alone takes its whole stack, even what a container around it would
    // otherwise paint, and then looks through the lists of its ancestors for entries that stand
    // inside it.
    const bool is_alone = painted_alone::is(container), keeps_all = is_alone || keeps_stack(container);
    add_to_stack(v, container, {}, keeps_all ? wanted::all : wanted::without_z_index, area, all);
    if (is_alone) add_from_outside(v, container, all);
    // These lie behind its background.
    if (is_alone && !keeps_stack(container)) std::erase_if(all, [](const stacked_element& e) { return e.z_index < 0; });
    return all;
}

}  // namespace layout
}  // namespace html
