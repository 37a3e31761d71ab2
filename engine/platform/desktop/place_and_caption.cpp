// Where a window lies at first, how large it is, and what it is called. Its creator, its page and whoever places it
// before the page is there all have a say.
#include "dom/document.h"
#include "foundation/text_convert.h"
#include "platform/desktop/window_host.h"
#include "platform/wing/wing.h"
#include "view/window/root_attributes.h"
#include "view/window_params.h"

namespace xwing {

// ---- The place

namespace {

gool::rect find_work_area(const html::window_params& wanted, const wing::window* above) {
    const auto monitors = wing::get_monitors();
    if (wanted.monitor && *wanted.monitor >= 0 && *wanted.monitor < int(monitors.size()))
        return monitors[size_t(*wanted.monitor)]->work_area;
    for (const tool::handle<wing::monitor>& m : monitors) {
        if (wanted.x && wanted.y && m->rectangle.contains({*wanted.x, *wanted.y})) return m->work_area;
    }
    return (above ? above->nearest_monitor() : wing::get_primary_monitor()).work_area;
}

// With the window's frame around it. The page may be missing.
gool::rect find_place(html::view& v, const html::window_params& wanted, const html::root_attributes& page,
                      gool::insets frame) {
    window_host* parent = wanted.parent ? window_host::of(*wanted.parent) : nullptr;
    const wing::window* above = parent ? parent->window() : nullptr;
    const gool::rect area = find_work_area(wanted, above);

    const gool::size of_page = page.size_in(v, area.size());
    const gool::insets around = wanted.is_client_area ? gool::insets() : frame;
    gool::size size{wanted.width ? *wanted.width - around.horizontal() : of_page.width,
                    wanted.height ? *wanted.height - around.vertical() : of_page.height};
    const gool::rect window = gool::rect::at({}, size).inflated(frame);

    constexpr int middle = 5;
    const int alignment = wanted.alignment ? wanted.alignment : page.alignment.value_or(0);
    const auto point = gool::anchor(alignment ? std::abs(alignment) : middle);
    if (wanted.x && wanted.y) {
        const gool::point at{*wanted.x, *wanted.y};
        if (wanted.alignment > 0) return window.origin_for_anchor(point, at);
        return gool::rect::at(wanted.is_client_area ? at - gool::point{frame.left, frame.top} : at, window.size());
    }
    const gool::rect around_it = alignment < 0 && above ? above->rectangle() : area;
    return window.origin_for_anchor(point, around_it.point_of(point)).move_inside(area);
}

// Both its place and its size are those of the page then, or of the window with its frame.
void count_by(html::window_params& wanted, bool is_client_area, gool::insets frame) {
    if (std::exchange(wanted.is_client_area, is_client_area) == is_client_area) return;
    const int sign = is_client_area ? 1 : -1;
    if (wanted.x) *wanted.x += sign * frame.left;
    if (wanted.y) *wanted.y += sign * frame.top;
    if (wanted.width) *wanted.width -= sign * frame.horizontal();
    if (wanted.height) *wanted.height -= sign * frame.vertical();
}

}  // namespace

void window_host::place_first() {
    const html::root_attributes page = view_.root() ? html::root_attributes(*view_.root()) : html::root_attributes();
    window_->set_rectangle(find_place(view_, *first_params_, page, window_->frame_insets()));
}

void window_host::move(std::optional<gool::point> to, std::optional<gool::size> size, bool is_client_area) {
    if (!window_) return;
    const gool::insets frame = window_->frame_insets();
    if (first_params_) {  // the page only says what is still open
        html::window_params& wanted = *first_params_;
        count_by(wanted, is_client_area, frame);
        if (to) wanted.x = to->x, wanted.y = to->y, wanted.alignment = 0;
        if (size) wanted.width = size->width, wanted.height = size->height;
        return place_first();
    }
    const gool::rect now = is_client_area ? gool::rect::at(window_->position(), window_->size()) : window_->rectangle();
    const gool::rect wanted = gool::rect::at(to.value_or(now.origin()), size.value_or(now.size()));
    window_->set_rectangle(is_client_area ? wanted.inflated(frame) : wanted);
}

// ---- The caption

// A page without a title leaves the caption as it is.
void window_host::title_changed() {
    html::element* page = view_.root();
    const html::element* title = page ? page->select_first(u"head>title, :root>title") : nullptr;
    if (!window_ || !title) return;
    const tool::ustring text = title->get_text_content().to_slice().trim();
    if (std::exchange(titled_, page) == page && text == title_) return;
    title_ = text;
    if (!std::exchange(keeps_caption_, false)) window_->set_title(tool::utf8::from_wchars(text));
}

// Until the title changes.
void window_host::set_caption(tool::string utf8) {
    title_changed();
    keeps_caption_ = !view_.root();
    if (window_) window_->set_title(std::move(utf8));
}

}  // namespace xwing
