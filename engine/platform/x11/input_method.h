// Text that is composed from several keys, as in Chinese, Japanese and Korean.
#pragma once

#include "foundation/weak_handle.h"
#include "platform/x11/keyboard.h"

#include <deque>

namespace x11 {

// The program of the desktop that composes. It answers later, through the input method.
class composer {
public:
    virtual ~composer() = default;
    virtual void focus(bool) = 0;
    virtual void process(KeySym, const key_stroke&, std::function<void(bool taken)>) = 0;  // answers in any case
    virtual void place(const gool::rect& caret_on_screen) = 0;
    // It forgets its word. What it still says of that has come when it calls back.
    virtual void reset(std::function<void()> done) = 0;
    virtual void wait(const std::function<bool()>& until, int most_ms) = 0;  // for its answers
    virtual bool has_ended() const = 0;
    virtual bool is_silent() const = 0;  // it has left keys without an answer for long
};

// Each key first goes to the composer, and waits for its answer; they are delivered in the order in which they were
// hit. A word belongs to the field where it began: when people go on elsewhere, it becomes text there, and the composer
// has no say in it any more.
class input_method {
public:
    explicit input_method(keyboard& k) : keyboard_(k) {}

    void set_composer(std::unique_ptr<composer>);
    bool has_composer() const { return composer_ && !composer_->has_ended(); }
    bool has_silent_composer() const { return composer_ && composer_->is_silent(); }

    void offer(wing::window&, const key_stroke&);
    void follow_focus(wing::window*);  // null when none of ours has it
    wing::window* focused() const { return window_.get(); }
    // The caret of another field, in the client area, or of another place in the same one; null when no text is wanted.
    void set_caret(wing::window&, const gool::rect*);

    // ---- From the composer. Of what one key causes, results come first.
    void commit(const tool::ustring&);
    void show(const tool::ustring& text, int cursor, wing::text_part converted = {});
    void forward(const key_stroke&);  // a key that it doesn't want after all
    void flush();

    // Keys that nobody is asked about any more, and what people have chosen with the mouse.
    void go_on();
    // Keys have been hit before the mouse was pressed: what they write comes first, wherever that leads. Where nobody
    // says in time what that is, it's their letters.
    void catch_up();
    int64_t answer_due() const { return !waiting_.empty() && waiting_.front().answered; }

private:
    struct waiting_key {
        tool::weak_handle<wing::window> window;
        key_stroke stroke;
        int id;
        bool answered = false, taken = false;
    };

    void answered(int id, bool taken);
    void deliver_answered();
    bool is_late() const;
    void tell();
    void send(wing::composition_step, const tool::ustring&, int cursor);
    void complete();
    void forget_word();
    bool has_keys() const;  // the window, for the server

    keyboard& keyboard_;
    std::unique_ptr<composer> composer_;
    std::deque<waiting_key> waiting_;
    int last_id_ = 0;

    tool::weak_handle<wing::window> window_;  // that has the focus
    bool wants_text_ = true;
    tool::ustring result_, shown_, given_up_;  // shown: what is being composed; given up: what was before that
    bool has_result_ = false, has_change_ = false, is_composing_ = false;
    int cursor_ = -1;
    wing::text_part converted_;
    int resets_ = 0;          // until the last one is done, what the composer says is about a word that has ended
    int64_t last_asked_ = 0;  // when it had a key, or was to forget its word
    bool has_moved_ = false;  // people have, since then
    std::vector<key_stroke> forwarded_;
};

}  // namespace x11
