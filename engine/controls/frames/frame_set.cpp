#include "controls/frames/frame_set.h"

#include "controls/shared/control_codes.h"
#include "layout/layout_flow.h"
#include "layout/used_sizes.h"
#include "style/computed_style.h"
#include "style/declared_properties.h"
#include "view/events/script_members.h"
#include "view/input/mouse_buttons.h"
#include "view/view.h"

namespace html::behavior {

namespace {

using frames = tool::array<tool::handle<element>>;

bool is_splitter(const element& e) { return e.tag == tag::hr || e.tag == tag::splitter; }

frames frames_in(const element& set) {
    frames all;
    for (element* e = set.first_element(); e; e = e->next_element()) {
        if (!is_splitter(*e) && !e->is_style_hidden()) all.push(e);
    }
    return all;
}

// ---- Along the way in which the frames follow each other

bool is_row(view& v, element& set) { return set.used_style(v).flow == flow_code::horizontal; }
int along(bool row, gool::point p) { return row ? p.x : p.y; }

int size_of(bool row, const element& e) { return row ? e.layout().width : e.layout().height; }
const size_v& declared_size(view& v, element& e, bool row) {
    return row ? e.used_style(v).width : e.used_style(v).height;
}
// Whatever size it has now. What scrolls can be as small as it must.
int least_size(view& v, element& e, bool row) {
    const style& s = e.used_style(v);
    const bool shows_all = (row ? s.overflow_x : s.overflow_y).or_default() == overflow::none;
    const int content = row ? layout::get_min_content_width(v, e) : layout::get_min_content_height(v, e);
    return layout::clamp_to_limits(v, e, row ? layout::axis::horizontal : layout::axis::vertical,
                                   shows_all ? content : 0, 0);
}

void set_size(view& v, element& e, bool row, const size_v& size) {
    const css_property_id property = row ? css_property_id::width : css_property_id::height;
    e.edit_runtime_style(&v, [&](style_prop_map& own) { return own.add_declaration(int(property), size.to_value()); });
}
size_v in_dips(view& v, int pixels) {
    return size_v::of(v.pixels_to_dips(float(pixels), float(pixels)).x, length_unit::px);
}
const size_v all_the_rest = size_v::of(1, length_unit::flex);

// The largest one takes what is left from now on, so that the others stay as they are.
element* fix_sizes(view& v, const frames& all, bool row) {
    element* largest = nullptr;
    for (const tool::handle<element>& e : all) {
        if (!largest || size_of(row, *e) > size_of(row, *largest)) largest = e.get();
    }
    for (const tool::handle<element>& e : all)
        set_size(v, *e, row, e == largest ? all_the_rest : in_dips(v, size_of(row, *e)));
    return largest;
}

// "200,25%,*": shares of what the fixed sizes leave. Stars have what the percentages don't take.
void apply_list(view& v, const frames& all, bool row, const tool::ustring& list) {
    tool::array<size_v> sizes;
    double percents = 0, stars = 0;
    tool::tokens<char16_t> words(list, u",");
    for (tool::wchars word; words.next(word);) {
        const size_v size = parse_length(word.trim(), bare_number::pixels);
        (size.is_percent() ? percents : stars) +=
            size.is_percent() || size.is_flex() ? std::max(0.0, size.number()) : 0;
        sizes.push(size);
    }
    const double star = stars > 0 ? std::max(0.0, 1 - percents / 100) / stars : 0;
    for (int i = 0; i < std::min(all.size(), sizes.size()); ++i) {
        size_v size = sizes[i];
        if (size.is_percent()) size = size_v::of(std::max(0.0, size.number()) / 100, length_unit::flex);
        if (sizes[i].is_flex()) size = size_v::of(size.number() * star, length_unit::flex);
        set_size(v, *all[i], row, size);
    }
}

void apply_attributes(view& v, element& set) {
    const bool row = set.has_attribute(attr::cols);
    tool::ustring list;
    if (set.resolve_attribute(row ? attr::cols : attr::rows, list)) apply_list(v, frames_in(set), row, list);
}

}  // namespace

// Later: its frames have no styles yet.
bool frame_set_ctl::attached(view& v, element& set) {
    v.post([self = tool::handle<frame_set_ctl>(this), &v, set = tool::handle<element>(&set)] {
        if (!self->has_left && set->view() == &v) apply_attributes(v, *set);
    });
    return true;
}

void frame_set_ctl::on_attribute_change(view& v, element& set, int attribute) {
    if (attribute != attr::cols && attribute != attr::rows) return;
    was_arranged_ = false;
    apply_attributes(v, set);
}

// Where the frames have no room any more, all of them get narrower.
void frame_set_ctl::on_size(view& v, element& set) {
    const bool row = is_row(v, set);
    const int room = size_of(row, set);
    const int least = row ? layout::get_min_content_width(v, set) : layout::get_min_content_height(v, set);
    if (std::exchange(last_room_, room) <= room || room >= least || least <= 0) return;
    for (const tool::handle<element>& e : frames_in(set)) {
        if (!declared_size(v, *e, row).is_flex())
            set_size(v, *e, row, in_dips(v, mul_div(room, size_of(row, *e), least)));
    }
}

bool frame_set_ctl::handle_behavior_event(view& v, element& set, event_behavior& what) {
    if (what.code_word == behavior_code::content_change && what.target == &set && !was_arranged_)
        apply_attributes(v, set);
    if (what.code_word != behavior_code::visibility_state_change || what.target->parent() != &set) return false;
    // The only one that is left has everything.
    if (const frames left = frames_in(set); left.size() == 1) set_size(v, *left[0], is_row(v, set), all_the_rest);
    return false;
}

// ---- Dragging

bool frame_set_ctl::handle_mouse(view& v, element& set, event_mouse& m) {
    const bool is_on_splitter =
        m.target == &set || (m.target && m.target->parent() == &set && is_splitter(*m.target.get()));
    switch (m.code_word) {
        case mouse_code::down:
            if (is_on_splitter && m.buttons & main_button) begin_drag(v, set, *m.target, m.in_view);
            return before_splitter_ >= 0;
        case mouse_code::move:
            if (before_splitter_ < 0 || !(m.buttons & main_button)) return false;
            if (drag_to(v, set, m.in_view)) v.post_event({&set, &set, behavior_code::state_change}, true);
            return true;
        case mouse_code::up:  // the view has taken the mouse back already
            before_splitter_ = -1;
            return false;
        default: return false;
    }
}

void frame_set_ctl::begin_drag(view& v, element& set, element& pressed, gool::point at) {
    const bool row = is_row(v, set);
    const frames all = frames_in(set);
    const bool mirrored = row && set.used_style(v).direction == direction::rtl;
    const auto is_before = [&](element& e) {
        const gool::rect box = e.get_border_box(v, origin::view);
        return mirrored ? at.x < box.left : along(row, at) >= (row ? box.right : box.bottom);
    };
    int behind = 0;
    while (behind < all.size() && is_before(*all[behind])) ++behind;
    if (behind < 1 || behind >= all.size()) return;
    fix_sizes(v, all, row);
    was_arranged_ = true;
    before_splitter_ = behind - 1;
    dragged_from_ = along(row, at);
    v.set_capture(&pressed);
}

// The largest frame gives the room, or gets it; of the two beside the splitter the other one changes its size.
bool frame_set_ctl::drag_to(view& v, element& set, gool::point at) {
    const bool row = is_row(v, set);
    const frames all = frames_in(set);
    if (before_splitter_ + 1 >= all.size()) return false;
    v.flush_updates();
    const auto flexible =
        std::find_if(all.begin(), all.end(), [&](const auto& e) { return declared_size(v, *e, row).is_flex(); });
    if (flexible == all.end()) return false;
    const bool is_behind = *flexible == all[before_splitter_];
    element& moved = *all[before_splitter_ + is_behind];
    const bool mirrored = row && set.used_style(v).direction == direction::rtl;

    const int way = along(row, at) - dragged_from_, sign = is_behind == mirrored ? 1 : -1;
    const int size = size_of(row, moved), least = least_size(v, moved, row);
    const int most = size + size_of(row, **flexible) - least_size(v, **flexible, row);
    const int change = std::max(least, std::min(size + sign * way, most)) - size;
    if (!change) return false;
    set_size(v, moved, row, in_dips(v, size + change));
    dragged_from_ += sign * change;
    return true;
}

// ---- For scripts

tool::value frame_set_ctl::get_state(view& v, element& set) {
    const bool row = is_row(v, set);
    tool::value all = tool::value::make_array();
    for (const tool::handle<element>& e : frames_in(set)) {
        const size_v& size = declared_size(v, *e, row);
        all.append(size.is_defined() && !size.is_zero() ? size.to_value() : in_dips(v, size_of(row, *e)).to_value());
    }
    return all;
}

void frame_set_ctl::set_state(view& v, element& set, const tool::value& sizes) {
    const frames all = frames_in(set);
    if (!sizes.is_array() || sizes.size() != all.size()) return;
    was_arranged_ = true;
    for (int i = 0; i < all.size(); ++i) {
        size_v size;
        if (size.set_from_value(sizes.get_element(i), bare_number::pixels)) set_size(v, *all[i], is_row(v, set), size);
    }
}

const script_members* frame_set_ctl::members() const {
    static constexpr script_member rows[] = {
        script_property<&frame_set_ctl::get_state, &frame_set_ctl::set_state>("state")};
    static constexpr script_members all{"frameset", {rows, std::size(rows)}};
    return &all;
}

bool frame_set_ctl::on_method_call(view& v, element& set, method_call& call) {
    if (call.id != by_name || call.name != u"framesetState" || call.arguments.size() > 1) return false;
    if (call.arguments.is_empty()) {
        call.result = get_state(v, set);
        return true;
    }
    const tool::value& sizes = call.arguments[0];
    call.result = sizes.is_array() && sizes.size() == frames_in(set).size();
    set_state(v, set, sizes);
    return true;
}

}  // namespace html::behavior
