#include "script/components/element_patch.h"

#include "controls/lists/options.h"
#include "dom/element_extras.h"
#include "dom/element_values.h"
#include "dom/element_walker.h"
#include "dom/event_demand.h"
#include "dom/writers.h"
#include "foundation/typed_text.h"
#include "script/components/child_matching.h"
#include "script/components/child_patch.h"
#include "script/components/component_updates.h"
#include "script/context_parts.h"
#include "script/dom/content_element.h"
#include "script/dom/kept_values.h"
#include "view/events/behavior.h"
#include "view/scrolling/scroll_animator.h"
#include "view/scrolling/scroll_context.h"
#include "view/view.h"

namespace qjs {

namespace {

using html::element;
using html::node;

// What people have typed into a field is no content of the page's making.
bool has_own_text(element& e) {
    html::view* v = e.view();
    if (v) e.used_style(*v);  // brings the behaviors
    return html::tag::get_content(e.tag) == html::tag::content::void_ ||
           (v && html::any_behavior(e.behaviors(), [&](html::ctl& b) { return b.accepts_text_input(*v, e); }));
}

// In a list whose markup names a value, the option that has it.
element* named_option(element& e) {
    const html::attribute_item* value = e.tag == html::tag::select ? e.attributes().find(html::attr::value) : nullptr;
    if (!value) return nullptr;
    const tool::ustring wanted = value->value, as = e.get_attribute(html::attr::as);
    return html::find_below(e, [&](element& option) {
        return html::is_option(option) && tool::exact_text(html::behavior::option_value(option, as)) == wanted;
    });
}

void patch_children(const xcontext& c, element& e, JSValueConst content) {
    element* place = has_own_text(e) ? nullptr : patched_content_of(e);
    if (place) child_patch(c, place).run(flat_children(c, content));
}

}  // namespace

void patch_element(const xcontext& c, element& e, const virtual_node& wanted) {
    const tool::handle<element> keep(&e);
    // Until people choose something else, it holds also for options that come later, or in place of others.
    const element* before = named_option(e);
    const bool holds = !before || html::behavior::is_selected(*before);
    if (!wanted.is_empty(c) || !is_left_to_scripts(e)) patch_children(c, e, wanted.children.get());
    leave_to_scripts(e, wanted.is_empty(c));
    apply_attributes(c, e, wanted);
    const element* now = holds ? named_option(e) : nullptr;
    if (now && !html::behavior::is_selected(*now)) show_value(e, e.get_attribute(html::attr::value));
}

// As another kind of element, or with another key, it begins anew: empty, and at its beginning.
static void become(const xcontext& c, element& e, const virtual_node& wanted) {
    if (child_identity::of_element(e).matches(child_identity::of(c, wanted.object))) return;
    html::view* v = e.view();
    if (v) {
        v->stop_animations_if(
            e, [](const html::animation& a) { return a.is_type(tool::type_of<html::scroll_animator>()); });
        if (e.has_box()) html::set_scroll_position(*v, e, {});  // nobody has scrolled: its listeners hear nothing
    }
    // In between it is nothing special, and without what its behaviors know.
    for (const int tag : {int(html::tag::object), wanted.tag_id(c)}) {
        e.morph(tag, v);
        if (v) e.used_style(*v);
        if (tag != html::tag::object) continue;
        e.clear(v);
        // Given again, they say what it is at first.
        const html::attribute_bag before = e.attributes();
        for (const html::attribute_item& old : before.items()) e.remove_attribute(old.id, v);
        using state = html::element_state;
        e.clear_state(v, state::checked | state::mixed | state::expanded | state::collapsed);
    }
    if (e.has_flag(html::wants_size_change)) e.extras().told_size = {-1, -1};  // its listeners hear of the first one
}

shown_component patch_component(const xcontext& c, element& e, const virtual_node& wanted, element* parent,
                                render_frame& frame) {
    const tool::handle<element> keep(&e);
    rendering result = render(c, wanted, &e, parent);
    if (!result.node && !result.has_thrown) return without_element(c, std::move(result), wanted, frame);
    // At once, so that it tries again whatever it throws.
    set_component(c, e, wanted, frame);
    if (result.has_thrown) return {&e, {}, {}, true};
    become(c, e, result.node);
    patch_element(c, e, result.node);
    set_component(c, e, wanted, frame);
    return {&e, {}, {}};
}

// What the body throws while the element is changed is told to the components around it.
template <class Body>
static element* patched(const xcontext& c, element& e, Body&& body) {
    const tool::handle<element> keep(&e);
    script_call_scope scope(c.view());
    try {
        body();
        return &e;
    } catch (const exec_exception&) {
        component_has_thrown(c, e);
        return nullptr;
    }
}

// What somebody's text has said of it isn't meant for what it becomes. A plain element stays of the kind that the text
// has chosen, which may be a SCRIPT: then it stays a part of that.
static void take_over(const xcontext& c, element& e, const virtual_node& wanted) {
    if (!is_quoted(e) || (!wanted.is_component() && wanted.tag_id(c) != e.tag)) return;
    e.set_attribute(html::attr::style, {}, e.view());
    e.written_by.text = 0;
    e.written_by.has_text_as_read = false;
}

element* patch(const xcontext& c, element& e, JSValueConst content, bool children_only) {
    return patched(c, e, [&] {
        // Who renders alone has the data that were there the last time.
        render_frame frame(c, kept_with(c, e, symbol::context));
        if (!virtual_node::is_one(c, content)) {
            if (JS_IsArray(c, content) > 0) patch_children(c, e, content);
            return;
        }
        virtual_node node(c, content);
        if (!children_only) take_over(c, e, node);
        // A component's element keeps what its caller has given it.
        const virtual_node called = component_of(c, e);
        if (called && !node.is_component()) node = with_attributes_of_call(c, node, called.attributes.get());
        if (children_only)
            patch_children(c, e, node.children.get());
        else if (!node.is_component())
            patch_element(c, e, node);
        else if (e.parent() && e.is_attached())
            child_patch(c, e.parent()).run_again(node, e);
        else
            patch_component(c, e, node, e.parent(), frame);
    });
}

element* patch_again(const xcontext& c, element& e) {
    const virtual_node node = component_of(c, e);
    const tool::handle<html::node> known = e.is_attached() ? &e : place_of(c, e).begin.get();
    element* parent = known->is_attached() ? known->parent() : nullptr;
    if (!parent) return patch(c, e, node.object.get());  // a popup, or the page itself
    c.page().parts().reactive.renders_again = &e;
    element* const changed = patched(c, e, [&] { child_patch(c, parent).run_again(node, *known); });
    c.page().parts().reactive.renders_again = nullptr;  // the page may have been closed meanwhile, and has other parts
    return changed;
}

}  // namespace qjs
