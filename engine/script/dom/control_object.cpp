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
        const control_access access = unwrap<control_access>(self);
        const script_member& member = row_for(*access.control, context, row[0]);
        const tool::handle<html::element> e = access.element.lock();
        const tool::handle<html::view> v = e ? e->view() : nullptr;
        if (!v || access.control->has_left) return JS_UNDEFINED;
        tool::array<tool::value> values;
        for (int i = 0; i < count; ++i) values.push(js_to_value(context, arguments[i]));
        tool::value answer;
        if (what == call_method)
            answer = member.call(*access.control, *v, *e, values);
        else if (what == get_property)
            answer = member.get(*access.control, *v, *e);
        else
            member.set(*access.control, *v, *e, values.at(0));
        return value_to_js(context, answer);
    });
}

hvalue function_for(JSContext* c, const script_member& row, action what) {
    hvalue address(JS_NewInt64(c, int64_t(reinterpret_cast<intptr_t>(&row))));
    JSValue data = address.get();
    return hvalue(JS_NewCFunctionData(c, run_member, what == set_property, what, 1, &data));
}

// ---- One prototype for each class of controls, made when a page first meets one

hvalue make_prototype(const xcontext& c, const script_members& all) {
    hvalue prototype(JS_NewObject(c));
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

constinit const script_class control_class{.name = "Control", .published_on = nullptr, .holds = holds<control_access>};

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
        hvalue made(wrap(c, control_access{&e, &control}));
        if (JS_SetPrototype(c, made.get(), prototype.get()) < 0) throw exec_exception();
        return made.release();
    });
}

}  // namespace qjs
