// A page with a list, for tests that choose from it.
#pragma once

#include "foundation/text_convert.h"
#include "tests/controls/control_page.h"

#include <sstream>
#include <thread>

namespace tests {

class list_page : public control_page {
public:
    using control_page::control_page;

    // "Down Shift+End b": keys by their names, letters as they are typed. "Pause" waits until they begin anew.
    void press(const std::string& keys) {
        std::istringstream all(keys);
        for (std::string key; all >> key;) {
            if (key == "Pause") {
                std::this_thread::sleep_for(std::chrono::milliseconds(1050));
                continue;
            }
            unsigned modifiers = 0;
            const std::pair<std::string_view, unsigned> held[] = {{"Shift+", 1}, {"Ctrl+", 0x40}, {"Alt+", 0x100}};
            for (auto [name, bit] : held) {
                if (key.starts_with(name)) key.erase(0, name.size()), modifiers |= bit;
            }
            const bool is_arrow = key == "Up" || key == "Down" || key == "Left" || key == "Right";
            const std::string name = (key.size() == 1 ? "Key" : is_arrow ? "Arrow" : "") + key;
            const bool is_typed = key.size() == 1 && !modifiers;
            if (is_typed) view->on_key(html::event_key::character, key[0], 0);
            if (!is_typed) type(html::key_code_of_name(name.c_str()), modifiers | num_lock);
            view->update();
        }
    }

    // The texts of the options: ">" before the current one, "+" before those that are checked, "~" when it is only a
    // part of what they hold.
    std::string options(const char16_t* selector = u"option") {
        std::string all;
        for (const auto& e : view->root()->select_all(selector)) {
            const html::element_state now = e->stored_state();
            if (!all.empty()) all += ' ';
            if (now.has(html::element_state::current)) all += '>';
            if (now.has(html::element_state::checked)) all += '+';
            if (now.has(html::element_state::mixed)) all += '~';
            const html::element* caption = e->first_element();
            all += tool::utf8::from_wchars((caption ? caption : e.get())->get_text_content()).c_str();
        }
        return all;
    }
    std::string value(const char16_t* selector) {
        tool::value v;
        find(selector)->get_value(view.get(), v);
        return v.to_string_utf8().c_str();
    }

private:
    static constexpr unsigned num_lock = 0x1000;  // which concerns nobody
};

}  // namespace tests
