/*
 * Collects the functions that wait for a page's next frame and calls them when the view steps its
 * animations. The first request creates the animator and starts it with the view; later ones only
 * add to its list. When the view reports the end, the animator is taken out of the page's parts,
 * so the next request starts a new one.
 */
#include "script/frame_animator.h"

#include "script/context_parts.h"
#include "script/document_context.h"
#include "script/script_view.h"
#include "view/posted_work.h"
#include "view/view.h"

#include <algorithm>

namespace qjs {

namespace {

// The same for as long as the function lives.
int64_t number_of(JSValueConst function) { return int64_t(reinterpret_cast<intptr_t>(JS_VALUE_GET_PTR(function))); }

}  // namespace

int64_t script_frame_animator::request(context& page, JSValueConst function) {
    const tool::handle<html::view> v = page.view();
    if (!v) return 0;
    tool::handle<script_frame_animator>& animator = page.parts().frames;
    const bool is_first = !animator;
    if (is_first) animator = new script_frame_animator;
    const int64_t number = number_of(function);
    std::vector<hvalue>& waiting = animator->waiting_;
    if (!page.is_trusted() && waiting.size() > html::posted_work::most_for_strangers) return 0;
    // The list holds the function, so its address, which serves as its number, can't pass to
    // another one while it waits. A second request returns the same number.
    if (std::none_of(waiting.begin(), waiting.end(), [&](const hvalue& f) { return number_of(f.get()) == number; }))
        waiting.push_back(hvalue::hold(function));
    if (is_first) v->start_animation(*page.document(), animator);
    return number;
}

bool xview::waits_for_frame() const {
    context* c = root() ? context::existing(*root()) : nullptr;
    const script_frame_animator* frames = c ? c->parts().frames.get() : nullptr;
    return frames && frames->is_awaited();
}

bool script_frame_animator::cancel(int64_t number) {
    // The number is only compared, never turned back into a pointer, so an unknown one just gives
    // false.
    return std::erase_if(waiting_, [&](const hvalue& f) { return number_of(f.get()) == number; }) > 0;
}

int script_frame_animator::step(html::view&, html::element& root, int64_t now) {
    constexpr int frame_length = 8;
    context* c = context::existing(*root.get_document());
    if (waiting_.empty() || !c) return 0;
    // A called function may close the page, and the loop still needs the context.
    const tool::handle<context> keep(c);
    // What they ask for waits for the next frame.
    for (const hvalue& function : std::exchange(waiting_, {}))
        reported(
            *c, [&] { c->call(function.get(), hvalue(JS_GetGlobalObject(*c)).get(), {hvalue(JS_NewInt64(*c, now))}); });
    return frame_length;
}

void script_frame_animator::notify_finished(html::view&, html::element& root) {
    waiting_.clear();
    if (context* c = context::existing(*root.get_document())) c->parts().frames = nullptr;
}

}  // namespace qjs
