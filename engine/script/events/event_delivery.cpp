/*
 * Brings an event to the handlers of one element or window, or along all ancestors of an element
 * that no view shows. A delivery lives as long as one such object is asked; it calls the handlers
 * and remembers whether one of them has answered. An element is asked through its listeners, then
 * its event property, then the methods of its classes; a window through its listeners and the
 * methods of its window object. The bit for handled in the event's code_word ends this early. Any
 * handler may close the page or drop the object, so handles keep both alive and is_closed() is
 * asked after the calls.
 */
#include "script/events/event_delivery.h"

#include "script/binding/class_table.h"
#include "script/document_context.h"
#include "script/dom/node_classes.h"
#include "script/dom/wrapper_cache.h"
#include "script/events/event_class.h"
#include "script/events/handler_names.h"
#include "script/foreign_page.h"
#include "script/script_runtime.h"
#include "script/window/script_window.h"
#include "view/page_rights.h"

#include <algorithm>

namespace qjs {

namespace {

// The style of an element has named its menu. Whoever listens around it hears of the request as of any other event, and
// can refuse, fill or move the menu. Another one doesn't take its place: fields keep theirs, whatever the page has.
class menu_of_style {
public:
    explicit menu_of_style(html::event& e) {
        // The group must be tested first, as the cast below checks nothing.
        if (e.group() != html::event_group::behavior) return;
        auto& asked = static_cast<html::event_behavior&>(e);
        if (!asked.has_menu_of_style) return;
        request_ = &asked, menu_ = asked.from;
        // The request is opened again, since listeners would otherwise find it already handled.
        // The destructor sets the bit again.
        request_->code_word &= ~unsigned(html::event::handled);
    }
    ~menu_of_style() {
        if (!request_) return;
        // If a handler has marked the request as handled, the menu of the style is given up.
        request_->has_menu_of_style = !request_->is_handled();  // else it goes no further
        // A handler can have set the source of the event, so the menu that the style named is put
        // back.
        request_->from = menu_;
        request_->code_word |= html::event::handled;
    }
    // A copy would run the destructor a second time, when the request is already marked as
    // handled, and the menu would be lost.
    menu_of_style(const menu_of_style&) = delete;

private:
    html::event_behavior* request_ = nullptr;  // null for all other events
    tool::handle<html::element> menu_;
};

// One event on its way past one object.
class delivery {
public:
    explicit delivery(html::event& e) : event_(e), menu_(e), offer_(e) {}

    bool is_handled() const { return event_.is_handled(); }
    // Differs from is_handled(), which is also true when a script has stopped the event or when it
    // came handled.
    bool has_answered() const { return has_answered_; }
    const html::event& what() const { return event_; }

