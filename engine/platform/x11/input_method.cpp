#include "platform/x11/input_method.h"

#include "foundation/dispatch.h"
#include "platform/wing/library_state.h"
#include "platform/x11/windows.h"

namespace x11 {

void input_method::set_composer(std::unique_ptr<composer> c) {
    complete();  // the one before may have ended in the middle of a word
    composer_ = std::move(c);
    resets_ = 0;
    for (waiting_key& k : waiting_) k.answered = true;  // go_on delivers them: one may be on its way right now
    if (composer_ && window_.get() && wants_text_) composer_->focus(true);
}

// ---- Keys

void input_method::offer(wing::window& w, const key_stroke& k) {
    follow_focus(&w);
    const bool asks = composer_ && wants_text_;
    if (!asks && waiting_.empty()) return keyboard_.deliver(w, k);
    const int id = ++last_id_;
    waiting_.push_back({&w, k, id, !asks});
    if (asks) composer_->process(keyboard_.symbol_of(k), k, [this, id](bool taken) { answered(id, taken); });
}

void input_method::answered(int id, bool taken) {
    for (waiting_key& k : waiting_) {
        if (k.id == id) k.answered = true, k.taken = taken;
    }
    deliver_answered();
}

void input_method::deliver_answered() {
    while (!waiting_.empty() && waiting_.front().answered && !wing::is_closing_due()) {
        const waiting_key k = waiting_.front();
        waiting_.pop_front();
        if (k.stroke.down) last_asked_ = tool::async::clock_ms(), has_moved_ = false;
        flush();
        tool::handle<wing::window> w = k.window.lock();
        if (!w) w = wing::library_state::instance().focused.lock();  // it has closed meanwhile
        if (w && !k.taken) keyboard_.deliver(*w, k.stroke);
    }
}

void input_method::go_on() {
    if (composer_ && !has_composer()) {
        for (waiting_key& k : waiting_) k.answered = true;
    }
    deliver_answered();
    if (waiting_.empty()) flush();  // the user has chosen with the mouse
}

void input_method::catch_up() {
    constexpr int most_ms = 1000;
    const auto has_answered = [this] { return waiting_.empty() || waiting_.front().answered; };
    if (composer_ && !has_answered()) composer_->wait(has_answered, most_ms);
    const bool is_in_time = has_answered();
    if (!is_in_time) {
        is_composing_ ? complete() : forget_word();  // what it still makes of them would come elsewhere
        for (waiting_key& k : waiting_) k.answered = true;
        deliver_answered();
    }
    if (waiting_.empty()) flush();
    // The composer may have begun a word that it doesn't show, as pinyin does after Tab.
    if (is_in_time && !is_composing_ && wants_text_) forget_word();
}

// ---- Text

// What the composer says without a new key is about the last one, or about the word that it was to forget. Where people
// have gone on since, it's for nobody: the next field may be a stranger's. Who writes without keys, as by voice, takes
// longer.
bool input_method::is_late() const {
    constexpr int most_ms = 1000;
    const auto is_press = [](const waiting_key& k) { return k.stroke.down; };
    return resets_ || !wants_text_ ||
           (has_moved_ && !is_composing_ && std::ranges::none_of(waiting_, is_press) &&
            tool::async::clock_ms() - last_asked_ < most_ms);
}

void input_method::commit(const tool::ustring& text) {
    if (is_late()) return;
    result_ += text;
    has_result_ = true;
}

void input_method::show(const tool::ustring& text, int cursor, wing::text_part converted) {
    if (is_late() || (text.is_empty() && shown_.is_empty())) return;
    given_up_ = std::exchange(shown_, text);
    cursor_ = cursor >= 0 && cursor <= text.length() ? cursor : -1;
    converted_ = converted;
    has_change_ = true;
}

void input_method::forward(const key_stroke& k) {
    if (!k.down || !is_late()) forwarded_.push_back(k);
}

void input_method::flush() {
    if (has_result_ || has_change_) tell();
    tool::handle<wing::window> w = window_.lock();
    for (const key_stroke& k : std::exchange(forwarded_, {})) {
        if (w) keyboard_.deliver(*w, k);
    }
}

void input_method::tell() {
    using enum wing::composition_step;
    if (std::exchange(has_result_, false)) {
        if (!std::exchange(is_composing_, false)) send(started, {}, -1);
        send(committed, std::exchange(result_, {}), -1);
    }
    if (!std::exchange(has_change_, false)) return;
    if (!shown_.is_empty()) {
        if (!is_composing_) send(started, {}, -1);
        is_composing_ = true;
        send(changed, shown_, cursor_);
    } else if (std::exchange(is_composing_, false)) {
        if (has_keys()) return send(ended, {}, -1);
        // People have gone on to another program, and the composer knew it before us.
        forget_word();
        send(ended, std::exchange(given_up_, {}), -1);
    }
}

void input_method::send(wing::composition_step step, const tool::ustring& text, int cursor) {
    tool::handle<wing::window> w = window_.lock();
    if (!w) return;
    wing::native_event e = wing::native::composition{
        .step = step, .text = text.is_empty() ? nullptr : text.c_str(), .cursor = cursor, .converted = converted_};
    wing::handle_native_event(*w, e);
    const gool::rect& caret = std::get<wing::native::composition>(e).caret;
    if (!caret.is_empty() && composer_) composer_->place(caret.translated(w->position()));
}

// What is being composed becomes text. Whoever hears of it may lead people on: what they type next belongs there.
void input_method::complete() {
    if (is_composing_ && (has_result_ || has_change_)) tell();
    has_moved_ = true;
    if (!std::exchange(is_composing_, false)) return;
    const tool::ustring word = std::exchange(shown_, {});
    forget_word();
    send(wing::composition_step::ended, word, -1);
}

// Some hand over the word that they are to forget.
void input_method::forget_word() {
    if (!has_composer()) return;
    ++resets_;
    last_asked_ = tool::async::clock_ms();
    has_moved_ = true;
    composer_->reset([this] { --resets_; });
}

bool input_method::has_keys() const {
    const tool::handle<wing::window> w = window_.lock();
    const connection* server = connection::current();
    if (!w || !server) return false;
    Window focused = none;
    int unused = 0;
    x().XGetInputFocus(server->display, &focused, &unused);
    return focused == PointerRoot || focused == static_cast<window&>(*w).id();
}

void input_method::follow_focus(wing::window* w) {
    if (window_ == w) return;
    complete();
    window_ = w;
    wants_text_ = !w || static_cast<window*>(w)->takes_text;
    if (composer_) composer_->focus(w && wants_text_);
}

void input_method::set_caret(wing::window& w, const gool::rect* caret) {
    static_cast<window&>(w).takes_text = caret;
    if (window_ != &w) return;
    complete();
    if (wants_text_ != bool(caret)) {
        wants_text_ = caret;
        if (composer_) composer_->focus(wants_text_);
    }
    if (caret && !caret->is_empty() && composer_) composer_->place(caret->translated(w.position()));
}

}  // namespace x11
