#include "platform/exchange/x11_selection_owner.h"

#include "foundation/dispatch.h"
#include "platform/exchange/x11_formats.h"

#include <algorithm>

namespace x11 {
namespace {

constexpr int piece_size = 1 << 18;          // what every server takes in one request
constexpr int64_t reader_patience = 30'000;  // ms after which a reader has forgotten us

}  // namespace

selection_owner::selection_owner(connection& c) : connection_(c) {
    XSetWindowAttributes wanted{};
    wanted.event_mask = PropertyChangeMask;
    window_ = x().XCreateWindow(c.display, c.root, -1, -1, 1, 1, 0, 0, InputOnly, nullptr, CWEventMask, &wanted);
}

selection_owner::~selection_owner() {
    if (!connection_.is_lost) x().XDestroyWindow(connection_.display, window_);
}

bool selection_owner::take(Atom selection, tool::handle<wing::exchange_data> data) {
    Display* const display = connection_.display;
    const Time now = server_time();
    x().XSetSelectionOwner(display, selection, window_, now);
    if (x().XGetSelectionOwner(display, selection) != window_) return false;
    owned_[selection] = {std::move(data), now};
    connection_.touch();
    return true;
}

void selection_owner::let_go(Atom selection) {
    const auto owned = owned_.find(selection);
    if (owned == owned_.end()) return;
    x().XSetSelectionOwner(connection_.display, selection, none, owned->second.since);
    owned_.erase(owned);
    connection_.touch();
}

wing::exchange_data* selection_owner::data_of(Atom selection) const {
    const auto owned = owned_.find(selection);
    return owned == owned_.end() ? nullptr : owned->second.data.get();
}

std::vector<unsigned long> selection_owner::targets(wing::exchange_data& data) const {
    std::vector<unsigned long> all;
    for (const data_format& f : data_formats) {
        if (f.is_offered && data.has(f.kind)) all.push_back(connection_.atom(f.name));
    }
    return all;
}

// The server tells it with every change of a property.
Time selection_owner::server_time() {
    Display* const display = connection_.display;
    const Atom property = connection_.atoms.TIMESTAMP;
    x().XChangeProperty(display, window_, property, XA_INTEGER, 32, PropModeReplace, nullptr, 0);
    x().XSync(display, false);
    Time now = CurrentTime;
    XEvent e;
    while (x().XCheckTypedWindowEvent(display, window_, PropertyNotify, &e)) now = e.xproperty.time;
    return now;
}

bool selection_owner::concerns(const XEvent& e) const {
    if (e.type == SelectionRequest || e.type == SelectionClear) return e.xany.window == window_;
    return e.type == PropertyNotify && std::ranges::count(deliveries_, e.xproperty.window, &delivery::reader);
}

bool selection_owner::handle(XEvent& e) {
    if (!concerns(e)) return false;
    if (e.type == PropertyNotify)
        return e.xproperty.state == PropertyDelete && send_next_piece(e.xproperty.window, e.xproperty.atom);
    if (e.type == SelectionRequest) return answer(e.xselectionrequest), true;
    const auto owned = owned_.find(e.xselectionclear.selection);
    if (owned != owned_.end() && owned->second.since <= e.xselectionclear.time) owned_.erase(owned);
    return true;
}

// ---- Answers

void selection_owner::answer(const XSelectionRequestEvent& request) {
    drop_stuck_deliveries();
    const Atom property = request.property ? request.property : request.target;
    const auto owned = owned_.find(request.selection);
    XEvent reply{};
    reply.xselection = {.type = SelectionNotify,
                        .requestor = request.requestor,
                        .selection = request.selection,
                        .target = request.target,
                        .time = request.time};
    if (owned != owned_.end() && write(owned->second, request.target, request.requestor, property))
        reply.xselection.property = property;
    x().XSendEvent(connection_.display, request.requestor, false, 0, &reply);
    connection_.touch();
}

bool selection_owner::write(const ownership& owned, Atom target, Window reader, Atom property) {
    const auto& a = connection_.atoms;
    if (target == a.MULTIPLE) return write_several(owned, reader, property);
    if (target == a.TIMESTAMP) return connection_.set_property(reader, property, XA_INTEGER, {owned.since}), true;
    if (target == a.TARGETS) {
        std::vector<unsigned long> all = targets(*owned.data);
        all.insert(all.end(), {a.TARGETS, a.TIMESTAMP, a.MULTIPLE});
        connection_.set_property(reader, property, XA_ATOM, {all.data(), all.size()});
        return true;
    }
    for (const data_format& f : data_formats) {
        if (!f.is_offered || !owned.data->has(f.kind) || connection_.atom(f.name) != target) continue;
        write_bytes(reader, property, target, encode(f, owned.data->get(f.kind)));
        return true;
    }
    return false;
}

// The property has pairs: a target, and the property for its data. Those that we don't have are marked.
bool selection_owner::write_several(const ownership& owned, Window reader, Atom property) {
    const auto& a = connection_.atoms;
    std::vector<unsigned long> pairs = connection_.get_property(reader, property, a.ATOM_PAIR);
    for (size_t i = 0; i + 1 < pairs.size(); i += 2) {
        if (pairs[i] == a.MULTIPLE || !write(owned, pairs[i], reader, pairs[i + 1])) pairs[i + 1] = none;
    }
    connection_.set_property(reader, property, a.ATOM_PAIR, {pairs.data(), pairs.size()});
    return !pairs.empty();
}

void selection_owner::write_bytes(Window reader, Atom property, Atom type, tool::array<tool::byte> data) {
    Display* const display = connection_.display;
    if (data.size() <= piece_size) {
        x().XChangeProperty(display, reader, property, type, 8, PropModeReplace, data.data(), data.size());
        return;
    }
    watch(reader, true);
    connection_.set_property(reader, property, connection_.atoms.INCR, {(unsigned long)data.size()});
    deliveries_.push_back({reader, property, type, std::move(data), 0, tool::async::clock_ms()});
}

// Whether we hear of its properties. It may be a window whose size we follow.
void selection_owner::watch(Window reader, bool on) {
    XWindowAttributes its{};
    if (!x().XGetWindowAttributes(connection_.display, reader, &its)) return;
    const long others = its.your_event_mask & ~PropertyChangeMask;
    x().XSelectInput(connection_.display, reader, on ? others | PropertyChangeMask : others);
}

// The last one is empty.
bool selection_owner::send_next_piece(Window reader, Atom property) {
    const auto d = std::ranges::find_if(
        deliveries_, [&](const delivery& one) { return one.reader == reader && one.property == property; });
    if (d == deliveries_.end()) return false;
    const int size = std::min(piece_size, d->data.size() - d->sent);
    x().XChangeProperty(connection_.display, reader, property, d->type, 8, PropModeReplace, d->data.data() + d->sent,
                        size);
    connection_.touch();
    d->sent += size;
    d->last_step = tool::async::clock_ms();
    if (size) return true;
    deliveries_.erase(d);
    if (!std::ranges::count(deliveries_, reader, &delivery::reader)) watch(reader, false);
    return true;
}

void selection_owner::drop_stuck_deliveries() {
    const int64_t oldest = tool::async::clock_ms() - reader_patience;
    std::erase_if(deliveries_, [oldest](const delivery& d) { return d.last_step < oldest; });
}

}  // namespace x11
