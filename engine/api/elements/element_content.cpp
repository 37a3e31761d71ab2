// Markup, texts, attributes and styles of an element.
#include "api/elements/node_call.h"
#include "css/css_parser.h"
#include "css/property_registry.h"
#include "css/said_values.h"
#include "dom/document.h"
#include "dom/markup.h"
#include "foundation/text_convert.h"
#include "style/declared_properties.h"
#include "style/evaluation_context.h"

using namespace api;
using html::element;
using html::view;

namespace {

// The text ends with a null character that the length doesn't count. It belongs to the caller of
// give() and is only sure to last during the call, so receivers must copy it.
void give(const tool::ustring& text, fenlow_wide_text_receiver receiver, void* parameter) {
    receiver(text.c_str(), uint32_t(text.length()), parameter);
}

}  // namespace

fenlow_result FenlowGetElementHtmlCBImp(fenlow_element* e, fenlow_bool with_itself, fenlow_bytes_receiver receiver,
                                        void* parameter) {
    if (!receiver) return FENLOW_BAD_PARAMETER;
    if (!e) return FENLOW_NULL_HANDLE;
    assert(is_here(own(e)));
    // Converted to UTF-8, so the length handed over counts bytes, not characters.
    const tool::string markup =
        tool::utf8::from_wchars(with_itself ? html::outer_markup(own(e)) : html::inner_markup(own(e)));
    receiver(reinterpret_cast<const uint8_t*>(markup.c_str()), uint32_t(markup.length()), parameter);
    return FENLOW_OK;
}

fenlow_result FenlowGetElementTextCBImp(fenlow_element* e, fenlow_wide_text_receiver receiver, void* parameter) {
    if (!receiver) return FENLOW_BAD_PARAMETER;
    if (!e) return FENLOW_NULL_HANDLE;
    assert(is_here(own(e)));
    give(own(e).get_text_content(), receiver, parameter);
    return FENLOW_OK;
}

// A null text counts as empty whatever its length says. Empty text clears the element rather than
// setting an empty string.
fenlow_result FenlowSetElementTextImp(fenlow_element* e, const char16_t* text, uint32_t length) {
    auto set = [](view& v, element& e, tool::wchars text) -> fenlow_result {
        text.is_empty() ? e.clear(&v) : void(e.set_text(text, &v));
        return FENLOW_OK;
    };
    return call_element(set, e, tool::wchars(text, text ? length : 0));
}

// ---- Attributes

fenlow_result FenlowGetAttributeCountImp(fenlow_element* e, uint32_t* count) {
    if (!count) return FENLOW_BAD_PARAMETER;
    if (!e) return FENLOW_NULL_HANDLE;
    assert(is_here(own(e)));
    *count = uint32_t(own(e).attributes().items().size());
    return FENLOW_OK;
}

namespace {

// Hands the attribute at this place to `receive`.
template <class Receive>
fenlow_result with_attribute(fenlow_element* e, uint32_t index, bool has_receiver, const Receive& receive) {
    // The receiver's presence is passed separately because `receive` is a lambda around it and can
    // be called even when the host's pointer is null. It is checked before the element, so with
    // both missing the host gets the bad parameter.
    if (!has_receiver) return FENLOW_BAD_PARAMETER;
    if (!e) return FENLOW_NULL_HANDLE;
    assert(is_here(own(e)));
    const auto items = own(e).attributes().items();
    // Places run from 0 to one less than the count. They are good only until attributes change, so
    // a host that removes some while counting up will skip others.
    if (index >= items.size()) return FENLOW_BAD_PARAMETER;
    receive(items[index]);
    return FENLOW_OK;
}

}  // namespace

fenlow_result FenlowGetNthAttributeNameCBImp(fenlow_element* e, uint32_t index, fenlow_text_receiver receiver,
                                             void* parameter) {
    return with_attribute(e, index, receiver, [&](const auto& attribute) {
        const tool::string name = html::attr::name_of_id(attribute.id);
        receiver(name.c_str(), uint32_t(name.length()), parameter);
    });
}

fenlow_result FenlowGetNthAttributeValueCBImp(fenlow_element* e, uint32_t index, fenlow_wide_text_receiver receiver,
                                              void* parameter) {
    return with_attribute(e, index, receiver,
                          [&](const auto& attribute) { give(tool::ustring(attribute.value), receiver, parameter); });
}

fenlow_result FenlowGetAttributeByNameCBImp(fenlow_element* e, const char* name, fenlow_wide_text_receiver receiver,
                                            void* parameter) {
    if (!name || !receiver) return FENLOW_BAD_PARAMETER;
    if (!e) return FENLOW_NULL_HANDLE;
    assert(is_here(own(e)));
    const int id = html::attr::find_id(name);
    // A missing attribute is reported without calling the receiver, which keeps it apart from an
    // attribute with an empty value, where the receiver gets a length of 0.
    if (id < 0 || !own(e).has_attribute(id)) return FENLOW_NOT_FOUND;
    give(tool::ustring(own(e).get_attribute(id)), receiver, parameter);
    return FENLOW_OK;
}

fenlow_result FenlowSetAttributeByNameImp(fenlow_element* e, const char* name, const char16_t* value) {
    if (!name) return FENLOW_BAD_PARAMETER;
    if (!e) return FENLOW_NULL_HANDLE;
    // Gets all it needs as parameters, with no captures. `removes` is separate because null and
    // empty text mean different things here: null removes the attribute, an empty string sets it
    // to empty.
    auto set = [](element* e, tool::chars name, tool::wchars value, bool removes) -> fenlow_result {
        const int id = html::attr::id_of_name(name);
        removes ? e->remove_attribute(id, e->view()) : e->set_attribute(id, tool::ustring(value), e->view());
        return FENLOW_OK;
    };
    return call_node(lateness::allowed, set, &own(e), tool::chars(name), tool::wchars(value), !value);
}

