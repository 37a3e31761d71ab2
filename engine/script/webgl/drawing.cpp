// Draws, clears, and sets how: blending, depth, stencil, rasterisation.
#include "script/webgl/method_table.h"

namespace qjs {

namespace {

// Without a buffer, or with one that has been deleted, GL would take an offset for an address.
void check_attributes(const webgl_context& w) {
    // The flag is kept on the device, so a run of draws asks GL about the attributes once and the
    // later ones return here. Whatever changes an attribute or its buffer has to clear it, or the
    // next draw relies on an old answer.
    if (w.device()->has_checked_attributes) return;
    static const GLint count = parameter(w, GL_MAX_VERTEX_ATTRIBS);
    for (GLint i = 0; i < count; ++i) {
        GLint is_enabled = 0, buffer = 0;
        w.gl().GetVertexAttribiv(GLuint(i), GL_VERTEX_ATTRIB_ARRAY_ENABLED, &is_enabled);
        // The buffer matters only for an attribute that is on, since GL reads no array for one
        // that is off. With 0 and 2 on and a buffer behind 0 alone, the loop refuses at i = 2.
        if (is_enabled) w.gl().GetVertexAttribiv(GLuint(i), GL_VERTEX_ATTRIB_ARRAY_BUFFER_BINDING, &buffer);
        if (is_enabled && !buffer) refuse_operation();
    }
    w.device()->has_checked_attributes = true;
}

void check_elements(const webgl_context& w, int count, int type, GLintptr offset) {
    check_attributes(w);
    if (!parameter(w, GL_ELEMENT_ARRAY_BUFFER_BINDING)) refuse_operation();
    GLint size = 0;
    w.gl().GetBufferParameteriv(GL_ELEMENT_ARRAY_BUFFER, GL_BUFFER_SIZE, &size);
    // A type that is neither int nor short is measured as one byte per index; GL still gets the
    // type as given and judges it itself.
    const int each = type == GL_UNSIGNED_INT ? 4 : type == GL_UNSIGNED_SHORT ? 2 : 1;
    // The indices must end inside the buffer. Six shorts from offset 4 end at 4 + 12 = 16, which a
    // buffer of 16 bytes just holds; from offset 6 they would end at 18 and are refused. A
    // negative count is measured as 0 and left for GL to reject.
    if (offset < 0 || offset + GLintptr(std::max(count, 0)) * each > size) refuse_operation();
}

void draw_arrays(webgl_context& w, int mode, int first, int count) {
    check_attributes(w);
    w.draws();
    w.gl().DrawArrays(GLenum(mode), first, count);
}
void draw_elements(webgl_context& w, int mode, int count, int type, gl_offset offset) {
    check_elements(w, count, type, offset);
    w.draws();
    // With an element buffer bound, GL reads this pointer as a byte offset into it, which is why
    // check_elements has to come first.
    w.gl().DrawElements(GLenum(mode), count, GLenum(type), as_pointer(offset));
}
void draw_arrays_instanced(webgl_context& w, int mode, int first, int count, int instances) {
    check_attributes(w);
    w.draws();
    w.gl().DrawArraysInstanced(GLenum(mode), first, count, instances);
}
void draw_elements_instanced(webgl_context& w, int mode, int count, int type, gl_offset offset, int instances) {
    check_elements(w, count, type, offset);
    w.draws();
    w.gl().DrawElementsInstanced(GLenum(mode), count, GLenum(type), as_pointer(offset), instances);
}

// The page's own picture has one colour, which its script calls BACK.
void draw_buffers(webgl_context& w, const gl_list<GLuint>& buffers) {
    std::vector<GLenum> names(buffers.begin(), buffers.end());
    const bool is_picture = GLuint(parameter(w, GL_DRAW_FRAMEBUFFER_BINDING)) == w.picture_framebuffer();
    // The picture is drawn through a framebuffer object, and GL accepts BACK only for its default
    // framebuffer, so the name is swapped. A longer list, or one for a script's own framebuffer,
    // goes to GL unchanged.
    if (is_picture && names.size() == 1 && names[0] == GL_BACK) names[0] = GL_COLOR_ATTACHMENT0;
    w.gl().DrawBuffers(GLsizei(names.size()), names.data());
}

// ---- Clearing

void clear(webgl_context& w, int mask) {
    w.draws();
    w.gl().Clear(GLbitfield(mask));
}
template <auto Clear, class Number>
void clear_buffer(webgl_context& w, int buffer, int index, const gl_list<Number>& values) {
    // GL gets a bare pointer and reads four numbers for a colour but one for depth or stencil. A
    // shorter list would have it read past the end, so three numbers for GL_COLOR throw before
    // anything is drawn.
    if (values.size() < (buffer == GL_COLOR ? 4u : 1u)) throw om::type_error("GL_INVALID_VALUE");
    w.draws();
    (w.gl().*Clear)(GLenum(buffer), index, values.data());
}
void clear_depth_and_stencil(webgl_context& w, int buffer, int index, float depth, int stencil) {
    w.draws();
    w.gl().ClearBufferfi(GLenum(buffer), index, depth, stencil);
}

void blend_color(webgl_context& w, float r, float g, float b, float a) {
    // Each part is brought into 0 to 1 before GL sees it: 1.5 becomes 1 and -0.2 becomes 0.
    auto unit = [](float n) { return std::clamp(n, 0.0f, 1.0f); };
    w.gl().BlendColor(unit(r), unit(g), unit(b), unit(a));
}

// An own row runs a function from above, with the number of arguments that follow the context; a
// calls row names a GL function directly. A call that needs a check or w.draws() first therefore
// has to be an own row.
constinit const auto rows = members(
    own<clear>("clear", 1), calls<&gl::ClearColor>("clearColor"), calls<&gl::ClearDepthf>("clearDepth"),
    own<clear_buffer<&gl::ClearBufferfv, GLfloat>>("clearBufferfv", 3),
    own<clear_buffer<&gl::ClearBufferiv, GLint>>("clearBufferiv", 3),
    own<clear_buffer<&gl::ClearBufferuiv, GLuint>>("clearBufferuiv", 3),
    own<clear_depth_and_stencil>("clearBufferfi", 4), calls<&gl::ClearStencil>("clearStencil"),
    own<draw_arrays>("drawArrays", 3), own<draw_elements>("drawElements", 4),
    own<draw_arrays_instanced>("drawArraysInstanced", 4), own<draw_elements_instanced>("drawElementsInstanced", 5),
    own<draw_buffers>("drawBuffers", 1), own<blend_color>("blendColor", 4), calls<&gl::BlendEquation>("blendEquation"),
    calls<&gl::BlendEquationSeparate>("blendEquationSeparate"), calls<&gl::BlendFunc>("blendFunc"),
    calls<&gl::BlendFuncSeparate>("blendFuncSeparate"), calls<&gl::ColorMask>("colorMask"),
    calls<&gl::CullFace>("cullFace"), calls<&gl::DepthFunc>("depthFunc"), calls<&gl::DepthMask>("depthMask"),
    calls<&gl::DepthRangef>("depthRange"), calls<&gl::Disable>("disable"), calls<&gl::Enable>("enable"),
    calls<&gl::Finish>("finish"), calls<&gl::Flush>("flush"), calls<&gl::FrontFace>("frontFace"),
    calls<&gl::Hint>("hint"), calls<&gl::LineWidth>("lineWidth"), calls<&gl::PolygonOffset>("polygonOffset"),
    calls<&gl::SampleCoverage>("sampleCoverage"), calls<&gl::Scissor>("scissor"), calls<&gl::Viewport>("viewport"),
    calls<&gl::StencilFunc>("stencilFunc"), calls<&gl::StencilFuncSeparate>("stencilFuncSeparate"),
    calls<&gl::StencilMask>("stencilMask"), calls<&gl::StencilMaskSeparate>("stencilMaskSeparate"),
    calls<&gl::StencilOp>("stencilOp"), calls<&gl::StencilOpSeparate>("stencilOpSeparate"));

}  // namespace

const member_rows webgl_drawing_members = rows;

}  // namespace qjs
