/*
 * Turns what happens to an element into records for one procedure of the host, and turns its
 * answers back into changes of the event or value at hand. An override typically fills a record,
 * passes it through tell and reads back the fields that the host may change. The groups that are
 * checked first come from the constructor, until the host names its own in attached. A host's
 * method calls enter by call_method, pass through the behaviors of the element and are known again
 * in on_method_call by from_host. The last functions attach and detach such handlers for a whole
 * window.
 */
#include "api/elements/host_behavior.h"

#include "api/drawing/lent_graphics.h"
#include "api/elements/node_call.h"
#include "api/values.h"
#include "dom/edited_text.h"
#include "foundation/text_convert.h"
#include "net/request.h"
#include "view/page_rights.h"

namespace api {

using html::element;
using html::view;

// The one place where the procedure is called. The handle keeps the element alive meanwhile, since
// the host may drop other holds on it. Groups aren't checked here, so callers that care must ask
// wants first.
bool ext_ctl::tell(element& e, uint32_t group, void* record) const {
    const tool::handle<element> keep(&e);
    return procedure(tag, of_host(&e), group, record);
}

// First the host may say what it wants to hear.
bool ext_ctl::attached(view&, element& e) {
    uint32_t groups = FENLOW_SUBSCRIPTION;
    // Without a true answer the groups given to the constructor stay. The attachment below is told
    // whatever the host chose, so that it can set up its own state.
    if (tell(e, FENLOW_SUBSCRIPTION, &groups)) groups_ = groups;
    fenlow_attachment record{1};
    tell(e, FENLOW_ATTACHMENT, &record);
    return true;
}

void ext_ctl::detached(view*, element& e) {
    fenlow_attachment record{0};
    tell(e, FENLOW_ATTACHMENT, &record);
}

bool ext_ctl::hear_timer(element& e, uintptr_t id) const {
    fenlow_timer_event record{id};
    // False also when the host didn't ask for timers, which host_timer takes as no claim.
    return wants(FENLOW_TIMER) && tell(e, FENLOW_TIMER, &record);
}

void ext_ctl::on_attribute_change(view&, element& e, int attribute) {
    if (!wants(FENLOW_ATTRIBUTE)) return;
    const tool::string name = html::attr::name_of_id(attribute);
    const tool::ustring value = e.get_attribute(attribute);
    // A missing attribute gives a null value and an empty one gives an empty string, so the host
    // can tell them apart. Both strings belong to this function, and the pointers end with the
    // call.
    fenlow_attribute_change record{of_host(&e), name.c_str(), e.has_attribute(attribute) ? value.c_str() : nullptr};
    tell(e, FENLOW_ATTRIBUTE, &record);
}

bool ext_ctl::on_data_arrived(view&, element& e, html::request& r) {
    // The address and the data are held in locals because the record has bare pointers to them,
    // good for the length of the call.
    const tool::ustring url = tool::utf8::to_wide_string(r.url);
    const tool::bytes data = r.data_bytes();
    fenlow_data_arrived record{of_host(r.initiator.get()), data.data(),        uint32_t(data.size()),
                               uint32_t(r.type),           uint32_t(r.status), url.c_str()};
    return tell(e, FENLOW_DATA_ARRIVED, &record);
}

void ext_ctl::on_style_change(view&, element& e, int level) {
    fenlow_style_change record{uint32_t(level)};
    if (wants(FENLOW_STYLE)) tell(e, FENLOW_STYLE, &record);
}

// ---- What scripts find at the element by the passport's name. Those of strangers find and call nothing here.

const void* ext_ctl::ask_for(uint32_t command) const {
    // The owner is held weakly. Once it is gone there is nobody to ask about, and the answer is
    // null, as it is when the host declines.
    const tool::handle<element> e = owner.lock();
    fenlow_asset_query record{command, nullptr};
    return e && wants(FENLOW_ASSET) && tell(*e, FENLOW_ASSET, &record) ? record.out : nullptr;
}

const fom_passport_t* ext_ctl::passport() {
    if (html::is_strangers_doing()) return nullptr;
    // Null is an answer too: the optional is then filled, and the host isn't asked a second time.
    if (!passport_) passport_ = static_cast<const fom_passport_t*>(ask_for(0));
    return *passport_;
}

// Command 1 asks for the asset, where 0 asked for the passport. This answer isn't kept, so the
// host is asked at each call.
fom_asset_t* ext_ctl::as_asset() { return static_cast<fom_asset_t*>(const_cast<void*>(ask_for(1))); }

// ---- Methods and values

namespace {

// The id that marks a call made by name, with arguments and a result; other ids travel as bare
// numbers.
constexpr int script_call = 255;
// The host call now under way on this thread. It is compared by address, so a call that merely has
// the same id isn't mistaken for it.
thread_local ext_ctl::host_call* from_host;

}  // namespace

// The record must begin with its 32-bit id, whatever follows. Behaviors of the engine see the id
// and arguments, while those of hosts get the record itself.
bool ext_ctl::call_method(view& v, element& e, void* record) {
    host_call call;
    call.id = int(*static_cast<const uint32_t*>(record));
    call.record = record;
    if (call.id == FENLOW_GL_EVENT) {  // for the engine's own drawing areas
        const auto& event = *static_cast<const fenlow_gl_event*>(record);
        call.arguments = {tool::value(int64_t(event.first)), tool::value(int64_t(event.second))};
    }
    // Calls may nest: if the procedure makes call B while A runs, from_host points to B and then
    // to A again. Without this the rest of A would lose its record.
    host_call* const before = std::exchange(from_host, &call);
    const bool is_handled = e.call_behavior_method(v, call);
    from_host = before;
    return is_handled;
}

bool ext_ctl::on_method_call(view&, element& e, html::method_call& call) {
    // The host's own record goes on untouched, so what the procedure writes into it reaches the
    // caller directly.
    if (&call == from_host) return tell(e, FENLOW_METHOD_CALL, from_host->record);
    if (call.id != script_call) {
        // A call of the engine has no record of a host, so one is made that carries just the id.
        fenlow_method_call record{uint32_t(call.id)};
        return tell(e, FENLOW_METHOD_CALL, &record);
    }
    if (html::is_strangers_doing()) return false;
    const tool::string name = tool::utf8::from_wchars(call.name);
    // The name and the arguments are lent for the call: the record points into locals and into the
    // call's own list.
    fenlow_script_call record{name.c_str(), of_host(call.arguments.data()), uint32_t(call.arguments.size()), {}};
    ValueInitImp(&record.result);
    const bool is_handled = tell(e, FENLOW_SCRIPT_CALL, &record);
    // Moves the result out and leaves an empty value in the record, which is why no ValueClearImp
    // follows.
    call.result = std::exchange(own(&record.result), {});
    return is_handled;
}

bool ext_ctl::get_value(view&, element& e, tool::value& out) {
    if (!wants(FENLOW_METHOD_CALL)) return false;
    fenlow_value_call record{FENLOW_GET_VALUE, {}};
    ValueInitImp(&record.value);
    const bool has_one = tell(e, FENLOW_METHOD_CALL, &record);
    // Without a true answer the caller's value stays as it was. What the host may have left in the
    // record is cleared either way.
    if (has_one) out = own(&record.value);
    ValueClearImp(&record.value);
    return has_one;
}

bool ext_ctl::set_value(view&, element& e, const tool::value& v) {
    if (!wants(FENLOW_METHOD_CALL)) return false;
    fenlow_value_call record{FENLOW_SET_VALUE, {}};
    ValueInitImp(&record.value);
    // The host gets a copy, so its changes don't reach the caller's value, which is const.
    own(&record.value) = v;
    const bool is_taken = tell(e, FENLOW_METHOD_CALL, &record);
    ValueClearImp(&record.value);
    return is_taken;
}

bool ext_ctl::is_empty(element& e, bool& out) {
    if (!wants(FENLOW_METHOD_CALL)) return false;
    // Starts with the caller's present answer, so a procedure that returns true without touching
    // the field changes nothing.
    fenlow_is_empty_call record{FENLOW_IS_EMPTY, out};
    if (!tell(e, FENLOW_METHOD_CALL, &record)) return false;
    out = record.is_empty;
    return true;
}

// ---- Drawing

bool ext_ctl::draw(view& v, element& e, gool::graphics& g, gool::point at, uint32_t layer) {
    if (!wants(FENLOW_DRAW)) return false;
    // Must outlive the call below, since the host draws through the name that it lends.
    const lent_graphics lent(g);
    // The border box is moved to where the element is drawn: a left edge of 5 with an offset of 30
    // gives 35.
    const gool::rect box = e.get_border_box(v).translated(at);
    fenlow_draw_event record{layer, lent.name(), {box.left, box.top, box.right, box.bottom}, 0};
    return tell(e, FENLOW_DRAW, &record);
}

// ---- Events

// What happens in a mail happens to the frame or the editor that shows it.
fenlow_element* ext_ctl::seen_by(element& hearing, const tool::handle<element>& named) const {
    // A handler that isn't among the behaviors of the hearing element belongs to the window. It
    // sees the event from the root of the page, or from the hearing element if that has no view.
    const bool is_of_element = html::any_behavior(hearing.behaviors(), [this](html::ctl& c) { return &c == this; });
    element* page = hearing.view() ? hearing.view()->root() : nullptr;
    return of_host(html::seen_from(is_of_element || !page ? hearing : *page, named.get()));
}

bool ext_ctl::handle_mouse(view&, element& e, html::event_mouse& event) {
    if (!wants(FENLOW_MOUSE)) return false;
    // The cursor starts at -1, which stands for no choice. The dragged element and the mode start
    // with their present values, so a host that leaves them alone keeps them.
    fenlow_mouse_event record{event.code_word,
                              seen_by(e, event.target),
                              {event.local.x, event.local.y},
                              {event.in_view.x, event.in_view.y},
                              event.buttons,
                              event.key_modifiers,
                              -1,
                              false,
                              of_host(event.dragged.get()),
                              uint32_t(event.drag_mode)};
    const bool is_handled = tell(e, FENLOW_MOUSE, &record);
    // Answers count only if the host handled the event. A cursor of 0 is a valid choice, hence >=
    // and not >.
    if (is_handled && record.cursor >= 0) event.cursor = gool::cursor::stock(record.cursor);
    if (is_handled) event.dragged = record.dragging ? &own(record.dragging) : nullptr;
    if (is_handled) event.drag_mode = int(record.dragging_mode);
    return is_handled;
}

bool ext_ctl::handle_key(view&, element& e, html::event_key& event) {
    if (!wants(FENLOW_KEY)) return false;
    fenlow_key_event record{event.code_word, seen_by(e, event.target), uint32_t(event.key_code), event.key_modifiers};
    const bool is_handled = tell(e, FENLOW_KEY, &record);
    // Unlike the mouse's answers, these are taken whatever is returned: a host may change the key
    // and still leave the event unhandled.
    event.key_code = int(record.key);
    event.key_modifiers = record.modifiers;
    return is_handled;
}

bool ext_ctl::handle_focus(view&, element& e, html::event_focus& event) {
    if (!wants(FENLOW_FOCUS)) return false;
    // Nothing is read back from this record; the return value is the host's whole answer.
    fenlow_focus_event record{event.code_word, seen_by(e, event.target), uint32_t(event.reason())};
    return tell(e, FENLOW_FOCUS, &record);
}

bool ext_ctl::handle_scroll(view&, element& e, html::event_scroll& event) {
    if (!wants(FENLOW_SCROLL)) return false;
    fenlow_scroll_event record{event.code_word, seen_by(e, event.target),    event.to,
                               event.vertical,  uint32_t(event.source_kind), uint32_t(event.reason())};
    return tell(e, FENLOW_SCROLL, &record);
}

bool ext_ctl::handle_behavior_event(view&, element& e, html::event_behavior& event) {
    if (event.skips_scripts && html::is_strangers_doing()) return false;  // as if people had followed a link
    const tool::ustring name = event.custom_name;
    fenlow_behavior_event record{};
    record.code = event.code_word;
    record.target = seen_by(e, event.target);
    // Remembers what the host was shown, which may be the frame around the real source. Only a
    // different pointer is written back below; otherwise the frame would replace the element
    // inside it.
    fenlow_element* const source = record.source = seen_by(e, event.from);
    record.reason = uintptr_t(event.cause);
    ValueInitImp(&record.data);
    own(&record.data) = event.data;
    record.name = name.c_str();
    const bool is_handled = tell(e, FENLOW_BEHAVIOR_EVENT, &record);
    if (record.source != source) event.from = record.source ? &own(record.source) : nullptr;
    // Data goes back into the event whether it was handled or not. The exchange empties the
    // record, so there is nothing left to clear.
    event.data = std::exchange(own(&record.data), {});
    return is_handled;
}

bool ext_ctl::handle_exchange(view&, element& e, html::event& what) {
    if (!wants(FENLOW_EXCHANGE)) return false;
    // The cast isn't checked: callers must pass an event_exchange.
    auto& event = static_cast<html::event_exchange&>(what);
    fenlow_exchange_event record{event.code_word,
                                 seen_by(e, event.target),
                                 seen_by(e, event.from),
                                 {event.local.x, event.local.y},
                                 {event.in_view.x, event.in_view.y},
                                 uint32_t(event.effect),
                                 {}};
    ValueInitImp(&record.data);
    // The host reads a copy of the data. Only the effect can come back, and only from a host that
    // handled the event.
    own(&record.data) = event.get_data();
    const bool is_handled = tell(e, FENLOW_EXCHANGE, &record);
    if (is_handled) event.effect = int(record.mode);
    ValueClearImp(&record.data);
    return is_handled;
}

bool ext_ctl::handle_gesture(view&, element& e, html::event_gesture& event) {
    if (!wants(FENLOW_GESTURE)) return false;
    const html::gesture_sample& s = event.sample;
    fenlow_gesture_event record{event.code_word,
                                seen_by(e, event.target),
                                {event.local.x, event.local.y},
                                {event.in_view.x, event.in_view.y},
                                s.pan.x,
                                s.pan.y,
                                s.velocity.x,
                                s.velocity.y,
                                s.zoom,
                                s.rotation};
    // The sample is copied into the record, so the host can't alter the gesture.
    return tell(e, FENLOW_GESTURE, &record);
}

}  // namespace api

