#include "api/native_objects.h"

#include "api/elements/node_call.h"
#include "api/values.h"
#include "foundation/asset_lookup.h"
#include "foundation/native_function.h"
#include "foundation/process_names.h"
#include "foundation/text_convert.h"
#include "script/script_runtime.h"
#include "view/events/behavior.h"

namespace api {

namespace {

class bound_method final : public tool::resource_x<bound_method, tool::native_functor_holder> {
public:
    bound_method(fom_asset_t* asset, fom_method call) : asset_(tool::value::make_asset(asset)), call_(call) {}
    tool::value invoke(tool::slice<tool::value> arguments) override {
        tool::value result;
        call_(asset_.get_asset(), uint32_t(arguments.size()), of_host(arguments.data()), of_host(&result));
        return result;
    }

private:
    const tool::value asset_;
    const fom_method call_;
};

const fom_passport_t* passport_of(fom_asset_t* asset) { return asset ? asset->isa->get_passport(asset) : nullptr; }

}  // namespace

tool::value get_member(fom_asset_t* asset, const tool::value& name) {
    const fom_passport_t* passport = passport_of(asset);
    if (!passport) return {};
    const tool::found_member found = tool::find_member(asset, *passport, tool::utf8::from_wchars(name.get_chars()));
    if (found.method) return tool::value::make_resource(new bound_method(asset, found.method->call));
    tool::value answer;
    if (found.property && tool::read_property(asset, *found.property, answer)) return answer;
    tool::value item;
    return passport->get_item && passport->get_item(asset, of_host(&name), of_host(&item)) ? item : tool::value();
}

bool set_member(fom_asset_t* asset, const tool::value& name, const tool::value& given) {
    const fom_passport_t* passport = passport_of(asset);
    if (!passport) return false;
    const tool::found_member found = tool::find_member(asset, *passport, tool::utf8::from_wchars(name.get_chars()));
    if (found.method) return false;
    tool::value copy = given;
    if (found.property && found.property->kind == FOM_ACCESSOR && found.property->is.accessor.set &&
        found.property->is.accessor.set(asset, of_host(&copy)))
        return true;
    return passport->set_item && passport->set_item(asset, of_host(&name), of_host(&given));
}

}  // namespace api

using namespace api;

// ---- Seen by all pages of the thread

namespace {

tool::ustring class_name(const fom_passport_t& passport) {
    return tool::utf8::to_wide_string(tool::process_name_text(int(passport.name) - 1));
}

}  // namespace

fenlow_bool FenlowSetGlobalAssetImp(fom_asset_t* asset) {
    const fom_passport_t* passport = passport_of(asset);
    if (passport) qjs::runtime::variables.set(class_name(*passport), tool::value::make_asset(asset));
    return passport != nullptr;
}

// Another one that has been published under its name since stays.
fenlow_bool FenlowReleaseGlobalAssetImp(fom_asset_t* asset) {
    const fom_passport_t* passport = passport_of(asset);
    if (!passport) return false;
    const tool::ustring name = class_name(*passport);
    const tool::value* published = qjs::runtime::variables.find(name);
    return published && published->get_asset() == asset && qjs::runtime::variables.remove(name);
}

fenlow_result FenlowGetElementAssetImp(fenlow_element* e, uint64_t name, void** out) {
    if (!e) return FENLOW_NULL_HANDLE;
    if (!name || !out) return FENLOW_BAD_PARAMETER;
    auto find = [](html::view& v, html::element& e, uint64_t name, void** out) -> fenlow_result {
        e.used_style(v);  // brings the behaviors
        const bool is_found = html::any_behavior(e.behaviors(), [&](html::ctl& b) {
            const fom_passport_t* passport = b.passport();
            return passport && passport->name == name && (*out = b.as_asset());
        });
        return is_found ? FENLOW_OK : FENLOW_FAILED;
    };
    return call_element(lateness::forbidden, find, e, name, out);
}
