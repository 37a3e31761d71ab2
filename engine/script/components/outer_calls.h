// A function component may give another component, and both stand for the same element. When a signal changes that only
// the inner one has read, the outer one isn't called again: what it has given last still counts.
#pragma once

#include "script/components/signals.h"

#include <span>

namespace qjs {

// The functions that one rendering has called in turn, from the outermost one on.
class outer_calls {
public:
    // Of the element whose component renders by itself; without one, each function is called.
    outer_calls(const xcontext&, html::element* renders_again);

    // What the next function has given, if it has read nothing that has changed since; else empty.
    hvalue next_known();
    void add(const hvalue& given, std::span<const tool::handle<signal>> read);
    int count() const { return int(calls_.size()); }

    // For the next time.
    void keep(html::element&) const;
    static void forget(const xcontext&, html::element&);

private:
    const xcontext& c_;
    hvalue before_;              // a list of them, or undefined when a function has to be called
    std::vector<hvalue> calls_;  // each a list: what it gave, and of each signal it and the number of its changes
};

}  // namespace qjs
