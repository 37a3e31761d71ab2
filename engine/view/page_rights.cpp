#include "view/page_rights.h"

#include "dom/document.h"
#include "dom/edited_text.h"
#include "dom/given_markup.h"
#include "dom/script_links.h"
#include "foundation/file_names.h"
#include "foundation/system_environment.h"
#include "foundation/text_convert.h"
#include "net/resource_loader.h"
#include "platform/engine_options.h"
#include "view/focus/focus.h"
#include "view/input/mouse.h"
#include "view/view.h"

namespace html {

namespace {

// A page that is printed has the one that prints it around it.
document* page_around(const document& page) {
    if (page.parent()) return page.parent()->get_document();
    const element* owner = page.view() ? page.view()->printed_for() : nullptr;
    return owner ? owner->get_document() : nullptr;
}

// The outermost one: its address is from outside.
const document* find_sandboxed_page(const document* page) {
    const document* found = nullptr;
    for (; page; page = page_around(*page)) {
        if (page->sandboxed || page->is_from_sandbox) found = page;
    }
    return found;
}

std::optional<const document*> acting_stranger() {
    return script_links::current ? script_links::current->calling_stranger() : std::nullopt;
}

bool may_act_on(const document* page) {
    const std::optional<const document*> stranger = acting_stranger();
    return !stranger || !page || (*stranger && may_see(**stranger, *page));
}

enum class folders { one, also_below };

// Hosts have their own idea of ".." where the scheme is theirs.
bool is_in_folder_of(const tool::url& wanted, const document& page, folders which) {
    const bool is_file = wanted.is_local_file();
    const auto path_of = [&](const tool::url& u) {
        return is_file ? tool::get_full_path(tool::text_of_file_name(local_file_at(u.source)))
                       : tool::url::unescape_wide(u.source);
    };
    const tool::ustring own = path_of(page.url()), path = path_of(wanted);
    const std::u16string_view folder = own.view().substr(0, own.view().rfind(u'/') + 1);
    const bool leads_out = !is_file && path.view().find(u"..") != std::u16string_view::npos;
    const bool is_below = path.view().find(u'/', folder.size()) != std::u16string_view::npos;
    return page.url().is_local_file() == is_file && !folder.empty() && path.view().starts_with(folder) && !leads_out &&
           (which == folders::also_below || !is_below);
}

}  // namespace

bool is_or_holds(const document& page, const document* other) {
    while (other && other != &page) other = page_around(*other);
    return other;
}

bool is_in_sandbox(const document* page) { return find_sandboxed_page(page); }

page_origin origin_of(const document& page) {
    if (page.document_request) return page.document_request->origin;
    const bool is_remote = page.url().is_remote();
    return {is_remote ? page.url().compose_origin() : tool::string(), !is_remote};
}

// For servers, also its own, a page in a sandbox comes from nowhere: theirs may be what somebody has sent to the user.
static constexpr const char* nobodys_server = "null";
static tool::string server_that_asks(const document& page) {
    const tool::string server = origin_of(page).server;
    return !server.is_empty() && is_in_sandbox(&page) ? tool::string(nobodys_server) : server;
}

bool is_trusted(const document* page) { return !page || (origin_of(*page).is_trusted && !is_in_sandbox(page)); }

bool may_use(const document* page, unsigned features) {
    return platform::options().script_features & features && is_trusted(page);
}

bool may_write_files(const element& e) { return may_use(e.get_document(), platform::engine_options::files); }

bool may_see_all(const document& page) { return !page.is_remote() && !is_in_sandbox(&page); }

bool may_see(const document& page, const document& other) {
    const bool is_its_text = other.document_request && other.document_request->is_markup_given;
    if (may_see_all(page) || (is_its_text && page_around(other) == &page)) return true;
    const bool is_its_own = !is_in_sandbox(&page) || is_or_holds(page, &other);
    return is_its_own && origin_of(page).server == origin_of(other).server;
}

bool is_own_place(const document& page, const tool::string& address) {
    const tool::url wanted(address);
    return !wanted.is_remote() || wanted.compose_origin() == origin_of(page).server;
}

bool may_bring_programs(const document& page, const tool::string& address) {
    return tool::url(address).scheme != "data" && is_own_place(page, address);
}

bool lies_beside(const document& page, const tool::string& address) {
    const tool::url wanted(address);
    return wanted.scheme != "data" && is_own_place(page, address) && is_in_folder_of(wanted, page, folders::one);
}

// A frame that was taken out of its page has nobody around it.
element* frame_of_stranger(const document& page) {
    element* frame = page.parent();
    const document* around = frame ? frame->get_document() : nullptr;
    return around && !may_see(page, *around) ? frame : nullptr;
}

element* seen_from(const element& asking, element* named) {
    named = outside_of_strangers(named, asking.get_document());
    const element* part = named ? find_edited_part(*named, asking) : nullptr;
    return part ? part->parent() : named;
}

element* outside_of_strangers(element* e, const document* asking) {
    const document* page = e ? e->get_document() : nullptr;
    for (; page && page != asking && page->parent(); page = page->parent()->get_document()) {
        if (element* frame = frame_of_stranger(*page)) e = frame;
    }
    return e;
}

// Behind a line break, the family's name tells which characters a file has.
tool::ustring own_name_of_font(const document& page, tool::wchars family) {
    if (is_trusted(&page)) return tool::ustring(family);
    const tool::string whose = is_in_sandbox(&page) ? page.url().source : origin_of(page).server;
    tool::ustring name(family.chop(u'\n'));
    name += mark_of_own_font;
    name += tool::widen_ascii(std::to_string(std::hash<std::string_view>()(whose.view())));
    return family.is_empty() ? name : name + u"\n" + family;
}

bool is_strangers_doing() { return acting_stranger().has_value(); }
bool is_open_to_caller(const document& page) { return may_act_on(&page); }

bool may_use_window(const view& v) { return may_act_on(v.root()); }

bool may_take_input(const view& v) {
    const element* at = v.mouse().pressed() ? v.mouse().pressed() : v.focus().coming();
    return may_act_on(at ? at->get_document() : v.root());
}

bool may_drag(const view& v) {
    const element* at = v.mouse().pressed();
    return !is_strangers_doing() || (at && may_act_on(at->get_document()));
}

bool was_just_asked() {
    const std::optional<const document*> stranger = acting_stranger();
    if (!stranger) return true;
    const view* v = *stranger ? (*stranger)->view() : nullptr;
    return v && !is_in_sandbox(*stranger) && may_take_input(*v) && v->focus().was_just_pressed(**stranger);
}

thread_local std::optional<const document*> put_off_by::now;

put_off_by::put_off_by(document* page) : page_(page), before_(std::exchange(now, page)) {}
put_off_by::~put_off_by() { now = before_; }

std::function<void()> in_his_name(std::function<void()> step) {
    const std::optional<const document*> stranger = acting_stranger();
    if (!stranger) return step;
    return [step = std::move(step), page = tool::weak_handle<document>(const_cast<document*>(*stranger))] {
        const put_off_by turn(page.get());
        step();
    };
}

namespace {

// A link in somebody's letter leads to his pages, also where these lie on this machine or in the link itself. Only what
// a program writes itself may name the pages beside it.
bool is_anybodys_link(const element& e, const request& r) {
    const document* page = e.get_document();  // null for what stands nowhere
    if (!page || r.type != request::data_type::html || !is_given_as_text(e)) return false;
    const tool::url wanted(r.url);
    // People see where a link leads. What a frame shows may have been sent to the program's server by anybody.
    const bool is_followed = e.tag == tag::a || e.tag == tag::area;
    if (wanted.is_remote() && (is_followed || !is_own_place(*page, r.url))) return false;
    return is_taken_from_stranger(e) || !lies_beside(*page, r.url);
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
                 is_trusted(page) && !is_anybodys};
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

}  // namespace

// What a stranger's page makes itself is its own, whatever address it names. A server that hosts and pages trust
// doesn't lend that to others.
page_origin origin_of_page(const request& r) {
    const tool::url address(r.get_final_url());
    // Whoever names such an address may have it from somebody's letter. It has no part in the rights of his page.
    const bool is_nobodys = r.asked_by && r.asked_by->server == nobodys_server;
    if (!r.is_markup_given && ((address.scheme == "data" && r.asked_by) || is_nobodys)) return {{}, false};
    const bool is_made_by_stranger =
        r.is_markup_given && r.asked_by && (!r.asked_by->server.is_empty() || !r.asked_by->is_trusted);
    if (!address.is_remote() || is_made_by_stranger) return r.asked_by.value_or(page_origin());
    const tool::string server = address.compose_origin();
    const bool is_own = r.asked_by && r.asked_by->is_trusted && r.asked_by->server == server;
    const bool is_asked = is_same_server(tool::url(r.url), address);
    if (is_own && !is_asked) return {{}, false};  // another server has led there
    return {server, is_asked && (is_own || !r.asked_by)};
}

namespace {

// Or that of the window which has opened its own.
const document* program_behind(const document& page) {
    const view* above = page.view() ? page.view()->parent_view() : nullptr;
    const document* around = page_around(page);
    return around || !above ? around : above->root();
}

// A letter that was given as a text has the address of the page around it, and others may lie beside that.
bool has_folder_of_its_own(const document& page) {
    const document* program = program_behind(page);
    while (program && !is_in_folder_of(program->url(), page, folders::also_below)) program = program_behind(*program);
    return !program;
}

// Files have no type but their name's. Packages are described by JSON, which does nothing when it runs.
bool is_called_so(const tool::url& address, bool is_script) {
    // What stands behind a "?" or a zero is no part of the file's name.
    const std::string whole = address.source.c_str(), cut = whole.substr(0, whole.find_first_of("?#"));
    const std::string file = address.is_local_file() ? local_file_at(address.source).c_str() : cut;
    const size_t dot = file.find_last_of("./");
    const tool::string extension = tool::string(file.substr(dot == file.npos ? file.size() : dot + 1)).to_lower();
    if (!is_script) return extension == "css";
    return extension == "js" || extension == "mjs" || extension == "json";
}

}  // namespace

// Pages from the network see nothing of the local disk, nor of what the host brings by schemes of its own. Those in a
// sandbox show what lies beside them, also the pictures that a host has elsewhere, and can't read it. Scripts could
// read the exports of others, and the values of style sheets: they have no files, and only sheets that are no
// program's.
bool may_load(const request& r) {
    const tool::url wanted(r.get_final_url());
    const bool is_public = wanted.is_remote() || wanted.scheme == "data" || wanted.scheme == "fenlow";
    if (is_public || !r.asked_by) return true;
    if (!r.asked_by->server.is_empty()) return false;
    if (r.asked_by->is_trusted) return true;
    const element *cause = r.cause.get(), *receiver = r.initiator.get();
    const element* asker = cause ? cause : receiver;
    if (asker && is_trusted(asker->get_document()) && is_anybodys_link(*asker, r)) return true;  // it shows that page
    const document* page = asker ? find_sandboxed_page(asker->get_document()) : nullptr;
    const bool is_read = r.type == request::data_type::data ||
                         (r.type == request::data_type::html && (!receiver || is_in_sandbox(receiver->get_document())));
    const bool is_hosts = wanted.scheme != "home" && !wanted.is_local_file();
    if (is_hosts && r.type == request::data_type::image) return true;
    if (!page || is_read || r.type == request::data_type::script) return false;
    const bool is_sheet = r.type == request::data_type::style;
    if (is_sheet && !(has_folder_of_its_own(*page) && is_called_so(wanted, false))) return false;
    return is_in_folder_of(wanted, *page, folders::also_below);
}

tool::string origin_name(const document& page) {
    const tool::string server = server_that_asks(page);
    return server.is_empty() ? tool::string("null") : server;
}

bool may_read(const request& r) {
    if (!r.asked_by || r.asked_by->is_trusted) return true;
    const tool::url from(r.get_final_url());
    const bool is_for_showing = r.type != request::data_type::data;  // else nothing of this machine would have come
    if (!from.is_remote()) return !is_for_showing || from.scheme == "data" || from.scheme == "fenlow";
    const tool::string* readers = r.response_headers.find("Access-Control-Allow-Origin");
    const tool::string& server = r.asked_by->server;
    return from.compose_origin() == server || (readers && (*readers == "*" || *readers == server));
}

void keep_pixels_from(document& page) {
    for (document* one = &page; one; one = page_around(*one)) one->extras().shows_what_it_may_not_read = true;
}

namespace {

bool is_what_it_claims(const request& r) {
    const bool is_script = r.type == request::data_type::script;
    if (!r.asked_by || r.asked_by->is_trusted || !(is_script || r.type == request::data_type::style)) return true;
    const tool::url from(r.get_final_url());
    if (from.scheme == "data" || from.scheme == "fenlow") return true;
    if (!from.is_remote()) return is_called_so(from, is_script);
    if (from.compose_origin() == r.asked_by->server) return true;
    const std::string_view type = r.mime_type.view();
    return is_script ? type.ends_with("/javascript") || type.ends_with("/x-javascript") || type.ends_with("/ecmascript")
                     : type == "text/css";
}

}  // namespace

void withhold_from_strangers(request& r) {
    if (!is_what_it_claims(r) || (r.type == request::data_type::data && !may_read(r))) r.withhold();
}

bool may_import(const request& r) { return !tool::url(r.get_final_url()).is_remote() || may_read(r); }

// Whoever is asked may lead on to another server, which would do in the user's name what he says. People who follow a
// link see where they have come.
bool may_carry_cookies(const request& r, const tool::string& address, tool::chars method) {
    const tool::url asked(r.url), now(address);
    const auto is_part_of = [](const tool::string& host, const tool::string& whole) {
        return host.view().ends_with("." + std::string(whole.view()));  // as "www.example.org" of "example.org"
    };
    const bool is_led_away =
        !is_same_server(asked, now) && !is_part_of(asked.host, now.host) && !is_part_of(now.host, asked.host);
    if (is_led_away && !(r.is_visit && method == "GET")) return false;
    const bool is_own = r.asked_by && r.asked_by->server == now.compose_origin();
    return is_own || (!r.is_anonymous && (!r.asked_by || r.asked_by->is_trusted));
}

bool may_read_pixels(const document& page) {
    return is_trusted(&page) || !page.extras_if_any() || !page.extras_if_any()->shows_what_it_may_not_read;
}

}  // namespace html
