/*
 * Keeps the frames of a page as a stack, linked by outer_, with the innermost one in the page's
 * reactive state. Data pass inwards along a chain of prototypes, which grows only where a frame
 * sets something.
 */
#include "script/components/render_frame.h"

#include "script/context_parts.h"

namespace qjs {

// The data are taken before outer_ is set, because that exchange makes this frame the current one
// and the one around it couldn't be found by current() any more.
render_frame::render_frame(const xcontext& c, hvalue data)
    : inherited(current(c)                ? current(c)->data_
                : JS_IsObject(data.get()) ? std::move(data)
                                          : hvalue()),
      context_(c),
      outer_(std::exchange(c.page().parts().reactive.frame, this)),
      data_(inherited) {}

// The page may have closed meanwhile, and has forgotten its frames.
render_frame::~render_frame() {
    render_frame*& now = context_.page().parts().reactive.frame;
    if (now == this) now = outer_;
}

render_frame* render_frame::current(const xcontext& c) { return c.page().parts().reactive.frame; }

void render_frame::set_data(JSAtom name, JSValueConst value) {
    // The first call puts a new object in front of the inherited one, so later changes here stay
    // hidden from the frames around.
    if (!std::exchange(has_own_data_, true))
        data_ = hvalue(JS_NewObjectProto(context_, data_.is_empty() ? JS_NULL : data_.get()));
    JS_DefinePropertyValue(context_, data_.get(), name, hvalue::hold(value).release(), JS_PROP_C_W_E);
}

hvalue render_frame::get_data(JSAtom name) const {
    return data_.is_empty() ? hvalue() : context_.get(data_.get(), name);
}

}  // namespace qjs
