#include "platform/accessibility/page_news.h"

#include "dom/document.h"
#include "dom/element_timer.h"
#include "foundation/dispatch.h"
#include "foundation/functor.h"
#include "net/request.h"
#include "view/accessibility/names.h"
#include "view/accessibility/navigation.h"
#include "view/accessibility/roles.h"
#include "view/accessibility/states.h"
#include "view/focus/focus.h"
#include "view/posted_work.h"
#include "view/window_registry.h"

#include <algorithm>
#include <unordered_set>

namespace atk {

namespace {

using namespace html::accessibility;
using html::element;

template <class... Notice>
constexpr unsigned bits(Notice... all) {
    return (0u | ... | (1u << unsigned(all)));
}

// Pages in frames may have views of their own.
html::view& window_of(html::view& v) { return v.view_around() ? window_of(*v.view_around()) : v; }

constexpr unsigned changes_tree = bits(notice::content, notice::shown);

std::vector<object_hold> window_objects() {
    std::vector<object_hold> all;
    for (const tool::handle<html::view>& v : windows()) all.emplace_back(page_object::of(*v->root()));
    return all;
}

// The items behind a new one have others now, by which readers call them.
void tell_numbers(const element& list) {
    for (const tool::handle<html::node>& item : list.children()) {
        if (page_object* known = page_object::find(*item)) known->tell_name();
    }
}

// When its list closes, the focus comes back to it. Readers name it once if they hear of that first.
bool is_closed_field(element& e) {
    return e.role() == control_kind::drop_down && !e.stored_state().has(html::element_state::expanded) &&
           &typed_part(e) != &e;
}

element* around(const element& e) { return e.is_view_root() ? e.view()->frame() : e.parent_in_view(); }

// Readers have no other way for a text that stands nowhere: they read out what a passing message is called.
void read_out(AtkObject* window, const std::string& text) {
    static GType type = [] {
        const GTypeInfo info{.class_size = sizeof(AtkObjectClass),
                             .class_init =
                                 [](void* made, void*) {
                                     auto& c = *static_cast<AtkObjectClass*>(made);
                                     c.get_role = [](AtkObject*) { return ATK_ROLE_NOTIFICATION; };
                                 },
                             .instance_size = sizeof(AtkObject)};
        return functions().g_type_register_static(functions().atk_object_get_type(), "FenlowMessage", &info,
                                                  GTypeFlags(0));
    }();
    auto* message = static_cast<AtkObject*>(functions().g_object_new(type, nullptr));
    message->name = functions().g_strdup(text.c_str());  // nobody has to hear of these by themselves
    message->accessible_parent = static_cast<AtkObject*>(functions().g_object_ref(window));
    const int last = functions().atk_object_get_n_accessible_children(window);
    functions().g_signal_emit_by_name(window, "children-changed::add", last, message);
    functions().atk_object_notify_state_change(message, ATK_STATE_SHOWING, true);
    functions().g_signal_emit_by_name(window, "children-changed::remove", last, message);
    functions().g_object_unref(message);
}

constexpr int quiet_ms = 200, longest_wait_ms = 1000;

class news_timer final : public tool::resource_x<news_timer, html::element_timer> {
public:
    explicit news_timer(page_news& news) : news_(news) {}  // which lives as long as the process
    // Again, if it has been started before.
    static void start(page_news& news, html::view& v, int milliseconds) {
        constexpr int of_readers = 3;  // the third number, which tells it from others
        html::document* const page = window_of(v).root();
        if (tool::async::dispatch* const dispatch = page->dispatch())
            dispatch->start_timer(milliseconds, 0, 0, of_readers, page)->payload = new news_timer(news);
    }
    bool is_due(html::view&, element&) override { return news_.read_out_waiting(), false; }

private:
    page_news& news_;
};

}  // namespace

std::vector<tool::handle<html::view>> windows() {
    std::vector<tool::handle<html::view>> all = html::window_registry::views_of_this_thread();
    std::erase_if(all, [](const tool::handle<html::view>& v) { return !v->root() || v->is_out_of_sight(); });
    return all;
}

// ---- What has happened

void page_news::on_notice(html::view& v, element& e, notice what) {
    // Nobody sees the page, or it lives on another thread than ATK's objects.
    if (!window_of(v).get_native_handle() || tool::async::thread_calls::own_number() != thread_) return;
    if (what != notice::window && !page_object::has_any()) return;
    if (bits(what) & changes_tree) page_object::content_changed();
    change& here = changes_[e.uid()];
    here.where = &e;
    here.what |= bits(what);
    const bool is_due = std::ranges::any_of(due_in_, [&](const auto& other) { return other.get() == &v; });
    if (!is_due && tell_soon(v)) due_in_.emplace_back(&v);
}

// Behind all that is still on its way: a menu that closes passes its own places first.
bool page_news::tell_soon(html::view& v) {
    return v.post_function(new tool::function_functor([this, &v] {
        constexpr int most_rounds = 8;
        if (!v.posted().is_empty() && ++rounds_ < most_rounds) return void(tell_soon(v));
        rounds_ = 0;
        tell();
    }));
}

void page_news::begin() {
    for (const tool::handle<html::view>& v : windows()) on_notice(*v, *v->root(), notice::window);
}

page_news::changes page_news::take_changes() {
    changes all;
    for (const auto& [number, one] : std::exchange(changes_, {})) {
        const tool::handle<element> e = one.where.lock();
        if (e && e->is_connected() && e->view()) all.emplace_back(e, one.what);
    }
    // As they stand in their pages, more or less: elements are numbered as they are made, downwards.
    std::ranges::sort(all, std::greater(), [](const auto& one) { return one.first->uid(); });
    return all;
}

void page_news::tell() {
    for (const tool::weak_handle<html::view>& waiting : std::exchange(due_in_, {})) {
        const tool::handle<html::view> v = waiting.lock();
        if (v && !v->is_closing()) v->flush_updates();  // what is new has boxes then, and can be read
    }
    const changes all = take_changes();
    tell_windows();
    tell_active_window();
    tell_tree(all);
    tell_states(all, false);
    tell_focus();
    tell_states(all, true);
    tell_texts(all);
    take_news(all);
    page_object::forget_gone();
}

// ---- Windows

void page_news::tell_windows() {
    const std::vector<object_hold> now = window_objects(), before = std::exchange(told_windows_, now);
    if (now != before) tell_changed_list(program_, before, now);
}

void page_news::tell_active_window() {
    const auto all = windows();
    const auto found = std::ranges::find_if(all, [](const auto& v) { return v->focus().is_active(); });
    html::view* const now = found == all.end() ? nullptr : found->get();
    const tool::handle<html::view> before = active_.lock();
    if (before == now) return;
    auto report = [](html::view& v, const char* signal, bool is_active) {
        if (!v.root()) return;
        AtkObject* window = page_object::of(*v.root());
        functions().g_signal_emit_by_name(window, signal);
        functions().atk_object_notify_state_change(window, ATK_STATE_ACTIVE, is_active);
    };
    if (before) page_object::tell_focus(nullptr), report(*before, "deactivate", false);
    if (now) report(*now, "activate", true);
    active_ = now;
}

// ---- What is in them

void page_news::tell_tree(const changes& all) {
    std::unordered_set<const page_object*> told;
    for (const auto& [changed, what] : all) {
        if (!(what & changes_tree)) continue;
        // What readers don't know yet is listed by the nearest element around it that they do know.
        for (element* e = changed.get(); e; e = around(*e)) {
            page_object* o = page_object::find(*e);
            if (!o || !told.insert(o).second) continue;
            o->tell_children();
            if (o->is_in_tree()) o->tell_name();
            if (e->tag == html::tag::ol) tell_numbers(*e);
            if (e != changed.get() && o->has_told_children()) break;
        }
    }
}

void page_news::tell_states(const changes& all, bool of_closed_fields) {
    for (const auto& [changed, what] : all) {
        html::view& v = *changed->view();
        element* const own = listed_at(v, changed.get());
        page_object* const o = own ? page_object::find(*own) : nullptr;
        if (!o || !o->is_in_tree()) continue;  // what nobody has seen yet, or sees any more, changes for nobody
        if (is_closed_field(*own) != of_closed_fields) continue;
        if (what & bits(notice::name)) o->tell_name();
        if (what & bits(notice::description)) o->tell_description();
        if (what & bits(notice::state, notice::shown)) o->tell_state();
        if (what & bits(notice::choice)) functions().g_signal_emit_by_name(o->self, "selection-changed");
        element* const summary = what & bits(notice::state) ? summary_of(*changed) : nullptr;
        if (page_object* names_it = summary ? page_object::find(*summary) : nullptr) names_it->tell_state();
    }
}

// A list or a menu has an item in mind, also a drop-down that is closed.
void page_news::tell_focus() {
    heard_.clear();
    html::view* v = active_.get();
    element* focus = v ? v->focus_element() : nullptr;
    for (html::view* inner; focus && (inner = html::view_in(*focus)) && inner->focus_element();)
        v = inner, focus = inner->focus_element();
    if (!focus || (focus->is_view_root() && !v->view_around())) return void(page_object::tell_focus(nullptr));
    element* const item = focused_in(*v, *focus);
    const bool is_seen = item->is_visible_up_to(*item->view());
    element* const told = is_seen ? listed_at(*item->view(), item) : listed_at(*v, focus);
    const bool has_come = page_object::tell_focus(told);
    if (told) tell_description(*told, has_come);
    const tool::weak_handle<element> before =
        std::exchange(told_item_, tool::weak_handle<element>(is_seen ? nullptr : item));
    if (!is_seen && !has_come && before.get() != item)
        functions().g_signal_emit_by_name(page_object::of(*focus), "active-descendant-changed", page_object::of(*item));
}

// When a part of a date changes, readers hear that part, and not the whole date again.
void page_news::tell_description(element& focus, bool has_come) {
    page_object& o = page_object::of(page_object::of(focus));
    if (has_come) o.description = to_utf8(description_of(*focus.view(), focus));  // readers say it then
    if (has_come || (!unit_of(focus) && o.tell_description())) heard_ = *o.description;
}

void page_news::tell_texts(const changes& all) {
    for (const auto& [changed, what] : all) {
        element* const own = listed_at(*changed->view(), changed.get());
        if (!own || !(what & bits(notice::value, notice::text_selection))) continue;
        // Of a date, and of a rich text, the part where people are tells it.
        element* const part = focused_in(*changed->view(), *own);
        for (element* e : {own, part != own ? part : nullptr}) {
            page_object* const o = e ? page_object::find(*e) : nullptr;
            if (o && what & bits(notice::value)) o->tell_value();
            if (o && what & bits(notice::text_selection)) o->tell_selection();
        }
    }
}

void page_news::take_news(const changes& all) {
    for (const auto& [changed, what] : all) {
        if (!(what & bits(notice::content, notice::shown, notice::window))) continue;
        html::view& v = *changed->view();
        const std::string news = to_utf8(regions_.take_news(v, *changed));
        if (heard_.find(news) != heard_.npos) continue;  // there may be none
        std::erase_if(waiting_, [&](const waiting_news& before) {
            return before.changed.get() == changed &&
                   to_utf8(text_in(v, *changed)).find(before.text) == std::string::npos;
        });
        if (waiting_.empty()) waiting_since_ms_ = tool::async::clock_ms();
        waiting_.push_back({changed, news});
        // A page that has gone took the timer along: then these are late, and come at once.
        const int64_t left = waiting_since_ms_ + longest_wait_ms - tool::async::clock_ms();
        news_timer::start(*this, v, int(std::clamp<int64_t>(left, 1, quiet_ms)));
    }
    regions_.forget_gone();
}

void page_news::read_out_waiting() {
    for (const waiting_news& one : std::exchange(waiting_, {})) {
        const tool::handle<element> changed = one.changed.lock();
        if (changed && changed->view()) read_out(page_object::of(*window_of(*changed->view()).root()), one.text);
    }
}

}  // namespace atk
