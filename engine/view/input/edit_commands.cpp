#include "view/input/edit_commands.h"

#include "view/events/event_records.h"
#include "view/input/key_codes.h"

namespace html {

namespace {

enum class with { ctrl_alone, ctrl, ctrl_shift, shift, alt_alone, meta, anything };

bool are_held(unsigned modifiers, with wanted) {
    const bool ctrl = modifiers & key_modifier::ctrl, shift = modifiers & key_modifier::shift;
    switch (wanted) {
        case with::ctrl_alone:
            return ctrl && !(modifiers & (key_modifier::shift | key_modifier::left_alt | key_modifier::meta));
        case with::ctrl: return ctrl;
        case with::ctrl_shift: return ctrl && shift;
        case with::shift: return shift;
        case with::alt_alone: return modifiers == key_modifier::left_alt;
        case with::meta: return modifiers & key_modifier::meta;
        case with::anything: return true;
    }
    return false;
}

// Of each key, the first row that fits.
constexpr struct {
    int key;
    with modifiers;
    const char16_t* command;
} bindings[] = {
    {'A', with::ctrl_alone, u"edit:selectall"},
    {'C', with::ctrl_alone, u"edit:copy"},
    {'V', with::ctrl_shift, u"edit:paste-text"},
    {'V', with::ctrl_alone, u"edit:paste"},
    {'X', with::ctrl_alone, u"edit:cut"},
    {'Y', with::ctrl_alone, u"edit:redo"},
    {'Z', with::ctrl_shift, u"edit:redo"},
    {'Z', with::ctrl_alone, u"edit:undo"},
    {key::backspace, with::ctrl, u"edit:delete-word-prev"},
    {key::backspace, with::alt_alone, u"edit:delete-word-prev"},
    {key::backspace, with::meta, u"edit:delete-line-start"},
    {key::backspace, with::anything, u"edit:delete-prev"},
    {key::insert, with::shift, u"edit:paste"},
    {key::insert, with::ctrl_alone, u"edit:copy"},
    {key::del, with::shift, u"edit:cut"},
    {key::del, with::ctrl_alone, u"edit:delete-word-next"},
    {key::del, with::alt_alone, u"edit:delete-word-next"},
    {key::del, with::meta, u"edit:delete-line-end"},
    {key::del, with::anything, u"edit:delete-next"},
};

}  // namespace

bool changes_text(const tool::ustring& command) {
    const std::u16string_view name = command.to_slice();
    return name.starts_with(u"edit:delete") || name.starts_with(u"edit:cut") || name.starts_with(u"edit:paste");
}

const char16_t* find_edit_command(int key, unsigned modifiers) {
    for (const auto& binding : bindings) {
        if (binding.key == key && are_held(modifiers, binding.modifiers)) return binding.command;
    }
    return nullptr;
}

}  // namespace html
