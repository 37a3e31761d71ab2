// A page that the user works on, for tests that ask who hears of it.
#pragma once

#include "foundation/text_convert.h"
#include "tests/layout/laid_out_page.h"
#include "view/events/behavior.h"
#include "view/input/keyboard.h"

#include <functional>

namespace tests {

using html::mouse_code;

// Writes the events that it wants into a journal, as "click#id", and takes some of them.
class listener final : public tool::resource_x<listener, html::ctl> {
public:
    // The spaces at both ends let whole names be found: " click " does not occur in " dblclick ".
    // The journal is kept by reference and must outlive the listener.
    listener(std::string& journal, std::u16string wanted) : journal_(journal), wanted_(u" " + wanted + u" ") {}
    tool::string name() const override { return "listener"; }

    bool hears_popups() const override { return true; }
    bool handle_mouse(html::view&, html::element& e, html::event_mouse& what) override { return hear(e, what); }
    bool handle_key(html::view&, html::element& e, html::event_key& what) override { return hear(e, what); }
    bool handle_focus(html::view&, html::element& e, html::event_focus& what) override { return hear(e, what); }
    bool handle_gesture(html::view&, html::element& e, html::event_gesture& what) override { return hear(e, what); }
    bool handle_behavior_event(html::view&, html::element& e, html::event_behavior& what) override {
        return hear(e, what);
    }
    bool handle_exchange(html::view&, html::element& e, html::event& what) override { return hear(e, what); }
    // Goes by the command and not by the event's name, so a test listens for "edit:redo" itself.
    bool handle_command(html::view&, html::element& e, html::event_command& what) override {
        return hear(e, what, what.command);
    }
    // Noted whatever names were wanted, so a listener for u"" still shows that its element was
    // pressed.
    bool on_method_call(html::view&, html::element& e, html::method_call&) override { return note(u"press", e), true; }

    bool is_focusable(html::element&) override { return takes_text; }
    bool accepts_text_input(html::view&, html::element&) override { return takes_text; }
    // A fixed place within the element. The tests expect it moved by the element's own position:
    // with a margin of 10 it becomes {13, 11, 14, 21}.
    bool get_caret_rect(html::view&, html::element&, gool::rect& caret) override {
        caret = {3, 1, 4, 11};
        return takes_text;
    }

    bool takes_text = false;
    std::function<bool(html::event&)> answer;  // whether it takes the event

private:
    bool hear(const html::element& e, html::event& what, const tool::ustring& name) {
        // An event on its way down to its target is passed over, so that an element notes it once,
        // on the way up.
        if (what.is_sinking() || wanted_.find(u" " + std::u16string(name.c_str()) + u" ") == std::u16string::npos)
            return false;
        note(name, e);
        // The event is in the journal before the answer is asked for, so those that are not taken
        // show there too. Without an answer nothing is taken.
        return answer && answer(what);
    }
    bool hear(const html::element& e, html::event& what) { return hear(e, what, what.name()); }
    void note(const tool::ustring& name, const html::element& e) {
        if (!journal_.empty()) journal_ += ' ';
        journal_ += tool::utf8::from_wchars(name).c_str();
        journal_ += '#';
        // An element without an id leaves nothing after the sign, which is why the document's own
        // events read "keydown#".
        journal_ += tool::utf8::from_wchars(e.get_attribute(html::attr::id)).c_str();
    }

    std::string& journal_;
    const std::u16string wanted_;
};

class input_page : public laid_out_page {
public:
    using laid_out_page::laid_out_page;

    // Without a selector, on the document itself.
    listener& listen(std::u16string events, const char16_t* selector = nullptr) {
        html::element* e = selector ? find(selector) : view->root();
        // The local handle ends with this call, so the returned reference relies on the element to
        // hold the behavior.
        tool::handle<listener> added = new listener(journal_, std::move(events));
        e->attach_behavior(*view, added);
        return *added;
    }
    // What was heard since the last call.
    std::string heard() { return std::exchange(journal_, {}); }

    // For a wheel event, the buttons argument carries the distances instead.
    bool mouse(int code, gool::point at, unsigned buttons = 0) { return view->on_mouse(code, buttons, 0, at); }
    void click(gool::point at, unsigned button = 1) {
        mouse(mouse_code::down, at, button);
        mouse(mouse_code::up, at, button);
    }
    // Sends the press alone; a test that needs a release or a character sends it itself.
    bool key(int code, unsigned modifiers = 0) { return view->on_key(html::event_key::down, code, modifiers); }

private:
    std::string journal_;
};

}  // namespace tests
