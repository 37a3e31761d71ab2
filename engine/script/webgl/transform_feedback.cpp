// What shaders give back: transform feedback, and pixels.
#include "script/graphics/image_class.h"
#include "script/webgl/method_table.h"

namespace qjs {

namespace {

constexpr char no_program[] = "program is null";

void delete_feedback(webgl_context& w, any<webgl_transform_feedback> f) {
    delete_object(w, wanted(w, f, "feedback is null"));
}
// Null is answered here. An object of another context gets the name 0 from name_of(), which GL
// never takes for a transform feedback.
bool is_feedback(webgl_context& w, any<webgl_transform_feedback> f) {
    return f && w.gl().IsTransformFeedback(w.name_of(f.object));
}
// For null, name_of() gives 0, and GL goes back to its default transform feedback object.
void bind_feedback(webgl_context& w, int target, any<webgl_transform_feedback> f) {
    w.keep_bound(gl_kind::transform_feedback, GLenum(target), f.object);
    w.gl().BindTransformFeedback(GLenum(target), w.name_of(f.object));
}

// A single text is no list.
void set_varyings(webgl_context& w, const xcontext& c, any<webgl_program> p, JSValueConst names, int mode) {
    // These strings must outlive the GL call, as the pointers lead into them. Pointers are taken
    // in a second loop because a growing vector may move its strings.
    std::vector<tool::string> texts;
    // JS_IsArray() answers -1 on an exception, hence the test for more than 0. The count is read
    // once, so a list that grows while its items are converted doesn't prolong the loop.
    for (int i = 0, count = JS_IsArray(c, names) > 0 ? length_of_array(c, names) : 0; i < count; ++i)
        texts.push_back(to_string(c, item_of_array(c, names, i).get()));
    std::vector<const GLchar*> pointers;
    for (const tool::string& text : texts) pointers.push_back(text.c_str());
    w.enter();  // scripts that were asked for the names may have drawn elsewhere
    // Looked up after the names are converted, since that can run scripts which delete the
    // program.
    const GLuint program = wanted(w, p, no_program).name;
    w.gl().TransformFeedbackVaryings(program, GLsizei(pointers.size()), pointers.data(), GLenum(mode));
}
// If GL refuses the index, it writes nothing, and describe_active() gets size 0, type 0 and an
// empty name. Longer names are cut to 1023 bytes and a final zero.
JSValue varying(webgl_context& w, const xcontext& c, any<webgl_program> p, int index) {
    GLsizei size = 0;
    GLenum type = 0;
    char name[1024] = {};
    w.gl().GetTransformFeedbackVarying(wanted(w, p, no_program).name, GLuint(index), sizeof name, nullptr, &size, &type,
                                       name);
    return describe_active(c, size, type, name);
}

// GL refuses what has no room, and writes nothing then.
void read_pixels(webgl_context& w, const xcontext& c, int x, int y, int width, int height, int format, int type,
                 gl_bytes to) {
    require_right_to_read_pixels(c);
    if (!to) throw om::type_error("readPixels: TypedArray or ArrayBuffer expected");
    if (parameter(w, GL_PIXEL_PACK_BUFFER_BINDING)) refuse_operation();  // the address would be an offset
    // GLsizei has 32 bits and a sign: without the cap, an array of 3 GiB would give a negative
    // room. GL compares the room with its need: 2 by 2 pixels of RGBA bytes take 16, so a room of
    // 12 is refused.
    const auto room = GLsizei(std::min(to.length, size_t(INT32_MAX)));
    const reading_scope reading(w);
    w.gl().ReadnPixels(x, y, width, height, GLenum(format), GLenum(type), room, to.data);
}

// The numbers count what scripts pass, without the context and the xcontext: readPixels has 7,
// from x to the array.
constinit const auto rows = members(
    own<create<gl_kind::transform_feedback, &gl::GenTransformFeedbacks>>("createTransformFeedback", 0),
    own<delete_feedback>("deleteTransformFeedback", 1), own<is_feedback>("isTransformFeedback", 1),
    own<bind_feedback>("bindTransformFeedback", 2), calls<&gl::BeginTransformFeedback>("beginTransformFeedback"),
    calls<&gl::EndTransformFeedback>("endTransformFeedback"),
    calls<&gl::PauseTransformFeedback>("pauseTransformFeedback"),
    calls<&gl::ResumeTransformFeedback>("resumeTransformFeedback"), own<set_varyings>("transformFeedbackVaryings", 3),
    own<varying>("getTransformFeedbackVarying", 2), own<read_pixels>("readPixels", 7));

}  // namespace

const member_rows webgl_transform_feedback_members = rows;

}  // namespace qjs
