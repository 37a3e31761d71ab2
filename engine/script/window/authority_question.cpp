/*
 * Asks a person whether to connect to a server that nobody known vouches for.
 * ask_about_authorities() puts accepts_authority() into the network options; given a request, it
 * has window_of() find a window to ask in and shows an alert there. Without a window, or with an
 * answer other than "connect", the server is refused.
 */
#include "script/window/authority_question.h"

#include "foundation/text_convert.h"
#include "foundation/url.h"
#include "net/network_options.h"
#include "net/request.h"
#include "script/window/window_creation.h"
#include "view/window_registry.h"

namespace qjs {

namespace {

// That of the page which asks, or the first one, if the window's page itself is asked for. Without any, there is nobody
// to answer.
tool::handle<xview> window_of(const html::request& r) {
    const tool::handle<html::element> asked_by = r.initiator.lock();
    std::vector<tool::handle<html::view>> all = html::window_registry::views_of_this_thread();
    // Put in front so that the loop tries it first. It may then be in the list twice, which does
    // no harm, as the first match is returned.
    if (html::view* its = asked_by ? asked_by->view() : nullptr) all.insert(all.begin(), its);
    for (const tool::handle<html::view>& v : all) {
        // A view qualifies only if it is an xview with a window host; others are passed over.
        if (auto* window = tool::as<xview>(v.get()); window && xwing::window_host::of(*window)) return window;
    }
    return nullptr;
}

tool::value button(const char16_t* id, const char16_t* text) {
    tool::value made = tool::value::make_map();
    made.set_item("id", id);
    made.set_item("text", text);
    return made;
}

bool accepts_authority(html::request& r) {
    const tool::handle<xview> window = window_of(r);
    if (!window) return false;
    const tool::value buttons[] = {button(u"cancel", u"Don’t connect"), button(u"connect", u"Connect")};
    tool::value question = tool::value::make_map();
    question.set_item("type", u"alert");
    question.set_item("caption", u"Unknown server");
    question.set_item("content", u"Nobody known vouches for “" +
                                     tool::utf8::to_wide_string(tool::url(r.get_final_url()).host) +
                                     u"”. It may be another server than it says. Connect all the same?");
    question.set_item("buttons", tool::value::make_array(buttons));
    // Compares with the id given to button() above, not with its text: the two ids must stay
    // alike.
    return ask_user(*window, question) == "connect";
}

}  // namespace

void ask_about_authorities() {
    html::change_network_options([](html::network_options& o) {
        // An answer that was set earlier stays, so a second call changes nothing.
        if (!o.accepts_authority) o.accepts_authority = accepts_authority;
    });
}

}  // namespace qjs
