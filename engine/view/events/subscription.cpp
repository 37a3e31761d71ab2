#include "view/events/subscription.h"

#include "dom/document.h"
#include "dom/selector_match.h"
#include "view/events/event_table.h"
#include "view/events/event_way.h"

namespace html {

namespace {

int or_zero(int n) { return n == -1 || n == -2 ? 0 : n; }

// Whether each of the wanted names between dots is one of the others.
bool has_parts(tool::wchars all, tool::wchars wanted) {
    while (!wanted.is_empty()) {
        const tool::wchars part = wanted.chop(u'.');
        bool is_there = part.is_empty();
        for (tool::wchars rest = all; !is_there && !rest.is_empty();) is_there = rest.chop(u'.') == part;
        if (!is_there) return false;
    }
    return true;
}

bool is_click_code(int code) {
    return code == behavior_code::click || code == behavior_code::item_chosen || code == behavior_code::hyperlink_click;
}

}  // namespace

subscription::subscription(tool::wchars text, tool::wchars selector) : selector(selector) {
    if (!text.is_empty() && (text[0] == u'~' || text[0] == u'^')) {
        is_sinking = true;
        text = text.skip(1);
    }
    tool::wchars event = text.chop(u'.');
    name_space = text;
    if (event.is_empty()) return;
    if (const event_name* row = find_event_name(event)) {
        group = int(row->group);
        code = row->code;
        reason = row->reason;
        return;
    }
    const struct {
        tool::wchars prefix;
        int code;
    } commands[] = {
        {u"exec:", event_command::execute}, {u"query:", event_command::check}, {u"check:", event_command::check}};
    for (const auto& row : commands) {
        if (!event.starts_with(row.prefix)) continue;
        group = event_group::command;
        code = row.code;
        command = event.skip(row.prefix.size());
        return;
    }
    group = event_group::behavior;
    code = behavior_code::named;
    name = event;
}

bool subscription::is_click() const { return group == event_group::behavior && or_zero(code) == behavior_code::click; }

bool subscription::matches(const event& e) const {
    if (e.is_handled() || e.is_sinking() != is_sinking) return false;
    const bool is_any_click = is_click() && ((e.group() == event_group::mouse && e.code() == mouse_code::click) ||
                                             (e.group() == event_group::behavior && is_click_code(e.code())));
    // "error" has the code of pictures; films have one of their own.
    constexpr int film_failed = 220;
    const bool is_film_error = group == event_group::behavior && code == behavior_code::image_error &&
                               e.group() == event_group::behavior && e.code() == film_failed;
    if (!is_any_click && !is_film_error && (unsigned(or_zero(group)) != e.group() || or_zero(code) != e.code()))
        return false;
    if (!command.is_empty() && !static_cast<const event_command&>(e).command.like(command.c_str())) return false;
    if (reason != -1 && or_zero(reason) != or_zero(e.reason())) return false;
    if (!name.is_empty() && name != e.name()) return false;
    return name_space.is_empty() || has_parts(name_space, e.name_space);
}

bool subscription::matches(const event& e, const element* root, tool::handle<element>& which) const {
    if (!matches(e)) return false;
    which = e.target;
    if (selector.is_empty()) return true;
    if (!root && which) root = which->get_document();
    if (!root) return false;
    for (element* up = which.get(); up; up = up == root ? nullptr : up->parent()) {
        if (speaks_of(*up, selector, *root)) return which = up, true;
    }
    return false;
}

bool subscription::is_meant_by(const subscription& pattern) const {
    if (pattern.code != -1 && !(is_click() && pattern.is_click()) &&
        (or_zero(group) != or_zero(pattern.group) || or_zero(code) != or_zero(pattern.code)))
        return false;
    if (!command.is_empty() && command != pattern.command) return false;
    if (reason != -1 && reason != pattern.reason) return false;
    if (!name.is_empty() && !pattern.name.is_empty() && name != pattern.name) return false;
    return pattern.name_space.is_empty() || (!name_space.is_empty() && has_parts(name_space, pattern.name_space));
}

}  // namespace html
