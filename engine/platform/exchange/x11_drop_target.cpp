#include "platform/exchange/x11_drop_target.h"

#include "platform/x11/platform.h"

namespace x11 {
namespace {

constexpr int protocol_version = 5;

}  // namespace

drop_target::drop_target(platform& p) : platform_(p) {
    p.server->add_listener([this](XEvent& e) { return e.type == ClientMessage && handle(e.xclient); });
}

void drop_target::add(window& w) {
    const connection& c = *platform_.server;
    const auto& a = c.atoms;
    c.set_property(w.id(), a.XdndAware, XA_ATOM, {protocol_version});
    known_as_[w.id()] = &w;
    if (!w.host()) return;
    const Window top = c.find_top(w.host());
    if (!c.get_property(top, a.XdndAware, XA_ATOM).empty()) return;
    for (Window id : {top, w.id()}) c.set_property(id, a.XdndProxy, XA_WINDOW, {w.id()});
    c.set_property(top, a.XdndAware, XA_ATOM, {protocol_version});
    known_as_[top] = &w;
}

void drop_target::remove(window& w) {
    const auto& a = platform_.server->atoms;
    std::erase_if(known_as_, [&](const auto& known) {
        if (!(known.second == &w)) return false;
        for (Atom mark : {a.XdndAware, a.XdndProxy}) {
            if (known.first != w.id()) x().XDeleteProperty(platform_.server->display, known.first, mark);
        }
        return true;
    });
}

wing::native_answer drop_target::tell(window& w, wing::exchange_step step, gool::point on_screen,
                                      wing::exchange_data* data) {
    const gool::point at = on_screen - w.position();
    return wing::handle_native_event(w, wing::native::exchange{step, double(at.x), double(at.y), data});
}

// ---- Messages

bool drop_target::handle(const XClientMessageEvent& e) {
    const auto& a = platform_.server->atoms;
    const Atom kind = e.message_type;
    if (kind != a.XdndEnter && kind != a.XdndPosition && kind != a.XdndLeave && kind != a.XdndDrop) return false;
    if (kind == a.XdndEnter)
        enter(e);
    else if (Window(e.data.l[0]) != visit_.source)
        return true;  // it has left already
    else if (kind == a.XdndPosition)
        move(e);
    else if (kind == a.XdndDrop)
        drop(e);
    else
        leave();
    return true;
}

// It names up to three formats; more are in a list.
void drop_target::enter(const XClientMessageEvent& e) {
    leave();  // who was here before has gone without a word
    const connection& c = *platform_.server;
    const auto found = known_as_.find(e.window);
    if (found == known_as_.end() || !found->second.get()) return;
    const auto source = Window(e.data.l[0]);
    std::vector<unsigned long> formats;
    if (e.data.l[1] & 1) formats = c.get_property(source, c.atoms.XdndTypeList, XA_ATOM);
    if (formats.empty()) formats.assign(e.data.l + 2, e.data.l + 5);
    visit_ = {.source = source, .over = found->second};
    visit_.data = platform_.selections().offer(c.atoms.XdndSelection, {formats.data(), formats.size()});
}

void drop_target::move(const XClientMessageEvent& e) {
    const tool::handle<window> w = visit_.over.lock();
    const Window source = visit_.source;
    wing::native_answer answer;
    if (w) {
        const tool::handle<wing::exchange_data> data = visit_.data;
        visit_.at = {int(e.data.l[2] >> 16 & 0xFFFF), int(e.data.l[2] & 0xFFFF)};
        if (!std::exchange(visit_.has_entered, true)) tell(*w, wing::exchange_step::enter, visit_.at, data.get());
        answer = tell(*w, wing::exchange_step::over, visit_.at, data.get());
    }
    visit_.effect = answer.handled ? answer.answer : 0;
    constexpr long accepts = 1, wants_every_place = 2;
    platform_.server->send_message(
        source, source, platform_.server->atoms.XdndStatus,
        {long(e.window), (visit_.effect ? accepts : 0) | wants_every_place, 0, 0, long(action())});
    platform_.server->touch();
}

void drop_target::drop(const XClientMessageEvent& e) {
    const tool::handle<window> w = visit_.over.lock();
    const Window source = visit_.source;
    wing::native_answer answer;
    if (w) answer = tell(*w, wing::exchange_step::drop, visit_.at, tool::handle(visit_.data).get());
    visit_.effect = answer.handled ? answer.answer : 0;
    platform_.server->send_message(source, source, platform_.server->atoms.XdndFinished,
                                   {long(e.window), visit_.effect != 0, long(action())});
    platform_.server->touch();
    visit_ = {};
    if (w && answer.handled) w->focus();
}

void drop_target::leave() {
    const visit ended = std::exchange(visit_, {});
    const tool::handle<window> w = ended.over.lock();
    if (w && ended.has_entered) tell(*w, wing::exchange_step::leave, ended.at, nullptr);
}

Atom drop_target::action() const {
    const auto& a = platform_.server->atoms;
    constexpr int move = 2;
    return !visit_.effect ? none : visit_.effect == move ? a.XdndActionMove : a.XdndActionCopy;
}

}  // namespace x11
