// Text that is dragged out of a field, and dropped into one.
#include "controls/shared/dropped_files.h"
#include "controls/text_input/character_filter.h"
#include "controls/text_input/text_input.h"
#include "platform/exchange/clipboard_items.h"
#include "view/input/mouse.h"
#include "view/view.h"

namespace html::behavior {

// What has been moved somewhere else goes.
void text_input::drag_selection(view& v) {
    // drop() may be called for this very field while start() runs, so the object is held to the
    // end, and element_ is asked again afterwards.
    const tool::handle<ctl> keep(this);
    const tool::handle<clipboard::data> data = new clipboard::data;
    data->add_item(new clipboard::text_item(tool::ustring(selected())));
    // First what is offered, and after start() what came of it: only a move deletes the text here.
    int effect = is_editable() ? int(drag_effect::either) : int(drag_effect::copy);
    pressed_ = pressed::none;
    // Becomes true in drop() when the text lands in this same field. The old selection is gone by
    // then, and deleting once more would take what is selected now.
    has_moved_within_ = false;
    v.release_capture(*element_);
    if (v.mouse().drags.start(*element_, *data, effect) && effect == drag_effect::move && !has_moved_within_ &&
        element_)
        delete_selection(v);
}

// Whoever it comes from keeps what the field doesn't take.
bool text_input::drop(view& v, event_exchange& x, const bookmark& at) {
    const tool::handle<clipboard::text_item> dropped = x.exchanged->find_text();
    const bool is_own = x.from == element_;
    if (!dropped || (is_own && at.is_between(anchor, caret))) return false;
    // Kept as a number, since the removal below shifts it: with 1 to 3 selected in "abcdef", a
    // drop at 5 becomes 3, still before the "f".
    int place = position(at);
    x.effect = choose_effect(x);
    if (is_own && x.effect == drag_effect::move) {
        const int length = selection_end() - selection_start();
        if (place >= selection_end()) place -= length;
        has_moved_within_ = delete_selection(v);
    }
    if (!element_ || !select_range(v, place, place)) return false;
    // Taken after the removal, so that the difference counts only what was inserted. Where text
    // from elsewhere was taken in part, the effect becomes copy, and its source keeps it.
    const int before = int(text().length());
    insert_from_outside(v, dropped->text);
    const int taken = element_ ? int(text().length()) - before : 0;
    if (taken <= 0) return has_moved_within_ && element_ && walk_history(v, true);
    if (has_moved_within_)
        history_.link_last_two();
    else if (taken < with_pasted_lines(dropped->text, is_multiline()).length())
        x.effect = drag_effect::copy;
    v.set_focus(element_, focus_cause::mouse);
    return true;
}

bool text_input::handle_exchange(view& v, element& e, event& what) {
    auto* x = tool::as<event_exchange>(&what);
    if (!x || x->is_sinking() || x->is_handled() || !x->exchanged || !is_editable()) return false;
    const tool::handle<ctl> keep(this);
    switch (x->code()) {
        case event_exchange::drag_accept:
            for (int i = 0; i < x->exchanged->size(); ++i) {
                if (x->exchanged->format_at(i) == clipboard::clipboard_format::text) return true;
            }
            return false;
        case event_exchange::drag: {
            const bookmark at = e.position_at(v, e.view_to_local(v, x->in_view));
            // No caret shows over the dragged selection, as drop() refuses that place.
            const bool is_over_itself = x->from == &e && at.is_between(anchor, caret);
            set_drop_caret(v, is_over_itself ? bookmark() : place(position(at)));
            x->effect = choose_effect(*x);
            return true;
        }
        case event_exchange::drop:
            // The caret goes first, whether the page takes the drop as files or the field takes it
            // as text.
            set_drop_caret(v, {});
            if (page_takes_files(v, e, *x)) return true;
            return drop(v, *x, e.position_at(v, e.view_to_local(v, x->in_view)));
        default: set_drop_caret(v, {}); return false;
    }
}

}  // namespace html::behavior
