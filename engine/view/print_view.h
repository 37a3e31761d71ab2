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

    // Both answer how many there are: at least one. When a frame shows what is cut, the page around it is the same on
    // each sheet.
    int cut_into_pages();
    int cut_into_pages(element& framed, int height);
    // Counting from 1. Texts show only the lines of their page.
    void draw_page(gool::graphics&, int number);
    bool is_off_page(const element&) const override;

    tool::weak_handle<element> owner;  // of another view, on whose behalf it prints

private:
    tool::weak_handle<element> cut_;
    tool::array<page_extent> pages_;
};

}  // namespace html
