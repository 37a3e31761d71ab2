// Where the tab key leads.
#include "dom/document.h"
#include "dom/edited_text.h"
#include "dom/element_walker.h"
#include "dom/field_states.h"
#include "dom/writers.h"
#include "style/computed_style.h"
#include "view/accessibility/roles.h"
#include "view/events/behavior.h"
#include "view/focus/focus.h"
#include "view/scrolling/scroll_context.h"
#include "view/view.h"

#include <algorithm>

namespace html {

namespace {

struct tab_stop {
    tool::handle<element> at;
    int index;
    size_t place;  // in the document
    bool only_scrolls = false;
};

// Of a group, only one is a stop: the one with the focus, or else the one that is chosen, or the first.
class group_stops {
public:
    explicit group_stops(view& v) : focus_(v.focus_element()) {}

    // Answers whether the element is a stop, and takes back an earlier one that it replaces.
    bool add(element& e, std::vector<tab_stop>& stops) {
        tool::ustring name;
        element* around = nullptr;
        any_behavior(e.behaviors(), [&](ctl& c) { return bool(around = c.tab_group(e, name)); });
        if (!around) return true;
        const auto known =
            std::ranges::find_if(groups_, [&](const group& one) { return one.around == around && one.name == name; });
        if (known == groups_.end()) return groups_.push_back({around, name, &e}), true;
        if (rank(e) <= rank(*known->stop)) return false;
        std::erase_if(stops, [&](const tab_stop& s) { return s.at == known->stop; });
        known->stop = &e;
        return true;
    }

private:
    int rank(const element& e) const { return &e == focus_ ? 2 : e.has_state(element_state::checked); }

    struct group {
        const element* around;
        tool::ustring name;
        element* stop;
    };
    const element* focus_;
    std::vector<group> groups_;
};

int order_of(const element& e) {
    const int index = e.tab_index();
    return gool::is_set(index) && index > 0 ? index : INT_MAX;
}

// F10 and letters lead into a menu bar. Whoever goes from field to field doesn't mean it, unless its page says so.
bool has_own_keys(const element& e) {
    return e.role() == accessibility::control_kind::menu_bar && !e.has_attribute(attr::tabindex);
}

// Who has no mouse reads the rest of a text by the arrows.
bool has_more_than_shows(view& v, element& e) {
    if (!e.has_box() || e.is_document() || e.tag == tag::body || e.has_attribute(attr::tabindex)) return false;
    const style& s = e.used_style(v);
    if (!s.is_scrollable_x() && !s.is_scrollable_y()) return false;
    const auto [content, page] = get_scroll_info(v, e);
    return (s.is_scrollable_y() && content.height() > page.height) ||
           (s.is_scrollable_x() && content.width() > page.width);
}

// Controls scroll by themselves, and whoever comes to one in a text has the text brought into view.
void drop_needless_scrollers(std::vector<tab_stop>& stops) {
    const std::vector<tab_stop> all = stops;
    std::erase_if(stops, [&](const tab_stop& scroller) {
        return scroller.only_scrolls && std::ranges::any_of(all, [&](const tab_stop& s) {
                   const bool is_control = s.at->role() > ctl::no_role;
                   return s.at != scroller.at && !s.only_scrolls &&
                          (s.at->is_descendant_of(*scroller.at) ||
                           (is_control && scroller.at->is_descendant_of(*s.at)));
               });
    });
}

// The numbers in the text of an editor only count among themselves.
std::vector<tab_stop> find_tab_stops(view& v, element& scope) {
    std::vector<tab_stop> stops;
    size_t place = 0;
    group_stops groups(v);
    element_walker walk(scope);
    while (element* e = walk.next()) {
        if (!e->is_visible(v) || bars_people(*e)) {
            walk.skip_content();
            continue;
        }
        const int index = has_own_keys(*e) ? gool::unset_int : e->tab_index();
        if (gool::is_set(index) && index >= 0 && e->is_focusable(v) && groups.add(*e, stops))
            stops.push_back({e, order_of(*e), ++place});
        else if (!gool::is_set(index) && e->is_focusable(v) && has_more_than_shows(v, *e))
            stops.push_back({e, order_of(*e), ++place, true});
        if (!is_editor(*e)) continue;
        for (tab_stop& inner : find_tab_stops(v, *e))
            stops.push_back({inner.at, order_of(*e), ++place, inner.only_scrolls});
        walk.skip_content();
    }
    drop_needless_scrollers(stops);
    std::sort(stops.begin(), stops.end(), [](const tab_stop& a, const tab_stop& b) {
        return a.index != b.index ? a.index < b.index : a.place < b.place;
    });
    return stops;
}

}  // namespace

bool takes_focus_unasked(const element& e, const element* from) {
    return e.role() != accessibility::control_kind::frame && !is_of_record(e) && reaches(e, attr::tabindex, from);
}

element* view_focus::find_next(int step, const element* from, bool& wrapped, bool by_itself) const {
    wrapped = false;
    element* scope = view_.modal_root() ? view_.modal_root() : view_.root();
    if (!scope) return nullptr;
    std::vector<tab_stop> stops = find_tab_stops(view_, *scope);
    const tool::handle<element> lost = from ? nullptr : lost_.around.lock();
    if (!from && !lost) from = get() ? get() : last();
    const bool is_first = step == focus_step::first || step == 2;
    const auto is_unmeant = [&](const tab_stop& s) { return s.only_scrolls || !takes_focus_unasked(*s.at, from); };
    if (by_itself || is_first) std::erase_if(stops, is_unmeant);
    if (stops.empty()) stops.push_back({scope, 0, 0});
    const bookmark start = lost ? bookmark(lost.get(), lost_.index) : bookmark(from, 0);
    const bool is_in_scope = start.node && start.node->is_descendant_of(*scope, true);
    auto is_behind = [&](const tab_stop& s) {
        return is_in_scope && s.index == INT_MAX && bookmark::compare({s.at.get(), 0}, start) > 0;
    };
    const size_t count = stops.size();
    auto found = std::find_if(stops.begin(), stops.end(), [&](const tab_stop& s) { return s.at == from; });
    const bool is_stop = found != stops.end();
    if (!is_stop) found = std::find_if(stops.begin(), stops.end(), is_behind);
    const size_t at = size_t(found - stops.begin()), next = at + is_stop;
    switch (step) {
        case focus_step::next: wrapped = is_in_scope && next == count; return stops[next == count ? 0 : next].at.get();
        case focus_step::previous: wrapped = at == 0; return stops[wrapped ? count - 1 : at - 1].at.get();
        case 2:
        case focus_step::first: return stops.front().at.get();
        case 3:
        case focus_step::last: return stops.back().at.get();
        default: return nullptr;
    }
}

bool view_focus::move(int step, bool by_itself) {
    const tool::handle<view> keep(&view_);
    view_.flush_updates();
    bool wrapped;
    const tool::handle<element> from = now_.lock(), to = find_next(step, nullptr, wrapped, by_itself);
    if (!to || (wrapped && view_.view_around())) return false;  // it leads out of the frame
    constexpr int has_wrapped = 0x8000;
    event_focus navigation(to, from, focus_code::navigation, step | (wrapped ? has_wrapped : 0));
    if (view_.dispatch_event(navigation) || to == from) return false;
    const bool is_back = step == focus_step::previous || step == 3, is_forth = step == focus_step::next || step == 2;
    view_.set_focus(to.get(), is_back ? focus_cause::previous_key : is_forth ? focus_cause::next_key : 0, true);
    return true;
}

}  // namespace html
