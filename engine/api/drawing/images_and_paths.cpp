// What hosts draw with, and its way into values.
#include "api/drawing/drawing_objects.h"
#include "api/drawing/lent_graphics.h"
#include "api/values.h"
#include "dom/event_demand.h"
#include "graphics/decoded_image.h"
#include "graphics/image_codec.h"
#include "graphics/images/image_readers.h"
#include "graphics/packed_picture.h"
#include "graphics/photo.h"
#include "layout/text/text_layout.h"
#include "platform/application.h"
#include "view/view.h"

using namespace api;

namespace {

constexpr fenlow_value_result ok = FENLOW_VALUE_OK, bad_parameter = FENLOW_VALUE_BAD_PARAMETER,
                              nothing_done = FENLOW_VALUE_INCOMPATIBLE;

// Returns null for a size that isn't possible, and callers pass that null on to hand_out(). The
// check must come first, as the casts to int rely on it.
tool::handle<gool::bitmap> new_bitmap(uint32_t width, uint32_t height, bool with_alpha) {
    if (!gool::is_possible_size(width, height)) return nullptr;
    return new gool::bitmap({int(width), int(height)}, with_alpha);
}

// They are called once for each picture.
bool is_painted_by_scripts(const html::element& e) {
    // Looks at the element itself, then recursively through its child elements, and stops at the
    // first hit. ImageCreateFromElementImp then paints in one pass, because painting in parts
    // would call the scripts once for each part.
    constexpr auto layers = html::element::flag(html::paints_background | html::paints_content |
                                                html::paints_foreground | html::paints_outline);
    return e.has_flag(layers) || std::ranges::any_of(e.children(), [](const tool::handle<html::node>& n) {
               return n->is_element() && is_painted_by_scripts(*n->as_element());
           });
}

// Renders the element shifted so that row `first` of its box becomes row 0 of `rows`: with first =
// 128, everything moves up by 128 pixels and the bitmap cuts off the rest. Subtracting the box
// origin keeps the distance between the element's position and its border box. False means that no
// graphics could be made for the bitmap.
bool paint_rows(html::view& v, html::element& e, const gool::rect& box, int first, gool::bitmap& rows) {
    const tool::handle<gool::graphics> g =
        v.application().create_graphics_for_image(rows, gool::color(0, 0, 0, 0));
    if (g) v.render(*g, e, e.position_in_view(v) - box.origin() - gool::point{0, first});
    return bool(g);
}

}  // namespace

// ---- Images

fenlow_value_result ImageAddRefImp(fenlow_image* image) { return add_reference(image); }
fenlow_value_result ImageReleaseImp(fenlow_image* image) { return release_reference(image); }

fenlow_value_result ImageCreateImp(fenlow_image** out, uint32_t width, uint32_t height, fenlow_bool with_alpha) {
    return out ? hand_out(new_bitmap(width, height, with_alpha), out) : bad_parameter;
}

// `pixels` must hold four bytes for each pixel without gaps between rows: 100 by 50 takes 20,000
// bytes.
fenlow_value_result ImageCreateFromPixmapImp(fenlow_image** out, uint32_t width, uint32_t height, uint32_t alpha_mode,
                                             const void* pixels) {
    if (!out || !pixels) return bad_parameter;
    constexpr uint32_t straight_alpha = 2;
    // Mode 0 makes a bitmap without alpha; any other mode keeps alpha, and only mode 2 says that
    // colours aren't multiplied by it yet.
    const tool::handle<gool::bitmap> made = new_bitmap(width, height, alpha_mode != 0);
    // Pixels are read only once the bitmap exists, so an impossible size doesn't touch the host's
    // memory. The cast comes before the first multiplication, which keeps the product from
    // overflowing 32 bits.
    if (made) made->set_pixels({static_cast<const tool::byte*>(pixels), size_t(width) * height * 4});
    // Must follow set_pixels(), since it converts the pixels that are in the bitmap by then.
    if (made && alpha_mode == straight_alpha) made->premultiply_or_opaque();
    return hand_out(made, out);
}

