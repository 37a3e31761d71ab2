// Layers of a drawing context: what is drawn between pushLayer() and popLayer() is cut out, made translucent and
// filtered as one picture.
#include "css/css_parser.h"
#include "css/property_registry.h"
#include "foundation/patience.h"
#include "graphics/filter_graph_builder.h"
#include "graphics/filter_work.h"
#include "graphics/opacity.h"
#include "layout/paint/box_shape.h"
#include "layout/used_sizes.h"
#include "script/graphics/graphics_members.h"
#include "script/graphics/path_class.h"
#include "style/computed_style.h"
#include "style/declared_properties.h"
#include "style/effects/filter_list.h"
#include "style/evaluation_context.h"
#include "view/view.h"

#include <optional>

namespace qjs {

namespace {

using gool::rect, gool::rectf;
using html::element, html::view;

// Nothing is converted: the text "10" is refused, so no script of an argument's own can run here.
float number_or_refuse(const xcontext& c, JSValueConst v, const char* message) {
    if (!JS_IsNumber(v)) throw om::type_error(message);
    return float(to_double(c, v));
}

// ---- Filters: a text as in style sheets, or an Array of such texts and calls

void add_filters(html::filter_list& list, view& v, element& e, tool::wchars text) {
    // Has the style parser read the text as a value of the filter property, then applies it to a
    // style made just for this, in the context of the element. The filters are appended, so the
    // items of an Array work one after another in their order; a text that can't be parsed adds
    // none.
    const auto said = tool::make_handle<html::style_prop_list>();
    if (!html::set_style_property_text(*said, int(html::css_property_id::filter), e.get_document(), {}, text)) return;
    const tool::handle<html::style> read = new html::style;
    html::element_context context(&v, e.get_document(), e, read.get());
    said->apply(context, *read, html::merge_parts::all, false);
    if (read->filter) list.items.push_range(read->filter->items);
}

// Collects the optional arguments of a layer. They are told apart by type and may come in either
// order; of two of the same kind the later one counts. Without any, the layer is opaque and
// unfiltered.
struct layer_look {
    int opacity = 255;
    tool::handle<gool::filter_graph_builder> filter;

