// What a page does with events that no element of it has handled: links, commands, scrolling by keys.
#include "view/document_events.h"

#include "dom/document_tables.h"
#include "dom/edited_text.h"
#include "dom/element_walker.h"
#include "dom/markup.h"
#include "dom/page_changes.h"
#include "dom/script_links.h"
#include "dom/writers.h"
#include "foundation/text_convert.h"
#include "net/request.h"
#include "platform/system_services.h"
#include "view/events/event_way.h"
#include "view/framed_view.h"
#include "view/input/keyboard.h"
#include "view/page_rights.h"
#include "view/request_rights.h"
#include "view/stranger_limits.h"
#include "view/view.h"

namespace html {
namespace {

bool is_called(const element& e, tool::wchars name) {
    return e.get_attribute(attr::id) == name || e.get_attribute(attr::name) == name;
}

bool navigate(document& page, view& view, const event_behavior& e) {
    tool::string address = e.data.get_item(u"url").to_string_utf8();
    tool::ustring target = e.data.get_item(u"target").to_string();
    if (address.is_empty() || address == "#") return false;
    // A handler has shown another one in its frame, and it waits in a history: its links lead nowhere any more.
    if (!page.parent() && &page != view.root()) return false;
    // A stranger leads nobody but its own frame, whose listeners are asked about all of its links.
    const bool leads_out = leads_to_desktop(target);
    if ((leads_out || target == u"window") && view.frame()) return false;
    if (leads_out) return open_outside(page, e.source(), address);

    const bool is_name = !target.is_empty() && target[0] != '_' && target != u"window";
    if (element* frame = is_name ? find_frame(page, target, e.source()) : nullptr)
        return load_linked(view, *frame, address, page, e.source());
    if (target != u"window") {
        if (frame_of(page)) return false;  // which goes there
        if (tool::url url(address); url.is_anchor_only()) {
            element* anchor = find_anchor(page, url.anchor, e.source());
            if (anchor) view.go_to_anchor(*anchor);
            return anchor;
        }
        if (is_trusted(&page) && (is_name || target == u"_blank")) return false;  // others open no windows
    }
    return load_linked(view, *view.root(), address, page, e.source());
}

// A click on a link says where it leads; who doesn't want that handles the event.
bool follow_link(view& view, const event_behavior& click) {
    element& link = *click.target;
    tool::ustring target;
    link.resolve_attribute(attr::target, target);
    event_behavior request(&link, &link, behavior_code::navigate, click.cause);
    request.data.set_item(u"url", tool::value::make_utf8(link.get_url_attribute(attr::href)));
    request.data.set_item(u"target", tool::value(target));
    return view.send_event(request);
}

}  // namespace

// Into a stranger's page, people paste by keys and by the engine's own menu: his may look as if it did something else.
// Buttons in a text that is edited are a part of it.
bool may_give_command(const element& item, const tool::ustring& command) {
    const bool pastes = command.to_slice().starts_with(u"edit:paste");
    return !is_in_editor(item) &&
           (!pastes || is_trusted(item.get_document()) || (!is_strangers_doing() && shows_as_built(item)));
}

bool leads_to_desktop(const tool::ustring& target) { return target == u"@system" || target == u"system"; }

bool open_outside(const document& page, const element* link, const tool::string& address) {
    tool::url url(address);
    const bool is_harmless = url.scheme == "http" || url.scheme == "https" || url.scheme == "mailto";
    const bool is_anybodys = page.is_remote() || is_in_sandbox(&page) || (link && is_from_anybody(*link));
    if (is_strangers_doing() || (is_anybodys && !is_harmless)) return false;
    return platform::system().open(address);
}

bool load_into(view& view, element& receiver, const tool::string& address, element* cause, bool is_of_given_text) {
    if (cause && is_in_editor(*cause)) {
        debug_printf(debug_subsystem::markup, debug_severity::rejected,
                     "\"%s\" isn't opened: a link in an HTMLAREA leads where a listener of \"navigate\" goes\n",
                     tool::url(address).to_printable());
        return false;
    }
    tool::handle<request> r = new request(address, request::data_type::html);
    r->initiator = &receiver;
    r->cause = cause;
    r->is_of_given_text = is_of_given_text || is_quoted(receiver);
    (receiver.view() ? *receiver.view() : view).issue_request(r);  // the frame may stand around the link's page
    return true;
}

bool may_replace(const element& shown, const document& page, const element& from, const tool::string& address) {
    const bool is_own_place = &shown == &page || &shown == frame_of(page);
    const document* there = is_own_place ? &page : page_in(shown);
    if (!there || !is_trusted(there) || !is_from_anybody(from)) return true;
    // Into a pane beside it, the program's own listener lets the pages of servers, and others may lie below its folder.
    const bool is_known = tool::url(address).is_remote()
                              ? !is_own_place || may_bring_programs(page, address)
                              : lies_beside(page, address, is_own_place ? folders::one : folders::also_below);
    if (is_known) return true;
    debug_printf(debug_subsystem::markup, debug_severity::rejected,
                 "a text that a script has set doesn't lead from this page to \"%s\"\n",
                 tool::url(address).to_printable());
    return false;
}

bool load_linked(view& view, element& receiver, const tool::string& address, document& page, element* link) {
    const bool is_there = link && link->get_document();
    // Nobody knows any more whether it led to the pages beside this one.
    if (link && !is_there && is_from_anybody(*link) && !tool::url(address).is_remote()) return false;
    if (link && !may_replace(receiver, page, *link, address)) return false;
    // Whoever frames a stranger's page is asked about the frames in it, too.
    const tool::handle<element> keep_receiver(&receiver), from(is_there ? link : &page);
    event_behavior asked(from, &receiver, behavior_code::navigate);
    asked.data.set_item(u"url", tool::value::make_utf8(address));
    const bool is_framed_twice = view.frame() && receiver.view() == &view;
    if (is_framed_twice && (around_frame::tell(view, asked) || receiver.view() != &view)) return true;
    return load_into(view, receiver, address, is_there ? link : &page);  // a handler may have named nobody in its place
}

element* find_anchor(const document& page, tool::chars escaped, const element* link) {
    if (escaped.is_empty()) return nullptr;
    const tool::ustring name = tool::url::unescape_wide(escaped);
    return find_meant(link ? *link : page, page, [&](const element& one) { return is_called(one, name); });
}

// Strangers lead the frames that show what they may see. Into an empty one of the program, only people go: by itself,
// their page could show there what looks like the program's.
element* find_frame(document& page, tool::wchars name, const element* link) {
    auto is_meant = [&](const element& e) {
        if ((e.tag != tag::frame && e.tag != tag::iframe) || !is_called(e, name)) return false;
        const document* shown = page_in(e);
        return may_see(page, shown ? *shown : *e.get_document()) || (!shown && !is_strangers_doing());
    };
    const element* host = nullptr;
    for (document* around = &page; around; around = host ? host->get_document() : nullptr) {
        if (element* frame = find_meant(link ? *link : page, *around, is_meant)) return frame;
        host = is_in_sandbox(around) ? around->host_element() : frame_of(*around);
    }
    return nullptr;
}

bool exec_command(view& view, element& source, element& target, const tool::ustring& command,
                  const tool::value& parameter) {
    event_command query(&target, &source, event_command::check);
    query.command = command;
    query.data = parameter;
    if (!view.send_event(query) || query.is_default_prevented()) return false;
    const element* focus = view.focus_element();
    if (focus && is_inside_in_view(*focus, target)) view.keyboard().end_composition();
    event_command order(&target, &source, event_command::execute);
    order.command = command;
    order.data = parameter;
    return view.send_event(order);
}

command_state query_command(view& view, element& source, element& target, const tool::ustring& command,
                            const tool::value& parameter) {
    event_command query(&target, &source, event_command::check);
    query.command = command;
    query.data = parameter;
    if (!view.send_event(query)) return {};
    return {true, query.is_default_prevented() ? tool::value(command_state::disabled) : query.data};
}

element* document::create_tooltip(html::view& view, tooltip kind, const tool::ustring& text, element& owner) {
    tool::handle<element> popup;
    if (kind == tooltip::of_id) {
        popup = find_by_id(text, &owner);
        if (!popup) return nullptr;
    } else {
        popup = element::create_synthetic(tag::popup);
        popup->set_owner(&owner);
        // One is enough for an owner. Who hears of its end may open another.
        tool::array<tool::handle<element>> replaced;
        tables_->popups.remove_if([&](const tool::handle<element>& old) {
            if (old->owner() && (old->owner() != &owner || old->get_attribute(attr::role) != u"tooltip")) return false;
            replaced.push(old);
            return true;
        });
        for (const tool::handle<element>& old : replaced) old->unbind(&view);
        tables_->popups.push(popup);
        if (kind == tooltip::of_markup) {
            tool::string markup = tool::utf8::from_wchars(text);
            tool::bytes data(reinterpret_cast<const tool::byte*>(markup.begin()), size_t(markup.length()));
            parse_markup(*popup, data, {url_.source, "utf-8"}, &view);
        } else {
            tool::array<char16_t> shown(text.to_slice());
            if (kind == tooltip::of_owner) {
                shown.clear();
                owner.collect_text(shown, &view);
            }
            popup->append_child(new html::text(shown));
        }
    }
    popup->set_attribute(attr::role, u"tooltip", &view);
    return popup.get();
}

void document::adopt_popup(element& popup) {
    tables_->popups.push(&popup);
    if (!popup.is_attached()) popup.set_owner(this);
    if (script_links::current) script_links::current->kept_by_page(popup);
}

void document::drop_popup(html::view& view, element& popup) {
    tool::handle<element> keep(&popup);
    if (tables_->popups.remove_if([&](const tool::handle<element>& one) { return one == &popup; })) popup.unbind(&view);
}

bool document::handle_event(html::view& view, event& e) {
    if (element::handle_event(view, e)) return true;
    if (e.is_sinking() || e.is_default_prevented() || !e.target) return false;
    if (e.group() != event_group::behavior) return false;

    const auto& notice = static_cast<event_behavior&>(e);
    switch (notice.code()) {
        case behavior_code::hyperlink_click:  // pages around it have heard where it leads
            return notice.source() && notice.source()->get_document() == this && follow_link(view, notice);
        case behavior_code::navigate: return navigate(*this, view, notice);
        case behavior_code::click:
        case behavior_code::item_chosen: {
            const tool::ustring& command = notice.target->get_attribute(attr::command);
            return notice.source() && !command.is_empty() && may_give_command(*notice.target, command) &&
                   exec_command(view, *notice.target, *notice.source(), command, {});
        }
        case behavior_code::focus_request: view.set_focus(notice.target.get(), 0); return true;
        default: return false;
    }
}

}  // namespace html
