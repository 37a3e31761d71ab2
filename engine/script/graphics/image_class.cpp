/*
 * Lets scripts make, read, change and encode pictures. The constructor sorts its arguments into a
 * plan, measures the lengths, and then either takes a snapshot of an element or starts from a
 * plain bitmap, on which a painter function may draw. Changes work in place on the pixels of the
 * image, while crop makes a new one. Reading pixels or encoding them first asks whether the page
 * has the right to.
 */
#include "script/graphics/image_class.h"

#include "foundation/patience.h"
#include "graphics/drawing_interface.h"
#include "graphics/image_codec.h"
#include "graphics/photo.h"
#include "graphics/skia/skia_drawing.h"
#include "platform/application.h"
#include "script/document_context.h"
#include "script/dom/wrapper_cache.h"
#include "script/graphics/color_class.h"
#include "script/graphics/element_snapshot.h"
#include "script/graphics/image_composition.h"
#include "script/graphics/image_loading.h"
#include "script/graphics/script_painting.h"
#include "script/language/quantity_classes.h"
#include "script/style_conversion.h"
#include "style/length_resolution.h"
#include "view/page_rights.h"
#include "view/request_rights.h"
#include "view/view.h"

namespace qjs {

namespace {

using gool::bitmap, gool::image, html::color_v;

// ---- Making one

// Lengths, a colour, a function that paints and an element, each told by what it is.
struct image_plan {
    // Slots 0 and 1 are the size, 2 and 3 the room to fit into.
    html::size_v lengths[4];  // width, height, and those of the box that an element's picture is to fit into
    color_v background;
    JSValueConst painter = JS_UNDEFINED;
    html::element* shown = nullptr;

