// Buffers, and what vertices are read from them.
#include "script/graphics/image_class.h"
#include "script/webgl/method_table.h"

#include <cstring>

namespace qjs {

namespace {

// ---- Buffers

void delete_buffer(webgl_context& w, any<webgl_buffer> b) { delete_object(w, wanted(w, b, "buffer is null")); }

// In OpenGL the element array buffer belongs to the bound vertex array, not to the context, so it
// is recorded among the attributes. Its key there is the constant itself, far above the small
// numbers of attributes.
void bind_buffer(webgl_context& w, int target, any<webgl_buffer> b) {
    if (target == GL_ELEMENT_ARRAY_BUFFER)
        w.attributes()[GL_ELEMENT_ARRAY_BUFFER] = b.object;
    else
        w.keep_bound(gl_kind::buffer, GLenum(target), b.object);
    w.gl().BindBuffer(GLenum(target), w.name_of(b.object));
}

// Transform feedbacks have buffers of their own; all others are those of the context.
void keep_numbered_buffer(webgl_context& w, GLenum target, int index, webgl_buffer* b) {
    auto* feedback = w.bound<gl_kind::transform_feedback>(GL_TRANSFORM_FEEDBACK);
    // OpenGL binds the buffer to the general target along with the numbered one, so both are
    // recorded.
    w.keep_bound(gl_kind::buffer, target, b);
    if (target == GL_TRANSFORM_FEEDBACK_BUFFER && feedback)
        feedback->uses[GLuint(index)] = b;
    else
        w.keep_bound(gl_kind::buffer, target, b, GLuint(index) + 1);
}
void bind_buffer_base(webgl_context& w, int target, int index, any<webgl_buffer> b) {
    keep_numbered_buffer(w, GLenum(target), index, b.object);
    w.gl().BindBufferBase(GLenum(target), GLuint(index), w.name_of(b.object));
}
void bind_buffer_range(webgl_context& w, int target, int index, any<webgl_buffer> b, gl_offset offset, gl_offset size) {
    // Null is refused here, before anything is recorded, while bindBufferBase passes it on to
    // unbind.
    const GLuint name = wanted(w, b, "buffer is null").name;
    keep_numbered_buffer(w, GLenum(target), index, b.object);
    w.gl().BindBufferRange(GLenum(target), GLuint(index), name, offset, size);
}

// All in bytes, whatever the numbers are. What reaches beyond the data is refused.
void buffer_data(webgl_context& w, int target, JSValueConst data, int usage, gl_offset start,
                 std::optional<gl_offset> length) {
    if (const gl_bytes bytes = bytes_in(data)) {
        const auto size = GLintptr(bytes.length);
        // Without a length, all from start on is taken: of 10 bytes with start 4 that is 6, and a
        // length of 7 is refused. The test subtracts from size, since adding start and length
        // could overflow.
        const GLintptr wanted_size = length ? length->bytes : size - start;
        if (start < 0 || start > size || wanted_size < 0 || wanted_size > size - start)
            throw om::type_error("GL_INVALID_VALUE");
        w.gl().BufferData(GLenum(target), wanted_size, bytes.data + start, GLenum(usage));
    } else if (JS_IsNumber(data)) {
        // A number asks for that many bytes with no content given. JS_ToFloat64 needs no context
        // for a value that is a number already.
        double size = 0;
        JS_ToFloat64(nullptr, &size, data);
        // Sizes from 2^53 up, and NaN, for which the comparison is false, become -1. OpenGL
        // refuses that with an error, and a cast that doesn't fit is avoided.
        w.gl().BufferData(GLenum(target), size < 0x1p53 ? GLsizeiptr(size) : -1, nullptr, GLenum(usage));
    }
}

void buffer_sub_data(webgl_context& w, int target, gl_offset start, gl_bytes data) {
    if (!data) throw om::type_error("bufferSubData: TypedArray expected");
    w.gl().BufferSubData(GLenum(target), start, GLsizeiptr(data.length), data.data);
}
void copy_buffer_sub_data(webgl_context& w, int from, int to, gl_offset read, gl_offset write, gl_offset size) {
    w.gl().CopyBufferSubData(GLenum(from), GLenum(to), read, write, size);
}

// Shaders may have written there what textures show.
void get_buffer_sub_data(webgl_context& w, const xcontext& c, int target, gl_offset start, gl_bytes to,
                         gl_offset skipped, std::optional<gl_offset> length) {
    // Asked before anything else, so a page without the right learns nothing from the other
    // errors.
    require_right_to_read_pixels(c);
    if (!to) throw om::type_error("bufferSubData: TypedArray expected");
    const auto room = GLintptr(to.length);
    // Without a length the rest of the array is filled: 16 bytes of room with 4 skipped take 12.
    const GLintptr size = length ? length->bytes : room - skipped;
    if (skipped < 0 || size < 0 || skipped > room || size > room - skipped) throw om::type_error("GL_INVALID_VALUE");
    // OpenGL treats mapping 0 bytes as an error, and there is nothing to copy.
    if (!size) return;
    const void* found = w.gl().MapBufferRange(GLenum(target), start, size, GL_MAP_READ_BIT);
    // OpenGL has refused the target or the range and keeps its own error; the script's array stays
    // as it was.
    if (!found) return;
    std::memcpy(to.data + skipped, found, size_t(size));
    w.gl().UnmapBuffer(GLenum(target));
}

int buffer_parameter(webgl_context& w, int target, int name) {
    // Stays 0 if OpenGL refuses the target or the name.
    GLint value = 0;
    w.gl().GetBufferParameteriv(GLenum(target), GLenum(name), &value);
    return value;
}

constinit const auto buffer_rows =
    members(own<create<gl_kind::buffer, &gl::GenBuffers>>("createBuffer", 0), own<delete_buffer>("deleteBuffer", 1),
            own<is_object<gl_kind::buffer, &gl::IsBuffer>>("isBuffer", 1), own<bind_buffer>("bindBuffer", 2),
            own<bind_buffer_base>("bindBufferBase", 3), own<bind_buffer_range>("bindBufferRange", 5),
            own<buffer_data>("bufferData", 5), own<buffer_sub_data>("bufferSubData", 3),
            own<copy_buffer_sub_data>("copyBufferSubData", 5), own<get_buffer_sub_data>("getBufferSubData", 5),
            own<buffer_parameter>("getBufferParameter", 2));

// ---- Attributes of vertices

template <auto Switch>
void switch_attribute(webgl_context& w, int index) {
    // Cleared wherever attributes change, here, in begin_attribute and in bind_vertex_array, so
    // that the result of an earlier check isn't relied on.
    w.device()->has_checked_attributes = false;
    (w.gl().*Switch)(GLuint(index));
}

// An attribute reads what is bound now, whatever is bound later.
void begin_attribute(webgl_context& w, int index) {
    w.device()->has_checked_attributes = false;
    // Both pointer functions call this just before OpenGL notes the same buffer, which keeps this
    // table in step with the driver.
    w.attributes()[GLuint(index)] = w.bound<gl_kind::buffer>(GL_ARRAY_BUFFER);
}
void attribute_pointer(webgl_context& w, int index, int size, int type, bool normalized, int stride, gl_offset offset) {
    begin_attribute(w, index);
    // With a buffer bound, OpenGL takes the pointer argument as a distance in bytes from its
    // start, hence as_pointer.
    w.gl().VertexAttribPointer(GLuint(index), size, GLenum(type), normalized, stride, as_pointer(offset));
}
// Has no normalized flag: the numbers reach the shader as integers and aren't turned into floats.
void integer_attribute_pointer(webgl_context& w, int index, int size, int type, int stride, gl_offset offset) {
    begin_attribute(w, index);
    w.gl().VertexAttribIPointer(GLuint(index), size, GLenum(type), stride, as_pointer(offset));
}

template <auto Set, size_t Count>
void set_attribute(webgl_context& w, int index, const gl_list<GLfloat>& values) {
    // OpenGL reads Count floats without knowing how long the list is, so a shorter one has to be
    // refused here: vertexAttrib3fv with two values throws. Values beyond Count are ignored.
    if (values.size() < Count) throw om::type_error("GL_INVALID_VALUE");
    (w.gl().*Set)(GLuint(index), values.data());
}

JSValue attribute(webgl_context& w, call& c, int index, int name) {
    GLint value = 0;
    auto read = [&] {
        w.gl().GetVertexAttribiv(GLuint(index), GLenum(name), &value);
        return value;
    };
    // The name decides the type that the script gets: a boolean, a number or a list of floats.
    // Names not listed throw before OpenGL is asked.
    switch (name) {
        case GL_VERTEX_ATTRIB_ARRAY_ENABLED:
        case GL_VERTEX_ATTRIB_ARRAY_NORMALIZED: return to_script(c, read() != 0);
        case GL_VERTEX_ATTRIB_ARRAY_SIZE:
        case GL_VERTEX_ATTRIB_ARRAY_STRIDE:
        case GL_VERTEX_ATTRIB_ARRAY_TYPE:
        case GL_VERTEX_ATTRIB_ARRAY_BUFFER_BINDING: return to_script(c, read());
        // The current value has four parts, however few of them were set, so the list needs room
        // for four.
        case GL_CURRENT_VERTEX_ATTRIB: {
            std::vector<float> current(4);
            w.gl().GetVertexAttribfv(GLuint(index), GLenum(name), current.data());
            return to_script(c, current);
        }
        default: throw om::type_error("GetVertexAttrib: Invalid Enum.");
    }
}
// The way back from as_pointer: the pointer that OpenGL returns is the offset in bytes. A double
// holds it exactly up to 2^53.
double attribute_offset(webgl_context& w, int index, int name) {
    void* offset = nullptr;
    w.gl().GetVertexAttribPointerv(GLuint(index), GLenum(name), &offset);
    return double(reinterpret_cast<uintptr_t>(offset));
}

void delete_vertex_array(webgl_context& w, any<webgl_vertex_array> a) {
    delete_object(w, wanted(w, a, "vertex array is null"));
}
bool is_vertex_array(webgl_context& w, any<webgl_vertex_array> a) {
    // Null gives false without asking OpenGL.
    return a && w.gl().IsVertexArray(w.name_of(a.object));
}
void bind_vertex_array(webgl_context& w, any<webgl_vertex_array> a) {
    w.keep_bound(gl_kind::vertex_array, 0, a.object);
    // Another vertex array brings attributes of its own, so what was checked for the last one no
    // longer counts.
    w.device()->has_checked_attributes = false;
    w.gl().BindVertexArray(w.name_of(a.object));
}

// Rows with calls go to the OpenGL function named; rows with own go through a function or template
// that checks arguments, keeps records or converts the result.
constinit const auto attribute_rows =
    members(own<switch_attribute<&gl::EnableVertexAttribArray>>("enableVertexAttribArray", 1),
            own<switch_attribute<&gl::DisableVertexAttribArray>>("disableVertexAttribArray", 1),
            own<attribute_pointer>("vertexAttribPointer", 6), own<integer_attribute_pointer>("vertexAttribIPointer", 5),
            own<attribute>("getVertexAttrib", 2), own<attribute_offset>("getVertexAttribOffset", 2),
            calls<&gl::VertexAttrib1f>("vertexAttrib1f"), calls<&gl::VertexAttrib2f>("vertexAttrib2f"),
            calls<&gl::VertexAttrib3f>("vertexAttrib3f"), calls<&gl::VertexAttrib4f>("vertexAttrib4f"),
            own<set_attribute<&gl::VertexAttrib1fv, 1>>("vertexAttrib1fv", 2),
            own<set_attribute<&gl::VertexAttrib2fv, 2>>("vertexAttrib2fv", 2),
            own<set_attribute<&gl::VertexAttrib3fv, 3>>("vertexAttrib3fv", 2),
            own<set_attribute<&gl::VertexAttrib4fv, 4>>("vertexAttrib4fv", 2),
            calls<&gl::VertexAttribDivisor>("vertexAttribDivisor"),
            own<create<gl_kind::vertex_array, &gl::GenVertexArrays>>("createVertexArray", 0),
            own<delete_vertex_array>("deleteVertexArray", 1), own<is_vertex_array>("isVertexArray", 1),
            own<bind_vertex_array>("bindVertexArray", 1));

}  // namespace

const member_rows webgl_buffer_members = buffer_rows, webgl_attribute_members = attribute_rows;

}  // namespace qjs
