// A picture that OpenGL draws into, with depth and stencil.
#pragma once

#include "graphics/bitmap.h"
#include "script/webgl/gl_objects.h"

namespace qjs {

class gl_picture {
public:
    // With smooth edges, GL can't read from its framebuffer.
    explicit gl_picture(bool has_smooth_edges = false) : is_smooth_(has_smooth_edges) {}
    // Before its context goes.
    void release(gl_device&);

    // ---- With its context as the thread's
    // In that size, or the largest that GL has. A new one is bound for drawing; one whose size changes is empty.
    void prepare(const gl_functions&, gool::size);
    static gool::size possible_size(const gl_functions&, gool::size);
    // What has been drawn, for reading.
    GLuint finished(const gl_functions&);

    // Whatever has been drawn is read anew.
    void changed() { pixels_ = nullptr, is_finished_ = false; }
    // GL has written what is seen, and not to the framebuffer for drawing.
    void finish() { pixels_ = nullptr, is_finished_ = true; }

    GLuint framebuffer() const { return framebuffer_; }
    // On a drawing of the same GPU as it is, on others as it is read.
    void draw(gl_device&, gool::graphics&, const gool::rectf& to);
    // As it was drawn. Null when there is none.
    tool::handle<gool::bitmap> read(gl_device&);

private:
    void clear(const gl_functions&);

    bool is_smooth_;
    // Drawn on is the framebuffer. With smooth edges it has several samples for each pixel, and the finished one has
    // the texture.
    GLuint framebuffer_ = 0, finished_ = 0, samples_ = 0, color_ = 0, depth_ = 0;
    gool::size wanted_, size_;
    tool::handle<gool::bitmap> pixels_;  // as last read; null after a change
    bool is_finished_ = true;
};

}  // namespace qjs
