// What menus, keys, buttons and scripts can order from an editor.
#include "controls/editor/commands/indentation.h"
#include "controls/editor/commands/lists_and_blocks.h"
#include "controls/editor/commands/markup_paste.h"
#include "controls/editor/commands/paragraph_breaks.h"
#include "controls/editor/commands/preformatted_text.h"
#include "controls/editor/commands/table_editing.h"
#include "controls/editor/formatting.h"
#include "foundation/encodings.h"
#include "foundation/text_format.h"
#include "view/document_events.h"
#include "view/view.h"

namespace html::behavior {

namespace {

// What one call of handle_command hands to the functions of the table, the same for a state and
// for a run. It holds only references, two of them to locals of that call, so nobody may store an
// order beyond it.
struct order {
    htmlarea_ctl& editor;
    view& v;
    const tool::ustring& argument;  // behind the colon of the command
    const tool::value& parameter;
};

// States are joined with |, so available has to stay 0 and disabled mustn't share the bit of
// is_on. A block that is on in a text that can't be changed answers is_on | disabled.
constexpr int available = 0, is_on = 1, disabled = command_state::disabled;

int state_if(bool is_possible) { return is_possible ? available : disabled; }

// ---- Tables

cell_selection cells_of(const order& o) { return find_edited_cells(o.v, o.editor, *o.editor.root()); }

int table_state(const order& o) { return state_if(!cells_of(o).is_none()); }

template <class Command>
bool edit_table(const order& o, const char16_t* step, Command&& command) {
    // Looked up before the step begins: without cells, the && below ends the order with false and
    // edit isn't called at all.
    const cell_selection cells = cells_of(o);
    return !cells.is_none() && o.editor.edit(o.v, step, [&](range_action& entry, const bookmark_range&) {
        // Its cells may be others by then.
        entry.caret = o.editor.caret, entry.anchor = o.editor.anchor;
        // Runs after caret and anchor have been noted in the entry, so that a command can still
        // overwrite them when it takes away the cell they stand in.
        return command(entry, cells);
    });
}

// For the commands that need nothing but the cells; insert_beside is its counterpart for those
// that also want a side.
bool run_table_command(const order& o, const char16_t* step,
                       bool (*command)(view&, range_action&, const cell_selection&)) {
    return edit_table(o, step,
                      [&](range_action& entry, const cell_selection& cells) { return command(o.v, entry, cells); });
}

bool insert_beside(const order& o, const char16_t* step,
                   bool (*command)(view&, range_action&, const cell_selection&, bool after)) {
    return edit_table(o, step, [&](range_action& entry, const cell_selection& cells) {
        // Just the exact word counts. edit:insert-table-row:after passes true;
        // edit:insert-table-row:before passes false, and so does an empty argument.
        return command(o.v, entry, cells, o.argument == u"after");
    });
}

// ---- Formats

using range_command = bool (*)(view&, editing_ctx&, range_action&, const bookmark_range&);
using range_test = bool (*)(view&, editing_ctx&, const bookmark_range&);

int state_of(const order& o, range_test can) { return state_if(can(o.v, o.editor, o.editor.ordered_range())); }

// Unlike state_of, it takes the range that edit hands to the step and doesn't ask the editor for
// it.
bool run(const order& o, const char16_t* step, range_command command) {
    return o.editor.edit(o.v, step, [&](range_action& entry, const bookmark_range& range) {
        return command(o.v, o.editor, entry, range);
    });
}

attribute_bag attributes_of(const order& o) {
    attribute_bag all;
    set_attributes_from_value(o.parameter, all);
    return all;
}

// The one that the argument names; 0 for none.
int tag_of(const order& o) { return read_tags(o.argument).at(0); }

int span_state(const order& o) { return is_span_on(o.v, o.editor, read_tags(o.argument)) ? is_on : available; }
// Asks with the attributes of the parameter as well, where span_state asks for the tags alone. It
// belongs to apply-span, which sets those same attributes.
int exact_span_state(const order& o) {
    return is_span_on(o.v, o.editor, read_tags(o.argument), attributes_of(o)) ? is_on : available;
}

// A star stands for all span tags: format:remove-span:* takes all_span_tags(),
// format:remove-span:b only what is read from b. The state and the run of the command both come
// through here, so they speak of the same spans.
tag_list spans_to_remove(const order& o) { return o.argument == u"*" ? all_span_tags() : read_tags(o.argument); }

int list_state(const order& o) { return is_in_list(o.v, o.editor, tag_of(o)) ? is_on : available; }

bool toggle_list(const order& o) {
    constexpr int lists[] = {tag::ol, tag::ul, tag::dl, tag::dir, tag::menu};
    const int list = tag_of(o);
    // An argument that names some other element, as in format:toggle-list:p, is refused here,
    // before a step begins.
    if (std::find(std::begin(lists), std::end(lists), list) == std::end(lists)) return false;
    // Asked once, ahead of the step, since the name of the step and the branch inside it must
    // agree.
    const bool is_one = is_in_list(o.v, o.editor, list);
    return o.editor.edit(o.v, is_one ? u"remove list" : u"apply list",
                         [&](range_action& entry, const bookmark_range& range) {
                             // The parameter matters only when a list is applied; removing one
                             // ignores its attributes.
                             return is_one ? remove_list(o.v, o.editor, entry, range, list)
                                           : apply_list(o.v, o.editor, entry, range, list, attributes_of(o));
                         });
}

bool insert_markup(const order& o) {
    // Held in a local because the step refers to it until replace returns.
    const tool::string markup = o.parameter.to_string_utf8();
    return o.editor.replace(o.v, u"insert html", [&](range_action& entry, const bookmark_range& range) {
        return insert_html(o.v, o.editor, entry, range, bytes_of(markup));
    });
}

// Two independent answers in one number. Inside a pre that can't be toggled, the result is is_on |
// disabled; outside of one that could be made, it is 0.
int pre_state(const order& o) {
    const bool is_in_one = !o.editor.select_around(o.v, u"pre", true).is_empty();
    return (is_in_one ? is_on : available) | state_of(o, can_toggle_pre);
}

bool morph(const order& o) {
    const int tag = tag_of(o);
    // Without a tag the order counts as carried out: it returns true, and no step is begun.
    return !tag || o.editor.edit(o.v, u"morph blocks", [&](range_action& entry, const bookmark_range& range) {
        return morph_blocks(o.v, o.editor, entry, range, tag);
    });
}

int block_state(const order& o) {
    const std::optional<bool> wrapped = are_wrapped(o.v, o.editor, tag_of(o));
    // No answer from are_wrapped means disabled, and so does a selection of cells, whatever the
    // answer was. Only then do true and false become is_on and available.
    if (!wrapped || o.editor.kind(o.v) == selection_kind::cells) return disabled;
    return *wrapped ? is_on : available;
}

bool toggle_block(const order& o) {
    const int tag = tag_of(o);
    const std::optional<bool> wrapped = are_wrapped(o.v, o.editor, tag);
    // Needs a tag and an answer, else the result is false without a step. The answer is taken
    // before the change and picks both the name of the step and the function that runs in it.
    return tag && wrapped &&
           o.editor.edit(o.v, *wrapped ? u"reset block" : u"apply block",
                         [&](range_action& entry, const bookmark_range& range) {
                             return (*wrapped ? reset_block : apply_block)(o.v, o.editor, entry, range, tag);
                         });
}

bool pull(const order& o) {
    const tool::handle<element> span = find_span(o.v, o.editor, read_tags(o.argument));
    // Built for each call because it contains the argument: format:pull-element:b gives the step
    // "pull <b> element". The local keeps the characters alive while edit uses c_str().
    const tool::ustring step = tool::wformat("pull <%S> element", o.argument);
    return span && o.editor.edit(o.v, step.c_str(), [&](range_action& entry, const bookmark_range&) {
        return pull_element(o.v, entry, *span);
    });
}

// ---- The table. A name that ends with a colon has an argument. A command without a state is there whenever the text
// can be changed; others are known also when it can't.

struct row {
    // With a colon at its end it is compared as a beginning, otherwise as a whole.
    std::u16string_view name;
    // May be null. A query then leaves the data of the event as it came, and the return value
    // alone tells whether the command is there.
    int (*state)(const order&);
    // Must not be null, as handle_command calls it without a test.
    bool (*run)(const order&);
    bool needs_rich_text = false;
};

constexpr bool rich = true;

// Searched from the top, and the first row that fits wins, so no name with a colon may be the
// beginning of a later name. The lambdas capture nothing, which is what lets them become plain
// function pointers in a constexpr table.
constexpr row commands[] = {
    {u"edit:undo", [](const order& o) { return state_if(o.editor.history.can_undo()); },
     [](const order& o) { return o.editor.undo(o.v); }},
    {u"edit:redo", [](const order& o) { return state_if(o.editor.history.can_redo()); },
     [](const order& o) { return o.editor.redo(o.v); }},
    {u"edit:cut", [](const order& o) { return state_if(o.editor.is_range()); },
     [](const order& o) { return o.editor.cut(o.v); }},
    {u"edit:paste", [](const order& o) { return state_if(o.editor.can_paste()); },
     [](const order& o) { return o.editor.paste(o.v, false); }},
    {u"edit:paste-text", [](const order& o) { return state_if(o.editor.can_paste()); },
     [](const order& o) { return o.editor.paste(o.v, true); }},

    {u"edit:delete-prev", nullptr, [](const order& o) { return o.editor.delete_previous(o.v); }},
    {u"edit:delete-next", nullptr, [](const order& o) { return o.editor.delete_next(o.v); }},
    {u"edit:delete-word-prev", nullptr,
     [](const order& o) { return o.editor.delete_up_to(o.v, caret_move::previous, caret_move::word_start); }},
    {u"edit:delete-word-next", nullptr,
     [](const order& o) { return o.editor.delete_up_to(o.v, caret_move::next, caret_move::word_end); }},
    {u"edit:delete-line-start", nullptr,
     [](const order& o) { return o.editor.delete_up_to(o.v, caret_move::line_start, caret_move::line_start); }},
    {u"edit:delete-line-end", nullptr,
     [](const order& o) { return o.editor.delete_up_to(o.v, caret_move::line_end, caret_move::line_end); }},

    {u"edit:insert-text", nullptr, [](const order& o) { return o.editor.write(o.v, o.parameter.to_string()); }},
    {u"edit:insert-break", nullptr, [](const order& o) { return o.editor.begin_paragraph(o.v); }},

    {u"edit:insert-html", nullptr, insert_markup, rich},
    {u"edit:insert-soft-break", nullptr, [](const order& o) { return run(o, u"insert element", insert_soft_break); },
     rich},
    {u"edit:insert-block-break", nullptr, [](const order& o) { return run(o, u"split paragraph", insert_block_break); },
     rich},

    {u"format:toggle-span:", span_state,
     [](const order& o) { return toggle_span(o.v, o.editor, read_tags(o.argument), attributes_of(o)); }, rich},
    {u"format:apply-span:", exact_span_state,
     [](const order& o) { return tag_of(o) && set_span(o.v, o.editor, tag_of(o), attributes_of(o)); }, rich},
    {u"format:remove-span:",
     [](const order& o) { return state_if(o.editor.is_range() && find_span(o.v, o.editor, spans_to_remove(o))); },
     [](const order& o) { return remove_spans(o.v, o.editor, spans_to_remove(o)); }, rich},
    {u"format:pull-element:", [](const order& o) { return state_if(find_span(o.v, o.editor, read_tags(o.argument))); },
     pull, rich},

    {u"format:toggle-list:", list_state, toggle_list, rich},
    {u"format:toggle-pre", pre_state,
     [](const order& o) {
         // The state may carry the disabled bit too, so only is_on is looked at; without the mask,
         // a disabled state outside any pre would count as one to remove.
         const bool is_one = pre_state(o) & is_on;
         return run(o, is_one ? u"remove pre" : u"apply pre", is_one ? remove_pre : apply_pre);
     },
     rich},
    {u"format:indent", [](const order& o) { return state_of(o, can_indent); },
     [](const order& o) { return run(o, u"indent", indent); }, rich},
    {u"format:unindent", [](const order& o) { return state_of(o, can_unindent); },
     [](const order& o) { return run(o, u"unindent", unindent); }, rich},
    {u"format:morph-block:",
     [](const order& o) { return state_if(can_morph_blocks(o.v, o.editor, o.editor.ordered_range(), tag_of(o))); },
     morph, rich},
    {u"format:toggle-block:", block_state, toggle_block, rich},

    {u"edit:insert-table-row:", table_state, [](const order& o) { return insert_beside(o, u"insert row", insert_row); },
     rich},
    {u"edit:insert-table-column:", table_state,
     [](const order& o) { return insert_beside(o, u"insert column", insert_column); }, rich},
    {u"edit:delete-table-rows", table_state,
     [](const order& o) { return run_table_command(o, u"delete rows", delete_rows); }, rich},
    {u"edit:delete-table-columns", table_state,
     [](const order& o) { return run_table_command(o, u"delete cols", delete_columns); }, rich},
    {u"edit:merge-table-cells", [](const order& o) { return state_if(cells_of(o).has_many()); },
     [](const order& o) { return cells_of(o).has_many() && run_table_command(o, u"merge cells", merge_cells); }, rich},
    {u"edit:split-table-cells", [](const order& o) { return state_if(can_split_cells(cells_of(o))); },
     [](const order& o) { return run_table_command(o, u"split cells", split_cells); }, rich},
};

// With the argument that the command has.
const row* find_command(const tool::ustring& command, bool in_rich_text, tool::ustring& argument) {
    const std::u16string_view whole = command.to_slice();
    for (const row& r : commands) {
        const bool has_argument = r.name.ends_with(u':');
        // In plain text such a row is passed over as if it weren't there, and the command ends up
        // with the base class.
        if (r.needs_rich_text && !in_rich_text) continue;
        if (has_argument ? !whole.starts_with(r.name) : whole != r.name) continue;
        // From format:toggle-span:b comes b, and from format:toggle-span: an empty string. Rows
        // without a colon leave the caller's string alone.
        if (has_argument) argument = tool::ustring(whole.substr(whole.rfind(u':') + 1));
        return &r;
    }
    return nullptr;
}

}  // namespace

// Answers two kinds of event: an execute order runs the row, and anything else is a question about
// its state, answered in c.data.
bool htmlarea_ctl::handle_command(view& v, element& e, event_command& c) {
    if (c.is_sinking() || c.is_handled()) return false;
    // A command may change so much that others let go of this controller; the handle keeps it
    // alive until the call is over.
    const tool::handle<ctl> keep(this);
    tool::ustring argument;
    // Searched before the selection is touched, so that a command unknown here reaches the base
    // class with nothing changed.
    const row* found = find_command(c.command, is_rich_text(), argument);
    if (!found) return html_selection_ctl::handle_command(v, e, c);
    end_lost_selection(v, e);
    // A value of its own, since the answer to a query is written over c.data.
    const tool::value parameter = c.data;
    const order o{*this, v, argument, parameter};
    // The state isn't asked first. A run function can thus be reached while its state would say
    // disabled, and has to refuse by itself, as toggle_block and edit_table do.
    if (c.code() == event_command::execute) return is_editable() && found->run(o);
    if (!found->state) return is_editable();
    // The state is asked even when the text can't be changed, so is_on still shows there, with
    // disabled added. Otherwise available adds nothing, being 0.
    c.data = found->state(o) | (is_editable() ? available : disabled);
    return true;
}

}  // namespace html::behavior
