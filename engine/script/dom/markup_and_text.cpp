// Members of elements that tell who they are, and read and write what they hold as markup or text.
#include "dom/markup.h"
#include "foundation/text_convert.h"
#include "script/components/signals.h"
#include "script/dom/content_element.h"
#include "script/dom/element_hooks.h"
#include "script/dom/element_members.h"
#include "script/dom/markup_insertion.h"
#include "script/dom/wrapper_cache.h"
#include "script/presentation/measured_view.h"
#include "script/value_conversion.h"
#include "view/view.h"

namespace qjs {

namespace {

using html::element;

tool::string tag_name(element& e) { return html::tag::name_of_id(e.tag); }
tool::string upper_tag_name(element& e) {
    tool::string name = tag_name(e);
    // Works in place and changes ASCII letters only, up to the terminating zero: "my-tag" becomes
    // "MY-TAG".
    for (char* c = name.mutable_chars(); *c; ++c) {
        if (*c >= 'a' && *c <= 'z') *c = char(*c - 'a' + 'A');
    }
    return name;
}
int uid(element& e) { return e.uid(); }
// A negative index is shown as 0, so scripts can't tell it from the first place.
int element_index(element& e) { return std::max(0, e.get_element_index()); }
tool::ustring language(element& e) {
    const tool::ustring whole = e.lang();
    return tool::ustring(whole.to_slice().chop('-'));
}

// An element without a content element reads as empty markup.
tool::ustring inner_html(element& e) {
    element* content = content_element_of(e);
    return content ? html::inner_markup(*content) : tool::ustring();
}
void set_inner_html(const xcontext& c, element& e, tool::string markup) {
    keeper_of(c).let_go_of_many(c);
    insert_markup(c, changeable_content_of(e), html::markup_place::content, markup);
}

tool::ustring outer_html(element& e) { return html::outer_markup(e); }
// Replaces the element itself, so unlike innerHTML it needs a parent: insert_markup throws for an
// element that has none.
void set_outer_html(const xcontext& c, element& e, tool::string markup) {
    insert_markup(c, e, html::markup_place::replacement, markup);
}

tool::ustring inner_text(element& e) { return e.get_text_content(); }
void set_inner_text(const xcontext& c, element& e, JSValueConst given) {
    // Null and undefined empty the element. Converted like other values, they would show as the
    // words "null" and "undefined".
    const bool is_nothing = JS_IsNull(given) || JS_IsUndefined(given);
    // Converted before the element is touched, because an object's toString may run script or
    // throw; the old text then still stands.
    const tool::ustring text = is_nothing ? tool::ustring() : to_wstring(c, given);
    changeable_content_of(e).set_text(text, view_around(c, e));
}

// Undefined where nothing has a value. The classes of scripts find it as super.value.
hvalue value(const xcontext& c, element& e) {
    const native_value_scope native(e);
    tool::value found;
    e.get_value(view_around(c, e), found);
    return hvalue(value_to_js(c, found));
}
void set_value(const xcontext& c, element& e, JSValueConst given) {
    // Asked before any conversion: a signal is bound to the element by bind_value, and its object
    // never reaches set_value of the element.
    if (signal* shown = find_native<signal>(native_in(given))) return void(bind_value(c, e, shown));
    const native_value_scope native(e);
    e.set_value(view_around(c, e), js_to_value(c, given));
}

constinit const auto rows =
    members(getter<tag_name>("tag", listed), getter<upper_tag_name>("tagName", listed),
            accessor<inner_html, set_inner_html>("innerHTML"), accessor<outer_html, set_outer_html>("outerHTML"),
            getter<uid>("uid"), accessor<inner_text, set_inner_text>("innerText"),
            getter<element_index>("elementIndex", listed), getter<language>("lang", listed),
            accessor<value, set_value>("value", listed));

}  // namespace

// The rows themselves are local to this file; this is the name by which the element class can
// reach them.
constinit const member_rows markup_and_text_members = rows;

bool insert_markup(const xcontext& c, html::element& e, html::markup_place place, const tool::string& markup) {
    using html::markup_place;
    // These three places change the parent's children, and the others change what the element
    // holds.
    const bool is_beside =
        place == markup_place::replacement || place == markup_place::before || place == markup_place::after;
    // Called only for its throw: markup can't go beside an element that has no parent to change.
    // It comes first, so that nothing has changed by then.
    if (is_beside) changeable_parent_of(e);
    // While the element stands in no page, addresses count from that of the script.
    const tool::string base =
        !e.get_document() && c.document() ? c.document()->resolution_url().source : tool::string();
    // The length counts chars, which are one byte each, so it serves as the byte count without
    // conversion.
    const tool::bytes text(reinterpret_cast<const tool::byte*>(markup.begin()), size_t(markup.length()));
    return view_of(c, e).set_element_html(e, text, base, place);
}

}  // namespace qjs
