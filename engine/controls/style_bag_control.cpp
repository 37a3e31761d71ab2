/*
 * Hands the text of an element to its page as a style sheet, and takes it back. Attaching, a new
 * text, enabling and "activate" lead to style_element_changed; detaching, disabling and
 * "deactivate" lead to forget_style_element. STYLE elements are passed over when they get a text
 * or are detached.
 */
#include "controls/style_bag_control.h"

#include "controls/shared/control_codes.h"
#include "dom/element_extras.h"
#include "view/view.h"

namespace html::behavior {

// STYLE elements have their sheet already, and keep it. Later: styles are being computed now. A sheet in a disabled
// group applies.
bool style_bag_ctl::attached(view& v, element& e) {
    if (!e.extras().sheet_key.is_empty()) return true;
    e.extras().is_sheet = true;
    // The handles keep both alive until the call runs. By then the control may have left or the
    // element may be disabled, so both are checked there.
    v.post([self = tool::handle<style_bag_ctl>(this), e = tool::handle<element>(&e)] {
        document* page = e->get_document();
        if (!self->has_left && page && !e->is_disabled_itself()) page->style_element_changed(*e);
    });
    return true;
}

void style_bag_ctl::detached(view*, element& e) {
    e.extras().is_sheet = false;
    if (document* page = e.get_document(); page && e.tag != tag::style) page->forget_style_element(e);
}

bool style_bag_ctl::set_text(view& v, element& e, tool::wchars characters) {
    document* page = e.get_document();
    if (!page) return false;
    e.clear(&v);
    e.append_child(new text(characters), &v);
    if (e.tag != tag::style && !e.is_disabled_itself()) page->style_element_changed(e);
    return true;
}

bool style_bag_ctl::handle_behavior_event(view&, element& e, event_behavior& what) {
    document* page = e.get_document();
    // The state of other elements doesn't count, even if their event passes here.
    if (what.code_word != behavior_code::disabled_state_change || what.target != &e || !page) return false;
    e.is_disabled_itself() ? page->forget_style_element(e) : page->style_element_changed(e);
    return true;
}

bool style_bag_ctl::on_method_call(view&, element& e, method_call& call) {
    const bool is_on = call.name == u"activate";
    if (call.id != by_name || !call.arguments.is_empty() || !(is_on || call.name == u"deactivate")) return false;
    document* page = e.get_document();
    // Without a page nothing changes, but the call is still answered as handled.
    if (page) is_on ? page->style_element_changed(e) : page->forget_style_element(e);
    return true;
}

}  // namespace html::behavior
