// The base of everything in a document tree.
#pragma once

#include "dom/bookmark.h"
#include "foundation/array.h"
#include "foundation/byte_set.h"
#include "foundation/native_function.h"
#include "foundation/weak_handle.h"

#include <functional>

namespace html {

class document;
class element;
class ostream;
class style;
class view;
using mark_set = tool::byte_set8;

// Lives on its view's thread. A parent owns its children, and lets them know when it ends.
class node : public tool::resource_x<node>, public tool::script_expando_interface {
public:
    enum class kind : uint8_t { element = 1, text = 3, comment = 8 };

    ~node() override;
    std::string_view class_name() const override { return "html.node"; }
    bool query_interface(std::string_view name, void** out) override;
    void detach(void* view) override { unbind(static_cast<html::view*>(view)); }

    bool is_element() const { return kind_ == kind::element; }
    bool is_text() const { return kind_ == kind::text; }
    bool is_comment() const { return kind_ == kind::comment; }
    element* as_element();  // null when it is none
    const element* as_element() const { return const_cast<node*>(this)->as_element(); }
    virtual bool is_document() const { return false; }
    virtual bool is_fragment() const { return false; }
    virtual int node_type() const { return int(kind_); }
    virtual tool::ustring node_name() const { return {}; }
    virtual tool::string debug_name() const { return {}; }

    // Unique while the node is bound; 0 once its view or its script side has let go of it.
    int uid() const { return uid_; }
    // Of the thread that made the node, and that it lives on (foundation/thread_calls.h).
    uint16_t thread_number() const { return thread_number_; }

    // The tree. After a removal that keeps the document, `parent` is the document and the index −1.
    element* parent() const { return parent_ ? parent_ : page_it_left(); }
    int index() const;  // among the parent's children, refreshed first; −1 in none
    node* next_sibling() const;
    node* prev_sibling() const;
    virtual tool::slice<tool::handle<node>> children() const { return {}; }
    bool is_attached() const;
    bool is_connected() const;  // up to the root
    bool is_descendant_of(const node& ancestor, bool or_self = false) const;
    bool contains(const node* other) const { return other && other->is_descendant_of(*this); }
    int depth() const;  // how many elements are above it
    // The deepest element around both, or one of them; null when they stand in different trees.
    static element* common_ancestor(const node& a, const node& b);
    virtual html::document* get_document() const;  // the page that the node belongs to
    virtual html::view* view() const;

    // Who lays the node out: its owner, a stand-in such as an anonymous block, or else its parent.
    element* owner() const;
    virtual void set_owner(element*);
    element* layout_parent() const;
    // Whose style comes down to the node, whoever lays it out. Only what rules and layout have made is its owner's.
    element* style_parent() const { return parent() ? parent() : owner(); }
    element* layout_container(bool through_owner = true) const;  // the nearest that is a block, hidden or the root
    element* text_block() const;                                 // the layout container when it lays out text
    element* closest_block(html::view&) const;

    virtual bool remove(bool forget_document = true, html::view* = nullptr);
    virtual tool::handle<node> clone() const = 0;
    // Cuts in two and answers the new second node; null when there is nothing to cut.
    virtual tool::handle<node> split(int pos, bool allow_edges, html::view*) = 0;
    // Appends the next sibling of the same kind; answers where its content begins.
    virtual int merge_next(html::view*) = 0;
    virtual void unbind(html::view*);
    bool equals(const node&) const;  // the same structure and content

    // Text.
    virtual tool::wchars chars() const { return {}; }  // the node's own
    virtual tool::ustring get_text() const { return tool::ustring(chars()); }
    virtual bool set_text(tool::wchars, html::view*) { return false; }
    virtual void collect_text(tool::array<char16_t>&, html::view*, bool /*forced*/ = false) const {}
    virtual void emit_markup(ostream&) const = 0;    // dom/markup_writer.cpp
    virtual bool is_space() const { return false; }  // white space, in which U+00A0 doesn't count
    virtual tool::ustring lang() const;
    virtual tool::ustring theme() const;

    // What it looks like in a view.
    virtual bool is_visible(html::view&) const { return false; }
    virtual bool is_hidden(html::view&) const { return true; }
    virtual bool is_inline(html::view&) const { return false; }
    virtual bool is_inline_block(html::view&) const { return false; }
    virtual bool is_atomic() const { return false; }
    bool is_aria_hidden() const;  // from assistive programs
    bool is_exposed(html::view& v) const { return is_visible(v) && !is_aria_hidden(); }
    virtual gool::rect view_box(html::view&) const;
    tool::handle<const style> parent_style(html::view&) const;

