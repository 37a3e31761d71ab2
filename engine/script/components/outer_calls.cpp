/*
 * Keeps on the element what each nested function gave and which signals it had read, so a later
 * rendering can take over those answers from the outermost on. Reused and new answers go into one
 * list, so count() is also the index of the next one to look up; keep stores that list for the
 * next time.
 */
#include "script/components/outer_calls.h"

#include "script/components/virtual_nodes.h"
#include "script/dom/kept_values.h"

namespace qjs {

outer_calls::outer_calls(const xcontext& c, html::element* e)
    : c_(c), before_(e ? kept_with(c, *e, symbol::outer) : hvalue(JS_UNDEFINED)) {}

hvalue outer_calls::next_known() {
    const bool is_listed = JS_IsObject(before_.get()) && count() < length_of_array(c_, before_.get());
    hvalue call = is_listed ? item_of_array(c_, before_.get(), count()) : hvalue();
    // A call that read two signals has length 5: its answer at 0, the signals at 1 and 3, their
    // counts at 2 and 4.
    for (int i = 1, length = is_listed ? length_of_array(c_, call.get()) : 0; i < length && !call.is_empty(); i += 2) {
        const signal* read = find_native<signal>(native_in(item_of_array(c_, call.get(), i).get()));
        if (!read || read->changes() != to_int(c_, item_of_array(c_, call.get(), i + 1).get())) call = {};
    }
    if (call.is_empty()) {
        // One stale call ends the reuse: with the old list dropped, each later call here is empty
        // too, even if its own signals are unchanged.
        before_ = hvalue(JS_UNDEFINED);
        return {};
    }
    calls_.push_back(call);
    return item_of_array(c_, call.get(), 0);
}

void outer_calls::add(const hvalue& given, std::span<const tool::handle<signal>> read) {
    std::vector<hvalue> call{given};
    for (const tool::handle<signal>& one : read) {
        call.emplace_back(wrap(c_, one));
        call.emplace_back(JS_NewInt32(c_, one->changes()));
    }
    calls_.push_back(new_list(c_, call));
}

void outer_calls::keep(html::element& e) const {
    if (!calls_.empty())
        keep_with(c_, e, symbol::outer, new_list(c_, calls_));
    else
        forget(c_, e);
}

void outer_calls::forget(const xcontext& c, html::element& e) {
    if (JS_IsObject(kept_with(c, e, symbol::outer).get())) keep_with(c, e, symbol::outer, hvalue(JS_UNDEFINED));
}

}  // namespace qjs
