#include "controls/frames/document_replacement.h"

#include "controls/shared/settings.h"
#include "dom/attributes.h"
#include "dom/edited_text.h"
#include "dom/element_extras.h"
#include "dom/page_changes.h"
#include "foundation/text_convert.h"
#include "view/bound_images.h"
#include "view/events/event_way.h"
#include "view/framed_view.h"
#include "view/page_rights.h"
#include "view/popups/popups.h"
#include "view/request_rights.h"
#include "view/saved_pages.h"
#include "view/view.h"

namespace html::behavior {

namespace {

constexpr int greatest_level = 16;

const document* page_around(const document& page) {
    const element* frame = frame_of(page);
    return frame ? frame->get_document() : nullptr;
}

bool refuse(const tool::string& address, const char* reason) {
    debug_printf(debug_subsystem::markup, debug_severity::rejected, "the frame doesn't show \"%s\": %s\n",
                 tool::url(address).to_printable(), reason);
    return false;
}

// All pages hold it that strangers' pages frame. Each of them may frame others.
thread_local const tool::handle<tool::resource> framed_by_strangers = new tool::resource;

// Why the frame shows nothing, whatever it is; null where it may.
const char* find_limit(const element& frame) {
    int level = 0;
    for (const document* page = frame.get_document(); page; page = page_around(*page)) ++level;
    if (level > greatest_level) return "there are too many frames around it";
    const bool is_another = framed_by_strangers->ref_count() > most_frames_of_strangers && !page_of(frame);
    return is_another && !is_trusted(frame.get_document()) ? "other pages have too many frames already" : nullptr;
}

// On the web, `sandbox` has more such words. What they name is never allowed here.
bool lets_scripts_run(const element& frame) {
    tool::ustring allowed;
    if (!flag_setting(frame, attr::sandbox) || !frame.resolve_attribute(attr::sandbox, allowed)) return true;
    return std::ranges::any_of(split_words(allowed),
                               [](tool::wchars word) { return word.equals_ignore_case(u"allow-scripts"); });
}

// The sheets of a pager have a frame of their own: it stands for the pager.
const element* pager_of(const element& frame) {
    const view* shown_in = frame.view();
    return shown_in && !shown_in->frame() ? shown_in->shown_for() : nullptr;
}

sandbox sandbox_of(const element& frame) {
    const element* pager = pager_of(frame);
    const sandbox own{flag_setting(frame, attr::sandbox), lets_scripts_run(frame)};
    if (!pager) return own;
    return {own.is_on || flag_setting(*pager, attr::sandbox), own.runs_scripts && lets_scripts_run(*pager)};
}

// As the frame's attributes want it.
tool::handle<document> make_page_for(element& frame, request& r, const page_settings& settings) {
    static const int debug_mode = attr::id_of_name("debug-mode");
    const sandbox now = sandbox_of(frame), &before = settings.asked_in;
    document& around = *frame.get_document();
    const bool is_program = is_trusted(&around);
    // Markup that may be anybody's has no part in the rights of the page around it, nor has what a script shows in the
    // frame of a text: it may have looked for its own one, of that name.
    const element* pager = pager_of(frame);
    const bool is_anybodys = r.is_markup_given && (r.is_of_given_text || is_quoted(pager ? *pager : frame));
    const bool is_sandboxed = now.is_on || before.is_on || is_anybodys;
    const bool may_run = runs_scripts(around) && now.runs_scripts && before.runs_scripts;
    // A mail comes from no server, though the program may.
    const bool is_mail = is_program && is_sandboxed;
    if (r.is_markup_given) r.asked_by = {is_mail ? tool::string() : origin_of(around).server, is_program && !is_mail};
    const tool::handle<document> page = make_document(r);
    if (!is_program) page->extras().resources.push(framed_by_strangers);
    page_rights& rights = rights_of(*page);
    rights.is_in_sandbox |= is_sandboxed || is_in_sandbox(&around);
    rights.runs_scripts &= may_run;
    const bool is_shown_by_text = is_quoted(frame) || (r.is_of_given_text && !r.cause.get());
    if (is_program && !now.is_on && is_shown_by_text && !rights.is_trusted())
        debug_printf(debug_subsystem::markup, debug_severity::info,
                     "%s has no rights of the program: a text has named it, as by \"innerHTML\" or \"value\"\n",
                     tool::url(r.url).to_printable());
    page->scripts_enabled &= settings.runs_scripts && around.scripts_enabled && !is_edited_markup(frame);
    if (!may_see(around, *page)) keep_pixels_from(around);
    page->debug_mode = settings.debug_mode || (flag_setting(frame, debug_mode) && !is_from_anybody(frame, debug_mode));
    page->set_media_variables(settings.media_variables);
    if (is_editor(frame)) take_bound_images(*page, around);
    if (const tool::ustring& direction = frame.get_attribute(attr::dir); !direction.is_empty())
        page->set_attribute(attr::dir, direction);
    return page;
}

// The frame's own sheet for what it shows.
void load_content_style(element& frame, document& page) {
    static const int content_style = attr::id_of_name("content-style");
    if (!may_direct(frame.get_document(), page)) return;
    // A text has nothing of the program to give to what it frames.
    if (is_quoted(frame) && is_from_anybody(frame, content_style)) return;
    tool::ustring address;
    if (!frame.resolve_attribute(content_style, address) || address.is_empty()) return;
    const tool::string sheet = tool::url::combine(frame.base_url(), tool::utf8::from_wchars(address));
    if (!is_led_away(frame, content_style, sheet)) page.add_first_sheet(sheet, frame);
}

}  // namespace

document* directed_page_of(const element& frame) {
    document* page = page_of(frame);
    return page && may_direct(frame.get_document(), *page) ? page : nullptr;
}

bool may_show(const element& frame, const tool::string& address) {
    if (const char* limit = find_limit(frame)) return refuse(address, limit);
    const tool::string wanted = tool::url(address).compose(false, true);
    for (const document* page = frame.get_document(); page; page = page_around(*page)) {
        if (page->url().compose(false, true) == wanted) return refuse(address, "it would frame itself");
    }
    return true;
}

void unload_page(view& v, element& frame) {
    const tool::handle<document> page = page_of(frame);
    if (const tool::handle<view> own = take_view_out(frame)) return own->close();
    if (!page) return;
    v.end_document(*page);
    page->remove(true, &v);
}

void take_out(view& v, element& frame, document& page) {
    if (const tool::handle<view> own = take_view_out(frame))
        own->popups().element_leaving(page);
    else
        page.remove(false, &v);
}

namespace {

bool read_page(view& v, element& frame, const tool::handle<document>& page, request& r, bool is_next,
               marked_selection* selection = nullptr) {
    frame.hold_page(page, &v);
    page->attach_view(&v);
    load_content_style(frame, *page);
    return v.read_document(*page, r, is_next, selection);
}

// What the frame shows instead of a page goes. Answers false when somebody has taken the frame away, before or by that.
bool make_room(view& v, element& frame) {
    if (frame.view() == &v) frame.clear(&v);
    return frame.view() == &v;
}

// It sees nothing of the page around the frame.
void show_apart(element& frame, const tool::handle<document>& page, request& r) {
    static const int selectable = attr::id_of_name("selectable");
    const tool::handle<view> own = &open_view_in(frame);
    if (frame.has_attribute(selectable)) page->set_attribute(selectable, frame.get_attribute(selectable));
    page->attach_view(own.get());
    load_content_style(frame, *page);
    own->show_document(page, r);
}

}  // namespace

void show_page(view& v, element& frame, request& r, const page_settings& settings) {
    const tool::handle<element> keep(&frame);
    const tool::handle<document> before = page_of(frame);
    if (r.data.is_empty() || (find_limit(frame) && !may_show(frame, r.url))) return;
    if (before && before->is_leaving) return;
    const bool had_focus = v.focus_element() && is_inside_in_view(*v.focus_element(), frame);
    view* const shown_in = before ? before->view() : nullptr;
    if (shown_in && !shown_in->may_close(*before) && !view_in(frame)) return;  // only a program's page may refuse

    view_update_guard guard(v);
    event_behavior keeping(before, &frame, behavior_code::keep_document);
    if (before && v.send_event(keeping))
        take_out(v, frame, *before);
    else
        unload_page(v, frame);
    if (!make_room(v, frame)) return;
    const tool::handle<document> fresh = make_page_for(frame, r, settings);
    if (!may_see(*fresh, *frame.get_document())) return show_apart(frame, fresh, r);
    if (!read_page(v, frame, fresh, r, bool(before)) || !had_focus) return;
    if (const tool::handle<document> page = page_of(frame)) v.set_focus(page.get());
}

bool read_page(view& v, element& frame, request& r, const page_settings& settings, bool is_next,
               marked_selection* selection) {
    if (!make_room(v, frame)) return false;
    const tool::handle<document> page = make_page_for(frame, r, settings);
    return read_page(v, frame, page, r, is_next, selection);
}

bool awaited_page::note(element& frame, request& r) {
    if (r.initiator != &frame || r.type != request::data_type::html) return false;
    if (!may_show(frame, r.url)) r.abort(403);
    expected_ = &r;
    asked_in_ = sandbox_of(frame);
    return true;
}

awaited_page::arrival awaited_page::take(element& frame, request& r) {
    if (r.initiator != &frame || r.type != request::data_type::html || r.is_consumed()) return arrival::of_others;
    r.set_consumed();
    if (expected_ != &r) return arrival::too_late;
    expected_.reset();
    return r.redirect_count && !may_show(frame, r.get_final_url()) ? arrival::too_late : arrival::to_be_shown;
}

}  // namespace html::behavior
