/*
 * Goes down from an element through its boxes and hands the texts it meets to the checker. A box
 * without a text flow passes the call on to its items; a text block has its own nodes checked,
 * then the boxes that stand among its letters. The flag spell_checked keeps a block from being
 * checked again until an edit clears it, and a relayout is asked for when marks have changed.
 */
#include "layout/text/spelling.h"

#include "layout/text/shaped_text.h"
#include "layout/text/text_block.h"
#include "style/style_bag.h"
#include "view/view.h"

#include <vector>

namespace html {

namespace {

// Answers whether other words are marked than before.
bool check_text(view& v, node& text, const spell_check& check) {
    const tool::wchars characters = text.chars();
    std::vector<bool> wrong(characters.length());
    int words = 0;
    check(characters, [&](int start, int length) {
        ++words;
        // A report may reach over either end: start -2 with length 5 marks units 0 to 2.
        for (int i = std::max(start, 0); i < start + length && i < int(wrong.size()); ++i) wrong[size_t(i)] = true;
    });
    // It is in another language, and each mark costs more than a line.
    constexpr int most_words = 1000;
    // With 1000 words the marks stay; with 1001 the loop below takes off even the old ones.
    if (words > most_words) wrong.assign(wrong.size(), false);
    const uint8_t misspelt = mark_registry::id_of("misspell");
    bool changes = false;
    for (int i = 0; i < int(wrong.size()); ++i) {
        mark_set marks = text.get_marks(i);
        if (wrong[size_t(i)] ? marks.add(misspelt) : marks.remove(misspelt)) changes |= text.set_marks(&v, i, marks);
    }
    return changes;
}

}  // namespace

void check_spelling(view& v, element& e, const spell_check& check) {
    text_flow* flow = ensure_text(v, e);
    if (!flow) {
        const tool::array<tool::handle<element>> items = e.layout().items;
        for (const tool::handle<element>& item : items) check_spelling(v, *item, check);
        return;
    }
    tool::array<tool::handle<element>> inner;
    if (flow->paragraph) {
        for (const inline_object& o : flow->paragraph->objects()) {
            if (o.edge_of == inline_object::edge::none) inner.push(o.box);
        }
    }
    if (!flow->spell_checked) {
        flow->spell_checked = true;
        bool changes = false;
        const node* last = nullptr;
        for (const text_run& run : flow->runs) {
            // Marks split a node into several runs in a row, so comparing with the last source
            // checks its text once.
            if (run.source == last || !run.source->is_text()) continue;
            last = run.source.get();
            if (run.source->index() >= 0 && run.source->parent()->is_visible(v))
                changes |= check_text(v, *run.source, check);
        }
        if (changes) v.request_full_relayout(e);
    }
    for (const tool::handle<element>& box : inner) check_spelling(v, *box, check);
}

}  // namespace html
