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

// The tag of a template: literal texts with the values between them.
tool::handle<html::style_bag> parse_set(const xcontext& c, tool::array<tool::ustring> texts,
                                        rest<tool::ustring> values) {
    html::document* page = c.document();
    if (!page) return nullptr;
    tool::ustring all;
    for (int i = 0; i < texts.size(); ++i) {
        all += texts[i];
        if (size_t(i) < values.size()) all += values[size_t(i)];
    }
    const hatom file(JS_GetScriptOrModuleName(c, 1));
    const tool::string base =
        file == JS_ATOM_NULL ? page->url().source : to_string(c, hvalue(JS_AtomToString(c, file)).get());
    tool::handle<html::style_bag> made = html::parse_style_set(*page, base, all);
    if (made) made->is_strangers = c.page().is_strangers();
    return made;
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
