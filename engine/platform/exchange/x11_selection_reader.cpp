/*
 * Fetches the content of an X11 selection from the program that owns it. A request names a
 * property on an unmapped window of our own; the owner writes its answer there and sends a
 * SelectionNotify, and long data follows piece by piece in the same property. While wait_until()
 * pumps events, handle() turns them into flags, and take() then empties the property. The flags
 * and property_ describe a single request, so one has to end before the next begins.
 */
#include "platform/exchange/x11_selection_reader.h"

#include "foundation/dispatch.h"

#include <poll.h>

namespace x11 {
namespace {

constexpr int owner_patience = 2000;  // ms
constexpr int most_bytes = 1 << 30;

}  // namespace

selection_reader::selection_reader(connection& c, selection_owner& owner) : connection_(c), owner_(owner) {
    XSetWindowAttributes wanted{};
    // SelectionNotify comes without any mask, but the pieces of long data are announced by
    // PropertyNotify, which needs this one.
    wanted.event_mask = PropertyChangeMask;
    window_ = x().XCreateWindow(c.display, c.root, -1, -1, 1, 1, 0, 0, InputOnly, nullptr, CWEventMask, &wanted);
}

selection_reader::~selection_reader() {
    if (!connection_.is_lost) x().XDestroyWindow(connection_.display, window_);
}

tool::array<tool::byte> selection_reader::read(Atom selection, Atom target, Time time) {
    property answer = ask(selection, target, time);
    // A refusal or a timeout leaves the format at 0, and so ends as empty data here.
    if (answer.type != connection_.atoms.INCR)
        return answer.format == 8 ? std::move(answer.data) : decltype(answer.data)();
    // Piece after piece, each when we have taken the one before it. The last one is empty.
    tool::array<tool::byte> all;
    for (;;) {
        if (!wait_until([this] { return has_news_; })) break;
        // Reading deletes the property, and that is the sign for the owner to write the next
        // piece.
        const property piece = take();
        if (piece.data.is_empty()) return property_ = none, std::move(all);
        // The sum never exceeds most_bytes, so the difference can't become negative.
        if (piece.data.size() > most_bytes - all.size()) break;
        all.push_range(piece.data);
    }
    // What has come so far is dropped. With property_ at none, handle() deletes the pieces that
    // still arrive.
    property_ = none;
    return {};
}

std::vector<unsigned long> selection_reader::read_targets(Atom selection) {
    const property answer = ask(selection, connection_.atoms.TARGETS, CurrentTime);
    if (answer.format != 32) return {};
    const auto* first = reinterpret_cast<const unsigned long*>(answer.data.data());
    // The atoms lie there as longs: where a long has 8 bytes, 80 bytes are 10 atoms.
    return {first, first + size_t(answer.data.size()) / sizeof *first};
}

// Each request has a property of its own, so that an answer that comes late isn't taken for that to the next one.
selection_reader::property selection_reader::ask(Atom selection, Atom target, Time time) {
    static constexpr const char* names[] = {"FENLOW_DATA_0", "FENLOW_DATA_1", "FENLOW_DATA_2", "FENLOW_DATA_3"};
    // The fifth request gets the first name again.
    property_ = connection_.atom(names[asked_++ % std::size(names)]);
    target_ = target;
    is_answered_ = is_refused_ = has_news_ = false;
    x().XConvertSelection(connection_.display, selection, target, property_, window_, time);
    property answer;
    if (wait_until([this] { return is_answered_; }) && !is_refused_) answer = take();
    // Long data goes on arriving in this property, so read() still needs it.
    if (answer.type != connection_.atoms.INCR) property_ = none;
    return answer;
}

selection_reader::property selection_reader::take() {
    // The first write was announced before the answer came. If that news stayed, read() would look
    // for a piece too early, and take the missing property for the empty last piece.
    has_news_ = false;
    property p;
    unsigned long count = 0, left = 0;
    unsigned char* data = nullptr;
    // The length counts units of 4 bytes, hence the division. The property is deleted when nothing
    // of it is left over.
    x().XGetWindowProperty(connection_.display, window_, property_, 0, most_bytes / 4, true, AnyPropertyType, &p.type,
                           &p.format, &count, &left, &data);
    // Xlib hands over 32 bits as a long each.
    const size_t item_size = p.format == 32 ? sizeof(long) : size_t(p.format) / 8;
    if (data) p.data.push_range({data, count * item_size});
    if (data) x().XFree(data);
    return p;
}

bool selection_reader::handle(XEvent& e) {
    if (e.xany.window != window_) return false;
    if (e.type == SelectionNotify) {
        const Atom property = e.xselection.property;
        if (e.xselection.target != target_ || (property && property != property_)) return true;
        is_answered_ = true;
        is_refused_ = !property;
    } else if (e.type == PropertyNotify && e.xproperty.state == PropertyNewValue) {
        // Who sends what nobody waits for any more is told that it has arrived, and comes to an end.
        if (e.xproperty.atom == property_)
            has_news_ = true;
        else
            x().XDeleteProperty(connection_.display, window_, e.xproperty.atom);
    }
    return true;
}

// The time counts from the last step.
template <class Condition>
bool selection_reader::wait_until(Condition&& condition) {
    Display* const display = connection_.display;
    static constexpr auto is_ours = [](Display*, XEvent* e, XPointer self) -> int {
        auto* reader = reinterpret_cast<selection_reader*>(self);
        return e->xany.window == reader->window_ || reader->owner_.concerns(*e);
    };
    const int64_t end = tool::async::clock_ms() + owner_patience;
    for (;;) {
        XEvent e;
        while (!connection_.is_lost && x().XCheckIfEvent(display, &e, is_ours, reinterpret_cast<XPointer>(this))) {
            if (!owner_.handle(e)) handle(e);
        }
        connection_.touch();  // events for others may have come, too
        // Looked at before the clock, so that an answer which came at the last moment still
        // counts.
        if (condition()) return true;
        const int64_t left = end - tool::async::clock_ms();
        if (left <= 0 || connection_.is_lost) return false;
        // Waits for new bytes from the server. Events for others that stay in Xlib's queue don't
        // end this wait.
        pollfd server{ConnectionNumber(display), POLLIN, 0};
        poll(&server, 1, int(left));
    }
}

}  // namespace x11
