// Framebuffers and renderbuffers: other pictures to draw into.
#include "script/webgl/method_table.h"

namespace qjs {

namespace {

// Deleting a bound framebuffer makes GL fall back to its framebuffer 0, while the page's picture
// has a framebuffer of its own. Hence the bindings are noted, the object deleted, and the picture
// bound wherever the object was.
void delete_framebuffer(webgl_context& w, any<webgl_framebuffer> f) {
    webgl_framebuffer& unwanted = wanted(w, f, "framebuffer is null");
    const GLuint name = unwanted.name;
    // Both must be read before the deletion, which resets them. A name of 0 is no GL object and
    // mustn't match a binding that is 0. Drawing and reading are asked separately because they can
    // be bound to different framebuffers.
    const bool is_drawn = name && GLuint(parameter(w, GL_DRAW_FRAMEBUFFER_BINDING)) == name,
               is_read = name && GLuint(parameter(w, GL_READ_FRAMEBUFFER_BINDING)) == name;
    delete_object(w, unwanted);
    if (is_drawn) w.gl().BindFramebuffer(GL_DRAW_FRAMEBUFFER, w.picture_framebuffer());
    if (is_read) w.gl().BindFramebuffer(GL_READ_FRAMEBUFFER, w.picture_framebuffer());
}
// None means the page's own picture.
void bind_framebuffer(webgl_context& w, int target, any<webgl_framebuffer> f) {
    const GLuint name = w.name_of(f.object);
    // GL_FRAMEBUFFER stands for both sides, so the object is recorded twice; GL_READ_FRAMEBUFFER
    // changes the reading side alone. The record must follow GL's bindings, as keep_attached and
    // blit consult it.
    for (GLenum side : {GL_DRAW_FRAMEBUFFER, GL_READ_FRAMEBUFFER}) {
        if (GLenum(target) == side || target == GL_FRAMEBUFFER) w.keep_bound(gl_kind::framebuffer, side, f.object);
    }
    w.gl().BindFramebuffer(GLenum(target), name ? name : w.picture_framebuffer());
}
int framebuffer_status(webgl_context& w, int target) { return int(w.gl().CheckFramebufferStatus(GLenum(target))); }

// Notes on the bound framebuffer which object each attachment has. GL_FRAMEBUFFER counts as the
// drawing side, as it does in GL when attaching. A null object replaces the earlier entry, and
// with the page's picture bound there is nothing to note it on.
void keep_attached(webgl_context& w, int target, int attachment, tool::resource* object) {
    const GLenum side = target == GL_READ_FRAMEBUFFER ? GL_READ_FRAMEBUFFER : GL_DRAW_FRAMEBUFFER;
    if (auto* framebuffer = w.bound<gl_kind::framebuffer>(side)) framebuffer->uses[GLuint(attachment)] = object;
}
// Without an object the name is 0, which tells GL to detach what was there.
void attach_renderbuffer(webgl_context& w, int target, int attachment, int kind, any<webgl_renderbuffer> r) {
    keep_attached(w, target, attachment, r.object);
    w.gl().FramebufferRenderbuffer(GLenum(target), GLenum(attachment), GLenum(kind), w.name_of(r.object));
}
void attach_texture(webgl_context& w, int target, int attachment, int kind, any<webgl_texture> t, int level) {
    keep_attached(w, target, attachment, t.object);
    w.gl().FramebufferTexture2D(GLenum(target), GLenum(attachment), GLenum(kind), w.name_of(t.object), level);
}
// Takes no kind, unlike the other two: GL knows from the texture itself whether the layer is one
// of an array or a slice of a volume.
void attach_layer(webgl_context& w, int target, int attachment, any<webgl_texture> t, int level, int layer) {
    keep_attached(w, target, attachment, t.object);
    w.gl().FramebufferTextureLayer(GLenum(target), GLenum(attachment), w.name_of(t.object), level, layer);
}
int attachment_parameter(webgl_context& w, int target, int attachment, int name) {
    // GL writes nothing when it refuses the question, so the script then gets 0 and not a stray
    // value.
    GLint value = 0;
    w.gl().GetFramebufferAttachmentParameteriv(GLenum(target), GLenum(attachment), GLenum(name), &value);
    return value;
}
void invalidate(webgl_context& w, int target, const gl_list<GLuint>& attachments) {
    w.gl().InvalidateFramebuffer(GLenum(target), GLsizei(attachments.size()), attachments.data());
}
void blit(webgl_context& w, int x0, int y0, int x1, int y1, int to_x0, int to_y0, int to_x1, int to_y1, int mask,
          int filter) {
    w.draws();
    // Needs its name: it lasts until the function returns, by either way out, whereas an unnamed
    // one would end before the copy.
    const reading_scope reading(w);
    // No framebuffer on record for drawing means the page's own picture. It is asked before the
    // bindings change below.
    const bool is_for_page = !w.bound<gl_kind::framebuffer>(GL_DRAW_FRAMEBUFFER);
    // Nor does it copy to where edges are smooth. Who copies a picture to the page has finished it elsewhere.
    if (is_for_page) w.gl().BindFramebuffer(GL_DRAW_FRAMEBUFFER, w.picture().finished(w.gl()));
    w.gl().BlitFramebuffer(x0, y0, x1, y1, to_x0, to_y0, to_x1, to_y1, GLbitfield(mask), GLenum(filter));
    if (!is_for_page) return;
    // Later draws expect the picture's usual framebuffer, so it is put back before the picture is
    // told that it is finished.
    w.gl().BindFramebuffer(GL_DRAW_FRAMEBUFFER, w.picture_framebuffer());
    w.picture().finish();
}

// Null and an already deleted object both give the name 0 and are passed over quietly. The test
// also guards the dereference behind it.
void delete_renderbuffer(webgl_context& w, any<webgl_renderbuffer> r) {
    if (w.name_of(r.object)) delete_object(w, *r.object);
}
void bind_renderbuffer(webgl_context& w, int target, any<webgl_renderbuffer> r) {
    w.keep_bound(gl_kind::renderbuffer, GLenum(target), r.object);
    // Here 0 simply unbinds; there is no picture to fall back to, as there is for framebuffers.
    w.gl().BindRenderbuffer(GLenum(target), w.name_of(r.object));
}
int renderbuffer_parameter(webgl_context& w, int target, int name) {
    GLint value = 0;
    w.gl().GetRenderbufferParameteriv(GLenum(target), GLenum(name), &value);
    return value;
}

// WebGL 1 knows a format for both that OpenGL ES names by its size.
GLenum sized(int format) { return format == GL_DEPTH_STENCIL ? GL_DEPTH24_STENCIL8 : GLenum(format); }
// Goes through sized(), so GL_DEPTH_STENCIL becomes GL_DEPTH24_STENCIL8, while a format such as
// GL_RGBA4 passes unchanged.
void storage(webgl_context& w, int target, int format, int width, int height) {
    w.gl().RenderbufferStorage(GLenum(target), sized(format), width, height);
}
void multisample_storage(webgl_context& w, int target, int samples, int format, int width, int height) {
    w.gl().RenderbufferStorageMultisample(GLenum(target), samples, sized(format), width, height);
}

// The number in each row equals the arguments after the context, such as ten for blit; change it
// along with the function's parameters.
constinit const auto rows = members(
    own<create<gl_kind::framebuffer, &gl::GenFramebuffers>>("createFramebuffer", 0),
    own<delete_framebuffer>("deleteFramebuffer", 1), own<invalidate>("invalidateFramebuffer", 2),
    own<is_object<gl_kind::framebuffer, &gl::IsFramebuffer>>("isFramebuffer", 1),
    own<bind_framebuffer>("bindFramebuffer", 2), own<blit>("blitFramebuffer", 10),
    own<framebuffer_status>("checkFramebufferStatus", 1), own<attach_renderbuffer>("framebufferRenderbuffer", 4),
    own<attach_texture>("framebufferTexture2D", 5), own<attach_layer>("framebufferTextureLayer", 5),
    own<attachment_parameter>("getFramebufferAttachmentParameter", 3),
    own<create<gl_kind::renderbuffer, &gl::GenRenderbuffers>>("createRenderbuffer", 0),
    own<delete_renderbuffer>("deleteRenderbuffer", 1),
    own<is_object<gl_kind::renderbuffer, &gl::IsRenderbuffer>>("isRenderbuffer", 1),
    own<bind_renderbuffer>("bindRenderbuffer", 2), own<renderbuffer_parameter>("getRenderbufferParameter", 2),
    own<storage>("renderbufferStorage", 4), own<multisample_storage>("renderbufferStorageMultisample", 5));

}  // namespace

const member_rows webgl_framebuffer_members = rows;

}  // namespace qjs