    // Handlers get the event, and perhaps the element that is meant. What they throw is reported; they stay.
    void call(const xcontext& c, JSValueConst handler, JSValueConst self, const html::element* which,
              bool passes_element, const tool::ustring& other_name = {}) {
        auto run = [&] {
            const tool::handle<html::event_proxy> shown = offer_.proxy();
            // Set for every call, empty if the handler has no such name, so that the name for one
            // listener doesn't show up in the next.
            shown->other_name = other_name;
            const bool is_function = JS_IsFunction(c, handler);
            // As in the DOM, a handler may be an object with a method handleEvent, which then is
            // called on that object instead of on self.
            const hvalue called = is_function ? hvalue::hold(handler) : c.get(handler, name::handleEvent);
            hvalue arguments[2] = {hvalue(wrap(c, shown))};
            if (passes_element) arguments[1] = hvalue(wrap_node(c, const_cast<html::element*>(which)));
            const std::span<const hvalue> passed(arguments, passes_element ? 2 : 1);
            const hvalue answer = c.call(called.get(), is_function ? self : handler, passed);
            // Nothing but the boolean true is an answer; 1 or a text isn't. A function for which
            // script_only_assigns() holds doesn't answer even with true, as its result is just
            // what it has assigned.
            const bool is_true = JS_IsBool(answer.get()) && JS_VALUE_GET_BOOL(answer.get());
            if (!is_true || (is_function && script_only_assigns(handler))) return;
            event_.code_word |= html::event::handled;
            has_answered_ = true;
        };
        reported(c, run, dropped_nodes::may_end);
    }

private:
    html::event& event_;
    // Must stay a member of the delivery: it is made before the first handler runs and destroyed
    // after the last one, so opening and restoring the request enclose all calls.
    const menu_of_style menu_;
    html::event_proxy::offer offer_;
    bool has_answered_ = false;
};

bool is_at_target(const html::element& e, const html::event& what) {
    // Mouse events count as at the target wherever they pass, so the property of a parent hears a
    // click of the mouse on its child. Other events reach the property of their target alone.
    return what.group() == html::event_group::mouse || what.target == &e;
}

bool takes_properties(const html::element& e, const html::event& what) {
    return !what.is_sinking() && !what.is_handled() && !what.is_default_prevented() && is_at_target(e, what);
}

// Methods of the classes between the object and the class that the engine has made for it. An overridden one is called
// once. Without an element, the object is that of a window.
void call_named_handlers(context& page, html::element* e, html::event& what, JSValueConst self, delivery& way) {
    const hvalue first(JS_GetPrototype(page, self));
    const hvalue last(JS_GetClassProto(page, script_class_of(self)));
    // The walk goes from the most derived class to its bases, so the methods noted here have been
    // found in a class further down.
    std::vector<int> called;
    for (hvalue at = first; JS_IsObject(at.get()) && JS_VALUE_GET_PTR(at.get()) != JS_VALUE_GET_PTR(last.get());
         at = hvalue(JS_GetPrototype(page, at.get()))) {
        if (named_handlers(page, at.get()).empty()) continue;
        const std::vector<named_handler> handlers = named_handlers(page, at.get());  // scripts may change the class
        for (const named_handler& h : handlers) {
            tool::handle<html::element> which;
            // If a class and its base both name a handler for the same method, the entry of the
            // derived class is found first and that of the base is skipped.
            if (std::ranges::count(called, h.method) || !h.events.matches(what, e, which)) continue;
            // Noted before the method is read, so one whose reading throws isn't tried again for a
            // base.
            called.push_back(h.method);
            hvalue method;
            // Read from the first prototype and not from the class that names the handler, so the
            // overriding method is the one that runs.
            if (!reported(page, [&] { method = page.get(first.get(), page.runtime().atom_of(page, h.method)); }))
                continue;
            way.call(page, method.get(), self, which.get(), e != nullptr);
            if (way.has_answered() && !h.events.selector.is_empty()) what.handler = which;
            if (page.is_closed()) return;
        }
    }
}

}  // namespace

static bool is_of_people(const html::event& e) {
    using html::event_group;
    using code = html::behavior_code;
    constexpr unsigned input =
        event_group::mouse | event_group::key | event_group::exchange | event_group::gesture | event_group::command;
    constexpr int acts[] = {code::click,       code::press,        code::change,   code::changing,
                            code::item_chosen, code::context_menu, code::navigate, code::hyperlink_click,
                            code::access_key,  code::submit,       code::reset};
    // Events of behaviors are sorted by their code, since their group also has ones that nobody's
    // hand has caused; for the others the group decides.
    return e.group() == event_group::behavior ? std::ranges::count(acts, e.code()) : e.group() & input;
}

bool may_hear_there(const context& c, const html::event& e) {
    // False needs all three at once: is_trusted() holds for the page, the event is an act of
    // people, and a stranger is at work.
    return !c.is_trusted() || !is_of_people(e) || !html::is_strangers_doing();
}

bool deliver_to_element(context& c, html::element& e, html::event& what) {
    const tool::handle<context> page = &c;
    const tool::handle<html::element> keep = &e;
    node_keeper& keeper = keeper_of(c);
    // An element without a script object has no listeners of its own. Wrapping each element that
    // an event passes would be costly, so it is left out unless the shared prototype has a
    // property for this event.
    if (!keeper.object_of(e)) {
        // Scripts don't know the element, but its class may have a handler for all of its kind.
        const hvalue shared(JS_GetClassProto(c, element_class.id));
        if (!takes_properties(e, what) || find_event_property(c, shared.get(), what).is_empty()) return false;
    }
    const hvalue self(wrap_node(c, &e));
    delivery way(what);
    const bool is_behavior = what.group() == html::event_group::behavior;

    if (listener_list* listeners = keeper.listeners_of(e)) {
        listeners->ask_newest_first([&](listener& l) {
            tool::handle<html::element> which;
            // The event of a behavior that comes up from a child is passed over here; returning
            // true goes on to the next listener.
            if (l.is_for_target_only && is_behavior && what.target != &e) return true;
            if (!l.events.matches(what, &e, which)) return true;
            const bool goes = l.once;
            // Removed before the call, so that the same event sent from within the handler doesn't
            // reach it again.
            if (goes) listeners->remove(l);
            way.call(c, l.handler.get(), self.get(), which.get(), true, l.other_name);
            // The element that the selector has found is recorded for the listener that answered,
            // not for others that merely matched.
            if (way.has_answered() && !l.events.selector.is_empty()) what.handler = which;
            return !page->is_closed();
        });
    }
    if (page->is_closed()) return false;
    // After a mere stop this is false, though the event goes no further here.
    if (way.is_handled()) return way.has_answered();

    if (takes_properties(e, what)) {
        hvalue property;
        // Reading the property can run a getter of the script, so what it throws is reported, too,
        // and property stays undefined.
        reported(c, [&] { property = find_event_property(c, self.get(), what); });
        if (JS_IsFunction(c, property.get()) || (JS_IsObject(property.get()) && is_event_handler(c, property.get())))
            way.call(c, property.get(), self.get(), nullptr, false);
        if (page->is_closed()) return false;
        if (way.is_handled()) return way.has_answered();
    }
    call_named_handlers(c, &e, what, self.get(), way);
    return !page->is_closed() && way.has_answered();
}

bool deliver_outside(context& page, html::element& target, html::event& what) {
    std::vector<tool::handle<html::element>> way;
    // The path is fixed before the first handler runs, and handles hold its elements, so scripts
    // can move or remove them without changing the way. It ends at the first element that isn't
    // attached.
    for (html::element* e = &target; e; e = e->is_attached() ? e->parent() : nullptr) way.emplace_back(e);
    auto pass = [&](html::element& e) {
        what.current_target = &e;
        if (!page.is_closed()) deliver_to_element(page, e, what);
    };
    what.code_word |= html::event::sinking;
    std::for_each(way.rbegin(), way.rend(), [&](const auto& e) { pass(*e); });
    what.code_word &= ~unsigned(html::event::sinking);
    // The target is the first entry. For a in b in c the event visits c, b, a and then a, b, c; if
    // it doesn't bubble, just a on the way back.
    if (!what.bubbles()) way.resize(1);
    for (const auto& e : way) pass(*e);
    return what.is_handled();
}

// It may be of another page than the one that shows there.
static void call_window_listener(const xcontext& c, xview& v, const listener& l, html::element* owner, delivery& way) {
    // The handler runs in the context it comes from, so that this and the event are wrapped for
    // its own page. Without an engine that page is gone and nothing is called.
    const xcontext home = home_of(c, l.handler.get());
    if (!home.engine()) return;
    // A stranger hears nothing more once the window shows a page of others.
    if (v.root() && !home.page().may_see(*v.root())) return;
    if (!html::is_trusted(v.root()) && !may_hear_there(home.page(), way.what())) return;
    const bool is_message = way.what().code() == html::behavior_code::named && html::is_strangers_doing();
    const bool is_led_away = v.root() && !html::is_trusted(v.root()) && !v.was_opened_for(v.root());
    // Four things must meet to withhold a message: a stranger sends a named event, the listener's
    // page is one for which is_trusted() holds, the window shows a page for which it doesn't, and
    // the window wasn't opened for that page.
    if (is_message && home.page().is_trusted() && is_led_away) return;
    // The object is the element that the listener belongs to, or else the window.
    const hvalue self(owner ? wrap_node(home, owner) : wrap_window(home, &v));
    way.call(home, l.handler.get(), self.get(), nullptr, false, l.other_name);
}

bool deliver_to_window(context& c, xview& v, html::event& what) {
    const tool::handle<context> page = &c;
    const tool::handle<xview> keep = &v;
    // Must be read before the delivery is made, as that can clear the bit for a menu of the style.
    // An event that came handled gives false in the end.
    const bool was_handled = what.is_handled();
    delivery way(what);
    v.window_listeners().ask_newest_first([&](listener& l) {
        tool::handle<html::element> which;
        const tool::handle<html::element> owner = l.owner.lock();
        // The listener had an owner that has gone since. It is removed at the next event of
        // whatever kind and isn't called.
        const bool is_left_behind = l.owner.is_assigned() && !owner;
        if (!is_left_behind && !l.events.matches(what, nullptr, which)) return true;
        if (l.once || is_left_behind) v.window_listeners().remove(l);
        if (!is_left_behind) call_window_listener(c, v, l, owner.get(), way);
        return !page->is_closed();
    });
    if (!page->is_closed() && !way.is_handled() && v.window_object.is_defined()) {
        // Held by a value of its own, as a handler may replace the window object during the calls.
        const hvalue window = v.window_object;
        const xcontext home = home_of(c, window.get());
        if (home.engine()) call_named_handlers(home.page(), nullptr, what, window.get(), way);
    }
    // Worked out while the delivery still lives, so before its destructor can mark a request for a
    // menu as handled again.
    return !was_handled && what.is_handled();
}

}  // namespace qjs
