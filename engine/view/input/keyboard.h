// The keys of one view, and the text that an input method makes of them.
#pragma once

#include "platform/wing/window_events.h"
#include "view/events/event_records.h"
#include "view/input/hot_keys.h"

#include <functional>
#include <optional>

namespace html {

// What a field does with a word that it hears of by "compositionupdate": shows it, or has it as its text. Nothing, once
// a listener has ended it. One that people leave as it stands is done, and the page knows it already.
enum class composed_word { none, goes_on, is_done, is_left };

// A part of its view.
class keyboard_input {
public:
    explicit keyboard_input(view& v) : view_(v) {}

    // A press, a release or a character, by the commands of event_key. What no element takes, presses the buttons and
    // access keys of the page, or moves the focus.
    bool take(int command, int key, unsigned modifiers, int platform_key = -1, char32_t character = 0);

    // The page gives this key to one of its elements. Fields leave it alone then.
    bool is_shortcut(const event_key&) const;

    // Offered every key before the page hears of it; takes it by true.
    std::function<bool(const event_key&)> first_listener;
    html::hot_keys hot_keys;

    // ---- composition.cpp. The text so far with its cursor (unset: none), or the text that has come of it. It belongs
    // to the field where it began.
    bool compose(int event_code, const tool::ustring& text = {}, int cursor = gool::unset_int,
                 wing::text_part converted = {});
    composed_word word() const { return word_; }
    wing::text_part converted() const { return converted_; }  // of that text: people are choosing signs for it
    // People go on elsewhere, or give a command: first, what is being composed becomes text, and the page hears of it.
    void end_composition();
    // The same, once the window's method has forgotten it.
    void leave_word();
    bool write(element& field, const tool::ustring&);  // as a word that is done
    // Its field goes, or has got another text: there is nothing left of it.
    void drop_composition(bool field_stays);
    std::optional<gool::rect> caret_rect() const;  // of the focused field, in the view

private:
    bool compose(int event_code, const tool::ustring& text, int cursor, wing::text_part converted, composed_word);
    element* find_target(element*) const;
    bool press_accelerator(int key, unsigned modifiers);  // accelerators.cpp

    view& view_;
    bool is_composing_ = false;
    composed_word word_ = composed_word::none;
    tool::weak_handle<element> composing_in_;
    tool::ustring composed_;
    wing::text_part converted_;
    // The character that comes with the key is swallowed.
    bool is_alt_key_handled_ = false, is_key_refused_ = false;
};

}  // namespace html
