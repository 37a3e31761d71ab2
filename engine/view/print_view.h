// A view that is drawn page by page, for paper and PDF files.
#pragma once

#include "layout/pagination.h"
#include "view/view.h"

namespace html {

// It shows no bars and scrolls nothing: load a document, complete it, cut it into pages, and draw these.
// Its pixels are those of a printer, 300 to an inch; its size is the room for content on a page.
class print_view final : public tool::resource_x<print_view, view> {
public:
    static constexpr int resolution = 300;

    explicit print_view(html::application* = nullptr, html::view* parent = nullptr);
    std::string_view class_name() const override { return "html.print_view"; }
    bool is_print_view() const override { return true; }
    bool scales_values() const override { return true; }
    void invalidate(gool::rect area = {}) override;

    int cut_into_pages();  // answers how many there are: at least one
    // Counting from 1. Texts show only the lines of their page.
    void draw_page(gool::graphics&, int number);
    // False as well for elements that have no page of their own, such as positioned ones.
    bool is_off_page(const element&) const override;

private:
    tool::array<page_extent> pages_;
};

}  // namespace html
