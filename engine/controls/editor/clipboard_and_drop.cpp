// What goes between an editor and other programs, by the clipboard or by the mouse.
#include "controls/editor/commands/markup_paste.h"
#include "controls/editor/core/range_deletion.h"
#include "controls/editor/rich_text_editor.h"
#include "controls/shared/dropped_files.h"
#include "platform/exchange/html_clipboard.h"
#include "platform/exchange/own_copies.h"
#include "platform/exchange/system_clipboard.h"
#include "view/input/mouse.h"
#include "view/view.h"

namespace html::behavior {

using clipboard::clipboard_format;

// Plain text is taken by each editor; markup and pictures need rich text.
bool htmlarea_ctl::accepts(clipboard_format format) const {
    return format == clipboard_format::text ||
           (is_rich_text() && (format == clipboard_format::html || format == clipboard_format::image));
}

// ---- The clipboard

bool htmlarea_ctl::can_paste() const {
    bool is_there = false;
    // The callback returns false at the first format that fits, which ends the listing with
    // is_there set.
    if (is_editable()) clipboard::for_each_format([&](clipboard_format f) { return !(is_there = accepts(f)); });
    return is_there;
}

bool htmlarea_ctl::cut(view& v) {
    const range_action* before = history.current_history_entry();
    // Closes the running step, so that the deletion gets an entry of its own; the second call
    // closes that one. If the newest entry is still the former one, cut_ keeps no step, and a
    // later paste isn't taken for a move.
    history.end_step();
    // Copies before deleting: if the copy fails, the text stays.
    if (!is_editable() || !copy(v) || !delete_selected(v)) return false;
    history.end_step();
    range_action* step = history.current_history_entry();
    cut_ = {step == before ? nullptr : step, clipboard::last_own_copy()};
    return true;
}

// Holds as long as the cut is the newest entry and the editor is where that step ended. A further
// edit in between ends it.
bool htmlarea_ctl::was_cut_here() const {
    return cut_.step && history.current_history_entry() == cut_.step && cut_.step->is_where_it_ended(*this);
}

bool htmlarea_ctl::paste(view& v, bool only_text) {
    const tool::handle<clipboard::data> held = clipboard::get();
    const tool::handle<clipboard::text_item> text = held && only_text ? held->find_text() : nullptr;
    // As plain text, it goes the way of written text; without a text item nothing happens.
    if (!held || only_text) return text && write(v, text->text);
    return replace(v, u"insert html",
                   [&](range_action& entry, const bookmark_range& range) { return put_data(v, entry, range, *held); });
}

// The richest form that there is.
bool htmlarea_ctl::put_data(view& v, range_action& entry, const bookmark_range& range, clipboard::data& data) {
    using clipboard::html_item, clipboard::image_item;
    // Markup comes before a picture, and a picture before text. The first form found decides: if
    // inserting it fails, the next one isn't tried. The cut is handed along just while
    // was_cut_here() holds.
    if (const auto markup = clipboard::given_to(*v.root(), data.resolve_item(clipboard_format::html)))
        return paste_html(v, *this, entry, range, static_cast<const html_item&>(*markup),
                          was_cut_here() ? cut_ : cut_text());
    if (const auto picture = data.resolve_item(clipboard_format::image))
        return paste_image(v, *this, entry, range, *static_cast<const image_item&>(*picture).image);
    const tool::handle<clipboard::text_item> text = data.find_text();
    return text && put_text(v, entry, range, text->text);
}

// ---- Dragged out, and dropped

int htmlarea_ctl::drag_effects() const { return is_editable() ? int(drag_effect::either) : int(drag_effect::copy); }

void htmlarea_ctl::dragged_away(view& v) {
    // A move within the editor has already deleted its source in drop(), and deleting again would
    // take the selection that is there now. The exchange resets the mark for the next drag.
    if (!std::exchange(has_moved_within_, false)) delete_selected(v);
}

namespace {

// Where a place behind a deleted range is from then on.
bookmark find_after_deletion(const bookmark& place, const bookmark& end, const bookmark& seam, const element& root) {
    // In the same text node the distance to the end is kept: a place at 12 behind an end at 10,
    // with the seam at 4, becomes 6. Other places stay if their node is still under the root, or
    // else fall back to the seam.
    if (place.node == end.node && seam.node->is_text())
        return {seam.node.get(), seam.linear() + place.linear() - end.linear()};
    return place.is_inside(root) ? place : seam;
}

}  // namespace

bool htmlarea_ctl::drop(view& v, event_exchange& x, const bookmark& at) {
    // Dropping the selection onto itself changes nothing.
    if (is_dragged() && is_position_selected(v, at)) return false;
    x.effect = choose_effect(x);
    const bool moves = is_dragged() && x.effect == drag_effect::move;
    const bool is_done = edit(v, u"insert html", [&](range_action& entry, const bookmark_range& moved) {
        bookmark to = at;
        // Cells are emptied, not removed, so the place of the drop needs no correction.
        if (moves && kind(v) == selection_kind::cells) {
            empty_selected_cells(v, entry);
        } else if (moves) {
            // Must be compared before the deletion, while both places still refer to the old text.
            const bool is_behind = bookmark::compare(at, moved.end) >= 0;
            const bookmark seam = delete_range(v, *this, entry, moved.start, moved.end);
            if (is_behind) to = find_after_deletion(at, moved.end, seam, *root());
        }
        // Shares the entry with the deletion above, so a move is one step in the history.
        return put_data(v, entry, {to, to}, *x.exchanged);
    });
    has_moved_within_ = moves && is_done;
    if (is_done) v.set_focus(root_element(), focus_cause::mouse);
    return is_done;
}

bool htmlarea_ctl::handle_exchange(view& v, element& e, event& what) {
    auto* x = tool::as<event_exchange>(&what);
    if (!x || x->is_sinking() || x->is_handled() || !x->exchanged || !is_editable()) return false;
    // Keeps the editor's behavior alive until the event is done, even if handling it detaches the
    // behavior.
    const tool::handle<ctl> keep(this);
    auto place = [&] { return e.position_at(v, e.view_to_local(v, x->in_view)); };
    switch (x->code()) {
        case event_exchange::drag_accept:
            for (int i = 0; i < x->exchanged->size(); ++i) {
                // One usable format among those offered is enough.
                if (accepts(x->exchanged->format_at(i))) return true;
            }
            return false;
        case event_exchange::drag: {
            const bookmark at = place();
            // Over the dragged selection itself no drop caret is shown, as a drop there is
            // refused.
            set_drop_caret(v, is_dragged() && is_position_selected(v, at) ? bookmark() : at);
            x->effect = choose_effect(*x);
            return true;
        }
        case event_exchange::drop: {
            set_drop_caret(v, {});
            // Files are offered to the page before the editor inserts anything.
            if (page_takes_files(v, e, *x)) return true;
            const bookmark at = place();
            return at.is_inside(*root()) && drop(v, *x, at);
        }
        default: set_drop_caret(v, {}); return false;
    }
}

}  // namespace html::behavior
