// Marks what is misspelt in an editor, once the writer pauses, and prepares its context menu.
#include "layout/text/spelling.h"

#include "controls/editor/commands/table_editing.h"
#include "controls/editor/rich_text_editor.h"
#include "controls/shared/corrections.h"
#include "foundation/spell_check.h"
#include "view/view.h"

namespace html::behavior {

bool htmlarea_ctl::is_spell_checked() const { return is_editable() && wants_spelling(*root_element(), true); }

void htmlarea_ctl::check_spelling_soon() {
    constexpr int pause_ms = 400;
    if (root_element() && is_spell_checked()) root_element()->set_timer(pause_ms, spelling_timer);
}

void htmlarea_ctl::check_spelling_now(view& v) {
    const tool::handle<tool::spell_checker> checker =
        is_spell_checked() ? find_spell_checker(v, *root_element()) : nullptr;
    if (!checker) return;
    check_spelling(v, *root_element(), [&](tool::wchars text, const std::function<void(int, int)>& wrong) {
        checker->check(text, [&](tool::SPELL_CORRECTIVE_ACTION, unsigned start, unsigned length, const tool::ustring&) {
            wrong(int(start), int(length));
        });
    });
}

namespace {

// What the menu offers for the word at the caret stands in a part of its own, which styles show only if there is any.
void fill_menu(view& v, selection_model& selection, element& menu) {
    static const int has_misspells = attr::id_of_name("has-misspells");
    tool::handle<element> words = menu.select_first(u".suggestions");
    if (words) words->clear(&v);
    menu.remove_attribute(has_misspells, &v);
    if (!words) {
        words = new_menu_part(tag::div, u"suggestions");
        menu.insert_child(0, words, &v);
    }
    if (offer_corrections(v, selection, *words)) menu.set_attribute(has_misspells, {}, &v);
}

}  // namespace

void htmlarea_ctl::prepare_menu(view& v, event_behavior& setup) {
    element& menu = *setup.source();
    place_menu_at_caret(v, *this, setup);
    if (is_spell_checked()) fill_menu(v, *this, menu);
    const bool is_in_table = is_editable() && !find_edited_cells(v, *this, *root()).is_none();
    element* tables = menu.select_first(u"li.table-operations");
    if (tables && is_in_table)
        tables->clear_state(&v, element_state::disabled);
    else if (tables)
        tables->set_state(&v, element_state::disabled);
}

}  // namespace html::behavior
