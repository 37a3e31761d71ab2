// Lists of any length: a window onto a long row of items, of which only those around it exist.
#pragma once

#include "view/events/behavior.h"

namespace html::behavior {

// Whoever answers "content-required" brings more of them, as they are scrolled to, and tells how many there are beyond.
// What has been left far behind goes again.
class vlist_ctl final : public ctl {
public:
    vlist_ctl() : ctl(event_group::scroll) {}
    tool::string name() const override { return "virtual-list"; }
    int control_type() const override { return 19; }
    bool is_focusable(element&) override { return true; }

    bool attached(view&, element&) override;
    void on_size(view&, element&) override;
    bool scroll_by(view&, element&, gool::point) override;
    bool on_scroll_range(view&, element&, int& ends) override;
    bool handle_scroll(view&, element&, event_scroll&) override;
    tool::handle<scroll_animator> get_scroll_animator(view&, element&) override;
    bool load_beyond(view&, element&, bool at_end);  // whether anything has come

    // Of scripts. Places are "start", "end", "pagenext", "pageprior", "itemnext", "itemprior", "position" or an index.
    const script_members* members() const override;
    using arguments = tool::slice<tool::value>;
    tool::value navigate(view&, element&, arguments);
    tool::value advance_to(view&, element&, arguments);
    tool::value scroll_by_dips(view&, element&, arguments);
    tool::value get_first_visible_item(view&, element&);
    tool::value get_last_visible_item(view&, element&);
    tool::value get_first_visible_index(view&, element&);
    tool::value get_last_visible_index(view&, element&);
    tool::value get_first_buffer_index(view&, element&);
    tool::value get_last_buffer_index(view&, element&);
    tool::value get_items_before(view&, element&) { return before_; }
    tool::value get_items_after(view&, element&) { return after_; }
    void set_items_before(view&, element&, const tool::value&);
    void set_items_after(view&, element&, const tool::value&);
    tool::value get_items_total(view&, element& list) { return total(list); }
    tool::value get_window_size(view&, element&) { return window_size_; }
    void set_window_size(view&, element&, const tool::value&);

private:
    enum class where : int { before = -1, instead = 0, after = 1 };
    struct visible_items {
        tool::handle<element> first, last;
    };

    // Who wants to keep all that has been seen still gets it bit by bit.
    int most_at_once() const {
        constexpr int most = 10'000;
        return window_size_ < most ? window_size_ : most;
    }
    int total(const element& list) const { return before_ + list.element_count() + after_; }
    int index_of(const element& item) const { return before_ + item.get_element_index(); }
    int usual_request(view&, element&) const;
    int average_height(view&, element&) const;
    int height_of(view&, element&, int items) const;

    // As many as can be counted together.
    static int read_count(const tool::value& given) { return std::clamp(given.get_int(), 0, 1 << 28); }
    void fill(view&, element&);
    bool request_items(view&, element&, int count, where, tool::value start);
    bool extend(view&, element&, bool at_end, int count);
    bool replace(view&, element&, int count, where, tool::value start);
    void show_surroundings(view&, element&);

    visible_items find_visible(view&, element&) const;
    bool move_by(view&, element&, int pixels, bool smooth);
    element* bring_in(view&, element&, int index, bool& is_anew);
    bool go_to(view&, element&, int index);
    bool go_to_end(view&, element&);
    bool go_to_position(view&, element&, int position);
    bool take_step(view&, element&, int scroll_code);

    static constexpr int usual_window = 160;
    int window_size_ = usual_window;
    int before_ = 0, after_ = 0;  // how many there are beside those that exist
    bool is_filled_ = false;
};

}  // namespace html::behavior
