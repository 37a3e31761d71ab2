/*
 * Writes the markup of an element's content and finds out where the anchor and caret fall in it.
 * The writer walks down to the nodes that hold a mark and, at each place it passes there, compares
 * it with the marks and notes the length written so far. A mark it doesn't meet keeps the -1 of
 * source_text.
 */
#include "controls/editor/source_text.h"

#include "dom/markup_writer.h"

namespace html::behavior {

namespace {

// The offset refers to a field of the result, which must outlive the writer.
struct mark {
    const bookmark at;  // as what follows it
    int& offset;
};

// Elements that hold one of the marks are written piece by piece, others whole.
class source_writer {
public:
    explicit source_writer(tool::slice<mark> marks) : marks_(marks) {}

    void write_content(const element& e) {
        for (const tool::handle<node>& child : e.children()) {
            note(e, child->index());
            write(*child);
        }
        note(e, e.child_count());
    }

    ustring_stream out;

private:
    void write(const node& n) {
        const bool holds_one = std::any_of(marks_.begin(), marks_.end(), [&](const mark& m) {
            return m.at.node && m.at.node->is_descendant_of(n, true);
        });
        const element* e = n.as_element();
        if (!holds_one) return n.emit_markup(out);
        if (!e) return write_text(n);
        // Only the content is written, since the element has no tags of its own in the markup.
        if (is_implied(*e)) return write_content(*e);
        write_start_tag(out, *e);
        write_content(*e);
        write_end_tag(out, *e);
    }
    void write_text(const node& n) {
        const tool::wchars text = n.chars();
        // One character at a time, because escaping makes the markup longer than the text: in
        // "a<b" offset 2 lies behind "a&lt;", which is 5.
        for (int i = 0; i < int(text.length()); ++i) {
            note(n, i);
            out.write_escaped(text.sub_range(i, i + 1));
        }
        note(n, int(text.length()));
    }
    void note(const node& n, int place) {
        for (const mark& m : marks_) {
            if (m.at.node == &n && m.at.linear() == place) m.offset = out.characters.size();
        }
    }

    const tool::slice<mark> marks_;
};

}  // namespace

source_text write_source(const element& content, const bookmark& anchor, const bookmark& caret) {
    source_text source;
    const mark marks[] = {{anchor.normalized(), source.anchor}, {caret.normalized(), source.caret}};
    source_writer writer(marks);
    writer.write_content(content);
    source.markup = tool::ustring(writer.out.characters.to_slice());
    return source;
}

}  // namespace html::behavior
