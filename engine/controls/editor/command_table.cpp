// What menus, keys, buttons and scripts can order from an editor.
#include "controls/editor/commands/paragraph_breaks.h"
#include "controls/editor/commands/table_editing.h"
#include "controls/editor/rich_text_editor.h"
#include "dom/document_events.h"
#include "view/view.h"

namespace html::behavior {

namespace {

struct order {
    htmlarea_ctl& editor;
    view& v;
    const tool::ustring& argument;  // behind the colon of the command
    const tool::value& parameter;
};

constexpr int available = 0, disabled = command_state::disabled;

int state_if(bool is_possible) { return is_possible ? available : disabled; }

// ---- Tables

cell_selection cells_of(const order& o) { return find_edited_cells(o.v, o.editor, *o.editor.root()); }

int table_state(const order& o) { return state_if(o.editor.is_editable() && !cells_of(o).is_none()); }

template <class Command>
bool edit_table(const order& o, const char16_t* step, Command&& command) {
    const cell_selection cells = cells_of(o);
    return !cells.is_none() && o.editor.edit(o.v, step, [&](range_action& entry, const bookmark_range&) {
        // Its cells may be others by then.
        entry.caret = o.editor.caret, entry.anchor = o.editor.anchor;
        return command(entry, cells);
    });
}

bool run_table_command(const order& o, const char16_t* step,
                       bool (*command)(view&, range_action&, const cell_selection&)) {
    return edit_table(o, step,
                      [&](range_action& entry, const cell_selection& cells) { return command(o.v, entry, cells); });
}

bool insert_beside(const order& o, const char16_t* step,
                   bool (*command)(view&, range_action&, const cell_selection&, bool after)) {
    return edit_table(o, step, [&](range_action& entry, const cell_selection& cells) {
        return command(o.v, entry, cells, o.argument == u"after");
    });
}

// ---- The table. A name that ends with a colon has an argument. A command without a state is there whenever the text
// can be changed; others are known also when it can't.

struct row {
    std::u16string_view name;
    int (*state)(const order&);
    bool (*run)(const order&);
};

constexpr row commands[] = {
    {u"edit:undo", [](const order& o) { return state_if(o.editor.history.can_undo()); },
     [](const order& o) { return o.editor.undo(o.v); }},
    {u"edit:redo", [](const order& o) { return state_if(o.editor.history.can_redo()); },
     [](const order& o) { return o.editor.redo(o.v); }},
    {u"edit:cut", [](const order& o) { return state_if(o.editor.is_editable() && o.editor.is_range()); },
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

    {u"edit:insert-table-row:", table_state,
     [](const order& o) { return insert_beside(o, u"insert row", insert_row); }},
    {u"edit:insert-table-column:", table_state,
     [](const order& o) { return insert_beside(o, u"insert column", insert_column); }},
    {u"edit:delete-table-rows", table_state,
     [](const order& o) { return run_table_command(o, u"delete rows", delete_rows); }},
    {u"edit:delete-table-columns", table_state,
     [](const order& o) { return run_table_command(o, u"delete cols", delete_columns); }},
    {u"edit:merge-table-cells",
     [](const order& o) { return state_if(o.editor.is_editable() && cells_of(o).has_many()); },
     [](const order& o) { return cells_of(o).has_many() && run_table_command(o, u"merge cells", merge_cells); }},
    {u"edit:split-table-cells",
     [](const order& o) { return state_if(o.editor.is_editable() && can_split_cells(cells_of(o))); },
     [](const order& o) { return run_table_command(o, u"split cells", split_cells); }},
};

// With the argument that the command has.
const row* find_command(const tool::ustring& command, tool::ustring& argument) {
    const std::u16string_view whole = command.to_slice();
    for (const row& r : commands) {
        const bool has_argument = r.name.ends_with(u':');
        if (has_argument ? !whole.starts_with(r.name) : whole != r.name) continue;
        if (has_argument) argument = tool::ustring(whole.substr(whole.rfind(u':') + 1));
        return &r;
    }
    return nullptr;
}

}  // namespace

bool htmlarea_ctl::handle_command(view& v, element& e, event_command& c) {
    if (c.is_sinking() || c.is_handled()) return false;
    const tool::handle<ctl> keep(this);
    tool::ustring argument;
    const row* found = find_command(c.command, argument);
    if (!found) return html_selection_ctl::handle_command(v, e, c);
    const tool::value parameter = c.parameter;
    const order o{*this, v, argument, parameter};
    if (c.code() == event_command::execute) return is_editable() && found->run(o);
    if (!found->state) return is_editable();
    c.parameter = found->state(o);
    return true;
}

}  // namespace html::behavior