fenlow_value_result ImageCreateFromElementImp(fenlow_image** out, fenlow_element* element) {
    if (!out || !element) return bad_parameter;
    html::element& e = *reinterpret_cast<html::element*>(element);
    const tool::handle<html::view> v = e.view();
    if (!v) return bad_parameter;
    // The box is only right after pending updates. They can take the element out of this view, so
    // the view is compared again before anything is measured; `v` keeps the view alive meanwhile.
    v->flush_updates();
    if (e.view() != v) return nothing_done;
    const gool::rect box = e.get_border_box(*v, html::origin::view);
    if (box.is_empty()) return nothing_done;
    if (!gool::is_possible_size(uint32_t(box.width()), uint32_t(box.height()))) return FENLOW_VALUE_NOT_MADE;
    // Rendering can run scripts that drop the element, so this handle keeps it alive until the
    // picture is finished.
    const tool::handle<html::element> keep(&e);
    constexpr int64_t few_pixels = 1 << 19;
    // The limit is 524,288 pixels, and a box of 1024 by 512 just meets it. The product is taken in
    // 64 bits, as two ints could overflow.
    const bool is_small = int64_t(box.width()) * box.height() <= few_pixels;
    if (is_small || is_painted_by_scripts(e)) {
        const tool::handle<gool::bitmap> made = new gool::bitmap(box.size(), true);
        return paint_rows(*v, e, box, 0, *made) ? hand_out(made, out) : nothing_done;
    }
    // Part by part: most large ones become files, and never need room for all of their pixels.
    constexpr int pixels_at_once = 1 << 16;
    // Each part has about 65,536 pixels, but at least 16 rows: a width of 1024 gives 64 rows,
    // while a width of 8000 would give 8 and gets 16.
    const int most_rows = std::max(pixels_at_once / box.width(), 16);
    const tool::handle<gool::packed_picture> made = new gool::packed_picture(box.size());
    tool::handle<gool::bitmap> part;
    for (int y = 0; y < box.height(); y += most_rows) {
        const int rows = std::min(most_rows, box.height() - y);
        // One bitmap serves all parts of equal height, and only the last part may need a shorter
        // one: 1000 rows in parts of 64 make 15 full parts and one of 40. add_rows() must
        // therefore take in a part before the next is painted over it.
        if (!part || part->get_size().height != rows) part = new gool::bitmap({box.width(), rows}, true);
        // A failure halfway drops the rows gathered so far, and `out` stays unwritten.
        if (!paint_rows(*v, e, box, y, *part)) return nothing_done;
        made->add_rows(*part);
    }
    return hand_out(made, out);
}

// Each out pointer is optional, so a host can ask for just one of the facts.
fenlow_value_result ImageGetInfoImp(fenlow_image* image, uint32_t* width, uint32_t* height, fenlow_bool* uses_alpha) {
    if (!image) return bad_parameter;
    const gool::size size = own(image).get_size();
    if (width) *width = uint32_t(size.width);
    if (height) *height = uint32_t(size.height);
    if (uses_alpha) *uses_alpha = own(image).has_alpha();
    return ok;
}

fenlow_value_result ImageClearImp(fenlow_image* image, uint32_t color) {
    if (!image) return bad_parameter;
    own(image).fill(own_color(color));
    return ok;
}

fenlow_value_result ImageLoadImp(const void* bytes, uint32_t size, fenlow_image** out) {
    if (!bytes || !size || !out) return bad_parameter;
    return hand_out(gool::decode_image({static_cast<const tool::byte*>(bytes), size}, {}), out);
}

fenlow_value_result ImageSaveImp(fenlow_image* image, fenlow_image_receiver receiver, void* parameter, uint32_t format,
                                 uint32_t quality) {
    using file_format = gool::image::file_format;
    // The host's format number is the index into this table, so the order of the entries is part
    // of the interface.
    constexpr file_format formats[] = {file_format::none, file_format::png, file_format::jpeg, file_format::webp};
    if (!image || !receiver || format >= std::size(formats)) return bad_parameter;
    tool::bytes file;
    // Declared outside the branches, so that the encoded bytes last until the receiver has run.
    tool::array<tool::byte> encoded;
    // Format 0 encodes nothing: an image with changeable pixels hands over its raw pixel store,
    // others the bytes they hold. Formats 1 to 3 go through the encoder, with the quality capped
    // at 100.
    if (auto* pixels = format ? nullptr : gool::changeable_pixels(own(image)))
        file = pixels->get_store()->bytes();
    else if (!format)
        file = own(image).get_bytes();
    else
        file = encoded = gool::encode_image(own(image), formats[format], int(std::min(quality, 100u)));
    if (file.is_empty()) return nothing_done;
    // Called once, before this function returns, and not at all when there are no bytes. The
    // receiver must copy what it wants to keep, as encoded data is freed right afterwards.
    receiver(parameter, file.data(), uint32_t(file.size()));
    return ok;
}

