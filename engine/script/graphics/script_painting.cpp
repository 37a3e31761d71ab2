/*
 * Lends a drawing context to a script function for the length of one call, and tells which
 * elements are being painted on this thread.
 */
#include "script/graphics/script_painting.h"

#include "script/graphics/drawing_context.h"
#include "view/view.h"

namespace qjs {

thread_local const painted_by_script* painted_by_script::innermost = nullptr;

bool painted_by_script::includes(const html::element& e) {
    for (const painted_by_script* p = innermost; p; p = p->outer_) {
        if (p->element_ == &e) return true;
    }
    return false;
}

hvalue let_script_paint(const xcontext& c, html::element& e, gool::graphics& surface, JSValueConst function,
                        JSValueConst self, std::optional<gool::pointf> unit) {
    const tool::handle<html::view> v = c.view();
    if (!v) return {};  // nobody shows this page, or no longer
    const tool::handle<drawing_context> context = new drawing_context(*v, &e);
    const hvalue lent(wrap(c, context));
    // Declared last, so the turn ends before the context and the view are let go, whether the call
    // returns or throws.
    drawing_turn turn(*context, surface, unit.value_or(v->dips_to_pixels_f(1, 1)));
    return c.call(function, self, {lent});
}

}  // namespace qjs
