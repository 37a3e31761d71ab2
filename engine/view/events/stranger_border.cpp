#include "view/events/stranger_border.h"

#include "dom/document.h"
#include "foundation/plain_copy.h"
#include "view/page_rights.h"

namespace html {

namespace {

// Who has the focus is a fact, and no message.
bool is_sent_from(const document& page, const event& e) {
    const element* sender = e.source() ? e.source() : e.is_made ? e.target.get() : nullptr;
    return sender && e.group() != event_group::focus && is_or_holds(page, sender->get_document());
}

// What the engine itself finds, as that a page has come, is true whoever has led to it.
bool is_of_people(const event& e) {
    switch (e.code()) {
        case behavior_code::click:
        case behavior_code::press:
        case behavior_code::change:
        case behavior_code::changing:
        case behavior_code::item_chosen:
        case behavior_code::context_menu_setup:
        case behavior_code::context_menu:
        case behavior_code::navigate:
        case behavior_code::hyperlink_click:
        case behavior_code::access_key:
        case behavior_code::submit:
        case behavior_code::reset: return true;
        default: return false;
    }
}

bool is_input(const event& e) {
    constexpr unsigned input = event_group::mouse | event_group::key | event_group::gesture | event_group::exchange;
    return e.group() & input || (e.group() == event_group::behavior && is_of_people(e));
}

// Events that pages make themselves, under names of their own.
bool is_message(const event& e) {
    return e.group() == event_group::behavior && (e.is_made || e.code() == behavior_code::named);
}

}  // namespace

bool is_kept_from(const element& hearing, const event& e, bool is_around) {
    if (e.group() == event_group::command) {
        const document *page = hearing.get_document(), *menu = e.source() ? e.source()->get_document() : nullptr;
        return page && menu && !may_see(*page, *menu);
    }
    const document* page = is_around ? hearing.get_document() : nullptr;
    if (is_trusted(page)) return false;
    const document* told_in = e.target ? e.target->get_document() : nullptr;
    return is_input(e) || (is_message(e) && !(told_in && may_see(*page, *told_in)));
}

bool is_loose_of_stranger(const event& e) {
    const element* target = e.target.get();
    if (!target || target->is_connected()) return false;
    const document* page = target->get_document();
    return page ? !is_trusted(page) : target->maker == element::made_by::strangers;
}

element* last_to_hear(const event& e) {
    const document* page = e.target ? e.target->get_document() : nullptr;
    // A page answers for itself whether it may go: those around it stay.
    if (e.group() == event_group::behavior && e.code() == behavior_code::document_close_request && page &&
        page == e.target && page->parent())
        return e.target.get();
    for (; page && page->parent(); page = page->parent()->get_document()) {
        element* frame = frame_of_stranger(*page);
        if (frame && is_sent_from(*page, e)) return frame;
    }
    return nullptr;
}

bool is_pretended(const event& e) {
    if (!e.ends_in_frame || !is_strangers_doing()) return false;
    return e.group() != event_group::behavior || (e.code() != behavior_code::named && (e.is_made || is_of_people(e)));
}

target_behind::target_behind(element* frame, event& e) : event_(e), frame_(frame), target_(e.target) {
    if (frame) e.target = frame;
}

// Handlers may have named another one.
target_behind::~target_behind() {
    if (frame_ && event_.target == frame_) event_.target = target_;
}

event_account::event_account(const event& e) {
    if (e.group() == event_group::mouse) input = static_cast<const event_mouse&>(e).buttons;
    if (e.group() == event_group::key) input = unsigned(static_cast<const event_key&>(e).key_code);
    if (e.group() == event_group::behavior) from = static_cast<const event_behavior&>(e).from;
}

void event_account::give_back(event& e) const {
    if (e.group() == event_group::mouse) static_cast<event_mouse&>(e).buttons = input;
    if (e.group() == event_group::key) static_cast<event_key&>(e).key_code = int(input);
    if (e.group() == event_group::behavior) static_cast<event_behavior&>(e).from = from;
}

data_from_stranger::data_from_stranger(element* hearing, event& e, copy& known)
    : event_(hearing ? &e : nullptr),
      skips_scripts_(e.skips_scripts),
      may_answer_(hearing && is_trusted(hearing->get_document())),
      copy_(known) {
    if (!hearing) return;
    e.skips_scripts |= is_pretended(e);
    // What people do is told as it was, whatever a page on the way has made of it.
    if (known.is_made && is_input(e) && !e.is_handled())
        known.account.give_back(e), e.data = known.of;
    else if (!known.is_made || !(known.of == e.data))
        known = {e.data, tool::plain_copy(e.data), true, {}};
    // Where a page lies may say who the user is: only programs hear of that.
    e.data = given_ = may_answer_ || is_message(e) || is_input(e) ? known.made : tool::value();
}

// Handlers may have answered by the data.
data_from_stranger::~data_from_stranger() {
    if (!event_) return;
    event_->skips_scripts = skips_scripts_;
    copy_.account = event_account(*event_);
    if (event_->data == given_)
        event_->data = copy_.of;
    else if (may_answer_)
        copy_ = {event_->data, event_->data, true, copy_.account};
}

element* seen_by_handler(const event& e, element* named) {
    return outside_of_strangers(named, e.current_target ? e.current_target->get_document() : nullptr);
}

}  // namespace html
