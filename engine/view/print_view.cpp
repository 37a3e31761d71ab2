/*
 * Cuts a laid-out document into pages and draws them one at a time, through a view of its own that
 * stands for the paper. Cutting fills the list of page extents and remembers the element that was
 * cut; drawing depends on both, so it comes after. While a page is drawn, its number in the paper
 * view lets elements be tested against that page.
 */
#include "view/print_view.h"

#include "foundation/patience.h"
#include "foundation/scope.h"
#include "layout/layout_record.h"
#include "layout/positioned_elements.h"
#include "net/request.h"
#include "platform/application.h"
#include "view/posted_work.h"

namespace html {

tool::handle<print_view> application::create_print_view(view* parent) { return new print_view(this, parent); }

print_view::print_view(html::application* application, html::view* parent) : paper_(make_paper(application, *this)) {
    ++count;
    paper_->set_pixels_per_inch({resolution, resolution});
    paper_->set_media_var(u"screen", {});
    paper_->set_media_var(u"print", true);
    if (!parent) return;
    paper_->set_parent_view(parent);
    // Holds the paper weakly, since the parent's queue may run this after it has gone. The printer
    // is looked up only after the update.
    auto step = [paper = tool::weak_handle<html::view>(paper_)] {
        tool::handle<html::view> v = paper.lock();
        if (v && v->update()) v->wake();
        const print_view* printer = v ? of(*v) : nullptr;
        if (printer && printer->updated) printer->updated();
    };
    paper_->posted().wake_through(&parent->posted(), new tool::function_functor(step));
}

print_view::~print_view() {
    --count;
    // Others may still hold the paper: it checks this pointer before it asks the printer anything.
    dynamic_cast<printed_by&>(*paper_).printer = nullptr;
}

print_view* print_view::of(html::view& paper) { return dynamic_cast<printed_by&>(paper).printer; }

int print_view::cut_into_pages() {
    paper_->flush_updates();
    const int height = paper_->client_size().height;
    return paper_->root() ? cut_into_pages(*paper_->root(), [height](int) { return height; }) : 1;
}

int print_view::cut_into_pages(element& whole, const page_room& room) {
    cut_ = &whole;
    constexpr int most_rounds = 200;  // one for each group of columns
    for (int round = 0; round <= most_rounds; ++round) {
        // An empty result means another round, once pending updates are laid out; round 200 is
        // announced as the last.
        pages_ = layout::compute_pages(*whole.view(), whole, room, round == most_rounds);
        if (!pages_.is_empty()) break;
        paper_->flush_updates();
    }
    is_whole_ = pages_.size() < layout::most_pages && !tool::patience::is_over_by_now();
    return pages_.size();
}

void print_view::draw_page(gool::graphics& g, int number) {
    const tool::handle<element> whole = cut_.lock();
    if (!whole || number < 1 || number > pages_.size()) return;
    tool::auto_state drawing(paper_->current_page, number);
    // Moves the content so that the page's top lies at 0, which is_off_page counts on.
    tool::auto_state scrolled(whole->layout().content_offset, gool::point{0, pages_[number - 1].top});
    paper_->render(g, {});
}

bool print_view::is_off_page(const element& e) const {
    const int current_page = paper_->current_page;
    if (!current_page) return false;
    const layout_record& l = e.layout();
    if (l.first_page && l.last_page) return current_page < l.first_page || current_page > l.last_page;
    // What is painted by its container, and not with its line of text, lies where it begins.
    const tool::handle<element> whole = cut_.lock();
    element& box = const_cast<element&>(e);
    if (!whole || &e == whole || !e.is_descendant_of(*whole) || !layout::is_stacked(*box.view(), box)) return false;
    const gool::insets outside = l.outer_insets();
    const int top = layout::get_place_in(*box.view(), box, *whole).y - outside.top;  // from that of the page
    const page_extent& page = pages_[current_page - 1];
    // With a page from 1000 to 1900, a box at 901 is off, one at 900 isn't; one at -50 is off if
    // its outer height is 50 or less.
    return top > page.bottom - page.top || top + outside.vertical() + l.height <= 0;
}

}  // namespace html
