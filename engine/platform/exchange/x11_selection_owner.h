// Gives data to other X11 programs. Who has some becomes the owner of a "selection", and is asked for it, one format
// after the other.
#pragma once

#include "platform/exchange/exchange_data.h"
#include "platform/x11/connection.h"

#include <map>

namespace x11 {

class selection_owner {
public:
    explicit selection_owner(connection&);
    ~selection_owner();
    selection_owner(const selection_owner&) = delete;

    // False when the server refuses.
    bool take(Atom selection, tool::handle<wing::exchange_data>);
    void let_go(Atom selection);
    // Null while another program owns the selection.
    wing::exchange_data* data_of(Atom selection) const;
    std::vector<unsigned long> targets(wing::exchange_data&) const;  // that it is offered as

    Window window() const { return window_; }
    // Requests, their pieces, and the loss of a selection; false for everything else.
    bool handle(XEvent&);
    bool concerns(const XEvent&) const;

private:
    struct ownership {
        tool::handle<wing::exchange_data> data;
        Time since;
    };
    // Long data, on its way in pieces. Each waits until the reader has deleted the one before it.
    struct delivery {
        Window reader;
        Atom property, type;
        tool::array<tool::byte> data;
        int sent;
        int64_t last_step;
    };

    Time server_time();
    void answer(const XSelectionRequestEvent&);
    bool write(const ownership&, Atom target, Window reader, Atom property);
    bool write_several(const ownership&, Window reader, Atom property);
    void write_bytes(Window reader, Atom property, Atom type, tool::array<tool::byte>);
    void watch(Window reader, bool on);
    bool send_next_piece(Window reader, Atom property);
    void drop_stuck_deliveries();

    connection& connection_;
    Window window_;
    std::map<Atom, ownership> owned_;  // by selection
    std::vector<delivery> deliveries_;
};

}  // namespace x11
