// What programs of the X server hand to each other: the clipboard, and what is dragged.
#pragma once

#include "foundation/weak_handle.h"
#include "platform/exchange/x11_selection_reader.h"

namespace x11 {

// On the connection's thread. What this program owns is handed over directly.
class selections : public tool::weakable {
public:
    explicit selections(connection&);

    bool put_on_clipboard(tool::handle<wing::exchange_data>);
    // The same object until somebody copies something else; null when there is nothing, or its owner doesn't answer.
    tool::handle<wing::exchange_data> get_clipboard();
    tool::handle<wing::exchange_data> get_marked();  // in whatever program; asked for anew each time

    // What the owner of a selection offers under these names. It is fetched when somebody wants it, as long as the
    // selection has that owner.
    tool::handle<wing::exchange_data> offer(Atom selection, tool::slice<unsigned long> targets, Time = CurrentTime);

    selection_owner owner;
    selection_reader reader;

private:
    friend class offered_data;
    bool handle(XEvent&);
    void look_for_new_owner();
    tool::handle<wing::exchange_data> ask_owner(Atom selection);

    connection& connection_;
    tool::handle<wing::exchange_data> clipboard_;  // of another program
};

}  // namespace x11
