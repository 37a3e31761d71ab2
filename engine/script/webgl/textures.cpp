// Textures, and what scripts fill them with: numbers, pictures, and what elements show.
#include "graphics/drawing_interface.h"
#include "platform/application.h"
#include "script/dom/wrapper_cache.h"
#include "script/graphics/element_snapshot.h"
#include "script/webgl/method_table.h"
#include "script/webgl/texture_pixels.h"

namespace qjs {

namespace {

void delete_texture(webgl_context& w, any<webgl_texture> t) { delete_object(w, wanted(w, t, "texture is null")); }
void bind_texture(webgl_context& w, int target, any<webgl_texture> t) {
    // The place is the unit's index, counted from 0: with GL_TEXTURE3 active it is 3. A null
    // texture is no error here, as scripts unbind with it.
    w.keep_bound(gl_kind::texture, GLenum(target), t.object, w.texture_unit - GL_TEXTURE0);
    w.gl().BindTexture(GLenum(target), w.name_of(t.object));
}
void choose_texture_unit(webgl_context& w, int unit) {
    w.gl().ActiveTexture(GLenum(unit));
    // Read back from GL and not taken from the argument: if GL refuses the unit, the old one stays
    // active, and bind_texture goes on counting from that.
    w.texture_unit = GLenum(parameter(w, GL_ACTIVE_TEXTURE));
}
int texture_parameter(webgl_context& w, int target, int name) {
    GLint values[4] = {};  // the colour of a border has four
    w.gl().GetTexParameteriv(GLenum(target), GLenum(name), values);
    // Scripts get the first value; the room for the others is there because GL writes them
    // regardless.
    return values[0];
}
void copy_image(webgl_context& w, int target, int level, int format, int x, int y, int width, int height,
                JSValueConst border) {
    // Must live until the copy is done: its end binds the context's own framebuffer again.
    const reading_scope reading(w);
    // The border may be left out, and what is no number counts as 0. No context is needed, since a
    // number converts without running script code.
    const int given = !is_missing(border) && JS_IsNumber(border) ? to_int(nullptr, border) : 0;
    w.gl().CopyTexImage2D(GLenum(target), level, GLenum(format), x, y, width, height, given);
}

void copy_part(webgl_context& w, int target, int level, int x, int y, int from_x, int from_y, int width, int height) {
    const reading_scope reading(w);
    w.gl().CopyTexSubImage2D(GLenum(target), level, x, y, from_x, from_y, width, height);
}

// ---- Where the pixels are

bool is_picture(JSValueConst v) {
    const native_link link = native_in(v);
    // Any element passes, even one that shows nothing; that comes out in pixels_of, and convert
    // refuses it.
    return find_native<gool::image>(link) || find_native<html::element>(link);
}

tool::handle<gool::bitmap> pixels_of(JSValueConst source) {
    const native_link link = native_in(source);
    html::element* e = find_native<html::element>(link);
    const shown_picture shown = e ? picture_of(*e) : picture_of(find_native<gool::image>(link));
    if (!shown.image) return nullptr;
    // The size in whole pixels, rounded to the nearest: 99.6 becomes 100. The texture gets this
    // size, whatever the bitmap behind it has.
    const gool::size size{int(std::lround(shown.size.width)), int(std::lround(shown.size.height))};
    const tool::handle<gool::bitmap> whole = shown.image->get_bitmap(nullptr, size);
    // Nothing to scale: there is no bitmap, it fits already, or the size has no area for a new
    // one.
    if (!whole || whole->get_size() == size || size.width <= 0 || size.height <= 0) return whole;
    // Say the bitmap has 200×100 pixels and is shown at 100×50: it is drawn into a new one of
    // 100×50, and the script finds the size it expects.
    const tool::handle<gool::bitmap> scaled = new gool::bitmap(size, true);  // of a canvas on a fine screen
    const auto g = gool::application::instance().create_graphics_for_image(*scaled, gool::application::keep_pixels);
    const gool::rectf all = gool::rect::at({}, size).to_rectf();
    shown.draw(*g, all, all, 255);
    return scaled;
}

// A picture, ready for GL.
struct converted_picture {
    // Travels with the bytes, because GL needs width and height and the list alone doesn't tell
    // them.
    gool::size size;
    std::vector<uint8_t> pixels;
};
converted_picture convert(webgl_context& w, JSValueConst source, int format, int type) {
    const tool::handle<gool::bitmap> pixels = pixels_of(source);
    if (!pixels) throw om::type_error("texImage2D: Image source expected");
    converted_picture converted{pixels->get_size(), convert_picture(w, *pixels, GLenum(format), GLenum(type))};
    // Empty for a format and type that a picture can't take, and also for a picture without
    // pixels.
    if (converted.pixels.empty()) refuse_operation();
    // Needed before anything else is said to GL. The conversion above could do without, as it
    // reads the context's two flags and asks GL nothing.
    w.enter();  // another canvas has its picture read by a context of its own
    return converted;
}

// The address that GL gets for numbers: of an array that is long enough, an offset into the buffer that is bound for
// it, or none. Called when all numbers are there: scripts that were asked for them may have drawn elsewhere.
const void* address_of(webgl_context& w, JSValueConst data, const pixel_area& area, const char* refusal) {
    w.enter();
    const bool has_buffer = parameter(w, GL_PIXEL_UNPACK_BUFFER_BINDING);
    // Asked for before the kind of data is known, but it counts for arrays alone; an offset is
    // left for GL to check.
    const int64_t needed = bytes_needed(w, area);
    if (JS_IsNumber(data)) {
        double offset = 0;
        JS_ToFloat64(nullptr, &offset, data);
        // Written as a negation so that NaN is refused along with negative numbers and those from
        // 2^53 on. A fraction is cut off afterwards: 12.7 becomes 12.
        if (!has_buffer || !(offset >= 0 && offset < 0x1p53)) refuse_operation();
        return as_pointer(GLintptr(offset));
    }
    // GL would read an array's address as an offset into the bound buffer.
    if (has_buffer) refuse_operation();
    // Null for GL too: TexImage2D and TexImage3D then make the texture without filling it.
    if (is_undefined(data) || JS_IsNull(data)) return nullptr;
    const gl_bytes bytes = bytes_in(data);
    if (!bytes) throw om::type_error(refusal);
    // Has to come before the lengths are compared, since every length is more than −1.
    if (needed < 0) throw om::type_error("GL_INVALID_ENUM");
    // Longer is fine, shorter is not: 2×2 pixels of RGBA bytes need 16, so an array of 15 is
    // refused.
    if (int64_t(bytes.length) < needed) refuse_operation();
    return bytes.data;
}

constexpr char unknown_data[] = "texImage2D: unrecognized image data";

// ---- Filling them. How many arguments there are tells what they are.

void tex_image_2d(webgl_context& w, call& c) {
    // The arguments are converted here and not by the table, since the meaning of a place depends
    // on how many there are.
    auto number = [&](int i) { return to_int(c.context, c.argument(i)); };
    if (c.count == 6) {
        if (!is_picture(c.argument(5))) throw om::type_error("texImage2D: Image source expected");
        // Once each: an object may be another number the next time, and GL would read beyond the pixels.
        const int target = number(0), level = number(1), inner = number(2), format = number(3), type = number(4);
        const converted_picture picture = convert(w, c.argument(5), format, type);
        // Made after convert, which has entered the right context again; the settings it saves and
        // changes are those of the context that is current.
        const plain_unpacking plain(w.gl());
        w.gl().TexImage2D(GLenum(target), level, inner, picture.size.width, picture.size.height, 0, GLenum(format),
                          GLenum(type), picture.pixels.data());
        return;
    }
    if (c.count != 9) throw om::type_error("texImage2D: not a bitmap");
    // Place 5, the border, is passed over, and GL gets 0 for it.
    const pixel_area area{number(3), number(4), 1, GLenum(number(6)), GLenum(number(7))};
    const GLenum target = GLenum(number(0));
    const GLint level = number(1), format = number(2);
    // Comes last: converting the numbers may run script code, which could change the array or the
    // bound buffer after they had been looked at.
    const void* data = address_of(w, c.argument(8), area, unknown_data);
    w.gl().TexImage2D(target, level, format, area.width, area.height, 0, area.format, area.type, data);
}

void tex_sub_image_2d(webgl_context& w, call& c) {
    auto number = [&](int i) { return to_int(c.context, c.argument(i)); };
    const GLenum target = GLenum(number(0));
    const GLint level = number(1), x = number(2), y = number(3);
    // The long form has width and height at places 4 and 5, which moves format, type and source
    // two places back, from 4, 5, 6 to 6, 7, 8.
    const bool has_size = c.count > 7;
    const GLenum format = GLenum(number(has_size ? 6 : 4)), type = GLenum(number(has_size ? 7 : 5));
    const JSValueConst source = c.argument(has_size ? 8 : 6);
    if (is_picture(source)) {
        // A picture is written in its own size, beginning at x, y.
        const converted_picture picture = convert(w, source, int(format), int(type));
        const plain_unpacking plain(w.gl());
        w.gl().TexSubImage2D(target, level, x, y, picture.size.width, picture.size.height, format, type,
                             picture.pixels.data());
        return;
    }
    const pixel_area area{number(4), number(5), 1, format, type};
    // Without data there is nothing to write, and GL isn't called. The offset 0 looks like a null
    // pointer too, but means the start of the bound buffer; hence the second test.
    if (const void* data = address_of(w, source, area, unknown_data); data || JS_IsNumber(source))
        w.gl().TexSubImage2D(target, level, x, y, area.width, area.height, format, type, data);
}

void tex_image_3d(webgl_context& w, int target, int level, int inner, int width, int height, int depth, int border,
                  int format, int type, JSValueConst source) {
    if (is_picture(source)) {
        const converted_picture picture = convert(w, source, format, type);
        // A picture is a single layer; with a greater depth, GL would read on behind its pixels.
        if (depth != 1) refuse_operation();
        const plain_unpacking plain(w.gl());
        w.gl().TexImage3D(GLenum(target), level, inner, picture.size.width, picture.size.height, depth, border,
                          GLenum(format), GLenum(type), picture.pixels.data());
        return;
    }
    const pixel_area area{width, height, depth, GLenum(format), GLenum(type)};
    const void* data = address_of(w, source, area, unknown_data);
    // No test for null as in tex_sub_image_2d: here a null pointer still makes the texture.
    w.gl().TexImage3D(GLenum(target), level, inner, width, height, depth, border, area.format, area.type, data);
}

// Also {data}.
void compressed_sub_image(webgl_context& w, const xcontext& c, int target, int level, int x, int y, int width,
                          int height, int format, JSValueConst source) {
    // Bytes are taken as they are, and so is what is no object, such as null; other objects are
    // asked for their data. The handle keeps the answer alive until GL has read it.
    const hvalue held = bytes_in(source) || !JS_IsObject(source) ? hvalue::hold(source) : c.get(source, name::data);
    // Asking for data may have run a getter, and that may have drawn in another context.
    w.enter();
    if (parameter(w, GL_PIXEL_UNPACK_BUFFER_BINDING)) refuse_operation();
    const gl_bytes bytes = bytes_in(held.get());
    // GL compares the length with format and size itself, so bytes_needed has no part in this.
    // Without bytes it gets null and 0.
    w.gl().CompressedTexSubImage2D(GLenum(target), level, x, y, width, height, GLenum(format), GLsizei(bytes.length),
                                   bytes.data);
}

// Rows with calls go straight to GL. Those with own have something to do besides: objects to
// check, a binding to record, pixels to find or a framebuffer to prepare.
constinit const auto rows = members(
    own<create<gl_kind::texture, &gl::GenTextures>>("createTexture", 0), own<delete_texture>("deleteTexture", 1),
    own<is_object<gl_kind::texture, &gl::IsTexture>>("isTexture", 1), own<bind_texture>("bindTexture", 2),
    own<choose_texture_unit>("activeTexture", 1), own<copy_image>("copyTexImage2D", 8),
    own<copy_part>("copyTexSubImage2D", 8), calls<&gl::GenerateMipmap>("generateMipmap"),
    own<texture_parameter>("getTexParameter", 2), own<tex_image_2d>("texImage2D", 255),
    own<tex_image_3d>("texImage3D", 11), calls<&gl::TexParameterf>("texParameterf"),
    calls<&gl::TexParameteri>("texParameteri"), own<tex_sub_image_2d>("texSubImage2D", 10),
    own<compressed_sub_image>("compressedTexSubImage2D", 10), calls<&gl::TexStorage2D>("texStorage2D"));

}  // namespace

const member_rows webgl_texture_members = rows;

}  // namespace qjs
