/*
 * Finds what to say about the element under a resting mouse and shows it as a popup just below the
 * pointer. The search starts at the innermost element, also in frames, and climbs until one
 * answers: by a handler, by its attributes, or because its text is cut off. owner_ is the element
 * that the tooltip speaks for; while it lives and is set, mouse_rests() does nothing, and
 * mouse_moved() resets it once the mouse is outside. A press sets it without showing anything,
 * which keeps the tooltip from coming back at once.
 */
#include "view/popups/tooltips.h"

#include "dom/document.h"
#include "dom/edited_text.h"
#include "dom/page_changes.h"
#include "layout/layout_record.h"
#include "layout/used_sizes.h"
#include "style/computed_style.h"
#include "view/accessibility/roles.h"
#include "view/events/event_way.h"
#include "view/popups/popups.h"
#include "view/view.h"

namespace html {

namespace {

using kind = document::tooltip;

int tooltip_attribute() {
    static const int id = attr::id_of_name("tooltip");
    return id;
}

struct found_tooltip {
    tool::handle<element> popup, owner;
    // The popup is shown beside this one, but goes when the mouse leaves the owner. They differ
    // only in editors.
    tool::handle<element> shown_for = owner;
};

bool cuts_off_text(view& v, element& e) {
    // The style alone isn't enough: the text must also need more width than the box has.
    return e.used_style(v).has_horizontal_ellipsis() && e.layout().width < layout::get_max_content_width(v, e);
}

// In an editor, whose text may be anybody's: a short one in the look of the page around it. Theirs could cover all of
// it.
found_tooltip tooltip_in_editor(view& v, element& around, element& e, const tool::ustring& title) {
    constexpr int longest = 300;
    // A title goes before the cut-off text. When there is neither, the empty answer lets the
    // search climb on.
    const tool::ustring whole = title.is_empty() && cuts_off_text(v, e) ? e.get_text_content() : title;
    if (whole.is_empty()) return {};
    // Cuts to the limit: of 1000 letters the first 300 are shown, and a text of 20 stays whole.
    const tool::ustring text = whole.to_slice().sub(0, std::min(longest, whole.length()));
    element* const popup = around.get_document()->create_tooltip(v, kind::of_text, text, around);
    popup->set_attribute(attr::style, u"max-height: 8em; overflow: hidden", &v);  // however tall its letters are
    return {popup, &e, &around};
}

// Answers whether the search ends here.
bool ask_element(view& v, element& e, gool::point at, found_tooltip& found) {
    event_behavior request(nullptr, &e, behavior_code::tooltip_request);
    request.in_view = at;
    tool::ustring title = e.get_attribute(attr::title);
    const tool::handle<element> around = seen_from(*v.root(), &e);
    // Inside an editor the page sees the editor in place of the element, so the two differ.
    const bool is_edited = around != &e;
    view& own = *e.view();
    if (e.handle_event(own, request)) {
        // An element from a handler becomes the tooltip only outside editors. Handled without an
        // element or a string, the request ends the search and nothing shows, so a handler can
        // silence the elements above as well.
        if (!is_edited) found = {request.from, &e};
        if ((request.from && !is_edited) || !request.data.is_string()) return true;
        // A string from the handler takes the place of the title and goes through the same steps
        // below.
        title = request.data.to_string();
    }
    if (e.view() != &own) return true;  // a handler has loaded another page
    if (is_edited) {
        found = tooltip_in_editor(v, *around, e, title);
        return bool(found.popup);
    }
    // The order decides: the first text that isn't empty wins, so a title hides both other
    // attributes.
    const struct {
        kind what;
        const tool::ustring& text;
    } rows[] = {{kind::of_text, title},
                {kind::of_markup, e.get_attribute(tooltip_attribute())},
                {kind::of_id, e.get_attribute(attr::titleid)}};
    document& page = *e.get_document();
    for (const auto& row : rows) {
        if (!row.text.is_empty()) return found = {page.create_tooltip(v, row.what, row.text, e), &e}, true;
    }
    // Nothing to say here, so the search goes on with the parent.
    if (!cuts_off_text(v, e)) return false;
    found = {page.create_tooltip(v, kind::of_owner, {}, e), &e};
    // Line breaks in the text count only where the style keeps them.
    const bool has_lines =
        e.used_style().white_space == white_space::pre && e.get_text_content().to_slice().contains(u'\n');
    found.popup->set_attribute(attr::role, has_lines ? u"overflow-multiline-tooltip" : u"overflow-tooltip", &v);
    return true;
}

// Who chooses from a menu or a list isn't asking about the page behind it.
bool is_behind_menu(view& v, const element& e) {
    using kind = accessibility::control_kind;
    // True only if at least one menu or list is open and the element lies in none of them; lying
    // in a single one settles it.
    bool any = false;
    for (const tool::handle<popup>& p : v.popups().shown()) {
        const int is = p->root->role();
        if (is != kind::menu && is != kind::list && is != kind::multiple_list) continue;
        if (is_inside_in_view(e, *p->root)) return false;
        any = true;
    }
    return any;
}

// Also in the pages of frames.
element* find_innermost(const view& v, gool::point at, int mode = 0) {
    element* hit = v.hit_test(at, mode);
    // The same point is passed on to the page in the frame. If nothing is hit there, the frame
    // element itself is the answer.
    const view* framed = hit ? view_in(*hit) : nullptr;
    element* within = framed ? find_innermost(*framed, at, mode) : nullptr;
    return within ? within : hit;
}

found_tooltip find_tooltip(view& v, gool::point at) {
    found_tooltip found;
    tool::handle<element> e = find_innermost(v, at);
    if (e && is_behind_menu(v, *e)) return found;
    // From the top of a page in a frame the way leads on to the frame element. An element without
    // a parent that is no document ends the search.
    for (; e; e = e->parent() || !e->is_document() ? e->parent() : frame_of(*e->get_document())) {
        const bool is_tooltip = e->has_state(element_state::popup) && e->get_attribute(attr::role) == u"tooltip";
        // Over a tooltip, or over an element whose popup is open, the search stops with nothing
        // found.
        if (is_tooltip || e->has_state(element_state::owns_popup) || ask_element(v, *e, at, found)) break;
    }
    return found;
}

}  // namespace

void tooltips::mouse_rests(gool::point at) {
    if (owner_.get() || view_.view_around()) return;  // the window shows those of its frames
    const found_tooltip found = find_tooltip(view_, at);
    // A handler may have answered with an element of another view, which can't be shown from here.
    if (!found.popup || found.popup->view() != &view_) return;
    owner_ = found.owner;
    constexpr int below_pointer = 24;  // dips
    // Only if there is none yet, so the roles given for cut-off text remain.
    if (found.popup->get_attribute(attr::role).is_empty()) found.popup->set_attribute(attr::role, u"tooltip", &view_);
    // Scaled to the screen: where a dip is two pixels, the tooltip opens 48 pixels below the
    // pointer.
    const gool::point place = at + gool::point{0, view_.dips_to_pixels(0, below_pointer).y};
    view_.popups().show(*found.popup, found.shown_for.get(),
                        {.kind = window_kind::element_popup, .placement = popup_placement::at_pointer, .at = place});
}

// The tooltip itself lets the mouse through.
void tooltips::mouse_moved(gool::point at) {
    // Assigned is not the same as alive. If the owner has been destroyed, the pointer below is
    // null and the tooltip is closed, too.
    if (!owner_.is_assigned()) return;
    const element *owner = owner_.get(), *under = owner ? find_innermost(view_, at, 1) : nullptr;
    if (!under || !is_inside_in_view(*under, *owner)) mouse_left();
}

void tooltips::mouse_pressed(gool::point at) {
    mouse_left();
    // Looks upwards for the first element with one of the attributes and stops there, as owner_ is
    // then set.
    for (tool::handle<element> e = find_innermost(view_, at); e && !owner_.is_assigned(); e = e->parent()) {
        for (int name : {int(attr::title), tooltip_attribute(), int(attr::titleid)}) {
            if (e->has_attribute(name)) owner_ = e;
        }
    }
}

void tooltips::mouse_left() {
    if (!owner_.is_assigned()) return;
    // Reset first: closing runs handlers, and a call that comes back here then has nothing to do.
    owner_.reset();
    view_.popups().close_tooltips();
}

}  // namespace html
