// What happens in pages, told to readers once the pages are at rest: each thing once, in the order that people hear it.
#pragma once

#include "foundation/thread_calls.h"
#include "platform/accessibility/page_objects.h"
#include "view/accessibility/live_regions.h"
#include "view/accessibility/notices.h"

#include <unordered_map>

namespace atk {

// The windows that readers know of, as they were opened.
std::vector<tool::handle<html::view>> windows();

class page_news final : public html::accessibility::listener {
public:
    explicit page_news(AtkObject* program) : program_(program) {}

    void on_notice(html::view&, html::element&, html::accessibility::notice) override;
    // Somebody has begun to listen: who has seen nothing yet hears where people are.
    void begin();
    void read_out_waiting();  // when its timer says so

private:
    struct change {
        tool::weak_handle<html::element> where;
        unsigned what = 0;  // bits of notice
    };
    using changes = std::vector<std::pair<tool::handle<html::element>, unsigned>>;

    bool tell_soon(html::view&);
    void tell();
    changes take_changes();
    void tell_windows();
    void tell_tree(const changes&);
    void tell_states(const changes&, bool of_closed_fields);
    void tell_texts(const changes&);
    void take_news(const changes&);
    void tell_active_window();
    void tell_focus();
    void tell_description(html::element& focus, bool has_come);

    const uint16_t thread_ = tool::async::thread_calls::own_number();
    AtkObject* const program_;
    std::unordered_map<int, change> changes_;            // by the number of the element
    std::vector<tool::weak_handle<html::view>> due_in_;  // whose next work tells them
    int rounds_ = 0;                                     // that others have been waited for
    std::vector<object_hold> told_windows_;
    tool::weak_handle<html::view> active_;
    tool::weak_handle<html::element> told_item_;  // of a closed drop-down that has the focus
    std::string heard_;                           // with the focus: what describes it
    html::accessibility::live_regions regions_;
    // Counts and messages change with each letter that people type: what has been replaced meanwhile isn't read out.
    struct waiting_news {
        tool::weak_handle<html::element> changed;
        std::string text;
    };
    std::vector<waiting_news> waiting_;
    int64_t waiting_since_ms_ = 0;
};

}  // namespace atk
