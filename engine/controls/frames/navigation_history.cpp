#include "controls/frames/navigation_history.h"

#include "dom/page_changes.h"
#include "view/events/script_members.h"
#include "view/input/key_codes.h"
#include "view/page_rights.h"
#include "view/view.h"

namespace html::behavior {

namespace {

void tell_change(view& v, element& e) { v.post_event({&e, &e, behavior_code::history_state_change}); }

}  // namespace

// ---- What it keeps

bool history_ctl::keep(view& v, const event_behavior& leaving) {
    const shown_page now = frame_ctl::what_is_shown(v, *leaving.target);
    if (!now.page || now.page.get() != leaving.source()) return false;
    drop_from(&v, position_);
    visits_.push({leaving.target, now});
    position_ = visits_.size();
    return true;
}

// Pages that neither a frame nor another visit has end here.
void history_ctl::drop_from(view* v, int first) {
    while (visits_.size() > first) {
        const shown_page last = visits_.pop().page;
        const tool::handle<document>& page = last.page;
        const element* frame = page ? frame_of(*page) : nullptr;
        const bool is_kept =
            !page || (frame && page_of(*frame) == page) ||
            std::any_of(visits_.begin(), visits_.end(), [&](const visit& one) { return one.page.page == page; });
        if (is_kept) continue;
        if (last.own_view) {
            last.own_view->close();
            continue;
        }
        if (v) v->end_document(*page);
        page->unbind(v);
    }
    position_ = std::min(position_, first);
}

void history_ctl::detached(view* v, element&) { drop_from(v, 0); }

// ---- Steps

// Where one leads to, the page takes the place of the one that it shows instead.
bool history_ctl::step(view& v, element& e, bool forwards) {
    const int at = forwards ? position_ : position_ - 1;
    if (at < 0 || at >= visits_.size()) return false;
    const tool::handle<element> element_of_frame = visits_[at].frame.lock();
    const tool::handle<frame_ctl> frame = element_of_frame ? frame_ctl::of(*element_of_frame) : nullptr;
    if (!frame || element_of_frame->view() != &v) return false;
    const shown_page wanted = visits_[at].page;
    const shown_page before = frame->exchange(v, *element_of_frame, wanted);
    if (at >= visits_.size()) return true;  // a handler has dropped them
    visits_[at].page = before;
    position_ += forwards ? 1 : -1;
    tell_change(v, e);
    return true;
}

bool history_ctl::handle_behavior_event(view& v, element& e, event_behavior& what) {
    switch (what.code_word) {
        case behavior_code::keep_document:
            if (!keep(v, what)) return false;
            break;
        case behavior_code::forget_kept_document:
            if (visits_.is_empty()) return false;
            drop_from(&v, visits_.size() - 1);
            break;
        case behavior_code::history_back: step(v, e, false); return true;
        case behavior_code::history_forward: step(v, e, true); return true;
        default: return false;
    }
    tell_change(v, e);
    return true;
}

bool history_ctl::handle_key(view& v, element& e, event_key& k) {
    constexpr unsigned any = key_modifier::shift | key_modifier::ctrl | key_modifier::left_alt |
                             key_modifier::right_alt | key_modifier::meta;
    if (k.code_word != event_key::down || (k.key_modifiers & any) != key_modifier::left_alt) return false;
    if (k.key_code != key::left && k.key_code != key::right) return false;
    const int code = k.key_code == key::left ? behavior_code::history_back : behavior_code::history_forward;
    v.post_event({&e, &e, code});
    return true;
}

// ---- For scripts

tool::value history_ctl::back(view& v, element& e, tool::slice<tool::value>) { return step(v, e, false); }
tool::value history_ctl::forward(view& v, element& e, tool::slice<tool::value>) { return step(v, e, true); }

tool::value history_ctl::go(view& v, element& e, tool::slice<tool::value> arguments) {
    if (!arguments.size()) return false;
    int steps = 0;
    if (arguments[0].is_string()) {
        const tool::string address = arguments[0].to_string_utf8();
        auto leads_there = [&](const visit& one) {
            const document* page = one.page.page.get();
            return page && may_direct(e.get_document(), *page) && page->url().source.to_slice().ends_with(address);
        };
        const int at = int(std::find_if(visits_.begin(), visits_.end(), leads_there) - visits_.begin());
        if (at == visits_.size()) return false;
        steps = at < position_ ? at - position_ : at - position_ + 1;
    } else {
        steps = arguments[0].get_int();
    }
    bool any = false;
    for (; steps && step(v, e, steps > 0); steps += steps > 0 ? -1 : 1) any = true;
    return any;
}

const script_members* history_ctl::members() const {
    static constexpr script_member rows[] = {
        script_method<&history_ctl::back>("back", 0),
        script_method<&history_ctl::forward>("forward", 0),
        script_method<&history_ctl::go>("go", 1),
        script_property<&history_ctl::get_length>("length"),
        script_property<&history_ctl::get_forward_length>("forwardLength"),
    };
    static constexpr script_members all{"history", {rows, std::size(rows)}};
    return &all;
}

}  // namespace html::behavior
