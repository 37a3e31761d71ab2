/*
 * Keeps a picture in a framebuffer of its own and brings it to the screen or into a bitmap.
 * prepare() makes or resizes the storage; after drawing, finished() gives the framebuffer that can
 * be read, and read() copies from there into a bitmap that is kept until the next change. With
 * smooth edges, drawing goes to a multisampled renderbuffer and is resolved into the texture when
 * it is first needed. The script shares this context, so the bindings and settings changed on the
 * way are put back, except that a new framebuffer stays bound.
 */
#include "script/webgl/gl_picture.h"

namespace qjs {

namespace {

// Gives the bindings back that it changes: the script's next upload is meant for its own texture.
class kept_binding {
public:
    // Asks GL for the present binding; the destructor binds it again. The query has to name the
    // same binding point as the target, or something else would be restored.
    kept_binding(const gl_functions& gl, GLenum query, void (*bind)(GLenum, GLuint), GLenum target)
        : bind_(bind), target_(target) {
        gl.GetIntegerv(query, &before_);
    }
    ~kept_binding() { bind_(target_, GLuint(before_)); }
    kept_binding(const kept_binding&) = delete;

private:
    void (*const bind_)(GLenum, GLuint);
    const GLenum target_;
    GLint before_ = 0;
};

}  // namespace

// At least 1 and at most GL's limit on each side, separately: with a limit of 4096, 5000 × 0
// becomes 4096 × 1, so the proportions may change.
gool::size gl_picture::possible_size(const gl_functions& f, gool::size size) {
    GLint most = 0;
    f.GetIntegerv(GL_MAX_RENDERBUFFER_SIZE, &most);
    return {std::clamp(size.width, 1, int(most)), std::clamp(size.height, 1, int(most))};
}

void gl_picture::prepare(const gl_functions& f, gool::size size) {
    // Compares with the size that was asked for, not the possible one, so that repeated calls with
    // a size too large return without asking GL for its limit.
    if (framebuffer_ && wanted_ == size) return;
    wanted_ = size;
    size = possible_size(f, size);
    // Another wish may end at the same possible size; what has been drawn is then kept.
    if (framebuffer_ && size_ == size) return;

    const bool is_new = !framebuffer_;
    if (is_new) {
        f.GenFramebuffers(1, &framebuffer_);
        f.GenTextures(1, &color_);
        f.GenRenderbuffers(1, &depth_);
        if (is_smooth_) f.GenFramebuffers(1, &finished_), f.GenRenderbuffers(1, &samples_);
    }
    {
        const kept_binding texture(f, GL_TEXTURE_BINDING_2D, f.BindTexture, GL_TEXTURE_2D),
            renderbuffer(f, GL_RENDERBUFFER_BINDING, f.BindRenderbuffer, GL_RENDERBUFFER),
            unpacked(f, GL_PIXEL_UNPACK_BUFFER_BINDING, f.BindBuffer, GL_PIXEL_UNPACK_BUFFER);
        // With an unpack buffer bound, the null pointer below would be an offset into that buffer
        // instead of meaning no data.
        f.BindBuffer(GL_PIXEL_UNPACK_BUFFER, 0);
        f.BindTexture(GL_TEXTURE_2D, color_);
        f.TexImage2D(GL_TEXTURE_2D, 0, GL_RGBA8, size.width, size.height, 0, GL_RGBA, GL_UNSIGNED_BYTE, nullptr);
        // The default filter wants mipmaps, and without them the texture would be incomplete for
        // sampling.
        f.TexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_NEAREST);
        // Zero samples make plain storage, so one call serves both kinds.
        const GLsizei samples = is_smooth_ ? 4 : 0;
        auto store = [&](GLuint buffer, GLenum format) {
            f.BindRenderbuffer(GL_RENDERBUFFER, buffer);
            f.RenderbufferStorageMultisample(GL_RENDERBUFFER, samples, format, size.width, size.height);
        };
        store(depth_, GL_DEPTH24_STENCIL8);
        if (is_smooth_) store(samples_, GL_RGBA8);
    }
    // Attachments name the objects, not their storage, so a later resize needs none of this. The
    // viewport is set just once for the same reason: from then on it belongs to the script.
    if (is_new) {
        f.BindFramebuffer(GL_FRAMEBUFFER, is_smooth_ ? finished_ : framebuffer_);
        f.FramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, color_, 0);
        f.BindFramebuffer(GL_FRAMEBUFFER, framebuffer_);
        if (is_smooth_) f.FramebufferRenderbuffer(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_RENDERBUFFER, samples_);
        f.FramebufferRenderbuffer(GL_FRAMEBUFFER, GL_DEPTH_STENCIL_ATTACHMENT, GL_RENDERBUFFER, depth_);
        f.Viewport(0, 0, size.width, size.height);
    }
    size_ = size;
    clear(f);
    changed();
}

// Resolves the samples at most once between changes; without smooth edges, the framebuffer drawn
// on is also the one to read. Needs the context as the thread's.
GLuint gl_picture::finished(const gl_functions& f) {
    if (!is_smooth_) return framebuffer_;
    if (std::exchange(is_finished_, true)) return finished_;
    const kept_binding from(f, GL_READ_FRAMEBUFFER_BINDING, f.BindFramebuffer, GL_READ_FRAMEBUFFER),
        to(f, GL_DRAW_FRAMEBUFFER_BINDING, f.BindFramebuffer, GL_DRAW_FRAMEBUFFER);
    // The scissor test also cuts a blit, and would leave parts of the finished picture old.
    const bool cuts = f.IsEnabled(GL_SCISSOR_TEST);
    f.Disable(GL_SCISSOR_TEST);
    f.BindFramebuffer(GL_READ_FRAMEBUFFER, framebuffer_);
    f.BindFramebuffer(GL_DRAW_FRAMEBUFFER, finished_);
    f.BlitFramebuffer(0, 0, size_.width, size_.height, 0, 0, size_.width, size_.height, GL_COLOR_BUFFER_BIT,
                      GL_NEAREST);
    if (cuts) f.Enable(GL_SCISSOR_TEST);
    return finished_;
}