// ---- Handlers of a whole window

using api::called_window;
using api::ext_ctl;

fenlow_result FenlowWindowAttachEventHandlerImp(fenlow_window window, fenlow_element_procedure procedure, void* tag,
                                                uint32_t groups) {
    const called_window called(window);
    if (!called) return FENLOW_NO_WINDOW;
    // Without groups the handler would hear nothing that is filtered by them, so 0 is refused like
    // a missing procedure.
    if (!procedure || !groups) return FENLOW_BAD_PARAMETER;
    auto attach = [](html::view& v, fenlow_element_procedure procedure, void* tag, uint32_t groups) -> fenlow_result {
        return v.attach_window_behavior(new ext_ctl({}, procedure, tag, groups)) ? FENLOW_OK : FENLOW_FAILED;
    };
    // A call that brings back no result counts as failed.
    return called.call(attach, procedure, tag, groups).value_or(FENLOW_FAILED);
}

// Procedure and tag together tell one handler from another. A call detaches one match at most, and
// finding none is no error.
fenlow_result FenlowWindowDetachEventHandlerImp(fenlow_window window, fenlow_element_procedure procedure, void* tag) {
    const called_window called(window);
    if (!called) return FENLOW_NO_WINDOW;
    if (!procedure) return FENLOW_BAD_PARAMETER;
    auto detach = [](html::view& v, fenlow_element_procedure procedure, void* tag) -> fenlow_result {
        for (html::ctl* c = v.window_behaviors(); c; c = c->next.get()) {
            auto* found = tool::as<ext_ctl>(c);
            if (!found || found->procedure != procedure || found->tag != tag) continue;
            v.detach_window_behavior(*found);
            // The loop must end here: the detached handler may be gone, and the step to its next
            // would read it.
            break;
        }
        return FENLOW_OK;
    };
    return called.call(detach, procedure, tag).value_or(FENLOW_FAILED);
}
