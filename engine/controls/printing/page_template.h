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
    void await_pictures();      // those of a server, too, for a while

    // Once for all sheets, until the document or the paper is another one.
    int cut();
    int page_count() const { return pages_; }
    void draw(gool::graphics&, int page);

private:
    void prepare(int page);
    void fill_in(const char16_t* id, const tool::value&);

    const tool::handle<print_view> printer_;
    const tool::handle<view> paper_;  // its view
    tool::weak_handle<element> owner_;
    int pages_ = 0;
};

}  // namespace html::behavior
