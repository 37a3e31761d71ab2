/*
 * Turns the names of members that scripts give an element into flags on it, and calls those
 * members when the element is painted, sized, hit or asked for its value. A flag says only that a
 * script may care: the member itself is looked up afresh at each use. The node_keeper methods
 * reach the script through ask_object, which answers false where no open page or object is there.
 * Painting in a view that lies inside another one keeps recordings by element and layer, and
 * replays them while the size stays the same.
 */
#include "script/dom/element_hooks.h"

#include "dom/element_extras.h"
#include "dom/event_demand.h"
#include "graphics/skia/measured_drawing.h"
#include "layout/layout_record.h"
#include "layout/paint/paint_box.h"
#include "script/document_context.h"
#include "script/dom/wrapper_cache.h"
#include "script/graphics/script_painting.h"
#include "script/scalar_conversion.h"
#include "script/script_runtime.h"
#include "script/value_conversion.h"
#include "view/view.h"

#include <map>

namespace qjs {

namespace {

using html::element;

constexpr struct {
    name member;
    element::flag wanted;
} hooks[] = {
    {name::onsizechange, html::wants_size_change},
    {name::onSizeChange, html::wants_size_change},
    {name::onsizechanging, html::wants_size_changing},
    {name::onvisibilitychange, element::wants_visibility_change},
    {name::onVisibilityChange, element::wants_visibility_change},
    {name::paintBackground, html::paints_background},
    {name::paintContent, html::paints_content},
    {name::paintForeground, html::paints_foreground},
    {name::paintOutline, html::paints_outline},
    {name::isPointInside, html::has_script_shape},
};

// Between its object and what all elements have.
bool has_own_value(const xcontext& c, JSValueConst object) {
    // The walk stops before the prototype of the native class, whose own members don't count. With
    // object, script class and Element.prototype in a chain, the first two are asked and the third
    // ends the loop.
    const hvalue last(JS_GetClassProto(c, script_class_of(object)));
    for (hvalue at = hvalue::hold(object);
         JS_IsObject(at.get()) && JS_VALUE_GET_PTR(at.get()) != JS_VALUE_GET_PTR(last.get());
         at = hvalue(JS_GetPrototype(c, at.get()))) {
        if (JS_GetOwnProperty(c, nullptr, at.get(), c.runtime()[name::value]) > 0) return true;
    }
    return false;
}

// Strangers don't wait until the program changes something there.
void want(element& e, element::flag wanted) {
    constexpr int painters =
        html::paints_background | html::paints_content | html::paints_foreground | html::paints_outline;
    // Must be read before the flag is set: giving paintContent a second time then asks for no
    // second repaint.
    const bool is_new = !e.has_flag(wanted);
    e.set_flag(wanted, true);
    if (is_new && wanted & painters && e.view() && e.view()->view_around()) e.view()->request_repaint(e);
}

}  // namespace

void note_hook(JSContext* c, element& e, JSAtom name) {
    // Called from define_own_property, before the member is there, so a member that is defined as
    // null sets its flag as well.
    const runtime& names = runtime::of(c);
    for (const auto& hook : hooks) {
        if (names[hook.member] == name) want(e, hook.wanted);
    }
}

// By the names alone: whoever uses a member looks at its value then.
void find_hooks(const xcontext& c, element& e, JSValueConst object) {
    reported(c, [&] {
        for (const auto& hook : hooks) {
            // Here the value counts: the painters are null on Element.prototype, so a class that
            // overrides none of them sets none of their flags.
            if (to_bool(c, c.get(object, hook.member).get())) want(e, hook.wanted);
        }
        if (has_own_value(c, object)) e.set_flag(html::has_script_value, true);
    });
}

void call_size_changing(const xcontext& c, element& e, bool is_width, float dips) {
    const bool has_run = reported(c, [&] {
        const hvalue object(wrap_node(c, &e)), handler = c.get(object.get(), name::onsizechanging);
        if (JS_IsFunction(c, handler.get()))
            c.call(handler.get(), object.get(), {hvalue(JS_NewBool(c, is_width)), hvalue(JS_NewFloat64(c, dips))});
    });
    // A missing handler counts as run and keeps the flag. After a failure, defining onsizechanging
    // anew sets it again through note_hook.
    if (!has_run) e.set_flag(html::wants_size_changing, false);
}

// ---- What a class knows better than the behaviors of its element

native_value_scope::native_value_scope(const element& e) : element_(e), had_own_(e.has_flag(html::has_script_value)) {
    // The old state was read in the initializer, so scopes can nest: the inner one reads false and
    // puts false back, the outer one restores true.
    e.set_flag(html::has_script_value, false);
}
native_value_scope::~native_value_scope() { element_.set_flag(html::has_script_value, had_own_); }

namespace {

// With the element's own object, if its page has scripts.
template <class Ask>
bool ask_object(element& e, Ask&& ask) {
    // Only looks for what exists: asking never makes a context or an object.
    context* page = e.get_document() ? context::existing(*e.get_document()) : nullptr;
    void* object = page ? keeper_of(*page).object_of(e) : nullptr;
    if (!object || page->is_closed()) return false;
    const tool::handle<context> keep = page;
    const hvalue self = hvalue::hold(JS_MKPTR(JS_TAG_OBJECT, object));
    // Stays false if ask throws, so a failed script counts as one that gave no answer.
    bool answer = false;
    reported(*page, [&] { answer = ask(*page, self.get()); });
    return answer;
}

}  // namespace

bool node_keeper::get_value(element& e, tool::value& out) {
    return ask_object(e, [&](const xcontext& c, JSValueConst self) {
        const hvalue found = c.get(self, name::value);
        if (found.is_defined()) out = js_to_value(c, found.get());
        return found.is_defined();
    });
}

bool node_keeper::set_value(element& e, const tool::value& value) {
    return ask_object(e, [&](const xcontext& c, JSValueConst self) {
        // JS_SetProperty takes over the new value, even when it fails. The throw hands the pending
        // exception to reported, and the caller gets false.
        if (JS_SetProperty(c, self, c.runtime()[name::value], value_to_js(c, value)) < 0) throw exec_exception();
        return true;
    });
}

// ---- Painting

namespace {

void refresh_soon(html::view& v, element& e) {
    // Posted because the callers are in the middle of painting. The weak handles keep neither view
    // nor element alive until then.
    v.post([v = tool::weak_handle<html::view>(&v), e = tool::weak_handle<element>(&e)] {
        const tool::handle<html::view> shows_it = v.lock();
        if (const tool::handle<element> painted = e.lock(); shows_it && painted) shows_it->refresh_element(*painted);
    });
}

// What reaches beyond its box is painted anew with it, wherever it was before. This time, only a part of it may be
// seen.
void note_reach(html::view& v, element& e, const gool::affine_t& place, const gool::rectf& touched) {
    // Brings the touched area back into the element's coordinates. With a place that only shifts
    // by (100, 50), an area from (95, 50) to (160, 90) becomes (-5, 0) to (60, 40), which sticks
    // out 5 to the left of a 60 by 40 box. A place that can't be inverted tells nothing.
    gool::affine_t back;
    if (touched.is_empty() || !place.invert(back)) return;
    const gool::rect reach = gool::enclosing_rect(back.map_box(touched));
    const gool::rect known = html::get_paint_box(v, e);
    if (known.unite(reach) == known) return;
    e.extras().script_reach = e.extras().script_reach.unite(reach);
    refresh_soon(v, e);
}

// What the scripts of a stranger's page have painted since its last change: see view::refresh_element.
struct strangers_painting final : tool::resource {
    struct layer {
        // No box has this size, so a new entry is always recorded first, even for an element of 0
        // by 0.
        gool::size size{-1, -1};                        // of the element, when its script was called
        tool::handle<xskia::measured_drawing> drawing;  // none where that has failed
        bool is_all = false;                            // the element has nothing else there
    };
    std::map<std::pair<int, html::painted_layer>, layer> layers;  // by the number of the element
};

tool::handle<strangers_painting> painting_around(element& e) {
    if (!e.view() || !e.view()->view_around()) return nullptr;
    html::element_extras& page = e.get_document()->extras();
    if (!std::exchange(page.keeps_painting, true)) refresh_soon(*e.view(), e);  // changes have gone unnoticed
    if (!page.painting) page.painting = new strangers_painting;
    return static_cast<strangers_painting*>(page.painting.get());
}

}  // namespace

bool node_keeper::paint(element& e, html::painted_layer layer, gool::graphics& g, gool::point origin) {
    if (painted_by_script::includes(e)) return true;
    // In the order of html::painted_layer, whose value is the index.
    constexpr name painters[] = {name::paintBackground, name::paintContent, name::paintForeground, name::paintOutline};
    gool::state_guard state(g);
    g.translate(float(origin.x), float(origin.y));
    const tool::handle<strangers_painting> kept = painting_around(e);
    strangers_painting::layer fresh{e.layout().border_box().size()};
    strangers_painting::layer& made = kept ? kept->layers[{e.uid(), layer}] : fresh;
    // An entry without a drawing matches too: a painter that failed or was missing isn't asked
    // again at this size, and the answer is false.
    if (kept && made.size == fresh.size) {
        if (made.drawing) made.drawing->draw(g);
        return made.is_all;
    }
    // Stored before the script runs, so that a failure leaves the new size with no drawing.
    // Without a keeper, made is fresh itself and lives only for this call.
    made = fresh;
    return ask_object(e, [&](const xcontext& c, JSValueConst self) {
        const hvalue painter = c.get(self, painters[int(layer)]);
        if (!JS_IsFunction(c, painter.get())) return false;
        const painted_by_script painted(e);
        const gool::affine_t place = g.transform();
        made.drawing = xskia::record(g, [&](gool::graphics& on) {
            made.is_all = to_bool(c, let_script_paint(c, e, on, painter.get(), self).get());
        });
        made.drawing->draw(g);
        if (e.view()) note_reach(*e.view(), e, place, made.drawing->touched());
        return made.is_all;
    });
}

// Without an answer, the element has the shape of its box.
bool node_keeper::holds_point(element& e, gool::pointf p) {
    // Negated twice, since ask_object gives false for no answer. If the script says false, the
    // lambda returns true and the point is outside; without a function, or after an error, false
    // becomes true and the point is inside.
    return !ask_object(e, [&](const xcontext& c, JSValueConst self) {
        const hvalue function = c.get(self, name::isPointInside);
        if (!JS_IsFunction(c, function.get())) return false;
        const hvalue answer =
            c.call(function.get(), self, {hvalue(JS_NewFloat64(c, p.x)), hvalue(JS_NewFloat64(c, p.y))});
        return !to_bool(c, answer.get());
    });
}

}  // namespace qjs
