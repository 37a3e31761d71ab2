// What scripts make in a context of OpenGL: buffers, textures, programs and the like.
#pragma once

#include "graphics/skia/offscreen_gl.h"
#include "script/binding/class_table.h"
#include "script/webgl/gl_functions.h"

#include <map>
#include <vector>

namespace qjs {

enum class gl_kind { buffer, framebuffer, program, renderbuffer, shader, texture, transform_feedback, vertex_array };

// The context of OpenGL itself. Whatever scripts have made in it keeps it.
class gl_device final : public tool::resource_x<gl_device> {
public:
    // Null where there is no OpenGL.
    static tool::handle<gl_device> create();
    ~gl_device() override;

    // Until the outermost script call ends, see webgl_context. Deletes what scripts have dropped meanwhile.
    bool enter();
    // Names are deleted when the context is the thread's the next time: the engine drops objects at any time.
    void bury(gl_kind kind, GLuint name) {
        if (name) buried_.push_back({kind, name});
    }
    void erase(gl_kind, GLuint name);  // now

    const xskia::offscreen_gl& context() const { return *context_; }
    gl_functions gl;
    // All attributes that are switched on have a buffer. Whatever might change that makes it false.
    bool has_checked_attributes = false;

private:
    struct grave {
        gl_kind kind;
        GLuint name;
    };
    std::unique_ptr<xskia::offscreen_gl> context_;
    std::vector<grave> buried_;
};

// What GL goes on using lives, also when scripts drop it. The places are numbers of GL's: bindings, attributes and the
// like.
using gl_references = std::map<GLuint, tool::handle<tool::resource>>;

// The name is 0 once it has been deleted.
template <gl_kind Kind>
class gl_object final : public tool::resource_x<gl_object<Kind>> {
public:
    gl_object(tool::handle<gl_device> device, GLuint name) : device(std::move(device)), name(name) {}
    ~gl_object() override {
        if (name && owns_name) device->bury(Kind, name);
    }

    const tool::handle<gl_device> device;
    GLuint name;
    bool owns_name = true;
    gl_references uses;
};

using webgl_buffer = gl_object<gl_kind::buffer>;
using webgl_framebuffer = gl_object<gl_kind::framebuffer>;
using webgl_program = gl_object<gl_kind::program>;
using webgl_renderbuffer = gl_object<gl_kind::renderbuffer>;
using webgl_shader = gl_object<gl_kind::shader>;
using webgl_texture = gl_object<gl_kind::texture>;
using webgl_transform_feedback = gl_object<gl_kind::transform_feedback>;
using webgl_vertex_array = gl_object<gl_kind::vertex_array>;

// −1 for a name that the program doesn't have.
struct webgl_uniform_location {
    GLint number = -1;
};

// Their classes have no members: scripts only pass the objects on.
void declare_gl_objects(JSContext*);

}  // namespace qjs
