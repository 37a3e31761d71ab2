// Marks what is misspelt in a field, once the writer pauses.
#include "layout/text/spelling.h"

#include "controls/text_input/text_input.h"
#include "dom/text_marks.h"
#include "foundation/spell_check.h"
#include "platform/application.h"
#include "platform/system_services.h"
#include "view/view.h"

namespace html::behavior {

bool text_input::is_spell_checked() const {
    tool::ustring wanted;
    const bool says = element_->resolve_attribute(attr::spellcheck, wanted);
    if (!is_multiline()) return says && tool::value(wanted).to_bool();
    return !says || (wanted != u"disable" && wanted != u"no" && wanted != u"false");
}

void text_input::check_spelling_soon() {
    constexpr int pause_ms = 400;
    if (element_ && is_spell_checked()) element_->set_timer(pause_ms, spelling_timer);
}

// A word that grows is looked at when it is done, unless it was wrong already.
void text_input::check_spelling_after(char32_t typed) {
    marked_text wrong;
    if (!tool::uchar::is_letter_or_digit(typed) || find_marked_text(caret, "misspell", wrong)) check_spelling_soon();
}

void text_input::check_spelling_now(view& v) {
    tool::ustring language = element_->lang();
    if (language.is_empty()) language = platform::system().user_language();
    const tool::handle<tool::spell_checker> checker = v.application().get_spell_checker(language);
    if (!checker) return;
    check_spelling(v, *element_, [&](tool::wchars text, const std::function<void(int, int)>& wrong) {
        checker->check(tool::ustring(text), [&](tool::SPELL_CORRECTIVE_ACTION, unsigned start, unsigned length,
                                                const tool::ustring&) { wrong(int(start), int(length)); });
    });
}

}  // namespace html::behavior
