#include "view/print_view.h"

#include "foundation/scope.h"
#include "layout/layout_record.h"

namespace html {

print_view::print_view(html::application* application) : resource_x(application) {
    set_pixels_per_inch({resolution, resolution});
    set_media_var(u"screen", {});
    set_media_var(u"print", true);
}

int print_view::cut_into_pages() {
    flush_updates();
    pages_ = root() ? layout::compute_pages(*this, *root(), client_size().height) : tool::array<page_extent>();
    return std::max(pages_.size(), 1);
}

void print_view::draw_page(gool::graphics& g, int number) {
    if (number < 1 || number > pages_.size()) return;
    tool::auto_state drawing(current_page, number);
    tool::auto_state scrolled(root()->layout().content_offset, gool::point{0, pages_[number - 1].top});
    render(g, {});
}

bool print_view::is_off_page(const element& e) const {
    const layout_record& l = e.layout();
    return current_page && l.first_page && l.last_page && (current_page < l.first_page || current_page > l.last_page);
}

}  // namespace html
