// What scripts call for WebGL: a context of OpenGL ES 3 with a picture that it draws into.
#pragma once

#include "dom/element.h"
#include "script/webgl/gl_picture.h"

namespace qjs {

// Scripts may keep it for longer than its element lives; then it draws for nobody.
class webgl_context final : public tool::resource_x<webgl_context> {
public:
    webgl_context(html::view&, html::element&);
    static webgl_context* of(const html::element&);  // null when no script has asked for one
    ~webgl_context() override;

    // Makes it the thread's context until the outermost script call ends. False without OpenGL: calls do nothing then.
    bool enter();
    // Throws om::type_error with the name of the error that GL has found.
    void check();
    // Before a script draws: its picture takes its size, and the page shows it.
    void draws();

    // Without OpenGL, and when its element is gone.
    bool is_lost() const;

    // ---- The picture. It follows its size when a script draws anew; until then, it shows what it has.
    gool::size size{300, 150};
    tool::handle<gool::bitmap> read_picture();  // null when there is none
    void draw_picture(gool::graphics&, const gool::rectf& to);
    gl_picture& picture() { return picture_; }
    GLuint picture_framebuffer() const { return picture_.framebuffer(); }

    const tool::handle<gl_device>& device() const { return device_; }
    const gl_functions& gl() const { return device_->gl; }
    tool::handle<html::element> element() const { return element_.lock(); }

    // 0 for none, and for what belongs to another context.
    template <class Object>
    GLuint name_of(const Object* o) const {
        return o && o->device == device_ ? o->name : 0;
    }
    // ---- What is bound, and what that uses
    GLenum texture_unit = GL_TEXTURE0;  // the active one
    void keep_bound(gl_kind kind, GLenum target, tool::resource* object, GLuint number = 0) {
        bound_[int(kind)][number << 16 | target] = object;
    }
    template <gl_kind Kind>
    gl_object<Kind>* bound(GLenum target) {
        auto* object = tool::as<gl_object<Kind>>(bound_[int(Kind)][target].get());
        return object && object->name ? object : nullptr;
    }
    // Of the vertex array that is bound, or of the one that GL has without: buffers by attribute, and one of elements.
    gl_references& attributes() {
        auto* own = bound<gl_kind::vertex_array>(0);
        return own ? own->uses : plain_attributes_;
    }

    bool flips_images = false, premultiplies_images = false;  // UNPACK_FLIP_Y_WEBGL, UNPACK_PREMULTIPLY_ALPHA_WEBGL

private:
    const tool::weak_handle<html::view> view_;
    const tool::weak_handle<html::element> element_;
    tool::handle<gl_device> device_;
    gl_picture picture_{true};
    bool is_announced_ = false;  // the page knows of what has changed since
    gl_references bound_[int(gl_kind::vertex_array) + 1], plain_attributes_;
};

}  // namespace qjs
