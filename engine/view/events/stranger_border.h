// What of an event crosses the frame of a stranger's page, and how it is told on either side.
#pragma once

#include "view/events/event_records.h"

namespace html {

// What a stranger's page sends ends at its frame, and the question whether a framed page may go ends with that page;
// null for all other events. What people do in it goes on.
element* last_to_hear(const event&);

// Its target belongs to a stranger, and stands nowhere: there is nobody around it, and the window isn't his.
bool is_loose_of_stranger(const event&);

// Not for the scripts there. A stranger may frame the page of another one, and hears nothing of what people type or
// choose in it, nor of what its scripts tell each other. What people choose from the program's menus is for the field
// that they are in, and not for the scripts around that.
bool is_kept_from(const element& hearing, const event&, bool is_around);

// A stranger's script says that people have done something. The frame does what that means, and nobody else around the
// page hears of it.
bool is_pretended(const event&);

// Whoever is around the frame of a stranger's page takes that frame for the target, and knows nothing of what lies in
// it.
class target_behind {
public:
    target_behind(element* frame, event&);  // null: the target is seen
    ~target_behind();
    target_behind(const target_behind&) = delete;

private:
    event& event_;
    const tool::handle<element> frame_, target_;
};

// What scripts can say otherwise of an event: the key that was typed, the turns of the wheel, who has sent it.
struct event_account {
    event_account() = default;
    explicit event_account(const event&);
    void give_back(event&) const;

    unsigned input = 0;
    tool::handle<element> from;
};

// He and the frame's own listeners get the data as a plain copy: reading them runs no script of that page.
class data_from_stranger {
public:
    // Made once for an event, and again when a handler has answered by other data.
    struct copy {
        tool::value of, made;
        bool is_made = false;
        event_account account;
    };
    data_from_stranger(element* hearing, event&, copy&);  // null: he is no stranger to whoever hears it
    ~data_from_stranger();
    data_from_stranger(const data_from_stranger&) = delete;

private:
    event* const event_;
    const bool skips_scripts_, may_answer_;
    copy& copy_;
    tool::value given_;
};

// The frame in which whoever is asked now sees an element that the event names. The frame's own scripts don't see the
// target either: reading it would run his.
element* seen_by_handler(const event&, element*);

}  // namespace html
