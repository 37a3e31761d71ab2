#include "view/popups/context_menu.h"
#include "view/request_rights.h"

#include "dom/document.h"
#include "dom/early_files.h"
#include "dom/edited_text.h"
#include "dom/writers.h"
#include "foundation/text_convert.h"
#include "style/computed_style.h"
#include "view/document_events.h"
#include "view/events/event_way.h"
#include "view/in_page.h"
#include "view/input/keyboard.h"
#include "view/input/mouse.h"
#include "view/popups/popups.h"
#include "view/view.h"

#include <algorithm>
#include <memory>
#include <vector>

namespace html {

// The menu of a server opens once it has come, if the mouse still waits there.
static bool is_on_its_way(view& v, element& e, const tool::string& address, const event_behavior& request) {
    const std::optional<gool::point> at = request.reason() ? std::optional(request.in_view) : std::nullopt;
    const auto open = [view = tool::weak_handle<html::view>(&v), at](html::request&) {
        const tool::handle<html::view> keep = view.lock();
        if (keep && (!at || keep->mouse().position() == *at)) open_context_menu(*keep, at);
    };
    document& page = *e.get_document();  // its rules name the menu, whomever that is for
    return page.early().ask(page, address, request::data_type::html, open);
}

// Who chooses an item presses what the page has of that name: no text of strangers brings a menu, nor does their style.
static bool may_bring_menu(const element& e, const tool::string& address) {
    const bool is_built_in = tool::url(address).scheme == "fenlow";
    return is_built_in || (!is_in_editor(e) && may_bring_programs(*e.get_document(), address));
}

element* find_menu(const element& by, tool::wchars selector, int attribute) {
    element* const found = find_meant(by, *by.get_document(), selector);
    // Menus alone are for everybody: a text of somebody takes no buttons out of the page around it.
    const bool is_menu = found && (found->tag == tag::menu || found->tag == tag::popup);
    return is_menu || (found && reaches(by, attribute, found)) ? found : nullptr;
}

bool offer_menu_of_style(view& v, element& e, event_behavior& request) {
    if (!e.has_style() || !e.used_style().interaction.is_set()) return false;
    const interaction_style& look = *e.used_style().interaction;
    if (look.context_menu_ref.is_empty() && look.context_menu.is_empty()) return false;
    if (look.context_menu_ref == "none") return request.code_word |= event::handled, true;
    if (e.has_state(element_state::owns_popup)) return true;
    if (!look.context_menu_ref.is_empty()) {
        if (!request.from && !is_in_editor(e))
            request.from = find_menu(e, tool::utf8::to_wide_string(look.context_menu_ref), attr::style);
    } else if (!may_bring_menu(e, look.context_menu)) {
        return false;
    } else if (is_on_its_way(v, e, look.context_menu, request)) {
        return true;
    } else {
        tool::handle<element> menu;
        if (e.load_popup_content(v, look.context_menu, menu)) request.from = menu;
    }
    if (request.from) request.code_word |= event::handled;
    return bool(request.from);
}

namespace {

// What the menu is for: what lies under the mouse, or has the focus. A handler may fill a list anew; then it is for the
// nearest element around that is left.
class menu_target {
public:
    menu_target(view& v, bool by_mouse) {
        const in_page at(v, by_mouse ? v.hover_element() : v.focus_element());
        for (element* e = at ? at.get() : v.root(); e; e = event_parent(*e)) way_.emplace_back(v, e);
    }

    element* get() const {
        const auto left = std::find_if(way_.begin(), way_.end(), [](const in_page& e) { return e.get(); });
        return left == way_.end() ? nullptr : left->get();
    }
    operator element*() const { return get(); }
    element* operator->() const { return get(); }

