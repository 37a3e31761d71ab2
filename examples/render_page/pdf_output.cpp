#include "examples/render_page/pdf_output.h"

#include "foundation/text_convert.h"
#include "graphics/drawing_interface.h"
#include "platform/application.h"
#include "view/pdf_export.h"

namespace {

constexpr float paper_width = 8.5f, paper_height = 11, margin = 0.5f;  // in inches
constexpr float pixels_per_inch = html::print_view::resolution;

}  // namespace

tool::handle<html::print_view> make_paper_view() {
    const tool::handle<html::print_view> view = html::application::instance().create_print_view();
    view->paper().on_size(
        {int((paper_width - 2 * margin) * pixels_per_inch), int((paper_height - 2 * margin) * pixels_per_inch)});
    return view;
}

tool::array<tool::byte> make_pdf(html::print_view& view) {
    html::view& paper_view = view.paper();
    tool::value options = tool::value::make_map();
    tool::array<char16_t> title;
    if (const html::element* e = paper_view.root()->find_by_tag(html::tag::title)) e->collect_text(title, &paper_view);
    options.set_item("title", tool::ustring(title.to_slice()));
    const gool::size paper{int(paper_width * pixels_per_inch), int(paper_height * pixels_per_inch)};
    const tool::value pdf = html::export_pdf(paper, view.cut_into_pages(), options, [&](gool::graphics& g, int page) {
        g.translate(margin * pixels_per_inch, margin * pixels_per_inch);
        g.clip_box = gool::rect::at({}, paper_view.client_size());
        view.draw_page(g, page);
    });
    return tool::array<tool::byte>(pdf.get_bytes());
}
