/*
 * Puts the corrections for a misspelt word into a context menu. offer_corrections finds the word
 * by its mark, asks the checker for the root element's language, and inserts one item for each
 * suggestion; is_correction later knows such an item by its class. The class given here and the
 * one tested there have to stay the same.
 */
#include "controls/shared/corrections.h"

#include "controls/shared/control_codes.h"
#include "dom/text_marks.h"
#include "foundation/flag_text.h"
#include "foundation/spell_check.h"
#include "foundation/system_environment.h"
#include "layout/text/caret_geometry.h"
#include "platform/application.h"
#include "view/view.h"

namespace html::behavior {

bool wants_spelling(const element& e, bool otherwise) {
    tool::ustring wanted;
    // "disable" is ruled out by itself, and without the attribute the caller's answer holds.
    return e.resolve_attribute(attr::spellcheck, wanted) ? tool::says_yes(wanted) && wanted != u"disable" : otherwise;
}

tool::handle<tool::spell_checker> find_spell_checker(view& v, const element& e) {
    const tool::ustring language = e.lang();
    return v.application().get_spell_checker(language.is_empty() ? tool::get_user_locale() : language);
}

tool::handle<element> new_menu_part(int tag, const tool::ustring& class_name) {
    tool::handle<element> part = new element(tag);
    part->written_by.is_built_in = true;
    part->set_attribute(attr::class_, class_name);
    return part;
}

bool offer_corrections(view& v, selection_model& selection, element& menu) {
    marked_text word;
    if (selection.is_range() || !find_marked_text(selection.caret, "misspell", word)) return false;
    const tool::handle<tool::spell_checker> checker = find_spell_checker(v, *selection.root_element());
    const tool::array<tool::ustring> better = checker ? checker->suggest(word.text) : tool::array<tool::ustring>();
    for (int i = 0; i < better.size(); ++i) {
        const tool::handle<element> item = new_menu_part(tag::li, u"replacement");
        item->append_child(new text(better[i]));
        // Inserting at i keeps the checker's order, ahead of what the menu holds: after 3
        // suggestions, its former first item is at index 3.
        menu.insert_child(i, item, &v);
    }
    // The caret goes to the end of the word and the anchor to its start.
    return !better.is_empty() && selection.select(v, word.end, word.start);
}

bool is_correction(const event_behavior& what) {
    return what.code() == behavior_code::item_chosen && what.target && what.target->has_class(u"replacement");
}

void place_menu_at_caret(view& v, const selection_model& selection, event_behavior& setup) {
    const gool::rect place = get_caret_rect(v, selection.caret);
    // A place that is set already stays, and a caret without a box gives none.
    if (setup.data.get_item(u"x").is_defined() || place.is_empty()) return;
    const gool::pointf corner = v.pixels_to_dips(float(place.right), float(place.bottom));
    setup.data.set_item(u"x", double(corner.x));
    setup.data.set_item(u"y", double(corner.y));
}

}  // namespace html::behavior
