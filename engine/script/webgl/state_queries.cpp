// What a context tells of itself.
#include "script/webgl/method_table.h"

namespace qjs {

namespace {

// Names of WebGL's own, which GL would answer with an error; so they are dealt with here.
constexpr int flip_y = 0x9240, premultiply_alpha = 0x9241, color_conversion = 0x9243, browser_default = 0x9244;

// Flipping and premultiplying are work for convert_picture, so these two settings stay in the
// context and GL never hears of them. The other settings, such as the alignment of rows, go to GL,
// where bytes_needed reads them back.
void pixel_store(webgl_context& w, int name, int value) {
    if (name == flip_y)
        w.flips_images = value;
    else if (name == premultiply_alpha)
        w.premultiplies_images = value;
    else if (name != color_conversion && name != browser_default)
        w.gl().PixelStorei(GLenum(name), value);
}

// Number and Get belong together: GLint with GetIntegerv, GLfloat with GetFloatv. The caller says
// how many values the name has.
template <class Number, auto Get>
JSValue numbers(const webgl_context& w, call& c, int name, int count) {
    // GL writes as many as it has, which may be more than anybody asks for.
    std::vector<Number> values(256);
    (w.gl().*Get)(GLenum(name), values.data());
    // One value becomes a bare number, other counts an array of that length: GL_VIEWPORT with 4
    // gives four numbers, and a count of 0 an empty array.
    if (count == 1) return to_script(c, values[0]);
    values.resize(size_t(count));
    return to_script(c, values);
}
JSValue truths(const webgl_context& w, call& c, int name, int count) {
    // More than the four that GL_COLOR_WRITEMASK needs, the longest asked for here.
    GLboolean values[16] = {};
    w.gl().GetBooleanv(GLenum(name), values);
    if (count == 1) return to_script(c, values[0] != 0);
    hvalue list(new_array(c.context));
    for (int i = 0; i < count; ++i) add_item(c.context, list.get(), i, to_script(c, values[i] != 0));
    return list.release();
}

// Which group a name is in settles the type and the number of values that the script sees. GL
// converts between types without complaint, so a wrong group shows as a wrong value and not as an
// error: a line width of 1.5 would lose its fraction among the integers.
JSValue get_parameter(webgl_context& w, call& c, int name) {
    constexpr auto integers = numbers<GLint, &gl::GetIntegerv>;
    constexpr auto floats = numbers<GLfloat, &gl::GetFloatv>;
    switch (name) {
        case GL_VENDOR:
        case GL_RENDERER:
        case GL_VERSION:
        case GL_EXTENSIONS:
        case GL_SHADING_LANGUAGE_VERSION: {
            const GLubyte* text = w.gl().GetString(GLenum(name));
            // Methods with an answer get no check after them, so GL's error has to be thrown from
            // here. Without an error the answer is undefined.
            if (!text) w.check();
            return text ? make_string_utf8(c.context, tool::chars(reinterpret_cast<const char*>(text))) : JS_UNDEFINED;
        }
        case GL_BLEND:
        case GL_CULL_FACE:
        case GL_DEPTH_TEST:
        case GL_DEPTH_WRITEMASK:
        case GL_DITHER:
        case GL_POLYGON_OFFSET_FILL:
        case GL_SAMPLE_COVERAGE_INVERT:
        case GL_SCISSOR_TEST:
        case GL_STENCIL_TEST: return truths(w, c, name, 1);
        case GL_COLOR_WRITEMASK: return truths(w, c, name, 4);
        case GL_DEPTH_CLEAR_VALUE:
        case GL_LINE_WIDTH:
        case GL_POLYGON_OFFSET_FACTOR:
        case GL_POLYGON_OFFSET_UNITS:
        case GL_SAMPLE_COVERAGE_VALUE: return floats(w, c, name, 1);
        case GL_DEPTH_RANGE:
        case GL_ALIASED_POINT_SIZE_RANGE:
        case GL_ALIASED_LINE_WIDTH_RANGE: return floats(w, c, name, 2);
        case GL_COLOR_CLEAR_VALUE:
        case GL_BLEND_COLOR: return floats(w, c, name, 4);
        case GL_MAX_VIEWPORT_DIMS: return integers(w, c, name, 2);
        case GL_VIEWPORT:
        case GL_SCISSOR_BOX: return integers(w, c, name, 4);
        case GL_COMPRESSED_TEXTURE_FORMATS:
            // The length of this list differs between devices, so GL is asked for it first.
            return integers(w, c, name, parameter(w, GL_NUM_COMPRESSED_TEXTURE_FORMATS));
        // Answered from the context, since pixel_store didn't pass these two on.
        case flip_y: return to_script(c, w.flips_images);
        case premultiply_alpha: return to_script(c, w.premultiplies_images);
        // Names that aren't listed above count as a single integer. One with more values or of
        // another type needs a case of its own.
        default: return integers(w, c, name, 1);
    }
}

// Null for formats that renderbuffers don't have; those without samples give an empty list.
std::optional<std::vector<GLint>> format_parameter(webgl_context& w, int target, int format, int name) {
    // An empty optional, which is not the same as the empty list further down: the first says that
    // the question makes no sense, the second that there are no sample counts.
    if (target != GL_RENDERBUFFER) return {};
    switch (format) {
        case GL_RGB:
        case GL_RGBA:
        case GL_R8I:
        case GL_R8UI:
        case GL_R16I:
        case GL_R16UI:
        case GL_R32I:
        case GL_R32UI:
        case GL_RG8I:
        case GL_RG8UI:
        case GL_RG16I:
        case GL_RG16UI:
        case GL_RG32I:
        case GL_RG32UI:
        case GL_RGBA32UI:
        case GL_RGBA16UI:
        case GL_RGBA8UI:
        case GL_RGBA32I:
        case GL_RGBA16I:
        case GL_RGBA8I:
        // Integer formats are answered before the name is looked at, and without asking GL.
        case GL_RGB10_A2UI: return std::vector<GLint>();
        case GL_RGB8:
        case GL_RGBA4:
        case GL_RGB5_A1:
        case GL_RGBA8:
        case GL_RGB10_A2:
        case GL_DEPTH_COMPONENT16:
        case GL_DEPTH_COMPONENT24:
        case GL_R8:
        case GL_RG8:
        case GL_DEPTH24_STENCIL8:
        case GL_SRGB8_ALPHA8:
        case GL_DEPTH_COMPONENT32F:
        case GL_DEPTH32F_STENCIL8:
        case GL_STENCIL_INDEX8:
        case GL_RGB565: break;
        default: return {};
    }
    if (name != GL_SAMPLES) return {};
    GLint count = 0;
    // Two steps: first how many counts there are, then that many of them. If GL refuses the first,
    // count stays 0 and the list is empty. With a count of 3, the second call may write three
    // numbers, and samples has just that room.
    w.gl().GetInternalformativ(GL_RENDERBUFFER, GLenum(format), GL_NUM_SAMPLE_COUNTS, 1, &count);
    std::vector<GLint> samples(size_t(std::max(count, 0)));
    if (count > 0) w.gl().GetInternalformativ(GL_RENDERBUFFER, GLenum(format), GL_SAMPLES, count, samples.data());
    return samples;
}

bool is_enabled(webgl_context& w, int what) { return w.gl().IsEnabled(GLenum(what)); }
// GL forgets an error when it is asked for it. As this method answers a number, no check runs
// after it that would throw the error instead.
int get_error(webgl_context& w) { return int(w.gl().GetError()); }

constinit const auto checked_rows = members(own<pixel_store>("pixelStorei", 2), own<get_parameter>("getParameter", 1),
                                            own<format_parameter>("getInternalformatParameter", 3),
                                            own<is_enabled>("isEnabled", 1), own<get_error>("getError", 0));

}  // namespace

const member_rows webgl_query_members = checked_rows;

}  // namespace qjs