    // Only lengths go by their order; other arguments may stand anywhere among them, and of two of
    // a kind the last counts. The painter and the element are borrowed from the call, so a plan
    // must not outlive it.
    explicit image_plan(call& c) {
        int known = 0;
        for (int i = 0; i < c.count; ++i) {
            const JSValueConst given = c.arguments[i];
            // Lengths are tried before colours. Once four are known, a further one is no longer
            // read as a length.
            if (const html::size_v length =
                    known < 4 ? read_length(c.context, given).value_or(html::size_v()) : html::size_v();
                length.is_defined()) {
                lengths[known] = length;
                // The size is also the room until a third and fourth length replace it. With 400,
                // 300 alone both are 400 by 300, so nothing is reduced.
                if (known < 2) lengths[known + 2] = lengths[known];
                ++known;
            } else if (const color_v color = to_color(c.context, given); color.is_defined()) {
                background = color;
            } else if (JS_IsFunction(c.context, given)) {
                painter = given;
            } else if (auto* e = find_native<html::element>(native_in(given))) {
                shown = e;
            }
        }
    }
};

// How many pixels a length takes, and how many of them make one of its units.
struct image_side {
    int pixels = 0;
    // Handed to the painter as its unit of drawing; 1 means that it counts in pixels.
    float unit = 1;
};

// No view, no length and a length of nothing all give 0 pixels, which check_size refuses later if
// no other size is found.
image_side measure(const xcontext& c, const html::size_v& length, bool is_width) {
    html::view* v = c.view();
    if (!v || !length.is_defined()) return {};
    const html::pixels measured(*v, *c.document(), length);
    const float pixels = is_width ? measured.x() : measured.y();
    if (!(pixels > 0)) return {};
    // Only a definite length has a number to divide by, and 0 can't be one. A length of number 2
    // that measures 192 pixels gives a unit of 96.
    const bool is_plain = length.is_definite_length() && length.number() != 0;
    // Cut at a million before the conversion, since a larger float may not fit in an int. The unit
    // comes from the uncut value.
    return {int(std::min(pixels, 1e6f)), is_plain ? pixels / float(length.number()) : 1};
}

// The order matters: has_room_for_picture counts the pixels against strangers, so sides that can't
// be used are refused before. For the same reason make_image calls this once for each picture.
void check_size(gool::size s) {
    if (s.width < 1 || s.height < 1) throw om::range_error("dimensions are less or equal to zero");
    if (!has_room_for_picture(s.width, s.height)) throw om::range_error("dimensions are too large");
}

// On a picture that may be a reduced one. A unit is one pixel of the page where the script has named no other.
void paint(const xcontext& c, bitmap& picture, JSValueConst painter, std::optional<gool::pointf> unit = {},
           float scale = 1) {
    const tool::handle<html::view> v = c.view();
    if (!v) return;  // whoever has painted the element may have closed the page
    const tool::handle<gool::graphics> g =
        v->application().create_graphics_for_image(picture, gool::application::keep_pixels);
    // The cast is unchecked: it holds only as long as the application makes its image surfaces
    // with Skia.
    static_cast<xskia::graphics&>(*g).is_own_picture = true;
    const tool::handle<tool::blob> pixels = picture.get_store();  // the script may have them exchanged meanwhile
    // The painter draws in the unreduced size, and the scale brings it down to the pixels there
    // are.
    g->scale(scale, scale);
    let_script_paint(c, *c.document(), *g, painter, c.page().document_object().get(), unit);
}

tool::handle<image> make_image(call& c) {
    const xcontext& context = c.context;
    const image_plan plan(c);
    const image_side width = measure(context, plan.lengths[0], true);
    const image_side height = measure(context, plan.lengths[1], false);
    gool::size size{width.pixels, height.pixels};
    tool::handle<bitmap> made;
    float scale = 1;
    // An element outside any view counts as none; the call then needs a painter.
    if (const tool::handle<html::view> v = plan.shown ? plan.shown->view() : nullptr) {
        // One missing or auto length is enough to take both sides from the element.
        if (plan.lengths[0].is_undefined_or_auto() || plan.lengths[1].is_undefined_or_auto())
            size = shown_size(*v, *plan.shown);
        const gool::size room{measure(context, plan.lengths[2], true).pixels,
                              measure(context, plan.lengths[3], false).pixels};
        // The full size is checked, not the reduced one, and before the snapshot, which lays the
        // element out and paints it.
        check_size(size);
        // The smaller ratio keeps the proportions: 400 by 300 into 100 by 100 gives 0.25 and 0.33,
        // so the scale is 0.25 and the picture 100 by 75. A larger room enlarges in the same way.
        if (room.width > 0 && room.height > 0)
            scale = std::min(float(room.width) / float(size.width), float(room.height) / float(size.height));
        made = take_snapshot(*v, *plan.shown, size, scale, plan.background.to_color());
    } else {
        // Comes before the question for a painter, so a call without arguments fails for its size.
        check_size(size);
        if (JS_IsUndefined(plan.painter) || !context.view())
            throw om::type_error("no element and no painter callback provided");
        made = new bitmap(size, true, plan.background.to_color().to_argb());
    }
    // With an element the painter draws over its snapshot, at the same scale, so both share their
    // coordinates.
    if (!JS_IsUndefined(plan.painter))
        paint(context, *made, plan.painter, gool::pointf{width.unit, height.unit}, scale);
    return made;
}

// ---- What it is

tool::string address(const image& i) { return html::address_to_tell(i.url); }
int width(const image& i) { return i.get_size().width; }
int height(const image& i) { return i.get_size().height; }
gool::sizef size(const image& i) { return {float(width(i)), float(height(i))}; }
const char* packaging(const image& i) { return gool::mime_type(i.format); }

// Undefined outside, and where there are no pixels.
JSValue color_at(call& c, image& i, int x, int y) {
    // Asked before the point is looked at, so a page without the right gets an error even for
    // points outside.
    require_right_to_read_pixels(c.context);
    const tool::handle<bitmap> pixels = i.get_bitmap(nullptr, i.get_size());
    // The test for a missing bitmap has to stay first, as the others ask it for its size.
    if (!pixels || x < 0 || y < 0 || x >= pixels->get_size().width || y >= pixels->get_size().height)
        return JS_UNDEFINED;
    return to_script(c, color_v(pixels->get_pixel(x, y)));
}

// ---- Changes, which all see who hold the picture

bitmap& pixels_of(image* i, const char* refusal) {
    // Takes a null image too, so callers may pass on what they were given. The refusal is the text
    // of the error that the script sees.
    bitmap* pixels = i ? gool::changeable_pixels(*i) : nullptr;
    if (!pixels) throw om::type_error(refusal);
    return *pixels;
}

// The colour is laid over what is there.
bool update(call& c, image* i, JSValueConst painter, const color_v& color) {
    if (!i) return false;
    if (!JS_IsFunction(c.context, painter)) throw om::type_error("painter is not a function");
    bitmap& pixels = pixels_of(i, "image is not a bitmap");
    // With no view there is no surface to paint on; the picture stays as it is and the answer is
    // still true.
    if (!c.context.view()) return true;
    if (!color.is_transparent()) {
        const gool::rect all = gool::rect::at({}, pixels.get_size());
        // A bitmap of the same size, filled with the colour, is blended over the whole picture, so
        // a half-transparent colour lets the old pixels through. The painter runs afterwards and
        // draws on top.
        pixels.blend_from({}, bitmap(all.size(), true, color.to_color().to_argb()), all);
    }
    paint(c.context, pixels, painter);
    return true;
}

same_object compose_with(call& c, image* i, JSValueConst source, tool::string operation) {
    image* other = find_native<image>(native_in(source));
    if (!i || !other) throw om::type_error("not an image");
    bitmap& to = pixels_of(i, "not a bitmap");
    const bitmap& from = pixels_of(other, "not a bitmap");
    pixel_mixer* mixer = find_pixel_mixer(operation.view());
    if (!mixer) throw om::type_error("unknown operation");
    // Arguments by position: 0 source, 1 operation, 2 and 3 the target point, 4 to 7 the part's
    // corner and lengths.
    auto number = [&](int argument) { return to_coordinate(c.context, c.argument(argument)); };
    auto is_given = [&](int argument) { return to_int_or_undefined(c.context, c.argument(argument)) != no_int; };
    // One coordinate alone is ignored, and the source is laid at the corner.
    const gool::point at = is_given(2) && is_given(3) ? gool::point{number(2), number(3)} : gool::point{};
    gool::rect part = gool::rect::at({}, from.get_size());
    // The last of the four decides whether a part was given; those missing before it count as 0.
    // Lengths lose their sign, so 0, 0, -5, 8 is a part 5 wide and 8 high that starts at the
    // corner.
    if (is_given(7)) part = gool::rect::at({number(4), number(5)}, {std::abs(number(6)), std::abs(number(7))});
    compose(to, at, from, part, *mixer);
    return {};
}

// A part that reaches out of the picture is moved into it.
tool::handle<image> crop(call& c, image* i) {
    // Also refuses a call on what is no image, for i is then null.
    const bitmap& from = pixels_of(i, "not a bitmap");
    auto number = [&](int argument) { return to_coordinate(c.context, c.argument(argument)); };
    const gool::rect wanted = gool::rect::at({number(0), number(1)}, {std::abs(number(2)), std::abs(number(3))});
    // In a picture 100 wide, a part 20 wide from 90 would end at 110; moved inside, it runs from
    // 80 to 100 and keeps its width.
    const gool::rect part = wanted.move_inside(gool::rect::at({}, from.get_size()));
    tool::handle<bitmap> copy = new bitmap(part.size(), from.has_alpha());
    // The pixels are copied, so later changes to either picture don't show in the other.
    copy->copy_from({}, from, part);
    return copy;
}

// ---- As a file

tool::array<tool::byte> to_bytes(const xcontext& c, image* i, std::optional<tool::string> packaging,
                                 JSValueConst quality) {
    using format = image::file_format;
    if (!i) return {};
    require_right_to_read_pixels(c);
    const tool::string name = packaging.value_or("png");
    // These names skip the encoder. The pixels are handed out as they are stored, or, where the
    // image has none, its own bytes.
    if (name == "raw" || name == "bgra") {
        const tool::handle<bitmap> pixels = i->get_bitmap(nullptr, i->get_size());
        return tool::array<tool::byte>(pixels ? pixels->get_store()->bytes() : i->get_bytes());
    }
    // An empty name means PNG like a missing one. Names are compared exactly, so "PNG" is unknown.
    const format wanted = name.is_empty() || name == "png"  ? format::png
                          : name == "jpeg" || name == "jpg" ? format::jpeg
                          : name == "webp"                  ? format::webp
                                                            : format::none;
    if (wanted == format::none) throw om::type_error("unknown packaging");
    // 16777216 pixels: 4096 by 4096 still passes, one more column doesn't. It holds only while the
    // script's time is limited, as encoding is one long step. The product is taken in 64 bits so
    // that it can't overflow.
    constexpr int64_t most = 1 << 24;
    if (int64_t(i->get_size().width) * i->get_size().height > most && tool::patience::has_end())
        throw om::range_error("dimensions are too large");
    const int number = to_int_or_undefined(c, quality);
    // 75 stands in for a quality that is missing or no number.
    return gool::encode_image(*i, wanted, number == no_int ? 75 : number);
}

constinit const auto image_members =
    members(tag("Image"), getter<address>("src", listed), getter<width>("width", listed),
            getter<height>("height", listed), getter<size>("size", listed), getter<packaging>("packaging", listed),
            method<color_at>("colorAt", 2), method<update>("update", 2), method<compose_with>("compose", 8),
            method<to_bytes>("toBytes", 2), method<crop>("crop", 4));

constinit const auto image_statics = functions(method<image_from_bytes>("fromBytes", 1), method<load_image>("load", 2));
constinit const auto global_functions = functions(method<create_image_bitmap>("createImageBitmap", 1));

constinit const script_class image_class{.name = "Image",
                                         .published_on = "Graphics",
                                         .holds = holds<image>,
                                         .constructor = made_by<make_image>,
                                         .members = image_members,
                                         .statics = image_statics,
                                         .to_value = [](JSContext*, JSValueConst v) {
                                             // Turns an Image of a script into a value that refers
                                             // to the same native picture.
                                             return tool::value::make_resource(find_native<image>(native_in(v)));
                                         }};

}  // namespace

int to_coordinate(JSContext* c, JSValueConst given) {
    // Bounds keep later sums within an int: twice this is 536870912, well below its limit. What is
    // no number becomes 0, so a caller that must tell it from a real 0 asks to_int_or_undefined
    // itself, as compose_with does.
    constexpr int furthest = 1 << 28;
    const int number = to_int_or_undefined(c, given);
    return number == no_int ? 0 : std::clamp(number, -furthest, furthest);
}

void require_right_to_read_pixels(const xcontext& c) {
    const html::document* page = c.document();
    // The document decides where there is one; otherwise the script's page must be trusted.
    // Refusal is an exception, so callers put this before the first read of a pixel.
    if (page ? !html::may_read_pixels(*page) : !c.page().is_trusted())
        throw om::type_error("the page shows images that it may not read");
}

void declare_image_class(JSContext* c) {
    declare(c, image_class);
    // createImageBitmap goes on the global object, not on Image. JS_GetGlobalObject returns an
    // owned reference, which the temporary hvalue gives back after the installation.
    install(c, hvalue(JS_GetGlobalObject(c)).get(), global_functions);
}

}  // namespace qjs
