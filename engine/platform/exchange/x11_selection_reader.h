// Asks other X11 programs for what they have copied, or drag.
#pragma once

#include "platform/exchange/x11_selection_owner.h"

namespace x11 {

// While it waits, those who ask us get their answer; all other events stay where they are.
class selection_reader {
public:
    selection_reader(connection&, selection_owner&);
    ~selection_reader();
    selection_reader(const selection_reader&) = delete;

    // Empty when the owner has none, sends nothing for two seconds, or too much.
    tool::array<tool::byte> read(Atom selection, Atom target, Time = CurrentTime);
    std::vector<unsigned long> read_targets(Atom selection);

    // Late answers; false for everything else.
    bool handle(XEvent&);

private:
    struct property {
        Atom type = none;
        int format = 0;
        tool::array<tool::byte> data;
    };

    property ask(Atom selection, Atom target, Time);
    property take();
    template <class Condition>
    bool wait_until(Condition&&);

    connection& connection_;
    selection_owner& owner_;
    Window window_;
    Atom target_ = none, property_ = none;  // what was asked for, and where the answer is expected
    unsigned asked_ = 0;
    bool is_answered_ = false, is_refused_ = false, has_news_ = false;
};

}  // namespace x11
