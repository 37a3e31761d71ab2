// Promises that native code settles when it has the answer.
#pragma once

#include "script/values_of_page.h"

#include <functional>

namespace qjs {

// For the thread of its page. Once the page has closed, nobody waits any more.
class pending_promise {
public:
    // What the script gets. The object stays alive while the promise waits. Throws when the page is closed.
    hvalue start(const xcontext&, JSValueConst keeps = JS_UNDEFINED);
    bool is_waiting() const { return page(); }
    context* page() const { return waiting_ ? waiting_->page() : nullptr; }  // null when nobody waits

    // Made when the script hears of it. That is with the next work of its page: scripts may run a loop of their own,
    // and nobody who settles a promise expects that.
    using answer = std::function<hvalue(const xcontext&)>;
    void resolve(answer = {});
    void reject(answer);

private:
    void settle(answer, int function);

    tool::handle<values_of_page> waiting_;
};

// One that has its answer already.
hvalue settled_promise(const xcontext&, hvalue answer = hvalue(JS_UNDEFINED));

}  // namespace qjs
