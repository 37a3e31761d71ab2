// What is known while a component renders: which signals it reads, and the data that those around it have set.
#pragma once

#include "script/components/signals.h"

#include <map>

namespace qjs {

// One for each build and each new render, on the stack; they nest as components do.
class render_frame {
public:
    // The data count when there is no frame around it.
    explicit render_frame(const xcontext&, hvalue data = {});
    ~render_frame();
    render_frame(const render_frame&) = delete;
    static render_frame* current(const xcontext&);
    render_frame* outer() const { return outer_; }

    // Seen by all that is built within the frame, and by nobody around it.
    void set_data(JSAtom name, JSValueConst);
    hvalue get_data(JSAtom name) const;  // empty for what nobody has set
    bool has_own_data() const { return has_own_data_; }

    std::vector<tool::handle<signal>> signals;
    const hvalue inherited;  // the data of those around it: an object, or empty
    // Whose function runs right now. It runs anew for each rendering, but the signals that it makes stay.
    html::element* running = nullptr;
    int depth = 0;                                    // of the function among those that stand for this element
    std::map<std::pair<const void*, int>, int> made;  // how many by this function, by the place of the call

private:
    const xcontext context_;
    render_frame* const outer_;
    hvalue data_;
    bool has_own_data_ = false;
};

// Like those without "own", unless a function component calls: it gets the signal again that this call has made for its
// element, and of its effects only the last one runs.
tool::handle<signal> make_own_signal(const xcontext&, hvalue initial);
tool::handle<signal> make_own_effect(const xcontext&, JSValueConst function);

}  // namespace qjs