    // Who is taken out of the page before anybody has answered leaves that to those around it who haven't heard of it.
    bool ask(view& v, event_behavior& request) const {
        const tool::handle<element> first = request.target = get();
        const bool is_answered = v.dispatch_event(request) || request.is_default_prevented();
        if (element* left = is_answered ? nullptr : get(); left && left != first) {
            const tool::handle<element> has_heard = common_event_parent(left, first.get());
            request.target = left;
            event_way(v, left).bubble(request, has_heard.get());
        }
        return request.is_handled() && !request.is_default_prevented();
    }

private:
    std::vector<in_page> way_;  // outwards
};

// Below the caret, or else below what can be seen of the element.
gool::point find_place(view& v, element& target) {
    const gool::rect seen = target.get_border_box(v, origin::view).intersect(v.area());
    const gool::rect place = v.keyboard().caret_rect().value_or(seen);
    return {place.left, place.bottom};
}

// A handler may have moved the menu.
std::optional<gool::point> read_point(view& v, const event_behavior& request) {
    const tool::value x = request.data.get_item("x"), y = request.data.get_item("y");
    if (!x.is_number() || !y.is_number()) return {};
    return v.dips_to_pixels(float(x.get_double()), float(y.get_double()));
}

}  // namespace

void check_command(view& v, element& target, element& item) {
    static const int command = attr::id_of_name("command");
    if (!item.has_attribute(command)) return;
    constexpr int checked = 1, disabled = 2;
    auto set = [&](uint64_t state, bool on) { on ? item.set_state(&v, state) : item.clear_state(&v, state); };
    if (!may_give_command(item, item.get_attribute(command))) return set(element_state::disabled, true);
    const command_state answer = query_command(v, item, target, item.get_attribute(command), {});
    if (!answer.is_known || !answer.state.is_defined()) return;
    const int state = answer.state.get_int();
    set(element_state::disabled, state & disabled);
    set(element_state::checked, state & checked);
    set(element_state::mixed, false);
}

void check_commands(view& v, element& whose, element& menu) {
    const in_page target(v, &whose);
    for (const tool::handle<element>& item : menu.select_all(u"[command]")) {
        if (target) check_command(v, *target, *item);
    }
}

namespace {

// Who has a menu for the place, and which.
class menu_question {
public:
    menu_question(view& v, std::optional<gool::point> at)
        : view_(v),
          at_(at),
          target_(v, at.has_value()),
          request_(nullptr, target_.get(), behavior_code::context_menu, at.has_value()) {
        if (view* framed = target_ ? view_in(*target_) : nullptr)
            framed_ = std::make_unique<menu_question>(*framed, at);
    }

    // The page of a frame comes first. Others can refuse its menu, or name another, as if it stood in their page.
    bool ask() {
        if (framed_ && !framed_->ask()) framed_ = nullptr;
        if (!target_ || target_->has_state(element_state::owns_popup)) return false;
        request_.in_view = at_ ? *at_ : find_place(view_, *target_);
        if (at_) {
            const gool::pointf dips = view_.pixels_to_dips(float(at_->x), float(at_->y));
            request_.data.set_item(u"x", double(dips.x));
            request_.data.set_item(u"y", double(dips.y));
        }
        if (framed_) {
            request_.has_menu_of_style = framed_->request_.has_menu_of_style;
            request_.code_word |= event::handled;
        }
        return target_.ask(view_, request_) && (request_.from || framed_);
    }

    bool open() {
        if (!request_.from) return framed_->open();
        if (!target_) return false;
        const in_page menu(view_, request_.from.get()), handler(view_, request_.handler.get());
        const auto owner = [&] { return handler ? handler.get() : target_.get(); };
        view_.popups().close_outside(*owner());

        request_.target = target_.get();
        request_.code_word = behavior_code::context_menu_setup;
        request_.has_menu_of_style = false;  // it belonged to the request: the set-up is nobody's yet
        if (!view_.dispatch_event(request_) && menu && target_) check_commands(view_, *target_, *menu);
        if (!menu || !target_ || !is_inside_in_view(*target_, *owner())) return false;
        const gool::point place = read_point(view_, request_).value_or(find_place(view_, *target_));
        if (!view_.popups().show(*menu, owner(), {.placement = popup_placement::at_pointer, .at = place})) return false;
        view_.set_focus(menu, at_ ? focus_cause::mouse : focus_cause::code);
        return true;
    }

private:
    view& view_;
    const std::optional<gool::point> at_;
    const menu_target target_;
    event_behavior request_;
    std::unique_ptr<menu_question> framed_;  // null where it has none
};

}  // namespace

bool open_context_menu(view& v, std::optional<gool::point> at) {
    const tool::handle<view> keep(&v);
    if (!v.root() || v.root()->view() != &v) return false;
    view_update_guard guard(v);
    v.popups().close_tooltips();
    menu_question asked(v, at);
    return asked.ask() && asked.open();
}

}  // namespace html
