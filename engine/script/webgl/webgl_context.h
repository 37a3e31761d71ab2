// What scripts call for WebGL: a context of OpenGL ES 3 with a picture that it draws into.
#pragma once

#include "dom/element.h"
#include "script/webgl/gl_picture.h"

#include <map>

namespace qjs {

// Scripts may keep it for longer than its element lives; then it draws for nobody.
class webgl_context final : public tool::resource_x<webgl_context> {
public:
    webgl_context(html::view&, html::element&);
    ~webgl_context() override;

    // Makes it the thread's context until the outermost script call ends. False without OpenGL: calls do nothing then.
    bool enter();
    // Throws om::type_error with the name of the error that GL has found.
    void check();
    // Shows on the page what has been drawn.
    void changed();

    // Without OpenGL, and when its element is gone.
    bool is_lost() const;

    // ---- The picture. It follows its size when the next call comes.
    gool::size size{300, 150};
    gool::size picture_size() const { return picture_.size(); }
    tool::handle<gool::bitmap> read_picture();  // null when there is none
    void draw_picture(gool::graphics&, const gool::rectf& to);
    GLuint picture_framebuffer() const { return picture_.framebuffer(); }

    const tool::handle<gl_device>& device() const { return device_; }
    const gl_functions& gl() const { return device_->gl; }
    tool::handle<html::element> element() const { return element_.lock(); }

    // 0 for none, and for what belongs to another context.
    template <class Object>
    GLuint name_of(const Object* o) const {
        return o && o->device == device_ ? o->name : 0;
    }
    // What is bound lives, also when scripts drop it.
    void keep_bound(gl_kind kind, GLenum target, tool::resource* object) { bound_[{kind, target}] = object; }

    bool flips_images = false, premultiplies_images = false;  // UNPACK_FLIP_Y_WEBGL, UNPACK_PREMULTIPLY_ALPHA_WEBGL

private:
    const tool::weak_handle<html::view> view_;
    const tool::weak_handle<html::element> element_;
    tool::handle<gl_device> device_;
    gl_picture picture_;
    bool is_announced_ = false;  // the page knows of what has changed since
    std::map<std::pair<gl_kind, GLenum>, tool::handle<tool::resource>> bound_;
};

}  // namespace qjs
