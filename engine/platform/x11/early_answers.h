// What a start asks the X server, all at once: over a slow line, each question by itself takes its time.
#pragma once

#include "graphics/geometry.h"
#include "platform/x11/libraries.h"

#include <map>
#include <memory>
#include <optional>
#include <vector>

struct xcb_connection_t;

namespace x11 {

class connection;

struct monitor_info {
    Atom name;
    bool is_primary;
    gool::rect place;
    gool::size millimeters;
    RROutput output;
};

// Of a connection, until its first window opens. After that, everybody asks for himself: the answers are old.
class early_answers {
public:
    // Null where the library is missing that can ask so.
    static std::unique_ptr<early_answers> begin(Display*);

    int randr_events() const;     // 0 without RandR
    void ask(const connection&);  // for all that follows, once the names are known

    const std::vector<unsigned long>* property_of_root(Atom name, Atom type) const;  // null when nobody has asked
    std::optional<Window> selection_owner(Atom) const;
    // Whether this window belongs to the window manager that runs now.
    bool is_of_manager(Window) const;
    const std::vector<monitor_info>& monitors() const { return monitors_; }

private:
    explicit early_answers(xcb_connection_t* c) : connection_(c) {}
    void read_monitors(unsigned question);

    struct property {
        Atom type;
        std::vector<unsigned long> items;
    };
    xcb_connection_t* const connection_;
    std::map<Atom, property> properties_;
    std::map<Atom, Window> owners_;
    Window manager_ = none;
    std::vector<monitor_info> monitors_;
};

}  // namespace x11
