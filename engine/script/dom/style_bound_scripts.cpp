/*
 * Gives elements the script classes and aspect functions that their computed styles ask for, and
 * takes them back when the style no longer does. A changed style puts its element into a waiting
 * list, which is worked off in one posted call, or at once by apply_to_page. Each element is then
 * compared with its `binding`, the record of what it has been given so far, so that only
 * differences lead to calls. Scripts run in between and may close the page or change styles, so
 * the page is asked again before each step and what is in use is held by handles.
 */
#include "script/dom/style_bound_scripts.h"

#include "dom/document.h"
#include "dom/edited_text.h"
#include "dom/element_extras.h"
#include "dom/element_walker.h"
#include "script/context_parts.h"
#include "script/dom/element_stay.h"
#include "script/dom/element_upgrade.h"
#include "script/module_loading.h"
#include "style/style_bag.h"
#include "view/request_rights.h"
#include "view/view.h"

#include <algorithm>

namespace qjs {

namespace {

using html::aspect_item, html::element;

// What style sheets have given to an element. It lies among the resources that leave with it.
struct binding final : tool::resource_x<binding> {
    // Empty while no class is in force. It is set only once the class has been given, so a name
    // that could not be found is tried again with the next change of style.
    tool::string class_given;
    // Those whose function has been called and which have not been detached since.
    tool::array<aspect_item> aspects;
};

// Looks without creating the extras, so elements that styles ask nothing of stay as small as they
// were.
binding* find_binding(const element& e) {
    if (!e.extras_if_any()) return nullptr;
    for (const tool::handle<tool::resource>& r : e.extras_if_any()->resources) {
        if (auto* found = tool::as<binding>(r.get())) return found;
    }
    return nullptr;
}

bool names_class(const html::style& s) {
    const tool::string& name = s.interaction->prototype_name;
    return !name.is_empty() && name != "none";
}

// ---- Names in style sheets: of this page, else of the module that the sheet names

hvalue find_here(const xcontext& c, const tool::string& name) {
    // A global that does not exist is no error here, since the module may still have it. The
    // pending exception is taken from the engine and freed, or it would surface in some later
    // call.
    try {
        return xcontext::is_path(name) ? c.global(name.to_slice()) : hvalue();
    } catch (const exec_exception&) {
        JS_FreeValue(c, JS_GetException(c));
        return {};
    }
}

// A global of the page wins over the module's export. Without a module the result may be undefined
// or no function, which callers test for; with one, a missing export throws. `kind` only goes into
// that message.
hvalue find_function(const xcontext& c, const tool::string& name, const tool::string& module, const char* kind) {
    hvalue found = find_here(c, name);
    if (found.is_defined() || module.is_empty()) return found;
    const html::document* in = c.document();
    // The right to load is asked before the import, since importing a module already runs it.
    if (in && !html::may_bring_programs(*in, in->resolve_url(module)))
        throw om::type_error("Styles take no scripts from another place: '" + module + "'");
    const hvalue exports = import_module(c, module);
    if (JS_IsObject(exports.get())) found = c.get(exports.get(), name.c_str());
    if (!JS_IsFunction(c, found.get()))
        throw om::type_error("Cannot find export '" + name + "'" + kind + " in module '" + module + "'");
    return found;
}

// ---- Classes

void leave_class(context& page, element& e, binding& b) {
    // The exchange both clears the name and tells whether there was a class to end; without one
    // the element is left alone.
    if (std::exchange(b.class_given, {}).is_empty()) return;
    end_class(page, e);
    take_class(page, e);
}

void apply_class(context& page, element& e, binding& b, const html::style& s) {
    const tool::string wanted = names_class(s) ? s.interaction->prototype_name : tool::string();
    // Most changes of style leave the class as it is, and end here without touching the object.
    if (wanted == b.class_given) return;
    // The former class goes before the new one is looked for. If the search fails, the element has
    // no class from styles, and class_given is empty.
    leave_class(page, e, b);
    if (wanted.is_empty()) return;
    const hvalue its_class = find_function(page, wanted, s.interaction->prototype_url, " class/function");
    if (!JS_IsFunction(page, its_class.get())) return;  // a script may still define it
    const hvalue prototype = page.get(its_class.get(), name::prototype);
    const hvalue now(JS_GetPrototype(page, hvalue(wrap_node(page, &e)).get()));
    // The object may already be of this class, having got it when it was wrapped; then it is not
    // given a second time, and just the name is recorded.
    if (JS_VALUE_GET_PTR(prototype.get()) != JS_VALUE_GET_PTR(now.get())) give_class(page, e, its_class.get());
    b.class_given = wanted;
    if (html::view* v = e.view()) v->request_full_relayout(e);
    mount_by_style(page, e);
}

// ---- Aspects

void apply_aspects(context& page, element& e, binding& b, const tool::array<aspect_item>& wanted) {
    // Two passes: first the functions of new items are called, then those that the style has
    // dropped are detached. An item with other parameters or another url may count as a new one,
    // by the comparison of aspect_item.
    constexpr char kind[] = "";
    auto call = [&](JSValueConst function, const aspect_item& item) {
        page.call(function, hvalue(wrap_node(page, &e)).get(), {hvalue(value_to_js(page, item.parameters))});
    };
    for (const aspect_item& item : wanted) {
        // Asked in each turn, since the function called in the turn before may have closed the
        // page.
        if (page.is_closed() || b.aspects.contains(item)) continue;
        reported(page, [&] {
            const hvalue function = find_function(page, item.name, item.url, kind);
            if (!JS_IsFunction(page, function.get())) return;
            // Recorded before the call: a function that throws is not called again at each change
            // of style. One that is not found is not recorded, and so is looked for again.
            b.aspects.push(item);
            call(function.get(), item);
        });
    }
    // Goes over a copy, since the loop removes items from b.aspects.
    for (const aspect_item& item : tool::array<aspect_item>(b.aspects)) {
        if (page.is_closed() || wanted.contains(item)) continue;
        reported(page, [&] {
            const hvalue function = find_function(page, item.name, item.url, kind);
            // Removed before `detached` runs, so that a failure in it does not bring a second
            // call. If the lookup itself throws, the item stays for the next time.
            b.aspects.remove_if([&](const aspect_item& one) { return one == item; });
            const hvalue detached = JS_IsObject(function.get()) ? page.get(function.get(), name::detached) : hvalue();
            if (JS_IsFunction(page, detached.get())) call(detached.get(), item);
        });
    }
}

void apply(context& page, element& e) {
    const tool::handle<html::view> v = e.view();
    if (!v || !e.is_connected()) return;
    // used_style is called for its effect, then the handle is taken. It keeps this style alive
    // while the scripts below may give the element another.
    const tool::handle<const html::style> s = (e.used_style(*v), e.used_style_handle());
    tool::handle<binding> b = find_binding(e);
    if (!b) {
        // No record is made where nothing is asked. With a record the work goes on even if the
        // style is now empty, since something may have to be taken back.
        if (!names_class(*s) && !s->aspect) return;
        b = new binding;
        e.extras().resources.push(b);
    }
    // The class comes first, so that the aspects' functions get an object that already has its
    // members.
    reported(page, [&] { apply_class(page, e, *b, *s); });
    if (!page.is_closed()) apply_aspects(page, e, *b, s->aspect ? s->aspect->items : tool::array<aspect_item>());
}

// One look through the rules of the sheets spares most pages the walk over their elements.
bool names_scripts(const html::style_bag& sheets) {
    return std::ranges::any_of(sheets.rules(), [](const tool::handle<html::style_def>& rule) {
        return std::ranges::any_of(rule->declarations->declarations, [](const html::declaration& d) {
            return d.property == int(html::css_property_id::prototype) ||
                   d.property == int(html::css_property_id::aspect);
        });
    });
}

}  // namespace

// The style before counts too: a class or an aspect that is gone has to be taken back.
bool style_bound_scripts::concern(const html::style& now, const html::style& before) {
    return names_class(now) || names_class(before) || now.aspect || before.aspect;
}

void style_bound_scripts::style_changed(context& page, element& e) {
    // What is made for layout and painting, as the number of a list item, has no object but that of its owner.
    if (e.is_made_for_layout() || html::is_edited_markup(e)) return;
    // An element may stand here twice; the second time its binding already agrees with the style.
    // Only the first entry posts the work, which then serves those that follow, and the posted
    // call holds the context until it has run.
    waiting_.emplace_back(&e);
    if (waiting_.size() == 1 && page.view())
        page.view()->post([keep = tool::handle<context>(&page)] { apply_waiting(*keep); });
}

void style_bound_scripts::apply_waiting(context& page) {
    // The list is taken out first: scripts that run here may change styles, which fill a new list
    // and post again. Once the page is closed, the rest is dropped.
    for (const tool::handle<element>& e : std::exchange(page.parts().style_bound.waiting_, {})) {
        if (page.is_closed()) return;
        apply(page, *e);
    }
}

// Each style that names a class or an aspect comes through `style_changed`.
void style_bound_scripts::apply_to_page(context& page) {
    const tool::handle<html::document> root = page.document();
    if (!root || !root->view() || !names_scripts(root->styles())) return;
    // The walk asks for styles just to have them computed; what they name gathers in the waiting
    // list, and is applied right after.
    html::element_walker walk(*root);
    while (element* e = walk.next()) e->used_style(*root->view());
    apply_waiting(page);
}

}  // namespace qjs
