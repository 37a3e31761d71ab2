// What hosts find at an element that draws through WebGL: the members that scripts have, by the same names.
#include "script/document_context.h"
#include "script/value_conversion.h"
#include "script/webgl/method_table.h"
#include "script/webgl/webgl_element.h"

namespace qjs {

namespace {

// One function is compiled for each possible row, so the number must be fixed beforehand. Methods
// beyond it are left out of the list.
constexpr size_t most_methods = 200;

// Collected once, in the order of the groups. The position in this list is the Row of call_row, so
// it must stay the same for as long as passports are in use.
const std::vector<const member*>& methods() {
    static const std::vector<const member*> all = [] {
        std::vector<const member*> found;
        for (const member_rows* group :
             {&webgl_drawing_members, &webgl_buffer_members, &webgl_attribute_members, &webgl_program_members,
              &webgl_uniform_members, &webgl_texture_members, &webgl_framebuffer_members,
              &webgl_transform_feedback_members, &webgl_query_members, &webgl_extension_members}) {
            for (const member& row : group->members) {
                // Takes functions only; properties with getters are added by hand in make_rows().
                if (row.def_type == JS_DEF_CFUNC && found.size() < most_methods) found.push_back(&row);
            }
        }
        return found;
    }();
    return all;
}

webgl_element* element_of(fom_asset_t* asset) { return tool::as<webgl_element>(html::ctl::from(asset)); }

// Passports know functions without data: there is one for each row.
template <size_t Row>
fenlow_bool call_row(fom_asset_t* asset, uint32_t count, const fenlow_value* given, fenlow_value* out) {
    return tool::answer_member(out, [&]() -> tool::value {
        webgl_element* e = element_of(asset);
        if (!e) return {};
        // The host's values are viewed as tool::value in place, without a copy, which needs both
        // types to have the same layout.
        return e->call(methods()[Row]->name, {reinterpret_cast<const tool::value*>(given), count});
    });
}
// Expands to call_row<0>, call_row<1> and so on, so that entry i of the array calls method i.
template <size_t... Rows>
constexpr std::array<fom_method, sizeof...(Rows)> calls_of(std::index_sequence<Rows...>) {
    return {call_row<Rows>...};
}

fenlow_bool get_canvas(fom_asset_t* asset, fenlow_value* out) {
    return tool::answer_member(out, [&] { return element_of(asset)->read("canvas"); });
}
fenlow_bool get_width(fom_asset_t* asset, fenlow_value* out) {
    return tool::answer_member(out, [&] { return element_of(asset)->read("drawingBufferWidth"); });
}
fenlow_bool get_height(fom_asset_t* asset, fenlow_value* out) {
    return tool::answer_member(out, [&] { return element_of(asset)->read("drawingBufferHeight"); });
}

// Pairs each method with the compiled function of the same index; the list is never longer than
// most_methods, so the index stays within the array. After the methods come three properties with
// getters but no setters, then the constants as plain numbers.
std::vector<tool::asset_member> make_rows() {
    static constexpr auto calls = calls_of(std::make_index_sequence<most_methods>());
    std::vector<tool::asset_member> rows;
    for (size_t i = 0; i < methods().size(); ++i)
        rows.push_back({.name = methods()[i]->name, .call = calls[i], .parameters = methods()[i]->u.func.length});
    rows.push_back({.name = "canvas", .get = get_canvas});
    rows.push_back({.name = "drawingBufferWidth", .get = get_width});
    rows.push_back({.name = "drawingBufferHeight", .get = get_height});
    for (const member& row : webgl_constants.members) rows.push_back({.name = row.name, .number = row.u.i32});
    return rows;
}

}  // namespace

const fom_passport_t* webgl_element::passport() {
    // Both are static because the member table refers to the rows by pointer; they are built on
    // the first call and shared by all elements.
    static const std::vector<tool::asset_member> rows = make_rows();
    static const tool::asset_members all{
        .class_name = "WebGL", .rows = {rows.data(), rows.size()}, .flags = FOM_EXTENSIBLE};
    return tool::passport_of(all);
}

// On the object that scripts get, too.
template <class Work>
tool::value webgl_element::on_context(Work&& work) {
    // The element is held by a strong handle during the work. An element that has gone, or has no
    // view, document or script context, gives an empty value.
    const tool::handle<html::element> e = element_.lock();
    html::view* v = e ? e->view() : nullptr;
    context* page = v && e->get_document() ? context::of(*e->get_document()) : nullptr;
    if (!page) return {};
    script_call_scope scope(v);
    const hvalue object(value_to_js(*page, context_value(*v, *e)));
    try {
        // A script exception is turned into a value here, so that it doesn't pass through the
        // host's call as a C++ exception.
        return js_to_value(*page, work(*page, object).get());
    } catch (const exec_exception&) {
        return js_to_value(*page, JS_EXCEPTION);
    }
}

// Looks the method up by name on the script object, so a host gets what a script would get,
// including a method that the page has replaced. The converted arguments are owned by the vector
// until the call is over.
tool::value webgl_element::call(const char* method, tool::slice<tool::value> arguments) {
    return on_context([&](const xcontext& c, const hvalue& object) {
        std::vector<hvalue> given;
        for (const tool::value& v : arguments) given.push_back(hvalue(value_to_js(c, v)));
        return c.call(c.get(object.get(), method).get(), object.get(), given);
    });
}
tool::value webgl_element::read(const char* property) {
    return on_context([&](const xcontext& c, const hvalue& object) { return c.get(object.get(), property); });
}

}  // namespace qjs
