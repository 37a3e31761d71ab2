// Where an element lies on the screen, what can be done with it, and the number that a slider or a progress bar shows.
#include "foundation/text_convert.h"
#include "platform/accessibility/page_objects.h"
#include "platform/application.h"
#include "platform/desktop/window_host.h"
#include "view/accessibility/names.h"
#include "view/accessibility/navigation.h"
#include "view/accessibility/roles.h"
#include "view/focus/focus.h"
#include "view/in_page.h"

#include <algorithm>

namespace atk {

namespace {

using namespace html::accessibility;
using place = page_object::place;

place place_of(void* object) { return page_object::of(object).now(); }

// ---- Places

}  // namespace

// What has to be added to a place in the view to count from the origin that is asked for. For a
// parent's box at (100, 40) it is (-100, -40), so a child at (130, 60) is told as (30, 20). Other
// kinds than screen and parent get the view's own coordinates.
gool::point origin_of(const place& at, AtkCoordType from) {
    if (from == ATK_XY_SCREEN) return at.view->application().position_on_screen(*at.view);
    if (from != ATK_XY_PARENT) return {};
    const html::element* above = parent_of(*at.view, *at.node);
    return above ? gool::point{} - above->view_box(*at.view).origin() : gool::point();
}

namespace {

void get_extents(AtkComponent* o, int* x, int* y, int* width, int* height, AtkCoordType from) {
    // A node that has no place any more gets an empty box, as all four numbers have to be written.
    const place at = place_of(o);
    const gool::rect box = at ? at.node->view_box(*at.view).translated(origin_of(at, from)) : gool::rect();
    *x = box.left, *y = box.top, *width = box.width(), *height = box.height();
}

AtkObject* ref_at_point(AtkComponent* o, int x, int y, AtkCoordType from) {
    const place at = place_of(o);
    if (!at) return nullptr;
    // The reverse of get_extents: with the view at (200, 100) on the screen, the screen's (250,
    // 130) is (50, 30) in the view.
    const gool::point where = gool::point{x, y} - origin_of(at, from);
    auto lies_there = [&](const tool::handle<html::node>& n) {
        return n->is_text() && n->view_box(*at.view).contains(where);
    };
    // An element is searched by hit_test; a text can only find itself.
    tool::handle<html::node> found = at.e ? hit_test(*at.view, *at.e, where) : lies_there(at.node) ? at.node : nullptr;
    if (!found) return nullptr;
    if (html::element* around = found->as_element()) {
        // Texts are accessible objects of their own, so one that lies under the point is preferred
        // to the element around it.
        for (const tool::handle<html::node>& child : children_of(*at.view, *around)) {
            if (lies_there(child)) found = child;
        }
    }
    return static_cast<AtkObject*>(functions().g_object_ref(page_object::of(*found)));
}

int grab_focus(AtkComponent* o) {
    const place at = place_of(o);
    // Texts have no element here and can't take the focus.
    if (!at.e || !at.e->is_focusable(*at.view)) return false;
    // Somebody wants to go on there, as others do by a press.
    const html::view& window = at.view->window();
    // Stays null when the window is active already, so that it isn't activated again.
    xwing::window_host* const host = window.focus().is_active() ? nullptr : xwing::window_host::of(window);
    if (host) host->activate();
    at.view->set_focus(at.e);
    // Looks at where the focus is now instead of assuming that the view has moved it.
    return at.view->focus_element() == at.e;
}

int scroll_to(AtkComponent* o, AtkScrollType) {
    const place at = place_of(o);
    // For a text, the element around it is brought into view.
    if (at) at.view->bring_into_view(at.e ? *at.e : *at.node->parent());
    return bool(at);
}

// ---- What can be done with it

enum action { press_it, turn_it };  // nodes of trees have both

// The number is the place in ATK's list of actions: 0 presses, 1 expands or contracts.
const char* action_of(const place& at, int action) {
    if (action == turn_it) return "expand or contract";
    const role is = at ? role_of(*at.view, *at.e) : role::group;
    return is == role::check_box || is == role::toggle ? "toggle" : is == role::link ? "jump" : "click";
}

// Later: a page may answer by a dialog, and whoever asks would wait until that is closed.
int do_action(AtkAction* o, int action) {
    const place at = place_of(o);
    if (!at || at.e->is_disabled()) return false;
    // The answer true says only that this is on its way. `pressed` is tested when the work runs,
    // since the element may be gone by then.
    at.view->post([v = at.view, pressed = html::in_page(*at.view, at.e), action] {
        if (pressed) action == turn_it ? turn_node(*v, *pressed) : void(press(*v, *pressed));
    });
    return true;
}
int get_n_actions(AtkAction* o) {
    const place at = place_of(o);
    if (!at) return 0;
    switch (role_of(*at.view, *at.e)) {
        // Only a tree item with the node state has a second action, which is turn_it.
        case role::tree_item: return at.e->has_state(html::element_state::node) ? 2 : 1;
        case role::list_item:
        case role::menu_item:
        case role::tab:
        case role::cell:
        case role::button: return 1;
        default: return has_own_use(*at.view, *at.e);
    }
}
const char* get_action_name(AtkAction* o, int action) { return action_of(place_of(o), action); }
const char* get_keybinding(AtkAction* o, int) {
    page_object& own = page_object::of(o);
    const place at = own.now();
    // The caller gets a bare pointer, so the text is kept in the page object. It holds until the
    // next such question about the same object.
    own.shortcut = at ? to_utf8(shortcut_of(*at.e)) : std::string();
    return own.shortcut.c_str();
}

// ---- Numbers

constexpr double endless = 1e15;

// The order of the attributes is their rank: the first whose text is a number wins. If `min` can't
// be parsed and aria-valuemin is "5", the result is 5.
double number_in(const place& at, std::initializer_list<int> attributes, double otherwise) {
    for (const int id : attributes) {
        tool::wchars text = at.e->get_attribute(id);
        double number = 0;
        if (tool::parse_double(text, number)) return number;
    }
    return otherwise;
}

void get_value(AtkValue* o, double* number, char** text) {
    const place at = place_of(o);
    *number = at ? number_of(at) : 0;
    // The caller may pass null for the text; otherwise it gets a copy that it has to free.
    if (text) *text = functions().g_strdup(to_utf8(at ? value_of(*at.view, *at.e) : tool::ustring()).c_str());
}

AtkRange* get_range(AtkValue* o) {
    using namespace html;
    const place at = place_of(o);
    const bool is_typed = at && role_of(*at.view, *at.e) == role::spin_button;
    // Without attributes, a spin button reaches from -1e15 to 1e15, a progress bar from 0 to 1,
    // and anything else from 0 to 100. A slider with only a `max` of 50 gets 0 to 50.
    const double usual = is_typed ? endless : at && at.e->tag == tag::progress ? 1 : 100;
    return functions().atk_range_new(
        at ? number_in(at, {attr::min, attr::minvalue, attr::id_of_name("aria-valuemin")}, is_typed ? -endless : 0) : 0,
        at ? number_in(at, {attr::max, attr::maxvalue, attr::id_of_name("aria-valuemax")}, usual) : usual, nullptr);
}

double get_increment(AtkValue* o) {
    const place at = place_of(o);
    // Without a usable `step`, one step is 1.
    return at ? number_in(at, {html::attr::step}, 1) : 0;
}

void set_value(AtkValue* o, double number) {
    const place at = place_of(o);
    // ATK expects no answer here, so a disabled or read-only field just stays as it is.
    if (at && !at.e->is_disabled() && !at.e->is_read_only()) fill_in(*at.view, *at.e, tool::value(number));
}

}  // namespace

// True for an empty part of a date or an empty number field. Other controls are never unwritten,
// even if their value has no text.
bool is_unwritten_number(const place& at) {
    const bool is_written_in = unit_of(*at.e) || at.e->role() == control_kind::number;
    return is_written_in && value_of(*at.view, *at.e).is_empty();
}

double number_of(const place& at) {
    static const int said = html::attr::id_of_name("aria-valuenow");
    // Comes before aria-valuenow, so an empty field is told as -1e15 whatever that attribute says.
    if (is_unwritten_number(at)) return -endless;  // or readers wouldn't hear of the 0 that follows
    tool::value value;
    at.e->get_value(at.view.get(), value);
    // Of a part of a date, the text is the number.
    double written = 0;
    // Left empty when the value is a number itself, as `written` isn't used then.
    const tool::ustring text = value.is_number() ? tool::ustring() : value_of(*at.view, *at.e);
    tool::wchars digits = text;
    tool::parse_double(digits, written);
    // Readers are silent about a number that they have just told, in whichever field that was: an hour and a minute
    // are never quite the same.
    if (const auto unit = unit_of(*at.e)) written += 1e-6 * double(*unit);
    // aria-valuenow goes before the control's own value. Without it, the text "12" in a part whose
    // unit has the number 3 is told as 12.000003.
    return number_in(at, {said}, value.is_number() ? value.get_double() : written);
}

void add_place_questions(GType type) {
    // GLib copies this structure, so a local one is enough. The lambda captures nothing and can
    // therefore serve as a plain C callback.
    const GInterfaceInfo lying{.interface_init = [](void* made, void*) {
        auto& i = *static_cast<AtkComponentIface*>(made);
        i.get_extents = get_extents, i.ref_accessible_at_point = ref_at_point;
        i.grab_focus = grab_focus, i.scroll_to = scroll_to;
    }};
    functions().g_type_add_interface_static(type, functions().atk_component_get_type(), &lying);
}

void add_action_questions(GType type) {
    const GInterfaceInfo doing{.interface_init = [](void* made, void*) {
        auto& i = *static_cast<AtkActionIface*>(made);
        i.do_action = do_action, i.get_n_actions = get_n_actions;
        // Both names come from the same function, so the localized one isn't translated.
        i.get_name = get_action_name, i.get_localized_name = get_action_name, i.get_keybinding = get_keybinding;
    }};
    functions().g_type_add_interface_static(type, functions().atk_action_get_type(), &doing);
}

void add_value_questions(GType type) {
    const GInterfaceInfo numbers{.interface_init = [](void* made, void*) {
        auto& i = *static_cast<AtkValueIface*>(made);
        i.get_value_and_text = get_value, i.get_range = get_range, i.get_increment = get_increment;
        i.set_value = set_value;
    }};
    functions().g_type_add_interface_static(type, functions().atk_value_get_type(), &numbers);
}

}  // namespace atk
