// Sheets of paper: a template, and in its page frame the document that is printed.
#pragma once

#include "style/length.h"
#include "view/print_view.h"

namespace html::behavior {

// The template is a page in a print view of its own, as large as the paper. What it has for "#page-no", "#total-pages",
// "#document-title" and "#document-url" is filled in, and rules may ask for the "page-parity" of its root.
class page_template {
public:
    // On behalf of the element that shows the sheets. Its size is in the pixels of the print view.
    page_template(view& shown_in, element& owner);
    ~page_template();
    page_template(const page_template&) = delete;

    bool open(const tool::string& address);  // false, with a message, when there is none
    void set_size(gool::size);
    gool::size size() const { return paper_->client_size(); }
    // Of the paper's width and height.
    gool::size to_pixels(const size_v& width, const size_v& height) const;

    view& paper() const { return *paper_; }
    element* frame() const;
    document* content() const;  // null until it is there
    // Waits for all that the sheets show. Answers the address of what can't be had; empty when everything is there.
    tool::string await(int most_ms);

    // Once for all sheets, until something that stands on them has changed.
    int cut();
    bool has_changed() const { return printer_->changes != cut_at_; }
    std::function<void()>& updated() { return printer_->updated; }
    int page_count() const { return pages_; }
    bool is_whole() const { return printer_->is_whole(); }  // there is paper for all of it
    void draw(gool::graphics&, int page);

private:
    void prepare(int page);
    void fill_in(const char16_t* id, const tool::value&);

    const tool::handle<print_view> printer_;
    const tool::handle<view> paper_;  // its view
    tool::weak_handle<element> owner_;
    int pages_ = 0;
    unsigned cut_at_ = 0;  // how often the paper had changed when it was cut into pages
};

}  // namespace html::behavior
