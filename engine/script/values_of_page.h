// Script values that native code holds until the page closes.
#pragma once

#include "foundation/linked_list.h"
#include "script/script_calls.h"

#include <vector>

namespace qjs {

// For the thread of the page. Nothing in it counts as garbage, also where the values lead back to who holds it.
class values_of_page final : public tool::resource, public tool::l2elem<values_of_page> {
public:
    // Throws om::type_error when the page is closed.
    values_of_page(const xcontext&, std::vector<hvalue>);

    context* page() const { return page_; }  // null when it has closed, and after let_go
    // A script that is called with one may make the page let go of it.
    hvalue operator[](int index) const { return values_[size_t(index)]; }
    void let_go();

    // All of a page, which it lets go when it closes.
    class list {
    public:
        list() = default;
        ~list();
        list(const list&) = delete;

    private:
        friend class values_of_page;
        tool::l2elem<values_of_page> first_;
    };

private:
    context* page_;
    std::vector<hvalue> values_;
};

}  // namespace qjs
