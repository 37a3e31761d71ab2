// Pages on sheets of paper, for printers and PDF files.
#pragma once

#include "layout/pagination.h"
#include "view/view.h"

namespace html {

// Has a view of its own, which shows no bars and scrolls nothing: load a document into that, complete it, cut it into
// pages, and draw these. Its pixels are those of a printer, 300 to an inch; its size is the room for content on a page.
class print_view final : public tool::resource_x<print_view> {
public:
    static constexpr int resolution = 300;

    explicit print_view(html::application* = nullptr, html::view* parent = nullptr);
    ~print_view() override;

    html::view& paper() const { return *paper_; }
    // Both answer how many there are: at least one. When a frame shows what is cut, the page around it stands on each
    // sheet, and may leave more room for it on one than on the other.
    int cut_into_pages();
    int cut_into_pages(element& framed, const page_room&);
    bool is_whole() const { return is_whole_; }  // else there was more than anybody prints
    // Counting from 1. Texts show only the lines of their page.
    void draw_page(gool::graphics&, int number);
    bool is_off_page(const element&) const;

    tool::weak_handle<element> owner;  // of another view, on whose behalf it prints
    std::function<void()> updated;     // its pages have done their work, and changes are laid out
    unsigned changes = 0;              // of styles and boxes, until now

    static print_view* of(html::view& paper);  // null when it has gone
    inline static thread_local int count = 0;

private:
    tool::handle<html::view> paper_;
    tool::weak_handle<element> cut_;
    tool::array<page_extent> pages_;
    bool is_whole_ = true;
};

struct printed_by {
    print_view* printer;  // null when it has gone
};

template <class View>
class printed_view final : public tool::resource_x<printed_view<View>, View>, public printed_by {
public:
    printed_view(html::application* application, print_view& printer)
        : tool::resource_x<printed_view, View>(application), printed_by{&printer} {}
    bool is_print_view() const override { return true; }
    bool scales_values() const override { return true; }
    bool is_off_page(const element& e) const override { return printer && printer->is_off_page(e); }
    element* shown_for() const override { return printer ? printer->owner.get() : nullptr; }
    // Where it is seen, if at all, is its parent's business.
    void invalidate(gool::rect area = {}) override {
        View::invalidate(area);
        if (this->parent_view()) this->parent_view()->invalidate();
    }
};

template <class View>
tool::handle<view> make_printed_view(application* application, print_view& printer) {
    return new printed_view<View>(application, printer);
}
// Whoever knows a view that does more for its pages names it here.
inline tool::handle<view> (*make_paper)(application*, print_view&) = make_printed_view<view>;

}  // namespace html
