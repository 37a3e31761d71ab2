#include "view/request_rights.h"

#include "css/css_parser.h"
#include "dom/document.h"
#include "dom/edited_text.h"
#include "dom/writers.h"
#include "foundation/file_names.h"
#include "foundation/system_environment.h"
#include "foundation/text_convert.h"
#include "net/resource_loader.h"
#include "platform/engine_options.h"
#include "view/file_types.h"
#include "view/page_rights.h"
#include "view/view.h"

#include <algorithm>

namespace html {

// ---- Where things lie

namespace {

// Hosts have their own idea of ".." where the scheme is theirs, and may not read a name to its end.
bool is_in_folder_of(const tool::url& wanted, const tool::url& page, folders which = folders::also_below) {
    const bool is_file = wanted.is_local_file();
    const auto path_of = [&](const tool::url& u) {
        return is_file ? tool::get_full_path(tool::text_of_file_name(local_file_at(u.source)))
                       : tool::url::unescape_wide(u.source.to_slice().chop('#').chop('?'));
    };
    const tool::ustring own = path_of(page), path = path_of(wanted);
    const std::u16string_view folder = own.view().substr(0, own.view().rfind(u'/') + 1);
    constexpr std::u16string_view ends(u"\0?#", 3);
    const bool leads_out = !is_file && (path.view().find(u"..") != std::u16string_view::npos ||
                                        path.view().find_first_of(ends) != std::u16string_view::npos);
    // Servers on Windows take either.
    const bool is_below = path.view().find_first_of(u"/\\", folder.size()) != std::u16string_view::npos;
    return page.is_local_file() == is_file && !folder.empty() && path.view().starts_with(folder) && !leads_out &&
           (which == folders::also_below || !is_below);
}

}  // namespace

bool may_bring_programs(const document& page, const tool::string& address) {
    const tool::url wanted(address);
    return wanted.is_remote() ? wanted.compose_origin() == origin_of(page).server : wanted.scheme != "data";
}

bool has_brought_programs(const document& page, const request& sheet) {
    const bool is_led_on = sheet.is_of_given_text && sheet.redirect_count;
    return !is_led_on && !is_upload(sheet) && may_bring_programs(page, sheet.url) &&
           may_bring_programs(page, sheet.get_final_url());
}

// A page that a host has given as a text lies nowhere, unless its address says more than a name.
bool lies_beside(const document& page, const tool::string& address, folders which) {
    tool::url place = page.url();
    const bool lies_somewhere = place.source.view().find_first_of("/:") != std::string_view::npos;
    if (!lies_somewhere || !may_bring_programs(page, address)) return false;
    // Nobody sends anything into the archive that the program lies in, nor to where its host has it by a scheme of its
    // own: that is all the program's.
    tool::bytes item;
    const bool is_hosts = !place.is_remote() && !tool::names_file(place.source) && !place.host.is_empty();
    if (is_hosts || (page.view() && page.view()->find_in_archives(place.source, item))) which = folders::also_below;
    if (is_hosts) place = tool::url(tool::format("%s://%s/", place.scheme, place.host));
    return is_in_folder_of(tool::url(address), place, which);
}

bool is_page_beside(const document& page, const request& r) {
    return is_page(r) && !is_upload(r) && lies_beside(page, r.get_final_url());
}

bool is_led_away(const element& e, int attribute, const tool::string& address) {
    const document* page = e.get_document();
    return page && is_from_anybody(e, attribute) && !lies_beside(*page, address);
}

// ---- Who asks

namespace {

// For servers, also its own, a page in a sandbox comes from nowhere: theirs may be what somebody has sent to the user.
tool::string server_that_asks(const document& page) {
    const tool::string server = origin_of(page).server;
    return !server.is_empty() && is_in_sandbox(&page) ? tool::string(nobodys_server) : server;
}

// What the frames of a text show is no program, whatever it lies beside, nor is what a script gives a frame as data.
// Where people follow its links, they lead to the program's server, and to the pages beside this one.
bool is_anybodys_link(const element& e, const request& r) {
    const document* page = e.get_document();  // null for what stands nowhere
    if (!page || r.type != request::data_type::html || !r.is_of_given_text) return false;
    const bool leads_on = e.tag == tag::a || e.tag == tag::area || e.tag == tag::form || is_editor(e);
    if (!leads_on && (is_quoted(e) || !r.cause.get())) return true;
    if (tool::url(r.url).is_remote()) return false;
    // Hosts have pages and data of others by any name.
    return is_of_other_page(e) || !is_called_so(r) || !lies_beside(*page, r.url);
}

}  // namespace

std::optional<page_origin> find_asker(const request& r) {
    std::optional<page_origin> found;
    // What a frame has for the page in it is a sheet of the page around.
    const bool is_given_sheet = r.type == request::data_type::style && r.cause.get();
    for (const element* e : {r.cause.get(), is_given_sheet ? nullptr : r.initiator.get()}) {
        const document* page = e ? e->get_document() : nullptr;
        const bool is_known = found && (!found->is_trusted || !found->server.is_empty());
        if (!page || is_known) continue;
        const bool is_anybodys = is_anybodys_link(*e, r), is_from_server = !origin_of(*page).server.is_empty();
        found = {is_anybodys && is_from_server ? tool::string(nobodys_server) : server_that_asks(*page),
                 is_trusted(page) && !is_anybodys && !r.is_in_editor && !is_in_editor(*e)};
    }
    // It is nobody's, as it seems, and yet no host's.
    if (const auto stranger = acting_stranger(); stranger && !found)
        found = {*stranger ? server_that_asks(**stranger) : tool::string(), false};
    return found;
}

namespace {

// Many servers lead on to themselves, where nobody listens.
bool is_same_server(const tool::url& asked, const tool::url& answered) {
    const bool is_now_safe = asked.scheme == "http" && answered.scheme == "https" && asked.port == asked.default_port &&
                             answered.port == answered.default_port;
    return asked.host == answered.host && (is_now_safe || asked.compose_origin() == answered.compose_origin());
}

// The server that the program comes from whose frame shows the page. With and without encryption, it has one user.
bool is_of_program_around(const request& r, const tool::url& server) {
    const element* receiver = r.is_strangers() ? r.initiator.get() : nullptr;
    const document* shown_in = receiver ? receiver->get_document() : nullptr;
    const document* program = shown_in ? find_program_around(*shown_in) : nullptr;
    const tool::url own(program ? origin_of(*program).server : tool::string());
    return program && (is_same_server(own, server) || is_same_server(server, own));
}

}  // namespace

bool is_answered_as_asked(const request& r) { return is_same_server(tool::url(r.url), tool::url(r.get_final_url())); }

// What a stranger's page makes itself is its own, whatever address it names. A server that hosts and pages trust
// doesn't lend that to others.
page_origin origin_of_page(const request& r) {
    const tool::url address(r.get_final_url());
    const bool is_from_server = address.is_remote() || (r.asked_by && !r.asked_by->server.is_empty());
    const page_origin nobody{is_from_server ? tool::string(nobodys_server) : tool::string(), false};
    // Whoever names such an address may have it from somebody's mail. It has no part in the rights of their page.
    const bool is_nobodys = (r.asked_by && r.asked_by->server == nobodys_server) || is_disowned(r);
    if (!r.is_markup_given && ((address.scheme == "data" && r.asked_by) || is_nobodys)) return nobody;
    const bool is_made_by_stranger =
        r.is_markup_given && r.asked_by && (!r.asked_by->server.is_empty() || !r.asked_by->is_trusted);
    if (!address.is_remote() || is_made_by_stranger) return r.asked_by.value_or(page_origin());
    const tool::string server = address.compose_origin();
    const bool is_own = r.asked_by && r.asked_by->is_trusted && r.asked_by->server == server;
    const bool is_asked = is_answered_as_asked(r);
    // Another server has led there, or its own to what somebody's text couldn't have named. Strangers lead to no page
    // of the program's server: it may be theirs, and would be taken for the program's.
    const bool is_led_on = !is_asked || (r.is_of_given_text && r.redirect_count);
    if (is_own ? is_led_on : is_of_program_around(r, address)) return nobody;
    return {server, is_asked && (is_own || !r.asked_by)};
}

namespace {

// A mail that was given as a text has the address of the page around it, and others may lie beside that.
bool has_folder_of_its_own(const document& page) {
    const document* behind = page_behind(page);
    while (behind && !is_in_folder_of(behind->url(), page.url())) behind = page_behind(*behind);
    return !behind;
}

// Its address is from outside.
const document* outermost_in_sandbox(const document* page) {
    const document* outermost = nullptr;
    for (; page; page = page_behind(*page)) {
        if (is_in_sandbox(page)) outermost = page;
    }
    return outermost;
}

// Strangers know of the files beside their page. The sheet that its frame has for it names others.
bool may_know_place(const document* stranger, const tool::string& address) {
    if (!tool::names_file(address)) return true;
    const document* page = outermost_in_sandbox(stranger);
    return page && is_in_folder_of(tool::url(address), page->url());
}

}  // namespace

// Pages from the network see nothing of the local disk, nor of what the host brings by schemes of its own; those of a
// program see the files that its scripts may read. Those in a sandbox show what lies beside them, also the pictures
// that a host has elsewhere, and can't read it. Scripts could read the exports of modules, and the values of style
// sheets: they have only those that are no program's.
bool may_load(const request& r) {
    if (needs_consent(r)) return false;
    const tool::url wanted(r.get_final_url());
    const bool is_public = wanted.is_remote() || wanted.scheme == "data" || wanted.scheme == "fenlow";
    if (is_public || !r.asked_by) return true;
    const element *cause = r.cause.get(), *receiver = r.initiator.get();
    const element* asker = cause ? cause : receiver;
    const document* asking = asker ? asker->get_document() : nullptr;  // null also for what stands nowhere
    if (!r.asked_by->server.is_empty()) {
        const bool is_own = r.asked_by->is_trusted && asking && !is_from_anybody(*asker);
        tool::bytes item;
        return is_own && (wanted.is_local_file() ? may_use(asking, platform::engine_options::files)
                                                 : asking->find_in_archives(r.url, item) != nullptr);  // unpacked there
    }
    if (r.asked_by->is_trusted) return true;
    if (asking && is_edited_page(*asking)) asking = asking->parent()->get_document();
    // A program's page shows what the texts in it name, also those that people edit there.
    if (asking && is_trusted(asking)) return r.type != request::data_type::data;
    const document* page = outermost_in_sandbox(asking);
    const bool is_read = r.type == request::data_type::data ||
                         (r.type == request::data_type::html && (!receiver || is_in_sandbox(receiver->get_document())));
    const bool is_hosts = wanted.scheme != "home" && !wanted.is_local_file();
    if (is_hosts && r.type == request::data_type::image) return true;
    if (!page || is_read) return false;
    const bool is_program = r.type == request::data_type::style || r.type == request::data_type::script;
    if (is_program && !has_folder_of_its_own(*page)) return false;
    // Any file may be taken for a sound, and scripts would hear that it is there.
    const bool is_sound = r.type == request::data_type::media && !is_hosts;
    if ((is_program || is_sound) && !is_called_so(r)) return false;
    const std::vector<tool::url>& sheets = asking->sheets_of_frame;  // these bring their pictures
    const bool is_of_sheet = r.type == request::data_type::image && std::ranges::any_of(sheets, [&](const auto& sheet) {
                                 return is_in_folder_of(wanted, sheet);
                             });
    return is_of_sheet || is_in_folder_of(wanted, page->url());
}

tool::string address_to_tell(const tool::string& address) {
    const auto stranger = acting_stranger();
    if (!stranger || may_know_place(*stranger, address)) return address;
    return address.to_slice().skip(address.view().rfind('/') + 1);
}

// A frame gets what a link or a form in its page asks for.
bool may_hear_of(const document& page, const request& r) {
    if (r.is_visit && !is_trusted(&page)) return false;  // it would speak for the page that comes next
    if (!is_trusted(&page) && !may_know_place(&page, r.url)) return false;
    const bool is_answered = r.get_progress() != request::progress::pending;
    if (is_answered && !is_trusted(&page) && !may_read(r)) return false;
    const tool::weak_handle<element>& asker = r.cause.is_assigned() ? r.cause : r.initiator;
    const document* asking = asker.get() ? asker.get()->get_document() : nullptr;
    return asking ? may_direct(&page, *asking) : is_trusted(&page);
}

tool::string origin_name(const page_origin& asker) {
    return asker.server.is_empty() ? tool::string(nobodys_server) : asker.server;
}
tool::string origin_name(const document& page) { return origin_name(page_origin{server_that_asks(page), false}); }

bool may_read(const request& r) {
    if (!r.is_strangers()) return true;
    const tool::url from(r.get_final_url());
    const bool is_for_showing = r.type != request::data_type::data;  // else nothing of this machine would have come
    if (!from.is_remote()) return !is_for_showing || from.scheme == "data" || from.scheme == "fenlow";
    return r.has_come_openly && may_read(r, from, r.response_headers);
}

bool may_read(const request& r, const tool::url& server, const header_list& answer) {
    if (!r.is_strangers()) return true;
    const tool::string* readers = answer.find("Access-Control-Allow-Origin");
    const tool::string& own = r.asked_by->server;
    return server.compose_origin() == own || (readers && (*readers == "*" || *readers == own));
}

namespace {

// A text that may be anybody's names sheets as a stranger's page does. Any file can be read as one, and says by the
// pictures that it asks for what stands in it.
bool is_what_it_claims(const request& r) {
    const bool is_script = r.type == request::data_type::script;
    if (!is_script && r.type != request::data_type::style) return true;
    if (is_script ? is_upload(r) : is_called_otherwise(r)) return false;
    const tool::url from(r.get_final_url());
    const bool is_strangers_own = !from.is_remote() || (r.asked_by && from.compose_origin() == r.asked_by->server);
    const bool is_anybodys = r.import_chain.contains(sheet_source::anybodys_text);
    return (!is_anybodys && (!r.asked_by || r.asked_by->is_trusted || is_strangers_own)) || is_called_so(r);
}

}  // namespace

void withhold_from_strangers(request& r) {
    if (!is_what_it_claims(r) || (r.type == request::data_type::data && !may_read(r))) r.withhold();
}

bool is_framed_by_others(const document& page) {
    const document* around = page_behind(page);
    while (around && (is_trusted(around) || origin_of(*around).server == origin_of(page).server))
        around = page_behind(*around);
    return around;
}

// Whoever is asked may lead on to another server, which would do in the user's name what it is told. People who follow
// a link see where they have come: so they log in by way of other servers, and are known when these lead them back. A
// text in an editor may be anybody's, and asks as a stranger.
bool may_carry_cookies(const request& r, const tool::string& address, tool::chars method) {
    if (r.is_visit && method == "GET") return true;
    if (r.is_framed_by_others) return false;
    const tool::url asked(r.url), now(address);
    const auto is_part_of = [](const tool::string& host, const tool::string& whole) {
        return host.view().ends_with("." + std::string(whole.view()));  // as "www.example.org" of "example.org"
    };
    const bool is_led_away =
        !is_same_server(asked, now) && !is_part_of(asked.host, now.host) && !is_part_of(now.host, asked.host);
    if (is_led_away) return false;
    const bool is_own = r.asked_by && r.asked_by->server == now.compose_origin();
    return is_own || !r.is_strangers();
}

}  // namespace html