    // Positions; dom/bookmark.cpp. A step always succeeds; it tells the character it passed.
    virtual bookmark start_position() const = 0;
    virtual bookmark end_position() const = 0;
    virtual void next_char(bookmark&, char16_t& passed) const = 0;
    virtual void prev_char(bookmark&, char16_t& passed) const = 0;
    virtual bool is_at_start(const bookmark&) const = 0;
    virtual bool is_at_end(const bookmark&) const = 0;
    virtual bool is_caret_stop(const bookmark&, bool /*before_side*/) const { return false; }
    virtual char16_t char_at(const bookmark&) const { return 0; }
    virtual void clamp_position(bookmark&) const = 0;
    virtual void normalize_position(bookmark&) const;
    bookmark position_in_parent(bool after) const;

    // Marks of single characters.
    virtual bool has_marks() const { return false; }
    virtual mark_set get_marks(int) const { return {}; }
    virtual bool set_marks(html::view*, int, mark_set) { return false; }

    unsigned visit_mark = 0;  // a tree walk's own, to know where it has been

protected:
    explicit node(kind k);

private:
    friend class element;

    // Children are linked by their parent only.
    void link(element* parent, int index);
    element* page_it_left() const;
    void renew_uid();  // of a node that nobody could find any more

    element* parent_ = nullptr;  // who lists it
    tool::weak_handle<element> page_it_left_, owner_;
    int index_ = -1;
    int elements_before_ = 0;  // among the parent's children; known together with the index
    int uid_;
    const kind kind_;
    const uint16_t thread_number_;
};

class text : public tool::resource_x<text, node> {
public:
    explicit text(tool::wchars characters = {}) : text(kind::text, characters) {}
    explicit text(tool::array<char16_t> characters) : resource_x(kind::text), char_data_(std::move(characters)) {}

    std::string_view class_name() const override { return "html.text"; }
    tool::ustring node_name() const override { return u"#text"; }
    tool::string debug_name() const override { return "Text"; }

    tool::wchars chars() const override { return char_data_; }
    bool set_text(tool::wchars, html::view*) override;
    // Puts others in the place of some characters. All that stay keep their marks.
    void replace_chars(int from, int to, tool::wchars, html::view*);
    void append_chars(tool::wchars);  // while the tree is being built
    void collect_text(tool::array<char16_t>& out, html::view*, bool forced = false) const override;
    void emit_markup(ostream&) const override;
    bool is_space() const override;

    tool::handle<node> clone() const override { return new text(chars()); }
    tool::handle<node> split(int pos, bool allow_edges, html::view*) override;
    int merge_next(html::view*) override;

    bool is_visible(html::view&) const override { return true; }
    bool is_hidden(html::view&) const override { return false; }

    bookmark start_position() const override;
    bookmark end_position() const override;
    void next_char(bookmark&, char16_t& passed) const override;
    void prev_char(bookmark&, char16_t& passed) const override;
    bool is_at_start(const bookmark&) const override;
    bool is_at_end(const bookmark&) const override;
    bool is_caret_stop(const bookmark&, bool before_side) const override;
    char16_t char_at(const bookmark&) const override;
    void clamp_position(bookmark&) const override;
    void normalize_position(bookmark&) const override;

    bool has_marks() const override { return !marks_.is_empty(); }
    mark_set get_marks(int) const override;
    bool set_marks(html::view*, int, mark_set) override;

protected:
    text(kind k, tool::wchars characters) : resource_x(k), char_data_(characters) {}

private:
    void tell_of_change(html::view*);

    tool::array<char16_t> char_data_;
    tool::array<mark_set> marks_;  // made when the first is set
};

class comment final : public tool::resource_x<comment, text> {
public:
    explicit comment(tool::wchars characters) : resource_x(kind::comment, characters) {}
    std::string_view class_name() const override { return "html.comment"; }
    tool::ustring node_name() const override { return u"#comment"; }
    tool::string debug_name() const override { return "Comment"; }
    void emit_markup(ostream&) const override;
    bool is_space() const override { return true; }
    tool::handle<node> clone() const override { return new comment(chars()); }
    bool is_visible(html::view&) const override { return false; }
    bool is_hidden(html::view&) const override { return true; }
};

}  // namespace html
