// The behaviors of an element: attached by name, asked in order. Any of them may leave the chain while it is walked.
#include "dom/element_extras.h"
#include "foundation/debug_output.h"
#include "foundation/text_convert.h"
#include "view/view.h"

namespace html {

namespace {

// The first match in chain order wins. The walk holds no handle on the link where it stands, so a
// test may look at a behavior but must not attach or detach anything.
template <class Test>
ctl* find_in_chain(const element& e, Test&& test) {
    for (ctl* c = e.behaviors(); c; c = c->next.get()) {
        if (test(*c)) return c;
    }
    return nullptr;
}

// A behavior in the middle of a call isn't told at once: its detached() waits as a step for
// end_calls(). Until then called_behavior() can still find it as the leaving one, though the chain
// has let it go. The step holds view and element by handles, but the behavior only by reference.
void tell_that_it_left(ctl& c, view* v, element& e) {
    if (!c.is_called()) return c.detached(v, e);
    e.extras().leaving_behavior = &c;
    c.after_calls([&c, v = tool::handle<view>(v), e = tool::handle<element>(&e)] {
        // Another behavior may have taken this place meanwhile; its entry must stay.
        if (e->extras().leaving_behavior == &c) e->extras().leaving_behavior = nullptr;
        // A view that is closing by then is passed as null.
        c.detached(v && v->is_closing() ? nullptr : v.get(), *e);
    });
}

bool tell_that_it_came(ctl& c, view& v, element& e) {
    const ctl::call_scope call(c);
    return c.attached(v, e);
}

}  // namespace

// The list is emptied before its first step runs, so a step added meanwhile waits for the next
// round instead of changing the list being walked. The handle keeps the behavior alive if a step
// drops the last other one.
void ctl::end_calls() {
    const tool::handle<ctl> keep(this);
    for (const std::function<void()>& step : std::exchange(due_, {})) step();
}

ctl* element::called_behavior() const {
    ctl* called = find_in_chain(*this, [](const ctl& c) { return c.is_called(); });
    return called || !extras_ ? called : extras_->leaving_behavior.get();
}

ctl* element::find_behavior(tool::chars name) const {
    return find_in_chain(*this, [&](const ctl& c) { return c.name() == name; });
}

ctl* element::find_behavior_by_type(int type) const {
    return find_in_chain(*this, [&](const ctl& c) { return c.control_type() == type; });
}

// The nearest one wins: the element's own chain first, then that of each ancestor.
selection_ctx* element::find_selection() const {
    for (const element* e = this; e; e = e->parent()) {
        for (ctl* c = e->behaviors(); c; c = c->next.get()) {
            if (selection_ctx* selection = c->as_selection()) return selection;
        }
    }
    return nullptr;
}

// ---- Attaching

// The newest comes first, so that the last one of a list is asked first. Those of the host follow a built-in one.
bool element::attach_behavior_by_name(html::view& v, tool::chars name) {
    tool::handle<element> keep(this);
    tool::handle<ctl> made = v.create_behavior(*this, name);
    if (!made) return false;
    tool::handle<ctl>& first = behaviors_;
    // If the chain is a built-in A, a secondary S goes second: A, S. Another secondary T makes it
    // A, T, S, and a built-in B then B, A, T, S. A secondary one goes first only if the chain is
    // empty or begins with a secondary one.
    tool::handle<ctl>& link = made->is_secondary() && first && !first->is_secondary() ? first->next : first;
    // The link is a reference to the handle inside the chain, so its old content must be taken
    // over before the new behavior is put there.
    made->next = link;
    made->owner = this;
    link = made;
    // attached() runs with the behavior already in the chain. One that refuses is taken out again
    // and hears detached() as well, unless it has gone by itself.
    if (tell_that_it_came(*made, v, *this)) return true;
    detach_behavior(&v, *made);
    if (is_visible(v))
        debug_printf(debug_subsystem::markup, debug_severity::rejected,
                     "Creation of behavior %s was rejected by <%S> element. Wrong DOM model.\n", made->name(),
                     signature());
    return false;
}

// Unlike attaching by name, this adds at the end. A behavior that is already in the chain gives
// true without a second attached(). It must not be null.
bool element::attach_behavior(html::view& v, tool::handle<ctl> behavior) {
    tool::handle<ctl>* link = &behaviors_;
    for (; *link; link = &(*link)->next) {
        if (*link == behavior) return true;
    }
    behavior->next = nullptr;
    // The same object may come back after it has been detached.
    behavior->has_left = false;
    behavior->owner = this;
    *link = behavior;
    return tell_that_it_came(*behavior, v, *this);
}

// ---- Detaching

void element::detach_behavior(html::view* v, ctl& behavior) {
    tool::handle<ctl>* link = &behaviors_;
    while (*link && *link != &behavior) link = &(*link)->next;
    // Not in this chain, or no longer: it isn't told again.
    if (!*link) return;
    // Unlinking may drop the last handle, and the behavior is still used below. Its own next stays
    // set, so a walk that stands on it can go on to the rest.
    const tool::handle<ctl> keep(&behavior);
    *link = tool::handle<ctl>(behavior.next);
    behavior.has_left = true;
    tell_that_it_left(behavior, v, *this);
}

void element::detach_behavior_by_name(html::view* v, tool::chars name) {
    // A sticky one is passed over, so one of the same name behind it can still be found. At most
    // one goes per call.
    ctl* found = find_in_chain(*this, [&](const ctl& c) { return c.name() == name && !c.is_sticky(); });
    if (found) detach_behavior(v, *found);
}

void element::detach_all_behaviors(html::view* v) {
    if (!behaviors()) return;
    tool::handle<element> keep(this);
    // The chain is taken from the element before the first detached() runs, so what a behavior
    // attaches there is not swept away by this loop. Sticky ones go too.
    for (tool::handle<ctl> c = std::move(behaviors_); c;) {
        tool::handle<ctl> next = std::move(c->next);
        c->has_left = true;
        tell_that_it_left(*c, v, *this);
        c = next;
    }
}

// ---- What the style names

// "gauge:widgets" is the gauge of a library.
static tool::chars own_name(const tool::string& wanted) {
    tool::chars rest = wanted;
    return rest.chop(':');
}

// Behaviors whose names begin with a space are the engine's own; styles don't touch them.
void element::reconcile_behaviors(html::view& v, tool::chars, tool::chars new_names) {
    using name_list = tool::array<tool::string>;
    tool::handle<element> keep(this);
    name_list present, wanted;
    for (ctl* c = behaviors(); c; c = c->next.get()) {
        tool::string name = c->name();
        if (!name.is_empty() && name[0] != ' ') present.push(name);
    }
    // Without a uid, or with "none", the wanted list stays empty, and the loop below tries to
    // detach every name present.
    if (uid() && new_names != tool::chars("none")) {
        tool::tokens<char> words(new_names, " ");
        for (tool::chars word; words.next(word);) {
            if (!word.is_empty() && !wanted.contains(word)) wanted.push(word);
        }
    }
    // A player can't give its surface to others: all begin anew around it.
    const bool begins_anew = !wanted.is_empty() && present.contains("video");
    name_list kept;
    // With a and b present and "b:lib c" wanted, a is detached, b stays where it is, and only c is
    // attached. An unwanted name that is present twice is listed twice, and so detached twice.
    for (const tool::string& name : present) {
        if (!begins_anew && std::ranges::any_of(wanted, [&](const tool::string& w) { return own_name(w) == name; }))
            kept.push(name);
        else
            detach_behavior_by_name(&v, name);
    }
    for (const tool::string& name : wanted) {
        if (!kept.contains(own_name(name))) attach_behavior_by_name(v, name);
    }
}

// ---- Calls

bool element::get_property(const tool::value& key, tool::value& out) {
    ctl* found = key.is_string() ? find_behavior(tool::utf8::from_wchars(key.get_chars())) : nullptr;
    if (found) out = tool::value::make_object(found);
    return found;
}

bool element::call_behavior_method(html::view& v, method_call& call) {
    auto takes = [&](ctl& c) { return c.subscription & ctl::method_calls && c.on_method_call(v, *this, call); };
    if (any_behavior(behaviors(), takes)) return true;
    // For developers
    if (call.name == u"_applied_style_rules_") return call.result = matched_rules_value(v), true;
    if (call.name == u"_used_style_properties_") return call.result = used_style_value(v), true;
    constexpr int focus = 0;
    // The focus moves, yet the answer stays false, as no behavior has taken the call. Calls from
    // call_behavior() have the id 255 and never get here with 0.
    if (call.id == focus && is_focusable(v)) v.set_focus(this, 0);
    return false;
}

}  // namespace html
