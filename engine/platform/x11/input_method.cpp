#include "platform/x11/input_method.h"

#include "foundation/dispatch.h"
#include "platform/wing/library_state.h"

namespace x11 {
namespace {

constexpr int patience = 1000;  // ms, after which a key goes on without an answer

}  // namespace

void input_method::set_composer(std::unique_ptr<composer> c) {
    composer_ = std::move(c);
    for (waiting_key& k : waiting_) k.answered = true;
    deliver_answered();
    if (composer_ && window_.get() && wants_text_) composer_->focus(true);
}

// ---- Keys

void input_method::offer(wing::window& w, const key_stroke& k) {
    follow_focus(&w);
    const bool asks = composer_ && wants_text_;
    if (!asks && waiting_.empty()) return keyboard_.deliver(w, k);
    const int id = ++last_id_;
    waiting_.push_back({&w, k, tool::async::clock_ms() + patience, id, !asks});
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
        flush();
        tool::handle<wing::window> w = k.window.lock();
        if (!w) w = wing::library_state::instance().focused.lock();  // it has closed meanwhile
        if (w && !k.taken) keyboard_.deliver(*w, k.stroke);
    }
}

void input_method::check_answer(int64_t now) {
    for (waiting_key& k : waiting_) k.answered = k.answered || k.due <= now;
    deliver_answered();
    if (waiting_.empty()) flush();  // the user has chosen with the mouse
}

// ---- Text

void input_method::commit(const tool::ustring& text) {
    result_ += text;
    has_result_ = true;
}

void input_method::show(const tool::ustring& text, int cursor) {
    if (text.is_empty() && shown_.is_empty()) return;
    shown_ = text;
    cursor_ = cursor >= 0 && cursor <= text.length() ? cursor : -1;
    has_change_ = true;
}

void input_method::forward(const key_stroke& k) { forwarded_.push_back(k); }

void input_method::flush() {
    if (has_result_ || has_change_) tell();
    tool::handle<wing::window> w = window_.lock();
    for (const key_stroke& k : std::exchange(forwarded_, {})) {
        if (w) keyboard_.deliver(*w, k);
    }
}

void input_method::tell() {
    using enum wing::composition_step;
    const bool begins = !is_composing_;
    if (begins) send(started, {}, -1);
    if (std::exchange(has_result_, false)) {
        send(committed, std::exchange(result_, {}), -1);
        is_composing_ = false;
    }
    if (!std::exchange(has_change_, false)) return;
    if (!shown_.is_empty()) {
        is_composing_ = true;
        send(changed, shown_, cursor_);
    } else if (std::exchange(is_composing_, false)) {
        send(ended, {}, -1);
    }
}

void input_method::send(wing::composition_step step, const tool::ustring& text, int cursor) {
    tool::handle<wing::window> w = window_.lock();
    if (!w) return;
    const bool has_text = step == wing::composition_step::changed || step == wing::composition_step::committed;
    wing::native_event e = wing::native::composition{step, has_text ? text.c_str() : nullptr, cursor};
    wing::handle_native_event(*w, e);
    const gool::rect& caret = std::get<wing::native::composition>(e).caret;
    if (!caret.is_empty() && composer_) composer_->place(caret.translated(w->position()));
}

// What is being composed becomes text.
void input_method::complete() {
    flush();
    if (!std::exchange(is_composing_, false)) return;
    send(wing::composition_step::committed, std::exchange(shown_, {}), -1);
    if (composer_) composer_->reset();
}

void input_method::follow_focus(wing::window* w) {
    if (window_ == w) return;
    if (window_.get()) complete();
    window_ = w;
    wants_text_ = true;
    if (composer_) composer_->focus(w);
}

void input_method::set_caret(wing::window& w, const gool::rect* caret) {
    if (window_ != &w) return;
    if (wants_text_ != bool(caret)) {
        if (!caret) complete();
        wants_text_ = caret;
        if (composer_) composer_->focus(wants_text_);
    }
    if (caret && !caret->is_empty() && composer_) composer_->place(caret->translated(w.position()));
}

}  // namespace x11
