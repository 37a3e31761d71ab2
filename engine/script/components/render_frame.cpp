#include "script/components/render_frame.h"

#include "script/context_parts.h"

namespace qjs {

render_frame::render_frame(const xcontext& c, hvalue given)
    : context_(c), outer_(std::exchange(c.page().parts().reactive.frame, this)) {
    data = JS_IsObject(given.get()) ? std::move(given) : outer_ ? outer_->data : hvalue();
}

// The page may have closed meanwhile, and has forgotten its frames.
render_frame::~render_frame() {
    render_frame*& now = context_.page().parts().reactive.frame;
    if (now == this) now = outer_;
}

render_frame* render_frame::current(const xcontext& c) { return c.page().parts().reactive.frame; }

void render_frame::set_data(JSAtom name, JSValueConst value) {
    if (!std::exchange(has_own_data_, true))
        data = hvalue(JS_NewObjectProto(context_, data.is_empty() ? JS_NULL : data.get()));
    JS_DefinePropertyValue(context_, data.get(), name, hvalue::hold(value).release(), JS_PROP_C_W_E);
}

hvalue render_frame::get_data(JSAtom name) const { return data.is_empty() ? hvalue() : context_.get(data.get(), name); }

}  // namespace qjs