fenlow_result FenlowClearAttributesImp(fenlow_element* e) {
    if (!e) return FENLOW_NULL_HANDLE;
    auto clear = [](element* e) -> fenlow_result {
        // Takes the last attribute and reads the list anew in each round, as a removal can set off
        // code that changes it.
        while (!e->attributes().is_empty()) {
            const size_t before = e->attributes().items().size();
            e->remove_attribute(e->attributes().items().back().id, e->view());
            // Each round must leave fewer attributes, or the loop might not end: if there were 3
            // and there are still 3 after a removal, it gives up.
            if (e->attributes().items().size() >= before) return FENLOW_FAILED;  // somebody sets it again
        }
        return FENLOW_OK;
    };
    return call_node(lateness::allowed, clear, &own(e));
}

// ---- Styles

namespace {

// "--name" and "var(name)" name a variable; empty for a property.
tool::chars variable_name(tool::chars name) {
    // Both "--accent" and "var(accent)" give "accent": the first loses two characters, the second
    // keeps 11 - 5 = 6 characters from place 4. A plain name such as "color" gives empty, which
    // callers take as a property.
    if (name.starts_with("--")) return name.skip(2);
    return name.like("var(*)") ? name.sub(4, int(name.length()) - 5).trim() : tool::chars();
}

// Declaring a property with an undefined value takes it out, and `all` is a reference, so the list
// shrinks until it is empty or a call reports no change. The result tells edit_runtime_style()
// whether anything was different, which is why custom properties are checked before they are
// cleared.
bool clear_all(html::style_prop_map& own) {
    bool is_changed = !own.custom_properties.is_empty();
    own.custom_properties.clear();
    for (bool important : {false, true}) {
        const tool::array<html::declaration>& all = important ? own.important_declarations : own.declarations;
        while (!all.is_empty() && own.add_declaration(all[all.size() - 1].property, {}, important)) is_changed = true;
    }
    return is_changed;
}

}  // namespace

fenlow_result FenlowGetStyleAttributeCBImp(fenlow_element* e, const char* name, fenlow_wide_text_receiver receiver,
                                           void* parameter) {
    if (!receiver) return FENLOW_BAD_PARAMETER;
    auto read = [](view& v, element& e, tool::chars name, fenlow_wide_text_receiver receiver,
                   void* parameter) -> fenlow_result {
        // Variables are looked up in the element's context, properties in its used style. If
        // nothing is found the value stays undefined, and the receiver is still called, with empty
        // text.
        tool::value found;
        if (tool::chars variable = variable_name(name); !variable.is_empty()) {
            html::element_context context(e);
            e.get_variable(context, html::attr::id_of_name(variable), found);
        } else {
            found = e.used_style(v).get_property_value(html::css_property::id_of_name(name));
        }
        give(found.is_defined() ? found.to_css_string() : tool::ustring(), receiver, parameter);
        return FENLOW_OK;
    };
    return call_element(lateness::forbidden, read, e, tool::chars(name), receiver, parameter);
}

fenlow_result FenlowSetStyleAttributeImp(fenlow_element* e, const char* name, const char16_t* value) {
    auto clear = [](view& v, element& e) -> fenlow_result { return e.edit_runtime_style(&v, clear_all), FENLOW_OK; };
    // A null name means every runtime style of the element; `value` is ignored then.
    if (!name) return call_element(clear, e);
    auto set = [](view& v, element& e, tool::chars name, tool::wchars text, bool removes) -> fenlow_result {
        html::document* page = e.get_document();
        // The address of the page is the base for relative URLs in the value; without a document
        // it is empty.
        const tool::string base = page ? page->url().source : tool::string();
        if (tool::chars variable = variable_name(name); !variable.is_empty()) {
            const tool::value parsed = removes ? tool::value() : html::parse_css_variable(page, base, text);
            // Text that can't be parsed leaves the variable as it was. When removing, the
            // undefined value is intended and goes on to set_variable().
            if (!removes && !parsed.is_defined()) return FENLOW_BAD_PARAMETER;
            e.set_variable(&v, html::attr::id_of_name(variable), parsed);
            return FENLOW_OK;
        }
        // An unknown property name is skipped and still reported as success, unlike an unparsable
        // variable above.
        if (const int property = html::css_property::find_id(name); property >= 0) {
            const auto said = tool::make_handle<html::said_values>();
            html::set_style_property_text(*said, property, page, base, text);
            html::declare(&v, e, *said);
        }
        return FENLOW_OK;
    };
    return call_element(set, e, tool::chars(name), tool::wchars(value), !value);
}

// The buffer is both input and output: it holds a null-terminated relative URL and receives the
// resolved one. `size` counts char16_t units, not bytes.
fenlow_result FenlowCombineURLImp(fenlow_element* e, char16_t* buffer, uint32_t size) {
    if (!buffer || !size) return FENLOW_BAD_PARAMETER;
    if (!e) return FENLOW_NULL_HANDLE;
    assert(is_here(own(e)));
    html::document* page = own(e).get_document();
    if (!page) return FENLOW_NO_VIEW;
    const tool::ustring combined = tool::utf8::to_wide_string(page->resolve_url(tool::utf8::from_wchars(buffer)));
    // The terminator needs a place too, so a result of 20 characters takes a size of at least 21.
    // If it doesn't fit, the buffer keeps the relative URL.
    if (uint32_t(combined.length()) >= size) return FENLOW_FAILED;
    std::copy_n(combined.c_str(), combined.length() + 1, buffer);
    return FENLOW_OK;
}
