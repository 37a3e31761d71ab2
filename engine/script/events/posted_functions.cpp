/*
 * Keeps a page's put-off functions in a queue and runs them in the order they came. Each accepted
 * post adds one entry and one task for the view, and a task takes just the entry at the front, so
 * entries and tasks stay in step.
 */
#include "script/events/posted_functions.h"

#include "script/context_parts.h"
#include "script/dom/wrapper_cache.h"
#include "script/window/script_window.h"
#include "view/posted_work.h"
#include "view/view.h"

#include <algorithm>

namespace qjs {

void posted_functions::post(context& page, html::element* e, JSValueConst function, bool once) {
    auto is_same = [&](const entry& w) {
        return w.target == e && JS_VALUE_GET_PTR(w.function.get()) == JS_VALUE_GET_PTR(function);
    };
    if (!page.view() || (once && std::ranges::any_of(waiting_, is_same))) return;
    if (!page.is_trusted() && waiting_.size() > html::posted_work::most_for_strangers) return;
    waiting_.push_back({e, hvalue::hold(function)});
    page.view()->post([keep = tool::handle<context>(&page)] { run_next(*keep); });
}

// Each has its own turn: what was changed before it was posted is rendered by then.
void posted_functions::run_next(context& page) {
    std::deque<entry>& waiting = page.parts().posted.waiting_;
    if (page.is_closed() || waiting.empty()) return;
    // Out of the queue before the call, since the function may post again and so change the queue.
    // An entry whose element has left is used up as well.
    const entry e = std::move(waiting.front());
    waiting.pop_front();
    if (e.target && !e.target->get_document()) return;
    reported(page, [&] {
        const hvalue self(e.target ? wrap_node(page, e.target.get())
                                   : wrap_window(page, tool::as<xview>(page.view())));
        page.call(e.function.get(), self.get());
    });
}

}  // namespace qjs
