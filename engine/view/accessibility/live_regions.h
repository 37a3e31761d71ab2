// What is read out without being asked for: the news of logs, of messages about the state, and of warnings.
#pragma once

#include "dom/element.h"

#include <unordered_map>

namespace html::accessibility {

// Remembers what each region has said, so that people hear only what is new.
class live_regions {
public:
    // What to read out, as the content of this element has changed. The first time that a page is met, nothing is new.
    tool::ustring take_news(view&, element& changed);
    void forget_gone();

private:
    struct said_part {  // one of the two
        tool::weak_handle<element> whole;
        tool::handle<node> text;
        tool::ustring said;
    };
    bool is_known(const node&) const;
    void know(node&);
    void know_all(view&, element& region);  // as far as it can be seen: what appears is new
    void forget(const element& hidden);
    tool::ustring read_new(view&, element& region);

    std::unordered_map<const node*, said_part> known_;
};

}  // namespace html::accessibility
