/*
 * Decides what becomes of dropped files, and whether dropped text moves or is copied.
 */
#include "controls/shared/dropped_files.h"

#include "dom/document.h"
#include "platform/exchange/clipboard_items.h"
#include "view/drag_and_drop.h"
#include "view/events/event_way.h"

namespace html::behavior {

bool page_takes_files(view& v, element& e, event_exchange& drop) {
    bool has_files = false;
    for (int i = 0; i < drop.exchanged->size(); ++i)
        has_files |= drop.exchanged->format_at(i) == clipboard::clipboard_format::file;
    if (!has_files) return false;
    // A copy goes round, so the drop keeps its own effect unless somebody handles it.
    event_exchange offered(drop);
    // Begins at the parent, as the element itself is the one asking.
    event_way(v, event_parent(e)).bubble(offered);
    if (offered.is_handled()) drop.effect = offered.effect;
    return offered.is_handled();
}

int choose_effect(const event_exchange& x) {
    const bool moves = x.from && !(x.key_modifiers & key_modifier::ctrl) && x.effect & drag_effect::move;
    return moves ? drag_effect::move : drag_effect::copy;
}

}  // namespace html::behavior
