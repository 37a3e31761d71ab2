#include "script/asset_class.h"

#include "foundation/asset_lookup.h"
#include "foundation/patience.h"
#include "foundation/process_names.h"
#include "script/asset_names.h"
#include "script/context_parts.h"
#include "script/dom/iterators.h"
#include "script/object_properties.h"
#include "script/scalar_conversion.h"
#include "script/script_runtime.h"
#include "script/value_conversion.h"
#include "view/events/behavior.h"

#include <array>
#include <memory>

namespace qjs {

namespace {

using tool::value;

struct asset_access {
    value asset;
    const asset_names* names;  // null without a passport

    fom_asset_t* object() const { return asset.get_asset(); }
    const fom_passport_t* passport() const { return names ? &names->passport : nullptr; }
    tool::string class_name() const {
        return names ? tool::process_name_text(int(names->passport.name) - 1) : tool::string();
    }
};

fenlow_value* lent(value* v) { return reinterpret_cast<fenlow_value*>(v); }
const fenlow_value* lent(const value* v) { return reinterpret_cast<const fenlow_value*>(v); }

// ---- Methods

JSValue run_method(JSContext* context, JSValueConst, int given, JSValueConst* arguments, int index,
                   JSValueConst* bound) {
    tool::patience::note_call();
    return guarded(context, [&] {
        const asset_access asset = unwrap<asset_access>(bound[0]);
        const fom_method_t& method = asset.passport()->methods[index];
        constexpr uint32_t usual = 16;
        const uint32_t count = std::min(uint32_t(given), method.parameter_count);
        std::array<value, usual> few;
        tool::array<value> many;
        if (count > usual) many.resize(int(count));
        value* const values = count > usual ? many.begin() : few.data();
        for (uint32_t i = 0; i < count; ++i) values[i] = js_to_value(context, arguments[i]);
        value answer;
        if (!method.call(asset.object(), count, lent(values), lent(&answer)))
            throw om::type_error("method " + asset.class_name() + "::" + tool::process_name_text(int(method.name) - 1));
        return value_to_js(context, answer);
    });
}

// It knows its object, so that scripts may pass it on.
JSValue bound_method(JSContext* c, const asset_access& asset, JSValueConst object, uint32_t index) {
    const int length = int(asset.passport()->methods[index].parameter_count);
    return JS_NewCFunctionData(c, run_method, length, int(index), 1, &object);
}

// Made once for each page; its object is `this`.
JSValue direct_method(JSContext* c, tool::script_method_call call, const fom_method_t& method, uint32_t index) {
    hvalue& made = xcontext(c).page().parts().direct_methods[&method];
    if (made.is_empty())
        made = hvalue(JS_NewCFunctionMagic(c, call, tool::process_name_text(int(method.name) - 1).c_str(),
                                           int(method.parameter_count), JS_CFUNC_generic_magic, int(index)));
    return hvalue(made).release();
}

// ---- Properties and items

// Undefined for a symbol, which names no item.
value item_key(JSContext* c, JSAtom name) {
    if (const int index = script_index_of(name); index >= 0) return index;
    const hvalue key(JS_AtomToValue(c, name));
    return JS_IsSymbol(key.get()) ? value() : js_to_value(c, key.get());
}

asset_member_place find_member(JSContext* c, const asset_access& asset, JSAtom name) {
    const fom_passport_t& passport = *asset.passport();
    if (passport.flags & FOM_HAS_LOOKUP) {
        const tool::found_member found = tool::find_member(asset.object(), passport, atom_text(c, name));
        if (found.method) return {asset_member_place::method, uint32_t(found.method - passport.methods)};
        if (found.property) return {asset_member_place::property, uint32_t(found.property - passport.properties)};
    }
    return asset.names->find(name);
}

// The engine keeps the object while a hook runs.
JSValue get_property(JSContext* c, JSValueConst object, JSAtom name, JSValueConst) {
    tool::patience::note_call();
    return guarded(c, [&]() -> JSValue {
        const asset_access& asset = unwrap<asset_access>(object);
        if (!asset.names) {
            const bool is_text = name == runtime::of(c).assets.to_primitive;
            return is_text ? JS_GetProperty(c, hvalue(JS_GetPrototype(c, object)).get(), name) : JS_UNDEFINED;
        }
        const fom_passport_t& passport = *asset.passport();
        const asset_member_place place = find_member(c, asset, name);
        switch (place.what) {
            case asset_member_place::method:
                if (tool::script_method_call direct = asset.names->direct_call(place.index))
                    return direct_method(c, direct, passport.methods[place.index], place.index);
                return bound_method(c, asset, object, place.index);
            case asset_member_place::property: {
                value found;
                const bool is_there = tool::read_property(asset.object(), passport.properties[place.index], found);
                return is_there ? value_to_js(c, found) : JS_UNDEFINED;
            }
            case asset_member_place::iterator:
            case asset_member_place::text: return JS_GetProperty(c, hvalue(JS_GetPrototype(c, object)).get(), name);
            case asset_member_place::nowhere: break;
        }
        if (!passport.get_item) return JS_UNDEFINED;
        const value key = item_key(c, name);
        value found;
        const bool is_there = key.is_defined() && passport.get_item(asset.object(), lent(&key), lent(&found));
        return is_there ? value_to_js(c, found) : JS_UNDEFINED;
    });
}

int has_property(JSContext* c, JSValueConst object, JSAtom name) {
    const asset_access& asset = *find_native<asset_access>(native_in(object));
    return asset.names && find_member(c, asset, name).what != asset_member_place::nowhere;
}

// ---- Lists of members. They name what the passport does, but not the items.

int get_own_property(JSContext* c, JSPropertyDescriptor* out, JSValueConst object, JSAtom name) {
    const asset_access& asset = *find_native<asset_access>(native_in(object));
    const asset_member_place place = asset.names ? find_member(c, asset, name) : asset_member_place();
    const bool is_property = place.what == asset_member_place::property;
    if (!is_property && place.what != asset_member_place::method) return false;
    if (!out) return true;
    *out = {.flags = JS_PROP_ENUMERABLE | JS_PROP_CONFIGURABLE, .getter = JS_UNDEFINED, .setter = JS_UNDEFINED};
    if (is_property) {
        const fom_property_t& property = asset.passport()->properties[place.index];
        if (property.kind == FOM_ACCESSOR && property.is.accessor.set) out->flags |= JS_PROP_WRITABLE;
    }
    out->value = get_property(c, object, name, object);
    if (JS_IsException(out->value)) {  // who only lists names doesn't hear that one has no value now
        hvalue(JS_GetException(c));
        out->value = JS_UNDEFINED;
    }
    return true;
}

int get_own_property_names(JSContext* c, JSPropertyEnum** out, uint32_t* count, JSValueConst object) {
    const asset_access& asset = *find_native<asset_access>(native_in(object));
    static const std::vector<JSAtom> none;
    const std::vector<JSAtom>& names = asset.names ? asset.names->listed() : none;
    *count = uint32_t(names.size());
    *out = static_cast<JSPropertyEnum*>(js_malloc(c, std::max<size_t>(1, names.size()) * sizeof(JSPropertyEnum)));
    if (!*out) return -1;
    for (size_t i = 0; i < names.size(); ++i) (*out)[i] = {.atom = JS_DupAtom(c, names[i])};
    return 0;
}

// ---- Assignments. One that fails is an error for all scripts, strict or not.

bool set_accessor(JSContext* c, const asset_access& asset, const fom_property_t& property, JSValueConst given) {
    const tool::string name = tool::process_name_text(int(property.name) - 1);
    if (property.kind != FOM_ACCESSOR || !property.is.accessor.set) throw om::type_error(name + " is read-only");
    value v = js_to_value(c, given);
    if (property.is.accessor.set(asset.object(), lent(&v))) return true;
    const bool has_reason = v.is_string() && v.units() == value::error;
    throw om::type_error(has_reason ? v.to_string_utf8() : "setting property '" + name + "'");
}

bool assign(JSContext* c, const asset_access& asset, JSAtom name, JSValueConst given) {
    const asset_member_place place = asset.names ? find_member(c, asset, name) : asset_member_place();
    if (place.what == asset_member_place::property)
        return set_accessor(c, asset, asset.passport()->properties[place.index], given);
    if (place.what != asset_member_place::nowhere) throw om::type_error(atom_text(c, name) + " is read-only");
    const value key = item_key(c, name);
    if (asset.names && asset.passport()->set_item && key.is_defined()) {
        const value item = js_to_value(c, given);
        return asset.passport()->set_item(asset.object(), lent(&key), lent(&item));
    }
    if (!asset.names || !(asset.passport()->flags & FOM_EXTENSIBLE)) throw om::type_error("object is not extensible");
    return true;
}

int set_property(JSContext* c, JSValueConst object, JSAtom name, JSValueConst given, JSValueConst, int) {
    tool::patience::note_call();
    try {
        return assign(c, unwrap<asset_access>(object), name, given);
    } catch (...) {
        raise_current(c);
        return -1;
    }
}

constinit const JSClassExoticMethods hooks{.get_own_property = get_own_property,
                                           .get_own_property_names = get_own_property_names,
                                           .has_property = has_property,
                                           .get_property = get_property,
                                           .set_property = set_property};

// ---- What the passport doesn't list

class asset_iterator final : public iterator {
public:
    explicit asset_iterator(const asset_access& asset) : asset_(asset) {}
    JSValue next(call& c) override {
        value item;
        const bool is_there = asset_.passport()->next_item(asset_.object(), lent(&state_), lent(&item));
        return is_there ? next_item(c, value_to_js(c.context, item)) : finished(c);
    }

private:
    const asset_access asset_;
    value state_;
};

tool::handle<iterator> make_iterator(asset_access& asset) {
    if (!asset.names || !asset.passport()->next_item) return nullptr;
    return new asset_iterator(asset);
}

tool::string text(asset_access& asset) {
    return asset.names ? "[asset " + asset.class_name() + "]" : tool::string("[asset]");
}

tool::string type_of(asset_access& asset) { return asset.names ? asset.class_name() : tool::string("Asset"); }

bool instance_of(JSValueConst object, std::optional<tool::string> name) {
    const asset_access* asset = find_native<asset_access>(native_in(object));
    return asset && asset->names && asset->class_name() == name.value_or("");
}

value asset_to_value(JSContext*, JSValueConst object) { return unwrap<asset_access>(object).asset; }

void finalize_asset(JSRuntime* engine, JSValue object) {
    const std::unique_ptr<asset_access> held(static_cast<asset_access*>(script_native_of(object)));
    if (held) runtime::of(engine).end_later(std::move(held->asset));
}

constinit const auto rows = members(method<make_iterator>(symbol_iterator, 0), method<text>("[Symbol.toPrimitive]", 1));
constinit const auto class_functions = functions(method<type_of>("typeOf", 1), method<instance_of>("instanceOf", 2));

constinit const script_class asset_class{.name = "Asset",
                                         .published_flags = hidden,
                                         .holds = holds<asset_access>,
                                         .members = rows,
                                         .statics = class_functions,
                                         .to_value = asset_to_value,
                                         .finalizer = finalize_asset,
                                         .exotic = &hooks};

}  // namespace

JSValue wrap_asset(JSContext* c, fom_asset_t* asset) {
    if (!asset) return JS_NULL;
    return guarded(c, [&] {
        const asset_names* names = runtime::of(c).assets.of(c, asset->isa->get_passport(asset));
        return wrap(c, asset_access{value::make_asset(asset), names});
    });
}

fom_asset_t* asset_in(JSValueConst v) {
    const asset_access* found = find_native<asset_access>(native_in(v));
    return found ? found->object() : nullptr;
}

html::ctl* control_in(native_link link) {
    const asset_access* found = find_native<asset_access>(link);
    return found ? html::ctl::from(found->object()) : nullptr;
}

html::ctl* find_behavior(JSContext* c, html::ctl* first, JSAtom name) {
    html::ctl* found = nullptr;
    html::any_behavior(first, [&](html::ctl& b) {
        const fom_passport_t* passport = b.passport();
        return passport && runtime::of(c).atom_of(c, int(passport->name) - 1) == name && (found = &b);
    });
    return found;
}

void declare_asset_class(JSContext* c) {
    asset_name_tables& tables = runtime::of(c).assets;
    if (!tables.iterator) {
        const hvalue symbols = xcontext(c).get(hvalue(JS_GetGlobalObject(c)).get(), "Symbol");
        auto atom_of = [&](const char* name) {
            return hatom(c, JS_ValueToAtom(c, xcontext(c).get(symbols.get(), name).get()));
        };
        tables.iterator = atom_of("iterator"), tables.to_primitive = atom_of("toPrimitive");
    }
    declare(c, asset_class);
}

}  // namespace qjs
