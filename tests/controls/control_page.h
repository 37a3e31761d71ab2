// A page with controls, for tests that use them and ask what they tell.
#pragma once

#include "tests/view/input/input_page.h"
#include "view/input/key_codes.h"

namespace tests {

// What controls tell, with the reasons: "press0 click0".
class notices final : public tool::resource_x<notices, html::ctl> {
public:
    tool::string name() const override { return "notices"; }
    // Only the bubbling pass is noted, so an event that passes this element on both ways is
    // written down once. Codes above change are dropped, except a followed link.
    bool handle_behavior_event(html::view&, html::element&, html::event_behavior& e) override {
        // These are looked up by the event's code, so their order has to be that of the codes, and
        // the check against change must come before the lookup.
        constexpr const char* names[] = {"click", "press", "change"};
        const bool is_link = e.code() == html::behavior_code::hyperlink_click;
        if (e.is_sinking() || (!is_link && e.code() > html::behavior_code::change)) return false;
        if (!heard_.empty()) heard_ += ' ';
        heard_ += (is_link ? "link" : names[e.code()]) + std::to_string(e.reason());
        return is_link;  // the page stays
    }
    // Reading empties the record, so a test hears only what came since it last asked.
    std::string heard() { return std::exchange(heard_, {}); }

private:
    std::string heard_;
};

class control_page : public input_page {
public:
    explicit control_page(const char* markup) : input_page(markup), notices_(new notices) {
        view->root()->attach_behavior(*view, notices_);
    }
    // The view is updated first, so what the update itself brings about is part of the answer.
    std::string notices_heard() { return view->update(), notices_->heard(); }
    // In view coordinates, as the mouse needs them. The selector has to match an element, since
    // the result is used unchecked.
    gool::point middle(const char16_t* selector) {
        html::element* e = find(selector);
        const gool::size size = e->layout().border_box().size();
        return e->position_in_view(*view) + gool::point{size.width / 2, size.height / 2};
    }
    void click(const char16_t* selector) {
        const gool::point at = middle(selector);
        mouse(mouse_code::move, at);
        input_page::click(at);
    }
    void click_at(gool::point at) { input_page::click(at); }
    // Adds the release to key(), for controls that act only when the key comes up.
    void type(int code, unsigned modifiers = 0) {
        key(code, modifiers);
        view->on_key(html::event_key::up, code, modifiers);
    }
    // Characters, and keys in braces, with the modifiers before them: "abc{Shift+ArrowLeft}{Ctrl+KeyZ}".
    void write(std::u16string_view keys) {
        while (!keys.empty()) {
            if (keys[0] == '{') {
                // For "{Tab}" the closing brace is at 4, so three characters are taken from 1 on.
                // Each opening brace needs its closing one, or the loop makes no progress.
                press(tool::utf8::from_wchars(keys.substr(1, keys.find('}') - 1)).c_str());
                keys.remove_prefix(keys.find('}') + 1);
            } else {
                // Takes a whole code point, so a surrogate pair arrives as one character.
                tool::wchars rest(keys);
                view->on_key(html::event_key::character, int(rest.pop_codepoint()), 0);
                keys = rest;
            }
        }
    }
    // "1 0 m" for checked, unchecked and mixed.
    std::string states(const char16_t* selector) {
        std::string all;
        // Mixed is asked first, so an element that is both mixed and checked gives 'm'.
        for (const auto& e : find(u"body")->select_all(selector))
            all += e->has_state(html::element_state::mixed)     ? 'm'
                   : e->has_state(html::element_state::checked) ? '1'
                                                                : '0';
        return all;
    }

private:
    void press(std::string_view name) {
        unsigned modifiers = 0;
        // "Shift+ArrowLeft" is cut at 5: "Shift" sets bit 1 and "ArrowLeft" stays as the key. Any
        // held name but Shift and Ctrl counts as 0x100.
        for (size_t plus; (plus = name.find('+')) != name.npos; name.remove_prefix(plus + 1)) {
            const std::string_view held = name.substr(0, plus);
            modifiers |= held == "Shift" ? 1 : held == "Ctrl" ? 0x40 : 0x100;
        }
        type(html::key_code_of_name(name), modifiers);
    }

    const tool::handle<notices> notices_;
};

}  // namespace tests
