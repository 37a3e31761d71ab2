// The caret of an editor, and what comes with the focus.
#include "controls/editor/rich_text_editor.h"
#include "controls/selection/box_caret.h"
#include "graphics/drawing_interface.h"
#include "layout/text/caret_geometry.h"
#include "view/events/event_way.h"
#include "view/view.h"

namespace html::behavior {

// A popup that was opened from the editor has the keys for a while.
void htmlarea_ctl::show_caret(view& v, bool on) {
    using state = blinking_caret::state;
    const element* focus = v.focus_element();
    // Focus elsewhere inside the editor makes the caret wait, whatever "on" says. With the focus
    // on the root itself, the caret is on or off depending on whether the text can be edited.
    const bool waits = focus && focus != root_element() && is_inside_in_view(*focus, *root_element());
    const bool has_focus = on && focus == root_element();
    caret_.show(v, waits ? state::waiting : !has_focus ? state::hidden : is_editable() ? state::on : state::off);
}

bool htmlarea_ctl::select(view& v, const bookmark& to, const bookmark& from) {
    // Pending input state is dropped as soon as the selection really changes. An invalid "from"
    // doesn't count as a change when the caret stays.
    if (!(to == caret && (from == anchor || !from.is_valid()))) pending.clear();
    // A place in a root without children has no line to stand on, so the first place is looked up
    // instead. An invalid "to" passes through as it is.
    const bool has_line = !to.is_valid() || to.node != root() || root()->has_children();
    return has_line ? html_selection_ctl::select(v, to, from) : html_selection_ctl::select(v, find_first_place(v));
}

void htmlarea_ctl::draw_caret(view& v, gool::graphics& g, const caret_info& c) {
    element* around =
        shown_caret().node->as_element() ? shown_caret().node->as_element() : shown_caret().node->parent();
    if (caret_.is_shown()) g.fill_rect(caret_color(v, *around).to_argb(), c.rect());
}

// Beside boxes, no text draws it.
bool htmlarea_ctl::draw_content(view& v, element& e, gool::graphics& g, gool::point at) {
    if (!html_selection_ctl::draw_content(v, e, g, at)) return false;
    box_caret mark;
    if (!is_editable() || !caret_.is_shown() || !get_box_caret(v, shown_caret(), mark)) return true;
    // The bars are relative to their box. With the editor drawn at (10, 10) and standing at (40,
    // 60) in the view, a box at (50, 80) gives the origin (20, 30).
    const gool::point origin = at + mark.box->position_in_view(v) - e.position_in_view(v);
    const gool::argb color = caret_color(v, *mark.box).to_argb();
    for (const gool::rect& bar : mark.bars) g.fill_rect(color, bar.translated(origin));
    return true;
}

bool htmlarea_ctl::on_timer(view& v, element&, int id) {
    if (id == spelling_timer) check_spelling_now(v);
    // The result is true for the blinking timer alone; the spelling timer does its work and still
    // gives false.
    return id == blinking_caret::timer && caret_.on_timer(v);
}

bool htmlarea_ctl::get_caret_rect(view& v, element& e, gool::rect& out) {
    if (!caret.is_valid()) return false;
    // The caret is found in view coordinates; subtracting the element's position makes them local.
    out = html::get_caret_rect(v, caret).translated(gool::point() - e.position_in_view(v));
    return true;
}

bool htmlarea_ctl::handle_focus(view& v, element& e, event_focus& f) {
    // What lies in the text has no focus of its own; menus that were opened from it do.
    const bool is_in_text = f.target && f.target != &e && f.target->is_descendant_of(e);
    if (f.code() == focus_code::request && !f.is_sinking() && is_in_text && is_editable()) {
        // Turns the request of something inside the text into one for the editor.
        f.target = &e;
        return true;
    }
    if (f.is_sinking() || f.target != &e) return false;
    if (f.code() == focus_code::got) {
        f.takes_text = uses_input_method();
        // Without the mouse, a first focus needs a place for the caret before it is shown.
        if (!caret.is_valid() && f.cause != focus_cause::mouse) select(v, find_first_place(v));
        show_caret(v, true);
    }
    return !root_element() || html_selection_ctl::handle_focus(v, e, f);
}

}  // namespace html::behavior
