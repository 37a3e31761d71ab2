// What scripts ask of a virtual list, and where they send it.
#include "controls/lists/virtual_list.h"
#include "view/events/script_members.h"
#include "view/view.h"

namespace html::behavior {

namespace {

using list = vlist_ctl;

// The names scripts use, each bound to a method of the list. Two names lead to navigate, and a
// property given without a setter can only be read.
constexpr script_member rows[] = {
    script_method<&list::navigate>("navigate", 2),
    script_method<&list::navigate>("navigateTo", 2),
    script_method<&list::advance_to>("advanceTo", 1),
    script_method<&list::scroll_by_dips>("scrollBy", 1),
    script_property<&list::get_first_visible_item>("firstVisibleItem"),
    script_property<&list::get_last_visible_item>("lastVisibleItem"),
    script_property<&list::get_first_visible_index>("firstVisibleItemIndex"),
    script_property<&list::get_last_visible_index>("lastVisibleItemIndex"),
    script_property<&list::get_first_buffer_index>("firstBufferIndex"),
    script_property<&list::get_last_buffer_index>("lastBufferIndex"),
    script_property<&list::get_items_before, &list::set_items_before>("itemsBefore"),
    script_property<&list::get_items_after, &list::set_items_after>("itemsAfter"),
    script_property<&list::get_items_total>("itemsTotal"),
    script_property<&list::get_window_size, &list::set_window_size>("slidingWindowSize"),
};
constinit const script_members list_members{"vlist", rows};

// A missing item becomes an empty value, so that a script can tell it from an element.
tool::value object_or_nothing(const tool::handle<element>& e) {
    return e ? tool::value::make_resource(e.get()) : tool::value();
}

}  // namespace

const script_members* vlist_ctl::members() const { return &list_members; }

// A number is taken as an index in the whole list, a string as a place. Unknown names and a
// missing argument answer false.
tool::value vlist_ctl::navigate(view& v, element& e, arguments a) {
    if (a.is_empty()) return false;
    v.flush_updates();  // a script may have filled the list just now
    if (a[0].is_number()) return go_to(v, e, a[0].get_int());
    const tool::ustring where = a[0].get_string();
    // Scripts count pixels from the start of the whole list, go_to_position from the items that
    // exist, so the estimated height before them is taken off: with 100 items of 25 pixels before,
    // 3000 becomes 500.
    if (where == u"position")
        return a.size() > 1 && a[1].is_number() &&
               go_to_position(v, e, gool::whole_pixels(a[1].get_int()) - height_of(v, e, before_));
    constexpr struct {
        const char16_t* name;
        int code;
    } places[] = {
        {u"start", scroll_code::home},         {u"end", scroll_code::end},
        {u"pagenext", scroll_code::page_plus}, {u"pageprior", scroll_code::page_minus},
        {u"itemnext", scroll_code::step_plus}, {u"itemprior", scroll_code::step_minus},
    };
    for (const auto& place : places) {
        if (where == place.name) return take_step(v, e, place.code);
    }
    return false;
}

tool::value vlist_ctl::advance_to(view& v, element& e, arguments a) {
    v.flush_updates();
    bool is_anew = false;
    // An argument that gives no number falls back to -1, which bring_in refuses, so no item is
    // found and nothing scrolls.
    const tool::handle<element> item = a.is_empty() ? nullptr : bring_in(v, e, a[0].get_int(-1), is_anew);
    if (item) v.request_into_view(*item);
    return tool::value::make_resource(item.get());
}

tool::value vlist_ctl::scroll_by_dips(view& v, element& e, arguments a) {
    // The distance is vertical, and one that comes to zero pixels answers false without moving.
    // Otherwise move_by loads items on the way, without gliding.
    const int by = a.is_empty() ? 0 : v.dips_to_pixels(0, float(a[0].get_double())).y;
    return by && move_by(v, e, by, false);
}

tool::value vlist_ctl::get_first_visible_item(view& v, element& e) {
    return object_or_nothing(find_visible(v, e).first);
}
tool::value vlist_ctl::get_last_visible_item(view& v, element& e) { return object_or_nothing(find_visible(v, e).last); }

tool::value vlist_ctl::get_first_visible_index(view& v, element& e) {
    const tool::handle<element> item = find_visible(v, e).first;
    // Counted in the whole list: with before_ at 100, the third element has index 102.
    return item ? tool::value(index_of(*item)) : tool::value();
}
tool::value vlist_ctl::get_last_visible_index(view& v, element& e) {
    const tool::handle<element> item = find_visible(v, e).last;
    return item ? tool::value(index_of(*item)) : tool::value();
}

tool::value vlist_ctl::get_first_buffer_index(view&, element& e) {
    return e.first_element() ? tool::value(before_) : tool::value();
}
tool::value vlist_ctl::get_last_buffer_index(view&, element& e) {
    // With before_ at 100 and 160 elements this is 259. An empty list has no such index, and the
    // sum would name an item before its start.
    return e.first_element() ? tool::value(before_ + e.element_count() - 1) : tool::value();
}

void vlist_ctl::set_items_before(view& v, element& e, const tool::value& count) {
    // The new height is estimated from the items present, so changes still waiting have to be laid
    // out first.
    v.flush_updates();
    before_ = read_count(count);
    show_surroundings(v, e);
}
void vlist_ctl::set_items_after(view& v, element& e, const tool::value& count) {
    v.flush_updates();
    // Limited by read_count, so that the sum in total fits an int. Only the estimate changes; no
    // items are requested here.
    after_ = read_count(count);
    show_surroundings(v, e);
}

void vlist_ctl::set_window_size(view&, element&, const tool::value& size) {
    // Zero and less bring back the usual 160, as extend relies on a window of at least one item
    // when it removes the surplus. A smaller size removes nothing yet; that waits for the next
    // extend.
    window_size_ = size.get_int() > 0 ? size.get_int() : usual_window;
}

}  // namespace html::behavior
