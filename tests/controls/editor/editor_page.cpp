#include "tests/controls/editor/editor_page.h"

#include "dom/markup_writer.h"
#include "foundation/text_convert.h"

namespace tests {

using namespace html;

namespace {

// Takes the first such character out of the texts.
bookmark take_mark(element& e, char16_t mark) {
    for (const tool::handle<node>& n : e.children()) {
        if (element* inner = n->as_element()) {
            if (const bookmark found = take_mark(*inner, mark); found.is_valid()) return found;
        } else if (const int at = n->chars().index_of(mark); at >= 0) {
            static_cast<text&>(*n).replace_chars(at, at + 1, {}, nullptr);
            return {n.get(), at};
        }
    }
    return {};
}

// For as long as it lives, the place is seen in the markup.
class shown_mark {
public:
    shown_mark(const bookmark& at, const char16_t* mark) : node_(at.node) {
        if (!node_) return;
        place_ = at.normalized().linear();
        element* e = node_->as_element();
        e ? e->insert_child(place_, new text(mark)) : own_text().replace_chars(place_, place_, mark, nullptr);
    }
    ~shown_mark() {
        if (!node_) return;
        element* e = node_->as_element();
        e ? e->remove_children(place_, place_ + 1) : own_text().replace_chars(place_, place_ + 1, {}, nullptr);
    }
    shown_mark(const shown_mark&) = delete;

private:
    text& own_text() { return static_cast<text&>(*node_); }
    const tool::handle<node> node_;
    int place_ = 0;
};

}  // namespace

editor_page::editor_page(std::string_view markup) : laid_out_page(""), editor(*find(u"body")) {
    element& root = *editor.root();
    root.set_stored_state(element_state::content_editable, true);
    root.set_markup(*view, {reinterpret_cast<const tool::byte*>(markup.data()), markup.size()});
    const bookmark caret = take_mark(root, '|'), start = take_mark(root, '['), end = take_mark(root, ']');
    editor.select(*view, caret.is_valid() ? caret : end, start);
    view->request_full_relayout(root);
    view->update();
}

std::string markup_with(const bookmark_range& selected, element& root) {
    const auto& [start, end] = selected;
    ustring_stream out;
    {
        const bool is_range = !(start == end);
        const shown_mark last(end, is_range ? u"]" : u"|"), first(is_range ? start : bookmark(), u"[");
        for (const tool::handle<node>& child : root.children()) child->emit_markup(out);
    }
    return tool::utf8::from_wchars(out.characters).c_str();
}

bookmark_range editor_page::selected() const {
    const bookmark &a = editor.anchor, &b = editor.caret;
    return a.is_valid() && b.is_valid() && bookmark::compare(a, b) > 0 ? bookmark_range{b, a} : bookmark_range{a, b};
}

}  // namespace tests
