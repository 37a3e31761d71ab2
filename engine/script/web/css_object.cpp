// CSS.supports("display", "flex"), and style sets that scripts write: CSS.set`:root { color: red }`.
#include "css/css_parser.h"
#include "foundation/text_convert.h"
#include "script/document_context.h"
#include "script/dom/wrapper_cache.h"
#include "script/style/computed_style.h"
#include "script/web/web_objects.h"

namespace qjs {

namespace {

bool supports(const xcontext& c, tool::ustring property, tool::ustring value) {
    html::document* page = c.document();
    const tool::ustring condition = value.is_empty() ? property : u"(" + property + u":" + value + u")";
    return page && html::supports_condition(*page, condition);
}

// Whether a text between two others could bring a declaration of its own, or name the property of one.
bool may_declare(tool::wchars before, tool::wchars text, tool::wchars behind) {
    constexpr size_t none = std::u16string_view::npos;
    const size_t last = before.view().find_last_of(u":;{}");
    if (last != none && before.view()[last] == ':') return text.view().find_first_of(u";{}") != none;
    return text.view().find_first_of(u":;{}") != none || behind.trim().starts_with(u":");
}

// The tag of a template: literal texts with the values between them, which may be anybody's. So may be the texts of a
// mere list.
tool::handle<html::style_bag> parse_set(const xcontext& c, JSValueConst literals, rest<tool::ustring> values) {
    html::document* page = c.document();
    if (!page) return nullptr;
    const hvalue as_written(script_own_value(c, literals, hatom(c, JS_NewAtom(c, "raw"))));
    bool is_anybodys = !JS_IsObject(as_written.get());
    tool::ustring all;
    for (int i = 0, count = length_of_array(c, literals); i < count; ++i) {
        const tool::ustring text = to_wstring(c, item_of_array(c, literals, i).get());
        if (i && size_t(i) <= values.size()) {
            is_anybodys |= may_declare(all, values[size_t(i) - 1], text);
            all += values[size_t(i) - 1];
        }
        all += text;
    }
    const hatom file(c, JS_GetScriptOrModuleName(c, 1));
    const tool::string base =
        file == JS_ATOM_NULL ? page->url().source : to_string(c, hvalue(JS_AtomToString(c, file)).get());
    return html::parse_style_set(*page, base, all, is_anybodys);
}

constinit const auto css_functions = functions(method<supports>("supports", 2), method<parse_set>("set", 2));
constinit const auto set_members = members(tag("StyleSet"));
constinit const script_class style_set_class{
    .name = "StyleSet", .published_on = nullptr, .holds = holds<html::style_bag>, .members = set_members};

}  // namespace

void declare_css_object(JSContext* c) {
    declare(c, style_set_class);
    const hvalue global(JS_GetGlobalObject(c));
    const JSValue made = JS_NewObject(c);
    install(c, made, css_functions);
    install(c, made, computed_style_functions);
    JS_DefinePropertyValueStr(c, global.get(), "CSS", made, JS_PROP_CONFIGURABLE);
}

}  // namespace qjs