fenlow_value_result ImagePaintImp(fenlow_image* image, fenlow_painter painter, void* parameter) {
    if (!image || !painter) return bad_parameter;
    if (!own(image).is_bitmap()) return FENLOW_VALUE_UNSUPPORTED;
    // The painter may release the host's last reference, and this handle keeps the image alive
    // until painting is over.
    const tool::handle<gool::image> keep = &own(image);
    const tool::handle<gool::graphics> g =
        html::application::instance().create_graphics_for_image(*keep, gool::application::keep_pixels);
    if (!g) return nothing_done;
    // Lends the graphics for the painter's run. Being declared after `g`, it ends first, so the
    // name stops being found and state and layers are put back while the graphics still exist.
    const lent_graphics lent(*g);
    painter(parameter, lent.name(), uint32_t(keep->get_size().width), uint32_t(keep->get_size().height));
    return ok;
}

// ---- Paths

fenlow_value_result PathAddRefImp(fenlow_path* path) { return add_reference(path); }
fenlow_value_result PathReleaseImp(fenlow_path* path) { return release_reference(path); }

fenlow_value_result PathCreateImp(fenlow_path** out) {
    return out ? hand_out(html::application::instance().create_path(), out) : bad_parameter;
}
// The comma expression makes the call and then yields ok, so a non-null path reports success
// whatever the call does; the other path steps follow the same pattern.
fenlow_value_result PathMoveToImp(fenlow_path* path, float x, float y, fenlow_bool relative) {
    return path ? own(path).move_to(x, y, relative), ok : bad_parameter;
}
fenlow_value_result PathLineToImp(fenlow_path* path, float x, float y, fenlow_bool relative) {
    return path ? own(path).line_to(x, y, relative), ok : bad_parameter;
}
// The host gives the angle before the radii, while the path takes it after them; keep the
// reordering when changing either side.
fenlow_value_result PathArcToImp(fenlow_path* path, float x, float y, float angle, float rx, float ry,
                                 fenlow_bool large_arc, fenlow_bool clockwise, fenlow_bool relative) {
    return path ? own(path).arc_to(x, y, rx, ry, angle, large_arc, clockwise, relative), ok : bad_parameter;
}
// Control point first for the host, end point first for the path. Four floats in the wrong order
// would still compile, and the cubic curve below swaps its points likewise.
fenlow_value_result PathQuadraticCurveToImp(fenlow_path* path, float cx, float cy, float x, float y,
                                            fenlow_bool relative) {
    return path ? own(path).quadratic_to(x, y, cx, cy, relative), ok : bad_parameter;
}
fenlow_value_result PathBezierCurveToImp(fenlow_path* path, float c1x, float c1y, float c2x, float c2y, float x,
                                         float y, fenlow_bool relative) {
    return path ? own(path).bezier_to(x, y, c1x, c1y, c2x, c2y, relative), ok : bad_parameter;
}
fenlow_value_result PathClosePathImp(fenlow_path* path) { return path ? own(path).close(), ok : bad_parameter; }

// ---- Texts

namespace {

// The element must be in a view, as the text takes its styling from there. Callers give either a
// class name or a style, and the style is applied only when it isn't empty.
fenlow_value_result create_text(fenlow_text** out, const char16_t* text, uint32_t length, fenlow_element* element,
                                tool::wchars class_name, tool::wchars style) {
    if (!out || !text || !element) return bad_parameter;
    html::element& e = *reinterpret_cast<html::element*>(element);
    if (!e.view()) return bad_parameter;
    const tool::handle<gool::text_layout> made = new gool::text_layout({text, length}, &e, class_name);
    if (!style.is_empty()) made->set_style(style);
    return hand_out(made, out);
}

}  // namespace

