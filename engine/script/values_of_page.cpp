/*
 * Keeps script values alive in a list of their page, until let_go or the closing page releases
 * them.
 */
#include "script/values_of_page.h"

#include "script/context_parts.h"

namespace qjs {

values_of_page::values_of_page(const xcontext& c, std::vector<hvalue> values)
    : page_(&c.page()), values_(std::move(values)) {
    if (page_->is_closed()) throw om::type_error("the page is closed");
    link_before(page_->parts().held_values.first_);
}

void values_of_page::let_go() {
    page_ = nullptr;
    unlink();
    // The member is emptied first, so what runs while the values are freed finds none.
    std::exchange(values_, {}).clear();
}

values_of_page::list::~list() {
    while (!first_.is_alone()) tool::handle<values_of_page>(first_.next())->let_go();
}

}  // namespace qjs
