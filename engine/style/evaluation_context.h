// For whom a value is evaluated: a document, its view, and perhaps an element and the style that it is getting.
#pragma once

namespace tool::async {
class dispatch;
}

namespace html {

class document;
class element;
class node;
class style;
class view;

class context {
public:
    virtual html::document* document() const = 0;
    virtual html::view* view() const = 0;
    virtual tool::async::dispatch* dispatch() const;
    // Whether one of these script features is switched on.
    bool has_feature(unsigned mask) const;

protected:
    ~context() = default;
};

class document_context : public context {
public:
    explicit document_context(const node&);
    document_context(html::view* v, html::document* d) : view_(v), document_(d) {}
    html::document* document() const override { return document_; }
    html::view* view() const override { return view_; }

private:
    html::view* view_;
    html::document* document_;
};

// Lives on the stack of one evaluation, whose caller keeps the element alive.
class element_context final : public document_context {
public:
    explicit element_context(html::element& e);
    element_context(html::view*, html::document*, html::element& e, const html::style* being_computed = nullptr);

    html::element& element() const { return element_; }
    const html::style* style() const { return style_; }

    // They have no cursor. Its picture would tell a server what the page finds in somebody's text, or people select.
    bool is_for_marks = false;

private:
    html::element& element_;
    const html::style* style_;
};

}  // namespace html