fenlow_value_result TextAddRefImp(fenlow_text* text) { return add_reference(text); }
fenlow_value_result TextReleaseImp(fenlow_text* text) { return release_reference(text); }

fenlow_value_result TextCreateForElementImp(fenlow_text** out, const char16_t* text, uint32_t length,
                                            fenlow_element* element, const char16_t* class_name) {
    return create_text(out, text, length, element, class_name, {});
}
fenlow_value_result TextCreateForElementAndStyleImp(fenlow_text** out, const char16_t* text, uint32_t length,
                                                    fenlow_element* element, const char16_t* style,
                                                    uint32_t style_length) {
    // A null style makes the length count as zero, so a stray length can't lead to reading from
    // null.
    return create_text(out, text, length, element, {}, {style, style ? style_length : 0});
}

fenlow_value_result TextGetMetricsImp(fenlow_text* text, float* min_width, float* max_width, float* height,
                                      float* ascent, float* descent, uint32_t* lines) {
    if (!text) return bad_parameter;
    gool::text_layout& t = own(text);
    const tool::array<gool::text_layout::line> all = t.get_lines();
    // Ascent is that of the first line, while the height is that of the whole box. Descent below
    // is the remainder, so for several lines it spans everything under the first baseline: height
    // 60 and ascent 15 give 45.
    const float box_height = float(t.get_size().height), top_ascent = float(all.at(0).ascent);
    if (min_width) *min_width = float(t.min_width());
    if (max_width) *max_width = float(t.max_width());
    if (height) *height = box_height;
    if (ascent) *ascent = top_ascent;
    if (descent) *descent = box_height - top_ascent;
    if (lines) *lines = uint32_t(all.size());
    return ok;
}

// Fractions are cut off, not rounded: a width of 99.9 becomes 99.
fenlow_value_result TextSetBoxImp(fenlow_text* text, float width, float height) {
    if (!text) return bad_parameter;
    own(text).set_width(int(width));
    own(text).set_height(int(height));
    return ok;
}

// ---- In values

namespace {

// The cast takes the handle for a tool::resource at the same address, so this may be used only
// with handles whose objects are such resources.
template <class Handle>
fenlow_value_result wrap(Handle* object, fenlow_value* out) {
    if (!object || !out) return bad_parameter;
    own(out) = tool::value::make_resource(reinterpret_cast<tool::resource*>(object));
    return ok;
}

// A null value gives a null object together with ok, so hosts must check `*out` and not just the
// result.
template <class T, class Handle>
fenlow_value_result unwrap(const fenlow_value* value, Handle** out) {
    if (!out) return bad_parameter;
    *out = value ? reinterpret_cast<Handle*>(tool::as<T>(own(value).get_resource())) : nullptr;
    return ok;
}

}  // namespace

// Wrapping doesn't lengthen the loan: the value may outlive the callback, but drawing on the
// graphics taken from it then gives nothing_done, as lent_graphics::find() no longer knows the
// name.
fenlow_value_result vWrapGfxImp(fenlow_graphics* graphics, fenlow_value* out) { return wrap(graphics, out); }
fenlow_value_result vWrapImageImp(fenlow_image* image, fenlow_value* out) { return wrap(image, out); }
fenlow_value_result vWrapPathImp(fenlow_path* path, fenlow_value* out) { return wrap(path, out); }
fenlow_value_result vWrapTextImp(fenlow_text* text, fenlow_value* out) { return wrap(text, out); }
fenlow_value_result vUnWrapGfxImp(const fenlow_value* value, fenlow_graphics** out) {
    return unwrap<gool::graphics>(value, out);
}
fenlow_value_result vUnWrapImageImp(const fenlow_value* value, fenlow_image** out) {
    return unwrap<gool::image>(value, out);
}
fenlow_value_result vUnWrapPathImp(const fenlow_value* value, fenlow_path** out) {
    return unwrap<gool::path>(value, out);
}
fenlow_value_result vUnWrapTextImp(const fenlow_value* value, fenlow_text** out) {
    return unwrap<gool::text_layout>(value, out);
}
