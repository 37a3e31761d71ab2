/*
 * Asks the server several things at once, on the xcb connection beneath Xlib's. `begin` sends for
 * the RandR data; `ask` sends all its questions before it waits for an answer, so that they share
 * about one round trip instead of taking one each. The answers stay in the object, and the lookups
 * at the end read them there, as they were at the time of asking.
 */
#include "platform/x11/early_answers.h"

#include "platform/x11/connection.h"

#include <xcb/xcb.h>
#include <xcb/xcbext.h>

#include <cstdlib>
#include <cstring>

namespace x11 {
namespace {

struct xcb_functions : tool::library_functions {
    xcb_functions() : library_functions({"libX11-xcb.so.1", "libxcb.so.1"}) {}
    xcb_connection_t* (*XGetXCBConnection)(Display*) = find("XGetXCBConnection");
#define F FENLOW_LIBRARY_FUNCTION
    F(xcb_get_extension_data)
    F(xcb_get_property)
    F(xcb_get_property_reply)
    F(xcb_get_property_value)
    F(xcb_get_property_value_length)
    F(xcb_get_selection_owner)
    F(xcb_get_selection_owner_reply)
    F(xcb_get_setup)
    F(xcb_prefetch_extension_data)
    F(xcb_send_request)
    F(xcb_wait_for_reply)
#undef F
};

const xcb_functions& xcb() {
    static const xcb_functions bound;
    return bound;
}

// xcb hands out replies from malloc, so they have to go by free and not by delete.
template <class Answer>
using answer = std::unique_ptr<Answer, decltype([](Answer* a) { std::free(a); })>;

xcb_extension_t randr{"RANDR", 0};

// RandR has a library of its own, which would ask three times for itself before the first question.
struct monitors_question {
    static constexpr uint8_t number = 42;
    uint8_t extension, request;
    uint16_t length;
    uint32_t root;
    uint8_t only_active, unused[3];
};
// Laid out as it comes from the server: 24 bytes without padding, then output_count ids of 4 bytes
// each.
struct monitor_answer {
    uint32_t name;
    uint8_t is_primary, is_automatic;
    uint16_t output_count;
    int16_t x, y;
    uint16_t width, height;
    uint32_t width_mm, height_mm;
};

}  // namespace

std::unique_ptr<early_answers> early_answers::begin(Display* display) {
    if (!xcb().are_there()) return nullptr;
    xcb_connection_t* c = xcb().XGetXCBConnection(display);
    xcb().xcb_prefetch_extension_data(c, &randr);
    return std::unique_ptr<early_answers>(new early_answers(c));
}

int early_answers::randr_events() const {
    // Waits if the reply to the prefetch isn't in yet. The data stays xcb's, and isn't freed here.
    const xcb_query_extension_reply_t* found = xcb().xcb_get_extension_data(connection_, &randr);
    return found && found->present ? found->first_event : 0;
}

void early_answers::ask(const connection& server) {
    const auto& a = server.atoms;
    const auto root = xcb_window_t(server.root);
    std::vector<std::pair<Atom, xcb_get_property_cookie_t>> properties;
    // Any type is accepted here and noted with the items; property_of_root compares it later.
    for (Atom name : {a.NET_SUPPORTING_WM_CHECK, a.NET_SUPPORTED, a.NET_WORKAREA, a.NET_CURRENT_DESKTOP})
        properties.emplace_back(
            name, xcb().xcb_get_property(connection_, false, root, xcb_atom_t(name), AnyPropertyType, 0, 1 << 16));
    std::vector<std::pair<Atom, xcb_get_selection_owner_cookie_t>> owners;
    for (Atom selection : {a.NET_WM_CM_S0, a.WM_S0})
        owners.emplace_back(selection, xcb().xcb_get_selection_owner(connection_, xcb_atom_t(selection)));
    unsigned monitors = 0;
    if (server.randr_events) {
        monitors_question q{.root = root, .only_active = true};
        iovec parts[4] = {{}, {}, {&q, sizeof q}, {}};  // the first two are for the library
        // The 2 counts q and the empty part behind it, which xcb may use for padding.
        const xcb_protocol_request_t request{2, &randr, monitors_question::number, false};
        monitors = xcb().xcb_send_request(connection_, XCB_REQUEST_CHECKED, parts + 2, &request);
    }

    for (const auto& [name, question] : properties) {
        const answer<xcb_get_property_reply_t> r(xcb().xcb_get_property_reply(connection_, question, nullptr));
        // A failed question gets an entry too, of type none, so that it counts as asked.
        property& p = properties_[name] = {r ? Atom(r->type) : none, {}};
        if (!r || r->format != 32) continue;
        const auto* first = static_cast<const uint32_t*>(xcb().xcb_get_property_value(r.get()));
        // Unlike Xlib, xcb packs the items into 32 bits; this widens them to the longs that
        // get_property gives.
        p.items.assign(first, first + r->value_len);
    }
    for (const auto& [selection, question] : owners) {
        const answer<xcb_get_selection_owner_reply_t> r(
            xcb().xcb_get_selection_owner_reply(connection_, question, nullptr));
        owners_[selection] = r ? r->owner : none;
    }
    manager_ = owners_[a.WM_S0];
    if (monitors) read_monitors(monitors);
}

void early_answers::read_monitors(unsigned question) {
    const answer<char> r(static_cast<char*>(xcb().xcb_wait_for_reply(connection_, question, nullptr)));
    if (!r) return;
    constexpr size_t header = 32, count_at = 12;
    uint32_t count;
    std::memcpy(&count, r.get() + count_at, sizeof count);
    const char* at = r.get() + header;
    // Entries differ in length, so each is found from the one before. With two outputs, the first
    // takes 24 + 8 bytes, from 32 to 64, where the next begins. Only the first output of each is
    // kept.
    for (uint32_t i = 0; i < count; ++i) {
        monitor_answer m;
        std::memcpy(&m, at, sizeof m);
        at += sizeof m;
        uint32_t output = none;
        if (m.output_count) std::memcpy(&output, at, sizeof output);
        at += m.output_count * sizeof output;
        monitors_.push_back({m.name, bool(m.is_primary), gool::rect::at({m.x, m.y}, {m.width, m.height}),
                             gool::size{int(m.width_mm), int(m.height_mm)}, output});
    }
}

const std::vector<unsigned long>* early_answers::property_of_root(Atom name, Atom type) const {
    static const std::vector<unsigned long> nothing;
    const auto found = properties_.find(name);
    // Null means that nobody has asked; an empty list, that the property is missing, empty or of
    // another type.
    if (found == properties_.end()) return nullptr;
    return found->second.type == type ? &found->second.items : &nothing;
}

std::optional<Window> early_answers::selection_owner(Atom selection) const {
    const auto found = owners_.find(selection);
    // No value means not asked; none, that there is no owner or the question failed.
    return found == owners_.end() ? std::nullopt : std::optional(found->second);
}

// The numbers of a program's windows differ only in the bits that it may choose.
bool early_answers::is_of_manager(Window w) const {
    const Window own_bits = xcb().xcb_get_setup(connection_)->resource_id_mask;
    // With own bits of 0x1fffff and the manager's window 0x1400003, 0x1400abc differs only within
    // them and is the manager's, while 0x1600001 differs above them and isn't. Without a manager
    // the answer is false.
    return manager_ && !((manager_ ^ w) & ~own_bits);
}

}  // namespace x11
