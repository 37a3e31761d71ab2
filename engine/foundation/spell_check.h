// Spell checking, with the dictionaries that the system has.
#pragma once

#include "foundation/dictionary.h"

#include <functional>

namespace tool {

enum class SPELL_CORRECTIVE_ACTION { none, get_suggestions, replace, erase };

// Used on the thread of its window.
class spell_checker : public resource_x<spell_checker> {
public:
    // A range of UTF-16 units that is misspelt; with `replace`, what belongs there.
    using callback =
        std::function<void(SPELL_CORRECTIVE_ACTION, unsigned start, unsigned length, const ustring& replacement)>;

    // Whether all is well.
    virtual bool check(const ustring& text, const callback&) = 0;
    virtual array<ustring> suggest(const ustring& word) = 0;
};

class spell_checker_factory : public resource_x<spell_checker_factory> {
public:
    // For a language as "en-US", or "en" for the first English dictionary. Null when there is no dictionary.
    handle<spell_checker> get_checker(const ustring& language) {
        int known = checkers_.get_index(language);
        if (known >= 0) return checkers_.at(known).value;
        handle<spell_checker> made = create_checker(language);
        checkers_.set(language, made);
        return made;
    }

protected:
    virtual handle<spell_checker> create_checker(const ustring& language) = 0;

private:
    dictionary<ustring, handle<spell_checker>> checkers_;
};

// Null when the system has no dictionaries at all.
handle<spell_checker_factory> create_spell_checker_factory();

}  // namespace tool
