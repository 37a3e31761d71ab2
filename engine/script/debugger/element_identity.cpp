// How a debugger names the elements of a page, and what it learns of them.
#include "controls/basic/element_highlighter.h"
#include "dom/page_changes.h"
#include "dom/selector_match.h"
#include "foundation/text_convert.h"
#include "foundation/text_format.h"
#include "script/collections/child_lists.h"
#include "script/debugger/debug_module.h"
#include "script/dom/wrapper_cache.h"
#include "view/view.h"

namespace qjs {

namespace {

using html::element;

// As style sheets write a name or a text, whatever is in it.
tool::ustring escaped(tool::wchars text) {
    // A digit is written as a code only at the very start, which the still empty output shows:
    // "1a" becomes "\31 a", while "a1" stays as it is. The space ends the code, so that a
    // following "a" isn't read as one more hexadecimal digit. Quotes are written as codes too,
    // which keeps a key inside the quotes that path_of() puts around it.
    tool::ustring out;
    for (char16_t c : text) {
        const bool is_plain = c >= 0x80 || c == '-' || c == '_' || tool::uchar::is_letter_or_digit(c);
        const bool is_leading_digit = out.is_empty() && c >= '0' && c <= '9';
        if (is_plain && !is_leading_digit)
            out += c;
        else
            out += tool::wformat("\\%x ", int(c));
    }
    return out;
}

// A selector that leads from the top to the element.
tool::ustring path_of(element& e) {
    // Built from the parent's path, so the recursion is as deep as the tree. A third child with
    // the id "main" adds ">div#main:nth-child(3)", as positions count from 1 and the index from 0.
    // A key takes the place of the position, so such a path still fits after siblings have moved.
    tool::ustring path;
    if (element* parent = e.parent()) path = path_of(*parent) + u">";
    path += tool::utf8::to_wide_string(html::tag::name_of_id(e.tag));
    const tool::ustring &id = e.get_attribute(html::attr::id), &key = e.get_attribute(html::attr::key);
    if (!id.is_empty()) path += u"#" + escaped(id);
    if (!key.is_empty()) return path + u"[key='" + escaped(key) + u"']";
    return e.is_document() ? path : path + tool::wformat(":nth-child(%d)", e.get_element_index() + 1);
}

element* find(const xcontext& c, JSValueConst identity) {
    if (!c.document()) return nullptr;
    if (JS_IsNumber(identity)) return c.document()->find_by_uid(to_int(c, identity));
    if (!JS_IsString(identity)) return nullptr;
    const tool::ustring path = to_wstring(c, identity);
    // The document is an element as well, and path_of() can name it, so it is tested itself before
    // the search among what it contains.
    return html::matches_selectors(*c.document(), path) ? c.document() : c.document()->select_first(path);
}

using given_element = std::optional<element*>;

hvalue children_of(const xcontext& c, given_element e) { return new_element_list(c, e.value_or(nullptr)); }
element* parent_of(std::optional<html::node*> n) { return n.value_or(nullptr) ? (*n)->parent() : nullptr; }

bool highlight(const xcontext& c, given_element e) {
    return c.view() && html::behavior::highlight_element(*c.view(), e.value_or(nullptr));
}
element* highlighted(const xcontext& c) {
    return c.view() ? html::behavior::get_highlighted_element(*c.view()) : nullptr;
}

tool::value styles_of(const xcontext& c, element& e) {
    tool::value all = tool::value::make_map();
    // Both values are worked out for a view, so without one the map stays empty.
    if (!c.view()) return all;
    all.set_item("appliedStyleRules", e.matched_rules_value(*c.view()));
    all.set_item("usedStyleProperties", e.used_style_value(*c.view()));
    return all;
}

// Which frame or window shows the page.
double container(const xcontext& c) {
    // The address serves as the number: that of the frame if there is one, else that of the view,
    // and 0 without either. A double holds whole numbers exactly up to 2^53.
    const html::element* frame = c.document() ? html::frame_of(*c.document()) : nullptr;
    const void* of_page = frame ? static_cast<const void*>(frame) : c.view();
    return double(reinterpret_cast<uintptr_t>(of_page));
}

constinit const auto rows =
    functions(method<find>("getElementByUID", 1), method<children_of>("elementNodes", 1),
              method<parent_of>("nodeParent", 1), method<path_of>("getUIDofElement", 1),
              method<highlight>("highlightElement", 1), method<highlighted>("highlightedElement", 0),
              method<styles_of>("getStyleRulesOfElement", 1), method<container>("containerId", 0));

}  // namespace

constinit const member_rows element_inspection = rows;

}  // namespace qjs
