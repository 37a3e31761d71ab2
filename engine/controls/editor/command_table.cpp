// What menus, keys, buttons and scripts can order from an editor.
#include "controls/editor/rich_text_editor.h"
#include "dom/document_events.h"
#include "view/view.h"

namespace html::behavior {

namespace {

struct order {
    view& v;
    const tool::value& parameter;
};

constexpr int available = 0, disabled = command_state::disabled;

int state_if(bool is_possible) { return is_possible ? available : disabled; }

// A command without a state of its own is there whenever the text can be changed.
constexpr struct {
    const char16_t* name;
    int (*state)(htmlarea_ctl&, const order&);
    bool (*run)(htmlarea_ctl&, const order&);
} commands[] = {
    {u"edit:undo", [](htmlarea_ctl& e, const order&) { return state_if(e.history.can_undo()); },
     [](htmlarea_ctl& e, const order& o) { return e.history.undo(o.v); }},
    {u"edit:redo", [](htmlarea_ctl& e, const order&) { return state_if(e.history.can_redo()); },
     [](htmlarea_ctl& e, const order& o) { return e.history.redo(o.v); }},
    {u"edit:delete-prev", nullptr, [](htmlarea_ctl& e, const order& o) { return e.delete_previous(o.v); }},
    {u"edit:delete-next", nullptr, [](htmlarea_ctl& e, const order& o) { return e.delete_next(o.v); }},
    {u"edit:insert-text", nullptr,
     [](htmlarea_ctl& e, const order& o) { return e.write(o.v, o.parameter.to_string()); }},
};

}  // namespace

bool htmlarea_ctl::handle_command(view& v, element& e, event_command& c) {
    if (c.is_sinking() || c.is_handled()) return false;
    const tool::handle<ctl> keep(this);
    for (const auto& row : commands) {
        if (c.command != row.name) continue;
        const tool::value parameter = c.parameter;
        const order o{v, parameter};
        if (c.code() == event_command::execute) return is_editable() && row.run(*this, o);
        if (row.state) c.parameter = row.state(*this, o);
        return is_editable();
    }
    return html_selection_ctl::handle_command(v, e, c);
}

}  // namespace html::behavior
