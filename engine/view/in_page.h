// For those who go on with an element after they have called others.
#pragma once

#include "view/view.h"

namespace html {

// Handlers may take the element out of its page, and show another page. From then on this is null.
class in_page {
public:
    in_page(view& v, element* e) : view_(v), element_(e) {}

    element* get() const {
        return element_ && element_->is_connected() && element_->view() == &view_ ? element_.get() : nullptr;
    }
    operator element*() const { return get(); }
    element* operator->() const { return get(); }

private:
    view& view_;
    const tool::handle<element> element_;
};

}  // namespace html
