#include "examples/render_page/pdf_output.h"

#include "foundation/text_convert.h"
#include "graphics/skia/pdf_document.h"
#include "platform/application.h"

namespace {

constexpr float paper_width = 8.5f, paper_height = 11, margin = 0.5f;  // in inches
constexpr float points_per_inch = 72, pixels_per_inch = html::print_view::resolution;

}  // namespace

tool::handle<html::print_view> make_paper_view() {
    tool::handle<html::print_view> view = html::application::instance().create_print_view();
    view->on_size(
        {int((paper_width - 2 * margin) * pixels_per_inch), int((paper_height - 2 * margin) * pixels_per_inch)});
    return view;
}

tool::array<tool::byte> make_pdf(html::print_view& view) {
    tool::array<char16_t> title;
    if (const html::element* e = view.root()->find_by_tag(html::tag::title)) e->collect_text(title, &view);
    xskia::pdf_document pdf({tool::utf8::from_wchars(title)});
    const int pages = view.cut_into_pages();
    for (int page = 1; page <= pages; ++page) {
        tool::handle<gool::graphics> g =
            pdf.start_page({paper_width * points_per_inch, paper_height * points_per_inch});
        g->translate(margin * points_per_inch, margin * points_per_inch);
        g->scale(points_per_inch / pixels_per_inch, points_per_inch / pixels_per_inch);
        g->clip_box = gool::rect::at({}, view.client_size());
        view.draw_page(*g, page);
    }
    return pdf.finish();
}
