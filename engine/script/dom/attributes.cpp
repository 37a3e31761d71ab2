// Members of elements that read and change attributes, and what follows from them.
#include "controls/lists/options.h"
#include "dom/element_values.h"
#include "foundation/text_convert.h"
#include "layout/layout_record.h"
#include "script/collections/attribute_list.h"
#include "script/collections/class_list.h"
#include "script/dom/content_element.h"
#include "script/dom/element_members.h"
#include "script/dom/wrapper_cache.h"
#include "script/graphics/canvas_element.h"
#include "script/graphics/element_snapshot.h"
#include "script/graphics/unseen_images.h"
#include "script/presentation/measured_view.h"
#include "style/declared_properties.h"
#include "view/events/script_answers.h"
#include "view/view.h"

namespace qjs {

namespace {

// The name of an attribute as an argument.
template <bool Registers>
struct attribute_name {
    int id;
};
using known_name = attribute_name<false>;
using new_name = attribute_name<true>;

}  // namespace

template <bool Registers>
struct argument<attribute_name<Registers>> {
    int id;
    argument(call& c, JSValueConst v) : id(keeper_of(c.context).attribute_id(c.context, v, Registers)) {}
    attribute_name<Registers> get() const { return {id}; }
};

namespace {

using html::element;
using html::element_state;

// ---- By name. Asking for a name registers none.

// What a style attribute said is kept as declarations once the element has been shown.
std::optional<tool::ustring> declared_style(const element& e) {
    const html::style_prop_map* own = e.runtime_style();
    const tool::ustring text = own ? own->to_css_text() : tool::ustring();
    return text.is_empty() ? std::nullopt : std::optional(text);
}

std::optional<tool::ustring> get_attribute(element& e, known_name name) {
    if (const html::attribute_item* item = e.attributes().find(name.id)) return item->value;
    return name.id == html::attr::style ? declared_style(e) : std::nullopt;
}
bool has_attribute(element& e, known_name name) { return get_attribute(e, name).has_value(); }

tool::array<tool::string> attribute_names(element& e) {
    tool::array<tool::string> names;
    for (const html::attribute_item& item : e.attributes().items()) names.push(html::attr::name_of_id(item.id));
    if (!e.has_attribute(html::attr::style) && declared_style(e)) names.push("style");
    return names;
}
bool has_attributes(element& e) { return !e.attributes().is_empty() || declared_style(e); }

// Whether something has changed.
bool set_attribute(const xcontext& c, element& e, new_name name, tool::ustring value) {
    if (name.id == html::attr::src) expect_image(e);
    const bool has_changed = e.set_attribute(name.id, std::move(value), view_around(c, e));
    if (has_changed && name.id == html::attr::src) load_unseen_image(c, e);
    return has_changed;
}
bool remove_attribute(const xcontext& c, element& e, known_name name) {
    return e.remove_attribute(name.id, view_around(c, e));
}

hvalue class_list(const xcontext& c, element& e) { return class_list_of(c, e); }
hvalue attributes(const xcontext& c, element& e) { return hvalue(new_companion(c, attribute_list_class, &e)); }

// ---- A family: the row's number is the attribute

tool::ustring named_attribute(call& c, element& e) { return e.get_attribute(c.number); }
void set_named_attribute(call& c, element& e, tool::ustring value) {
    e.set_attribute(c.number, std::move(value), view_around(c.context, e));
}

bool is_hidden(element& e) { return e.has_attribute(html::attr::hidden); }
void set_hidden(const xcontext& c, element& e, bool on) {
    on ? e.set_attribute(html::attr::hidden, {}, view_around(c, e))
       : e.remove_attribute(html::attr::hidden, view_around(c, e));
}

// ---- Addresses

tool::string base_of(const xcontext& c, const element& e) {
    const html::document* page = e.get_document() ? e.get_document() : c.document();
    return page ? page->resolution_url().source : tool::string();
}

tool::string source(const xcontext& c, element& e) {
    const tool::string text = tool::utf8::from_wchars(e.get_attribute(html::attr::src));
    return text.is_empty() || text[0] == '#' ? text : tool::url::combine(base_of(c, e), text);
}

// The same address loads again.
void set_source(const xcontext& c, element& e, tool::ustring address) {
    e.remove_attribute(html::attr::src);
    expect_image(e);
    e.set_attribute(html::attr::src, std::move(address), view_around(c, e));
    load_unseen_image(c, e);
}

// ---- States, by the row's number. Those above the element count, too, but for "checked".

constexpr uint64_t states[] = {element_state::disabled, element_state::read_only, element_state::checked};

bool has_state(call& c, element& e) {
    const uint64_t wanted = states[c.number];
    return wanted == element_state::checked ? e.stored_state().has(wanted) : e.has_state(wanted);
}
void set_state(call& c, element& e, bool on) {
    // Whether a sheet counts is told by its attribute.
    if (states[c.number] == element_state::disabled && (e.tag == html::tag::style || e.tag == html::tag::link)) {
        on ? e.set_attribute(html::attr::disabled, {}, view_around(c.context, e))
           : e.remove_attribute(html::attr::disabled, view_around(c.context, e));
        return;
    }
    on ? e.set_state(view_around(c.context, e), states[c.number])
       : e.clear_state(view_around(c.context, e), states[c.number]);
}

// Options are selected. For any other element, the name is as free as those that nobody knows.
JSValue selected(element& e) {
    return html::is_option(e) ? JS_MKVAL(JS_TAG_BOOL, html::behavior::is_selected(e)) : JS_UNDEFINED;
}
void set_selected(call& c, element& e, JSValueConst on) {
    if (!html::is_option(e))
        JS_DefinePropertyValueStr(c.context, c.self, "selected", hvalue::hold(on).release(), JS_PROP_C_W_E);
    else if (to_bool(c.context, on))
        e.set_state(view_around(c.context, e), element_state::checked);
    else
        e.clear_state(view_around(c.context, e), element_state::checked);
}

// ---- Its size, which only the behaviors of drawing elements let scripts change

enum side : int16_t { width, height };

gool::sizef size_of(const xcontext& c, element& e) {
    html::view* v = view_around(c, e);
    if (!v) return {};
    gool::sizef size;
    if (html::script_answers* first = drawing_answers(c, e); first && first->get_drawing_size(*v, e, size)) return size;
    if (e.tag == html::tag::img && !(e.is_connected() && e.has_box())) return picture_of(e).size;
    if (e.is_connected()) e.ensure_geometry(*v);
    const gool::pointf dips = v->pixels_to_dips(float(e.layout().width), float(e.layout().height));
    return {dips.x, dips.y};
}
float length(call& c, element& e) {
    const gool::sizef size = size_of(c.context, e);
    return c.number == width ? size.width : size.height;
}
void set_length(call& c, element& e, float value) {
    html::view* v = view_around(c.context, e);
    html::script_answers* first = drawing_answers(c.context, e);
    if (!v || !first) return;
    gool::sizef size = size_of(c.context, e);
    (c.number == width ? size.width : size.height) = value;
    first->set_drawing_size(*v, e, size);
}

constinit const auto rows =
    members(accessor<named_attribute, set_named_attribute>("className", listed, html::attr::class_),
            accessor<named_attribute, set_named_attribute>("id", listed, html::attr::id),
            accessor<named_attribute, set_named_attribute>("name", listed, html::attr::name),
            accessor<is_hidden, set_hidden>("hidden"), method<get_attribute>("getAttribute", 1),
            method<attribute_names>("getAttributeNames", 0), method<remove_attribute>("removeAttribute", 1),
            method<set_attribute>("setAttribute", 2), getter<class_list>("classList", hidden),
            getter<attributes>("attributes", hidden), method<has_attributes>("hasAttributes", 0),
            method<has_attribute>("hasAttribute", 1), accessor<has_state, set_state>("disabled", listed, 0),
            accessor<has_state, set_state>("readonly", listed, 1), accessor<has_state, set_state>("checked", listed, 2),
            accessor<selected, set_selected>("selected"), accessor<length, set_length>("width", hidden, width),
            accessor<length, set_length>("height", hidden, height), accessor<source, set_source>("src"));

}  // namespace

constinit const member_rows attribute_members = rows;

}  // namespace qjs
