#include "view/print_view.h"

#include "foundation/scope.h"
#include "layout/layout_record.h"
#include "layout/positioned_elements.h"
#include "net/request.h"
#include "platform/application.h"
#include "view/posted_work.h"

namespace html {

tool::handle<print_view> application::create_print_view(view* parent) { return new print_view(this, parent); }

print_view::print_view(html::application* application, html::view* parent) : resource_x(application) {
    set_pixels_per_inch({resolution, resolution});
    set_media_var(u"screen", {});
    set_media_var(u"print", true);
    if (!parent) return;
    set_parent_view(parent);
    auto step = [self = tool::weak_handle<html::view>(this)] {
        tool::handle<html::view> v = self.lock();
        if (v && v->update()) v->wake();
    };
    posted().wake_through(&parent->posted(), new tool::function_functor(step));
}

// Where it is seen, if at all, is its parent's business.
void print_view::invalidate(gool::rect area) {
    view::invalidate(area);
    if (parent_view()) parent_view()->invalidate();
}

int print_view::cut_into_pages() {
    flush_updates();
    return root() ? cut_into_pages(*root(), client_size().height) : 1;
}

int print_view::cut_into_pages(element& whole, int height) {
    cut_ = &whole;
    pages_ = layout::compute_pages(*this, whole, height);
    return pages_.size();
}

void print_view::draw_page(gool::graphics& g, int number) {
    const tool::handle<element> whole = cut_.lock();
    if (!whole || number < 1 || number > pages_.size()) return;
    tool::auto_state drawing(current_page, number);
    tool::auto_state scrolled(whole->layout().content_offset, gool::point{0, pages_[number - 1].top});
    render(g, {});
}

bool print_view::is_off_page(const element& e) const {
    if (!current_page) return false;
    const layout_record& l = e.layout();
    if (l.first_page && l.last_page) return current_page < l.first_page || current_page > l.last_page;
    // What is painted by its container, and not with its line of text, lies where it begins.
    const tool::handle<element> whole = cut_.lock();
    html::view& self = const_cast<print_view&>(*this);
    element& box = const_cast<element&>(e);
    if (!whole || &e == whole || !e.is_descendant_of(*whole) || !layout::is_stacked(self, box)) return false;
    const gool::insets outside = l.outer_insets();
    const int top = layout::get_place_in(self, box, *whole).y - outside.top;  // from that of the page
    const page_extent& page = pages_[current_page - 1];
    return top > page.bottom - page.top || top + outside.vertical() + l.height <= 0;
}

}  // namespace html