    // A number is the opacity, a text or an Array the filter.
    void read(call& c, const drawing_context& on, gool::graphics& g, JSValueConst v) {
        if (JS_IsNumber(v)) {
            opacity = gool::opacity_of(float(to_double(c.context, v)));
            return;
        }
        const bool is_list = JS_IsArray(c.context, v) > 0;
        const tool::handle<html::view> view = on.view();
        const tool::handle<element> e = on.element();
        if (!view || !e || !(is_list || JS_IsString(v))) return;
        html::filter_list list;
        auto add = [&](JSValueConst item) {
            if (JS_IsString(item)) return add_filters(list, *view, *e, held_text(c.context, item).characters());
            const tool::value call = js_to_value(c.context, item);
            // A call is turned back into text and read like any other item. Items that are neither
            // texts nor calls are skipped without an error.
            if (call.is_function_call()) add_filters(list, *view, *e, call.to_string());
        };
        if (!is_list) add(v);
        for (int i = 0, length = is_list ? length_of_array(c.context, v) : 0; i < length; ++i)
            add(item_of_array(c.context, v, i).get());
        filter = g.create_filter_graph();
        // With no filter read, or none that could be built, the layer is pushed unfiltered rather
        // than refused.
        if (list.items.is_empty() || !html::apply_css_filters(*filter, *view, *e, false, list)) filter = nullptr;
    }
};

// ---- The shapes of layers

bool push_rect_layer(call& c, const drawing_context& on, gool::graphics& g) {
    const char* refusals[] = {"x shall be a number", "y shall be a number", "width shall be a number",
                              "height shall be a number"};
    float numbers[4];
    for (int i = 0; i < 4; ++i) numbers[i] = number_or_refuse(c.context, c.arguments[i], refusals[i]);
    layer_look look;
    for (int i = 4; i < c.count; ++i) look.read(c, on, g, c.arguments[i]);
    return g.push_layer(rectf::at({numbers[0], numbers[1]}, {numbers[2], numbers[3]}), look.opacity, look.filter.get());
}

bool push_path_layer(call& c, gool::graphics& g, const gool::path& shape) {
    const float opacity = c.count > 1 ? number_or_refuse(c.context, c.arguments[1], "opacity shall be a float") : 1;
    return g.push_layer(shape, gool::opacity_of(opacity));
}

// What is drawn stays where the picture is opaque, or only where it isn't.
bool push_mask_layer(call& c, gool::graphics& g, gool::image& mask) {
    using enum gool::graphics::mask_mode;
    // push_layer() comes here with two or three arguments, so the second is there to be read; the
    // opacity may be missing and is then full.
    const float opacity = c.count > 2 ? number_or_refuse(c.context, c.arguments[2], "opacity shall be a float") : 1;
    return g.push_mask_layer(mask, to_bool(c.context, c.arguments[1]) ? keep_masked : remove_masked,
                             gool::opacity_of(opacity));
}

// One of the element's boxes.
bool push_box_layer(call& c, const drawing_context& on, gool::graphics& g) {
    const tool::handle<view> v = on.view();
    const tool::handle<element> e = on.element();
    if (!v || !e) throw om::type_error("layer shape is applicable only to element's graphics");
    const tool::string name = to_string(c.context, c.arguments[0]);
    layer_look look;
    // Done before the boxes are measured, since reading an Array can run script, and that may
    // change the layout.
    for (int i = 1; i < c.count; ++i) look.read(c, on, g, c.arguments[i]);

    const gool::pointf unit = v->pixels_to_dips(1, 1);  // boxes are measured in pixels of the view
    // Scales the four edges rather than a corner and a size: with a unit of 0.5, a box from 10 to
    // 210 becomes 5 to 105.
    auto push = [&](const rect& r) {
        const rectf area{float(r.left) * unit.x, float(r.top) * unit.y, float(r.right) * unit.x,
                         float(r.bottom) * unit.y};
        return g.push_layer(area, look.opacity, look.filter.get());
    };
    if (name == "background-area") {
        // Follows the shape that box_shape() finds for the border box, and falls back to the plain
        // rectangle if there is none.
        const rect border = e->get_border_box(*v);
        const tool::handle<gool::path> shape = html::box_shape(*v, *e, border);
        return shape ? g.push_layer(*shape->scaled(unit.x, unit.y), look.opacity, look.filter.get()) : push(border);
    }
    const struct {
        const char* name;
        rect (*find)(view&, element&);
    } boxes[] = {{"border-box", [](view& v, element& e) { return e.get_border_box(v); }},
                 {"padding-box", [](view& v, element& e) { return e.get_padding_box(v); }},
                 {"margin-box", [](view& v, element& e) { return e.get_margin_box(v); }},
                 {"client-box", html::layout::get_client_box},
                 {"content-box", [](view&, element& e) { return html::content_area(e); }},
                 {"inner-box", [](view&, element& e) { return html::content_area(e); }}};
    for (const auto& box : boxes) {
        if (name == box.name) return push(box.find(*v, *e));
    }
    throw om::type_error("unknown box specifier");
}

// The number of arguments is looked at before their types: with four to six it is a rectangle,
// whatever the first one is. A path takes one or two, a mask two or three, the name of a box one
// to three, and anything else is an error.
same_object push_layer(call& c, drawing_context& on) {
    const tool::handle<gool::graphics> g = on.surface();  // getters may have the page painted
    if (!g) return {};
    gool::image* mask = c.count ? find_native<gool::image>(native_in(c.arguments[0])) : nullptr;
    const gool::path* shape = c.count ? find_native<gool::path>(native_in(c.arguments[0])) : nullptr;
    // Lives until the function returns, so building the filters and pushing the layer both happen
    // while it exists.
    std::optional<gool::filter_work> is_counted;
    if (tool::patience::has_end()) is_counted.emplace();
    bool is_open;
    if (c.count >= 4 && c.count <= 6)
        is_open = push_rect_layer(c, on, *g);
    else if (shape && c.count <= 2)
        is_open = push_path_layer(c, *g, *shape);
    else if (mask && (c.count == 2 || c.count == 3))
        is_open = push_mask_layer(c, *g, *mask);
    else if (c.count >= 1 && c.count <= 3 && JS_IsString(c.arguments[0]))
        is_open = push_box_layer(c, on, *g);
    else
        throw om::type_error("unrecognized parameters");
    // Adds one only if the surface did open a layer. An error thrown above leaves the count as it
    // was, which keeps it in step with the layers that are there to be popped.
    on.now.layers += is_open;
    return {};
}

same_object pop_layer(drawing_context& on) {
    on.pop_layer();
    return {};
}

constinit const auto members_of_layers =
    members<of_context>(method<push_layer>("pushLayer", 1), method<pop_layer>("popLayer", 0));

}  // namespace

const member_rows layer_members = members_of_layers;

}  // namespace qjs
