// The tab key on the selected lines of a plain text: they go in, or out.
#include "controls/editor/core/text_actions.h"
#include "controls/editor/plain_text_editor.h"
#include "view/view.h"

namespace html::behavior {

namespace {

constexpr int tab_width = 4;  // of the blanks that stand for a tab

int indent_length(tool::wchars line) {
    if (!line.is_empty() && line[0] == '\t') return 1;
    int blanks = 0;
    while (blanks < tab_width && blanks < int(line.length()) && line[size_t(blanks)] == ' ') ++blanks;
    return blanks;
}

}  // namespace

bool plaintext_ctl::press_tab(view& v, unsigned modifiers) {
    if (!is_range() || !is_editable() || modifiers & key_modifier::ctrl) return htmlarea_ctl::press_tab(v, modifiers);
    const auto [start, end] = ordered_range();
    auto line_of = [&](const bookmark& at) {
        const node* line = at.node.get();
        while (line && line->parent() != root()) line = line->parent();
        return line ? line->index() : -1;
    };
    const int first = line_of(start), last = line_of(end);
    if (first < 0 || last <= first) return htmlarea_ctl::press_tab(v, modifiers);
    // A selection that ends before the first letter of a line doesn't mean that line.
    const bool ends_before = end.normalized().linear() == 0;
    return indent_lines(v, first, last - ends_before, modifiers & key_modifier::shift);
}

bool plaintext_ctl::indent_lines(view& v, int first, int last, bool outwards) {
    history.run_transaction(v, outwards ? u"unindent" : u"indent", [&](range_action& entry) {
        for (int i = first; i <= last; ++i) {
            text* const line = line_at(i);
            if (!line || line->chars().is_empty()) continue;
            replace_text(v, entry, *line, 0, outwards ? indent_length(line->chars()) : 0, outwards ? u"" : u"\t");
        }
        entry.reason = 1;  // each time is a step of its own
        entry.anchor = place_in_line(first, 0);
        entry.caret = place_in_line(last, INT_MAX);
        return entry.size() > 0;
    });
    return true;
}

}  // namespace html::behavior
