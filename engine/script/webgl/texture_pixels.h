// Pixels on their way into textures.
#pragma once

#include "graphics/bitmap.h"
#include "script/webgl/webgl_context.h"

namespace qjs {

// How GL is to read a texture's pixels, or a part of it. Depth is 1 for flat ones.
struct pixel_area {
    int width = 0, height = 0, depth = 1;
    GLenum format = 0, type = 0;
};

// What GL will touch of them, by the format and by how the script has it unpack them. −1 for formats that nobody knows.
int64_t bytes_needed(const webgl_context&, const pixel_area&);

// The picture as the script wants it in its texture: its rows from the top unless it flips them, and its colours free
// of their alpha unless it multiplies them. Empty when a picture can't have this form.
std::vector<uint8_t> convert_picture(const webgl_context&, const gool::bitmap&, GLenum format, GLenum type);

// While it lives, GL reads rows without gaps, and from memory.
class plain_unpacking {
public:
    explicit plain_unpacking(const gl_functions&);
    ~plain_unpacking();
    plain_unpacking(const plain_unpacking&) = delete;

private:
    static constexpr int count = 6;
    const gl_functions& gl_;
    GLint before_[count], buffer_ = 0;
};

}  // namespace qjs
