#include "script/window/page_hot_keys.h"

#include "script/document_context.h"
#include "view/input/keyboard.h"

namespace qjs {

page_hot_keys::~page_hot_keys() {
    for (const entry& e : entries_) {
        if (html::view* v = e.window.get()) v->keyboard().hot_keys.remove(e.number);
    }
}

// Only the answer `false` leaves the key to the page.
int page_hot_keys::add(context& page, html::view& window, int key, unsigned modifiers, JSValueConst function) {
    auto press = [&page, &window, function = hvalue::hold(function)] {
        const tool::handle<context> keep = &page;
        if (window.root() && !page.may_see(*window.root())) return false;  // it shows a page of others by now
        hvalue answer;
        const bool has_run = reported(page, [&] { answer = page.call(function.get(), JS_NULL); });
        return has_run && !(JS_IsBool(answer.get()) && !JS_VALUE_GET_BOOL(answer.get()));
    };
    entries_.push_back({&window, window.keyboard().hot_keys.add(key, modifiers, std::move(press))});
    return entries_.back().number;
}

}  // namespace qjs
