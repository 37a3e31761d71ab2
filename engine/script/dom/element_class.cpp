// The class of elements: how they are made, and the properties that an element has by its behaviors and animations.
#include "dom/element_extras.h"
#include "foundation/text_convert.h"
#include "script/asset_class.h"
#include "script/collections/attribute_list.h"
#include "script/collections/class_list.h"
#include "script/components/element_building.h"
#include "script/dom/element_hooks.h"
#include "script/dom/element_members.h"
#include "script/dom/element_upgrade.h"
#include "script/dom/new_nodes.h"
#include "script/dom/node_classes.h"
#include "script/dom/wrapper_cache.h"
#include "script/object_properties.h"
#include "script/script_runtime.h"
#include "script/state/element_state_class.h"
#include "script/style/element_style.h"
#include "script/value_conversion.h"
#include "style/animation/animation.h"
#include "view/events/event_table.h"
#include "view/popups/popups.h"
#include "view/view.h"

namespace qjs {

namespace {

using html::element;

tool::string description(element& e) { return e.debug_name(); }

// The document only says in whose page the element is to stand, which its place in the tree tells.
tool::handle<element> create(const xcontext& c, JSValueConst definition, std::optional<html::document*>) {
    if (JS_IsString(definition)) return new_element(to_string(c, definition));
    node_list made;
    if (virtual_node::is_one(c, definition)) build(c, definition, nullptr, made);
    const auto first = std::ranges::find_if(made, [](const auto& node) { return node->is_element(); });
    return first == made.end() ? nullptr : (*first)->as_element();
}

// ---- Properties that no script has set

element* element_of(JSValueConst object) { return find_native<element>(native_in(object)); }

// Whether the name may belong to a behavior at all: this is asked at nearly every access to a member.
bool may_be_given(JSContext* c, const element& e, JSAtom name) {
    const html::element_extras* extras = e.extras_if_any();
    if (e.behaviors() || (extras && extras->animations)) return true;
    if (e.has_style()) return false;
    // Its style may have behaviors; but the members of the class are no names of theirs.
    return JS_HasProperty(c, hvalue(JS_GetClassProto(c, element_class.id)).get(), name) <= 0;
}

// Behaviors with a passport come first, then what moves the element, which is there for as long as it does.
std::optional<fom_asset_t*> find_asset(JSContext* c, element& e, JSAtom name) {
    if (name == runtime::of(c)[name::window]) {
        html::view* const v = e.view();
        if (html::popup* shown = v ? v->popups().find(e) : nullptr) return shown;
    }
    if (!may_be_given(c, e, name)) return {};
    const tool::handle<element> keep(&e);
    if (html::view* const v = e.view()) e.used_style(*v);
    if (html::ctl* control = find_behavior(c, e.behaviors(), name)) return control->as_asset();
    if (!e.animations()) return {};
    const tool::string wanted = atom_text(c, name);
    for (tool::handle<html::animation> one = e.animations(); one; one = one->next) {
        if (one->name() == wanted.view()) return one->as_asset();
    }
    return {};
}

int get_own_property(JSContext* c, JSPropertyDescriptor* out, JSValueConst object, JSAtom name) {
    element* const e = element_of(object);
    const std::optional<fom_asset_t*> found = e ? find_asset(c, *e, name) : std::nullopt;
    if (!found) return 0;
    if (out) *out = {listed, wrap_asset(c, *found), JS_UNDEFINED, JS_UNDEFINED};
    return out && JS_IsException(out->value) ? -1 : 1;
}

int define_own_property(JSContext* context, JSValueConst object, JSAtom name, JSValueConst, JSValueConst, JSValueConst,
                        int) {
    if (element* e = element_of(object)) note_hook(context, *e, name);
    return ordinary;
}

// Every element can hear of every event.
int has_property(JSContext* context, JSValueConst, JSAtom name) {
    const tool::string text = atom_text(context, name);
    const bool is_handler = text.length() > 2 && text.view().starts_with("on") &&
                            html::find_event_name(tool::utf8::to_wide_string(text.to_slice().skip(2)));
    return is_handler ? 1 : ordinary;
}

// ---- Tables

constinit const auto element_members = members(getter<description>(symbol_tag, listed));
constinit const auto element_statics = functions(method<create>("create", 2));

}  // namespace

constinit const JSClassExoticMethods element_hooks{
    .get_own_property = get_own_property, .define_own_property = define_own_property, .has_property = has_property};

constinit const script_class element_class{.name = "Element",
                                           .holds = holds<html::node>,
                                           .constructor = element_constructor,
                                           .parent = &node_class,
                                           .members = element_members,
                                           .statics = element_statics,
                                           .to_value = node_to_value,
                                           .mark = mark_nodes_below,
                                           .finalizer = finalize_node,
                                           .exotic = &element_hooks};

void declare_element_class(JSContext* context) {
    declare(context, element_class);
    hvalue prototype(JS_GetClassProto(context, element_class.id));
    for (const member_rows* group :
         {&markup_and_text_members, &attribute_members, &navigation_members, &tree_change_members, &query_members,
          &content_members, &component_members, &context_members, &listener_members, &command_members, &style_members,
          &state_members, &geometry_members, &box_members, &scrolling_members, &animation_members, &popup_members,
          &selection_members})
        install(context, prototype.get(), *group);
    // Scripts put functions in their place.
    for (const char* painter : {"paintBackground", "paintContent", "paintForeground", "paintOutline"})
        JS_DefinePropertyValueStr(context, prototype.get(), painter, JS_NULL, hidden);
    declare(context, class_list_class);
    declare(context, attribute_list_class);
    declare(context, element_style_class);
    declare(context, element_state_class);
    install(context, hvalue(JS_GetClassProto(context, element_state_class.id)).get(), state_geometry_members);
}

}  // namespace qjs
