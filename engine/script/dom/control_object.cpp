#include "script/dom/control_object.h"

#include "foundation/text_convert.h"
#include "script/context_parts.h"
#include "script/dom/wrapper_cache.h"
#include "script/value_conversion.h"
#include "view/events/script_members.h"
#include "view/view.h"

namespace qjs {

namespace {

using html::script_member, html::script_members;

struct control_access {
    tool::weak_handle<html::element> element;
    tool::handle<html::ctl> control;
};

// What scripts do with a control that is still there.
template <class Action>
auto use(const control_access& access, Action&& act)
    -> decltype(act(*access.control, *access.element.lock()->view(), *access.element.lock())) {
    const tool::handle<html::element> e = access.element.lock();
    const tool::handle<html::view> v = e ? e->view() : nullptr;
    if (!v || access.control->has_left) return {};
    return act(*access.control, *v, *e);
}

// ---- The functions of a member. They know the address of its row, and work for controls that have this row.

enum action : int { call_method, get_property, set_property };

const script_member& row_for(const html::ctl& control, JSContext* c, JSValueConst address) {
    int64_t row = 0;
    JS_ToInt64(c, &row, address);
    const auto* member = reinterpret_cast<const script_member*>(row);
    const script_members* own = control.members();
    if (!own || member < own->rows.begin() || member >= own->rows.end())
        throw om::type_error("the object is of another class");
    return *member;
}

JSValue run_member(JSContext* context, JSValueConst self, int count, JSValueConst* arguments, int what,
                   JSValueConst* row) {
    return guarded(context, [&]() -> JSValue {
        const tool::value answer =
            use(unwrap<control_access>(self), [&](html::ctl& control, html::view& v, html::element& e) {
                const script_member& member = row_for(control, context, row[0]);
                tool::array<tool::value> values;
                for (int i = 0; i < count; ++i) values.push(js_to_value(context, arguments[i]));
                if (what == call_method) return member.call(control, v, e, values);
                if (what == get_property) return member.get(control, v, e);
                member.set(control, v, e, values.at(0));
                return tool::value();
            });
        return value_to_js(context, answer);
    });
}

hvalue function_for(JSContext* c, const script_member& row, action what) {
    hvalue address(JS_NewInt64(c, int64_t(reinterpret_cast<intptr_t>(&row))));
    JSValue data = address.get();
    return hvalue(JS_NewCFunctionData(c, run_member, what == set_property, what, 1, &data));
}

// ---- Items by number

tool::value item_at(const control_access& access, int index) {
    return use(access, [&](html::ctl& control, html::view& v, html::element& e) {
        return control.members()->by_number.get(control, v, e, index);
    });
}

int get_own_item(JSContext* context, JSPropertyDescriptor* out, JSValueConst self, JSAtom name) {
    const int index = script_index_of(name);
    const control_access* access = index < 0 ? nullptr : find_native<control_access>(native_in(self));
    const tool::value item = access ? item_at(*access, index) : tool::value();
    if (item.is_defined() && out) *out = {listed, value_to_js(context, item), JS_UNDEFINED, JS_UNDEFINED};
    return item.is_defined();
}

int define_own_item(JSContext* context, JSValueConst self, JSAtom name, JSValueConst value, JSValueConst getter,
                    JSValueConst setter, int flags) {
    const int index = script_index_of(name);
    const control_access* access = index < 0 ? nullptr : find_native<control_access>(native_in(self));
    if (!access) return JS_DefineProperty(context, self, name, value, getter, setter, flags | JS_PROP_NO_EXOTIC);
    use(*access, [&](html::ctl& control, html::view& v, html::element& e) {
        control.members()->by_number.set(control, v, e, index, js_to_value(context, value));
        return true;
    });
    return true;
}

// Those that are there when the loop begins.
hvalue iterate_items(const xcontext& c, control_access& access) {
    tool::value all = tool::value::make_array();
    for (int i = 0;; ++i) {
        tool::value item = item_at(access, i);
        if (!item.is_defined()) break;
        all.append(std::move(item));
    }
    const hvalue list(value_to_js(c, all)), values = c.get(list.get(), "values");
    return hvalue(JS_Call(c, values.get(), list.get(), 0, nullptr));
}

constinit const JSClassExoticMethods item_hooks{.get_own_property = get_own_item,
                                                .define_own_property = define_own_item};
constinit const auto item_members = members(method<iterate_items>(symbol_iterator, 0));
constinit const script_class control_class{.name = "Control", .published_on = nullptr, .holds = holds<control_access>};
constinit const script_class item_control_class{
    .name = "Control", .published_on = nullptr, .holds = holds<control_access>, .exotic = &item_hooks};

// ---- One prototype for each class of controls, made when a page first meets one

hvalue make_prototype(const xcontext& c, const script_members& all) {
    hvalue prototype(JS_NewObject(c));
    if (all.by_number.get) install(c, prototype.get(), item_members);
    for (const script_member& row : all.rows) {
        const hatom name(JS_NewAtomLen(c, row.name.data(), row.name.size()));
        if (row.call) {
            JS_DefinePropertyValue(c, prototype.get(), name, function_for(c, row, call_method).release(), hidden);
            continue;
        }
        JSValue setter = row.set ? function_for(c, row, set_property).release() : JS_UNDEFINED;
        JS_DefinePropertyGetSet(c, prototype.get(), name, function_for(c, row, get_property).release(), setter,
                                JS_PROP_CONFIGURABLE | JS_PROP_ENUMERABLE);
    }
    return prototype;
}

}  // namespace

void declare_controls(JSContext* c) {
    declare(c, control_class);
    declare(c, item_control_class);
}

html::ctl* find_control(const html::element& e, std::string_view class_name) {
    for (html::ctl* one = e.behaviors(); one; one = one->next.get()) {
        const script_members* members = one->members();
        if (members && members->class_name == class_name) return one;
    }
    return nullptr;
}

JSValue control_object(const xcontext& c, html::element& e, html::ctl& control) {
    return guarded(c, [&] {
        hvalue& prototype = c.page().parts().control_prototypes[control.members()];
        if (!prototype.is_defined()) prototype = make_prototype(c, *control.members());
        const script_class& own = control.members()->by_number.get ? item_control_class : control_class;
        hvalue made(new_object(c, own, stored_form(control_access{&e, &control})));
        if (JS_SetPrototype(c, made.get(), prototype.get()) < 0) throw exec_exception();
        return made.release();
    });
}

}  // namespace qjs
