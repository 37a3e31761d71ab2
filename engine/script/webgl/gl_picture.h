// A picture that OpenGL draws into, with depth and stencil.
#pragma once

#include "graphics/bitmap.h"
#include "script/webgl/gl_objects.h"

namespace qjs {

class gl_picture {
public:
    // Before its context goes.
    void release(gl_device&);
    // In that size, or the largest that GL has. A new one is bound for drawing; one whose size changes is empty. With
    // its context as the thread's.
    void prepare(const gl_functions&, gool::size);
    // Whatever has been drawn is read anew.
    void changed() { pixels_ = nullptr; }

    gool::size size() const { return size_; }
    GLuint framebuffer() const { return framebuffer_; }
    // On a drawing of the same GPU as it is, on others as it is read.
    void draw(gl_device&, gool::graphics&, const gool::rectf& to);
    // As it was drawn. Null when there is none.
    tool::handle<gool::bitmap> read(gl_device&);

private:
    void clear(const gl_functions&);

    GLuint framebuffer_ = 0, color_ = 0, depth_ = 0;
    gool::size wanted_, size_;
    tool::handle<gool::bitmap> pixels_;  // as last read; null after a change
};

}  // namespace qjs
