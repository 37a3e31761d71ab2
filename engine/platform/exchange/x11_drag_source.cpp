#include "platform/exchange/x11_drag_source.h"

#include "foundation/dispatch.h"
#include "platform/wing/keys.h"
#include "platform/x11/input_source.h"
#include "platform/x11/platform.h"

namespace x11 {
namespace {

constexpr int protocol_version = 5;
constexpr int copy = 1, move = 2;

}  // namespace

drag_source::drag_source(platform& p) : platform_(p) {
    p.server->add_listener([this](XEvent& e) { return e.type == ClientMessage && handle(e.xclient); });
}

void drag_source::begin(window& w, tool::handle<wing::drag> drag) {
    const connection& c = *platform_.server;
    selection_owner& owner = platform_.selections().owner;
    const std::vector<unsigned long> formats = owner.targets(*drag->data);
    Window root, child;
    int ignored;
    unsigned mask = 0;
    x().XQueryPointer(c.display, c.root, &root, &child, &at_.x, &at_.y, &ignored, &ignored, &mask);
    const bool is_pressed = mask & (Button1Mask | Button2Mask | Button3Mask);  // else the user has let go already
    if (is_active() || !is_pressed || formats.empty() || !owner.take(c.atoms.XdndSelection, drag->data)) {
        drag->effect = 0;
        return;
    }
    c.set_property(owner.window(), c.atoms.XdndTypeList, XA_ATOM, {formats.data(), formats.size()});
    if (drag->allowed == (copy | move))
        c.set_property(owner.window(), c.atoms.XdndActionList, XA_ATOM,
                       {c.atoms.XdndActionCopy, c.atoms.XdndActionMove});
    else
        x().XDeleteProperty(c.display, owner.window(), c.atoms.XdndActionList);
    drag_ = std::move(drag);
    from_ = &w;
    phase_ = phase::dragging;
    effect_ = -1;
    show_effect(0);
    visit(find_target());
}

void drag_source::cancel() {
    if (phase_ == phase::idle) return;
    if (phase_ != phase::finishing) leave();
    finish(0);
}

// ---- What the user does

void drag_source::on_motion(const XIDeviceEvent& e) {
    if (phase_ != phase::dragging) return;
    at_ = {int(e.root_x), int(e.root_y)};
    time_ = e.time;
    visit(find_target());
}

void drag_source::on_button(const XIDeviceEvent& e) {
    constexpr int last_button = 3;  // those above it are wheels
    if (phase_ != phase::dragging || e.evtype != XI_ButtonRelease || e.detail > last_button) return;
    on_motion(e);
    if (phase_ != phase::dragging) return;
    phase_ = phase::dropping;
    release_mouse();
    if (!awaits_status_) let_go();
}

bool drag_source::on_key(const XIDeviceEvent& e) {
    if (phase_ == phase::idle || platform_.keyboard.key_of({.scan_code = e.detail}) != wing::keys::escape) return false;
    if (e.evtype == XI_KeyPress) cancel();
    return true;
}

// ---- Whom it is over

// From the desktop down to the first window that takes drops.
drag_source::target drag_source::find_target() {
    const connection& c = *platform_.server;
    const auto& a = c.atoms;
    Window at = c.root, below = none;
    for (int x_in_it, y_in_it;
         x().XTranslateCoordinates(c.display, c.root, at, at_.x, at_.y, &x_in_it, &y_in_it, &below) && below;) {
        at = below;
        target found{.id = at, .proxy = at};
        if (const auto proxy = c.get_property(at, a.XdndProxy, XA_WINDOW);
            !proxy.empty() && c.get_property(proxy[0], a.XdndProxy, XA_WINDOW) == proxy)
            found.proxy = proxy[0];
        found.own = platform_.find_window(found.proxy);
        const auto version = c.get_property(found.proxy, a.XdndAware, XA_ATOM);
        if (version.empty()) continue;
        found.version = std::min(int(version[0]), protocol_version);
        return found;
    }
    return {};
}

void drag_source::visit(const target& now) {
    const tool::handle<wing::drag> keep = drag_;  // pages are called, and may close the window
    const bool is_new = now.id != target_.id;
    if (is_new) {
        leave();
        target_ = now;
        const std::vector<unsigned long> formats = platform_.selections().owner.targets(*keep->data);
        if (tool::handle<window> own = target_.own.lock()) {
            platform_.drops.tell(*own, wing::exchange_step::enter, at_, keep->data.get());
        } else if (target_.id) {
            constexpr size_t told_at_once = 3;
            long first[told_at_once] = {};
            for (size_t i = 0; i < std::min(formats.size(), told_at_once); ++i) first[i] = long(formats[i]);
            send(platform_.server->atoms.XdndEnter,
                 {long(target_.version) << 24 | (formats.size() > told_at_once), first[0], first[1], first[2]});
        }
    }
    if (phase_ == phase::dragging && target_.id && !awaits_status_ && (is_new || at_ != told_at_)) tell_place();
}

void drag_source::tell_place() {
    told_at_ = at_;
    if (tool::handle<window> own = target_.own.lock()) {
        const wing::native_answer answer =
            platform_.drops.tell(*own, wing::exchange_step::over, at_, tool::handle(drag_->data).get());
        if (phase_ == phase::dragging) show_effect(answer.handled ? answer.answer : 0);
        return;
    }
    awaits_status_ = true;
    expect_answer(2000);
    send(platform_.server->atoms.XdndPosition,
         {0, long(at_.x) << 16 | long(at_.y), long(time_), long(wanted_action())});
}

void drag_source::leave() {
    if (tool::handle<window> own = target_.own.lock())
        platform_.drops.tell(*own, wing::exchange_step::leave, at_, nullptr);
    else if (target_.id)
        send(platform_.server->atoms.XdndLeave, {});
    target_ = {};
    awaits_status_ = false;
    answer_due_ = 0;
    if (phase_ == phase::dragging) show_effect(0);
}

// ---- The drop

void drag_source::let_go() {
    if (effect_ <= 0) return cancel();
    if (tool::handle<window> own = target_.own.lock()) {
        const tool::handle<wing::exchange_data> data = drag_->data;
        const wing::native_answer answer = platform_.drops.tell(*own, wing::exchange_step::drop, at_, data.get());
        target_ = {};
        return finish(answer.handled ? answer.answer : 0);
    }
    phase_ = phase::finishing;
    expect_answer(10'000);  // it fetches the data first
    send(platform_.server->atoms.XdndDrop, {0, long(time_)});
}

void drag_source::finish(int effect) {
    const tool::handle<wing::drag> ended = std::exchange(drag_, nullptr);
    phase_ = phase::idle;
    target_ = {};
    answer_due_ = 0;
    awaits_status_ = false;
    platform_.selections().owner.let_go(platform_.server->atoms.XdndSelection);
    release_mouse();
    cursor_ = nullptr;
    // Who doesn't know better copies, also what is only to be moved.
    if (ended) ended->effect = effect & ended->allowed ? effect & ended->allowed : effect ? ended->allowed : 0;
    platform_.server->touch();
}

// ---- Messages

void drag_source::send(Atom message, std::initializer_list<long> data) const {
    long all[5] = {long(platform_.selections().owner.window())};
    std::copy(data.begin(), data.end(), all + 1);
    platform_.server->send_message(target_.proxy, target_.id, message, {all[0], all[1], all[2], all[3], all[4]});
    platform_.server->touch();
}

bool drag_source::handle(const XClientMessageEvent& e) {
    const auto& a = platform_.server->atoms;
    if (e.message_type != a.XdndStatus && e.message_type != a.XdndFinished) return false;
    if (phase_ == phase::idle || Window(e.data.l[0]) != target_.id) return true;
    const tool::handle<wing::drag> keep = drag_;
    if (e.message_type == a.XdndFinished) {
        if (phase_ != phase::finishing) return true;
        const bool tells_effect = target_.version >= 5;
        finish(!tells_effect ? effect_ : e.data.l[1] & 1 ? answered_effect(Atom(e.data.l[2])) : 0);
        return true;
    }
    if (!std::exchange(awaits_status_, false)) return true;
    answer_due_ = 0;
    show_effect(e.data.l[1] & 1 ? answered_effect(Atom(e.data.l[4])) : 0);
    if (phase_ == phase::dropping)
        let_go();
    else if (told_at_ != at_)
        tell_place();
    return true;
}

int drag_source::answered_effect(Atom action) const {
    return action == platform_.server->atoms.XdndActionMove ? move : copy;
}

Atom drag_source::wanted_action() const {
    const auto& a = platform_.server->atoms;
    return drag_->allowed == move ? a.XdndActionMove : a.XdndActionCopy;
}

void drag_source::expect_answer(int milliseconds) { answer_due_ = tool::async::clock_ms() + milliseconds; }

void drag_source::check_answer(int64_t now) {
    if (!from_.get()) cancel();
    if (!answer_due_ || now < answer_due_) return;
    answer_due_ = 0;
    awaits_status_ = false;
    if (phase_ != phase::dragging) cancel();
}

void drag_source::release_mouse() {
    release_pointer(*platform_.server);
    platform_.server->touch();
}

// The grab has the cursor that the user sees wherever the mouse is.
void drag_source::show_effect(int effect) {
    if (effect == effect_) return;
    effect_ = effect;
    const tool::handle<window> w = from_.lock();
    if (!w) return;
    if (drag_->find_cursor) cursor_ = drag_->find_cursor(effect);
    grab_pointer(*platform_.server, w->id(), cursor_ ? static_cast<cursor&>(*cursor_).id : none, false,
                 {XI_ButtonPress, XI_ButtonRelease, XI_Motion});
    platform_.server->touch();
}

}  // namespace x11
