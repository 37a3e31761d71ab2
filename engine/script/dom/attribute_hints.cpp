#include "script/dom/attribute_hints.h"

#include "foundation/process_names.h"
#include "foundation/text_format.h"
#include "script/context_parts.h"
#include "script/script_runtime.h"

namespace qjs {

namespace {

struct hint {
    const char *property, *attribute;
};
constexpr hint hints[] = {
    {"accept", "accept"},     {"action", "action"},
    {"alt", "alt"},           {"colSpan", "colspan"},
    {"cols", "cols"},         {"contentEditable", "contenteditable"},
    {"dir", "dir"},           {"draggable", "draggable"},
    {"href", "href"},         {"htmlFor", "for"},
    {"max", "max"},           {"maxLength", "maxlength"},
    {"method", "method"},     {"min", "min"},
    {"multiple", "multiple"}, {"open", "open"},
    {"pattern", "pattern"},   {"placeholder", "placeholder"},
    {"readOnly", "readonly"}, {"rel", "rel"},
    {"required", "required"}, {"rowSpan", "rowspan"},
    {"rows", "rows"},         {"step", "step"},
    {"tabIndex", "tabindex"}, {"target", "target"},
    {"title", "title"},       {"type", "type"},
};
static_assert(std::size(hints) <= 32);

}  // namespace

void hint_at_attribute(const xcontext& c, JSValueConst element, JSAtom name) {
    static const auto names = [] {
        std::array<int, std::size(hints)> all;
        std::ranges::transform(hints, all.begin(), [](const hint& h) { return tool::process_name(h.property); });
        return all;
    }();
    const auto found = std::ranges::find_if(names, [&](int n) { return c.runtime().atom_of(c, n) == name; });
    if (found == names.end()) return;
    const hint& h = hints[found - names.begin()];
    uint32_t& given = c.page().parts().given_hints;
    const uint32_t own = 1u << (&h - hints);
    // Objects of a page's own classes have properties as they like.
    const hvalue prototype(JS_GetPrototype(c, element)), plain(JS_GetClassProto(c, script_class_of(element)));
    if (given & own || JS_VALUE_GET_PTR(prototype.get()) != JS_VALUE_GET_PTR(plain.get())) return;
    given |= own;
    c.print(html::debug_severity::ignored,
            tool::wformat("\"%s\" is no property of elements: it changes nothing. setAttribute(\"%s\", value) does.\n",
                          h.property, h.attribute));
}

}  // namespace qjs
