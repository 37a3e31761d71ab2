// Members of Window that wait: for another window, for an answer, or for the next events.
#include "dom/document.h"
#include "foundation/text_convert.h"
#include "platform/services/file_dialogs.h"
#include "script/document_context.h"
#include "script/foreign_page.h"
#include "script/script_runtime.h"
#include "script/value_conversion.h"
#include "script/window/window_creation.h"
#include "script/window/window_members.h"

namespace qjs {

namespace {

using html::window_kind;
using window_view = xwing::view<xview>;

// What it was closed with; undefined when its user has closed it.
hvalue run_modal(const xcontext& c, xview& v) {
    // Scripts run while this waits and may let go of the view, which is still needed for its
    // answer.
    const tool::handle<xview> keep = &v;
    xwing::window_host* host = xwing::window_host::of(v);
    c.request_pending_jobs();  // promises of the script that waits here go on meanwhile
    const bool has_answer = host && host->run_modal();
    // Taken out even when it isn't used, so that a second modal run of the same view can't return
    // the answer of the first.
    const hvalue answer = std::exchange(v.close_result, {});
    return has_answer ? as_known_to(c, answer) : hvalue();
}

// A question, by "fenlow:msgbox.htm", which finds the options as its parameters.
wanted_window message_box(call& c, JSValueConst options, xview& parent) {
    wanted_window wanted;
    wanted.window.kind = window_kind::dialog;
    wanted.window.parent = &parent;
    wanted.window.url = "fenlow:msgbox.htm";
    wanted.window.asked_by = c.context.document();
    wanted.window.caption = option(c, options, "caption", tool::ustring());
    wanted.window.alignment = option(c, options, "alignment", middle_of_parent);
    wanted.parameters = hvalue::hold(options);
    return wanted;
}

// That of a server takes its time. It is there before its window opens; null when the parent closes meanwhile, or the
// program ends.
tool::handle<html::request> load_page(const xcontext& c, xview& parent, const tool::string& address) {
    // Waits in the parent's loop until the request is no longer pending. Events and scripts run
    // meanwhile, so the parent may be closing afterwards.
    const tool::handle<html::request> r = new html::request(address, html::request::data_type::html);
    r->initiator = c.document();
    r->set_consumed();
    xwing::window_host* host = xwing::window_host::of(parent);
    c.request_pending_jobs();
    parent.issue_request(r, !host);
    if (host) host->wait([&] { return r->get_progress() != html::request::progress::pending; });
    // Still pending after the wait means that the loop was ended early. The request is given up,
    // and null tells modal to open nothing.
    if (parent.is_closing() || r->get_progress() == html::request::progress::pending) return r->abort(), nullptr;
    parent.request_completed(*r);
    // A failed request that brought data is shown all the same, such as the error page of a
    // server. Only one with nothing to show throws.
    if (r->get_progress() == html::request::progress::failed && r->data.is_empty())
        throw om::type_error("file not found: " + address);
    return r;
}

// Takes three things: a Window that exists already, options with a url or html for a page, or
// options of a question. The first is run as it is; the others get a new view. Without a document
// the answer is undefined at once.
hvalue modal(call& c, xview& parent, JSValueConst what) {
    const xcontext& context = c.context;
    if (!context.document()) return {};
    if (parent.is_closing()) throw om::type_error("parent window is closing");
    if (xview* other = find_native<xview>(native_in(what))) return run_modal(context, *other);
    // A Window object whose view has closed isn't found above. It is refused here, or else it
    // would be read as the options of a message box.
    if (native_in(what).type == holds<window_link>) refuse<xview>(native_in(what));

    const tool::handle<xview> keep = &parent;
    const bool is_page = option(c, what, "url", false) || option(c, what, "html", false);
    wanted_window wanted = is_page ? read_window(c, what, window_kind::dialog, &parent) : message_box(c, what, parent);
    // No markup means a page by address. It is loaded before a view is made, so a missing file
    // throws and a closing parent gives undefined without a window appearing.
    if (is_page && wanted.markup.is_empty()) {
        wanted.window.page = load_page(context, parent, wanted.window.url);
        if (!wanted.window.page) return {};
    }
    const tool::handle<window_view> v = new window_view;
    open_window(*v, wanted);
    // Only a question takes on the look of the page that asks; a page given by the script has its
    // own.
    if (!is_page) v->host().look_like(context.document());
    return run_modal(context, *v);
}

// ---- Files and folders, which are given and answered as addresses

tool::ustring path_in(const tool::ustring& path_or_url) {
    return tool::url::file_url_to_path(tool::utf8::from_wchars(path_or_url));
}

// Null for none.
hvalue choose(call& c, xview& v, const xwing::file_dialog& dialog, bool is_always_list) {
    // Without a host no dialog is shown, and the empty list ends in null, just as when the user
    // chooses nothing.
    xwing::window_host* host = xwing::window_host::of(v);
    std::vector<tool::string> chosen;
    c.context.request_pending_jobs();
    for (const tool::ustring& path : host ? xwing::choose_files(*host, dialog) : tool::array<tool::ustring>())
        chosen.push_back(tool::url::path_to_file_url(path));
    if (chosen.empty()) return hvalue(JS_NULL);
    // One choice is a plain string and several are a list, unless the caller wants a list in any
    // case. select_file never does, so a single file is a string even with "multiple";
    // select_folder does so with "multiple".
    const bool is_one = chosen.size() == 1 && !is_always_list;
    return hvalue(is_one ? to_script(c, chosen.front()) : to_script(c, chosen));
}

// That of the first type, if it has one: whoever saves a "Makefile" among all files means that.
tool::ustring usual_extension(const xwing::file_dialog& dialog) {
    const tool::array<xwing::file_dialog::file_type> types = dialog.file_types();
    const tool::string pattern = types.is_empty() ? tool::string() : types[0].patterns[0];
    // Takes "*.htm" as "htm". "*.*" and "*.ht?" have a wildcard after the dot, and "Makefile"
    // doesn't start with "*.", so none of these gives an extension.
    const bool is_one =
        pattern.view().starts_with("*.") && pattern.view().find_first_of("*?", 2) == std::string_view::npos;
    return is_one ? tool::utf8::to_wide_string(pattern.to_slice().skip(2)) : tool::ustring();
}

hvalue select_file(call& c, xview& v, JSValueConst options) {
    using purpose = xwing::file_dialog::purpose;
    const tool::string mode = option(c, options, "mode", tool::string("open"));
    // Either way of asking for several wins over the mode: "save" with "multiple" opens several
    // files.
    const bool takes_several = option(c, options, "multiple", false) || mode == "open-multiple";
    xwing::file_dialog dialog{.wanted = takes_several    ? purpose::open_several
                                        : mode == "save" ? purpose::save
                                                         : purpose::open,
                              .caption = option(c, options, "caption", tool::ustring(u"Select file:")),
                              .path = path_in(option(c, options, "path", tool::ustring())),
                              .filter = option(c, options, "filter", tool::ustring(u"All Files (*.*)|*.*"))};
    // Must come after the dialog is filled in, since the default is worked out from its filter.
    dialog.extension = option(c, options, "extension", usual_extension(dialog));
    return dialog.filter.is_empty() ? hvalue(JS_NULL) : choose(c, v, dialog, false);
}

hvalue select_folder(call& c, xview& v, JSValueConst options) {
    using purpose = xwing::file_dialog::purpose;
    // Decides both the kind of dialog and the form of the answer, so a script that asks for
    // several folders can count on a list.
    const bool takes_several = option(c, options, "multiple", false);
    const xwing::file_dialog dialog{.wanted = takes_several ? purpose::folders : purpose::folder,
                                    .caption = option(c, options, "caption", tool::ustring(u"Select folder:")),
                                    .path = path_in(option(c, options, "path", tool::ustring()))};
    return choose(c, v, dialog, takes_several);
}

// ---- One step of the loop, by its name

bool do_event(const xcontext& c, xview& v, tool::string name) {
    using loop = xwing::window_host::loop;
    constexpr struct {
        std::string_view name;
        loop how;
    } rows[] = {
        {"noWait", loop::without_waiting}, {"untilQuit", loop::until_closed}, {"untilMouseUp", loop::until_mouse_up}};
    xwing::window_host* host = xwing::window_host::of(v);
    // True without a step of the loop when there is no host or the window is closing, and for
    // "I/O" as well.
    if (!host || v.is_closing() || name == "I/O") return true;
    // Stands for each name that the table lacks, an empty one included.
    loop how = loop::one_round;
    for (const auto& row : rows) {
        if (name.view() == row.name) how = row.how;
    }
    c.request_pending_jobs();
    host->do_events(how);
    return true;
}

constinit const auto rows = members(method<select_file>("selectFile", 1), method<select_folder>("selectFolder", 1),
                                    method<modal>("modal", 1), method<do_event>("doEvent", 1));

}  // namespace

// Installed by declare_window_class for trusted contexts only.
constinit const member_rows window_dialog_members = rows;

// For callers that have no script context: a bootstrap one is made to carry the question over and
// the answer back. The answer stays empty when the window was closed without one or was closed
// with something other than a string.
tool::string ask_user(xview& parent, const tool::value& question) {
    const tool::handle<xview> keep = &parent;
    const runtime_use keep_engine;
    const tool::handle<context> asking = context::make_bootstrap();
    tool::string answer;
    // The script values live inside this function, so they are released before the context is
    // closed below.
    reported(*asking, [&] {
        call c{*asking, JS_UNDEFINED, 0, nullptr};
        const hvalue options(value_to_js(*asking, question));
        wanted_window wanted = message_box(c, options.get(), parent);
        const tool::handle<window_view> v = new window_view;
        open_window(*v, wanted);
        v->host().look_like(parent.root());
        const hvalue given = run_modal(*asking, *v);
        if (JS_IsString(given.get())) answer = to_string(*asking, given.get());
    });
    asking->close();
    return answer;
}

}  // namespace qjs