// Only buries the names, so the context needn't be current; names that are 0 are passed over by
// bury(). Afterwards all names are 0 again, and prepare() would start anew with the same kind of
// edges.
void gl_picture::release(gl_device& device) {
    for (GLuint framebuffer : {framebuffer_, finished_}) device.bury(gl_kind::framebuffer, framebuffer);
    for (GLuint renderbuffer : {samples_, depth_}) device.bury(gl_kind::renderbuffer, renderbuffer);
    device.bury(gl_kind::texture, color_);
    *this = gl_picture(is_smooth_);
}

void gl_picture::draw(gl_device& device, gool::graphics& g, const gool::rectf& to) {
    if (!framebuffer_) return;
    // The texture gets the drawing only by the resolve, which must come before it is drawn. If the
    // texture can't be drawn on this target, the pixels are read and drawn as an image.
    if (is_smooth_ && !is_finished_ && device.enter()) {
        finished(device.gl);
        xskia::offscreen_gl::leave();
    }
    if (device.context().draw_texture(g, color_, size_, to)) return;
    if (const tool::handle<gool::bitmap> pixels = read(device)) g.draw_image(*pixels, to);
}

// Returns the kept bitmap without entering the context when nothing has changed since the last
// read.
tool::handle<gool::bitmap> gl_picture::read(gl_device& device) {
    if (pixels_ || !framebuffer_ || !device.enter()) return pixels_;
    const gl_functions& f = device.gl;
    tool::handle<gool::bitmap> read = new gool::bitmap(size_, true);
    {
        const kept_binding source(f, GL_READ_FRAMEBUFFER_BINDING, f.BindFramebuffer, GL_READ_FRAMEBUFFER),
            target(f, GL_PIXEL_PACK_BUFFER_BINDING, f.BindBuffer, GL_PIXEL_PACK_BUFFER);
        GLint layout[4];
        constexpr GLenum layouts[] = {GL_PACK_ALIGNMENT, GL_PACK_ROW_LENGTH, GL_PACK_SKIP_ROWS, GL_PACK_SKIP_PIXELS};
        for (int i = 0; i < 4; ++i) {
            f.GetIntegerv(layouts[i], &layout[i]);
            // Rows are packed tightly, whatever the script has set: alignment 4 for the first
            // setting, 0 for the row length and the skips. At 4 bytes for each pixel, 300 × 150
            // then fills exactly 180000 bytes.
            f.PixelStorei(layouts[i], i ? 0 : 4);
        }
        f.BindFramebuffer(GL_READ_FRAMEBUFFER, finished(f));
        // With a pack buffer bound, the address of the bitmap would be taken as an offset into
        // that buffer.
        f.BindBuffer(GL_PIXEL_PACK_BUFFER, 0);
        f.ReadnPixels(0, 0, size_.width, size_.height, GL_RGBA, GL_UNSIGNED_BYTE, size_.width * size_.height * 4,
                      read->mutable_pixels());
        for (int i = 0; i < 4; ++i) f.PixelStorei(layouts[i], layout[i]);
    }
    xskia::offscreen_gl::leave();
    read->swap_red_blue();
    read->flip_rows();  // the first row is the lowest
    return pixels_ = read;
}

// It begins transparent, whatever the script has set for clearing.
void gl_picture::clear(const gl_functions& f) {
    // Clearing obeys the scissor test and the write masks, so these are saved, opened fully and
    // put back. ClearBuffer takes its values as arguments and leaves the script's clear color,
    // depth and stencil alone.
    const kept_binding drawn(f, GL_DRAW_FRAMEBUFFER_BINDING, f.BindFramebuffer, GL_DRAW_FRAMEBUFFER);
    const bool cuts = f.IsEnabled(GL_SCISSOR_TEST);
    GLboolean mask[4], writes_depth = true;
    GLint front_mask = 0, back_mask = 0;
    f.GetBooleanv(GL_COLOR_WRITEMASK, mask);
    f.GetBooleanv(GL_DEPTH_WRITEMASK, &writes_depth);
    f.GetIntegerv(GL_STENCIL_WRITEMASK, &front_mask);
    f.GetIntegerv(GL_STENCIL_BACK_WRITEMASK, &back_mask);
    f.BindFramebuffer(GL_DRAW_FRAMEBUFFER, framebuffer_);
    f.Disable(GL_SCISSOR_TEST);
    f.ColorMask(true, true, true, true);
    f.DepthMask(true);
    // Sets the front and the back mask together, which is why both were read and are restored
    // separately.
    f.StencilMask(~0u);
    const GLfloat transparent[4] = {};
    f.ClearBufferfv(GL_COLOR, 0, transparent);
    f.ClearBufferfi(GL_DEPTH_STENCIL, 0, 1, 0);
    f.ColorMask(mask[0], mask[1], mask[2], mask[3]);
    f.DepthMask(writes_depth);
    f.StencilMaskSeparate(GL_FRONT, GLuint(front_mask));
    f.StencilMaskSeparate(GL_BACK, GLuint(back_mask));
    if (cuts) f.Enable(GL_SCISSOR_TEST);
    // GL may hold several errors, so it is asked until none is left; the script's next question
    // doesn't then get errors from the work done here.
    while (f.GetError()) {
    }
}

}  // namespace qjs
