#include "dom/early_files.h"

#include "dom/markup.h"
#include "dom/markup_tokenizer.h"
#include "dom/module_addresses.h"
#include "dom/page_changes.h"
#include "dom/vocabulary.h"
#include "dom/writers.h"
#include "foundation/encodings.h"
#include "foundation/text_convert.h"
#include "view/saved_pages.h"

#include <algorithm>
#include <cstring>

namespace html {

namespace {

bool is_done(const request& r) { return r.get_progress() != request::progress::pending; }

tool::ustring text_of(const request& r) {
    return r.get_progress() == request::progress::succeeded ? tool::decode_text(r.data_bytes(), r.encoding)
                                                            : tool::ustring();
}

tool::handle<request> read_now(document& page, const tool::string& address, request::data_type type) {
    const tool::handle<request> load = new request(address, type);
    load->initiator = &page;
    load->quiet = true;
    load->set_consumed();
    issue_request(*page.view(), load, true);
    return load;
}

}  // namespace

bool is_at_hand(const tool::string& address) {
    const tool::url from(address);
    return from.scheme.is_empty() || from.scheme == "file" || from.scheme == "home" || from.scheme == "data" ||
           from.scheme == "fenlow";
}

bool early_files::ask(element& named_by, const tool::string& address, request::data_type type,
                      std::function<void(request&)> arrived) {
    view* const v = page_.view();
    // Answers whether the page still waits.
    const auto tell = [page = tool::weak_handle<document>(&page_), arrived = std::move(arrived)](request& r) {
        const tool::handle<document> keep = page.lock();
        const bool is_there = keep && keep->load_state != document::progress::unloaded;
        if (is_there && arrived) arrived(r);
        return is_there;
    };
    if (const tool::handle<request>* known = find_any(named_by, address, type)) {
        if (is_done(**known)) return false;
        (*known)->add_callback([tell](request& r) { return tell(r), false; });
        return true;
    }
    if (!v || is_at_hand(address)) return false;
    const tool::handle<request> load = new request(address, type);
    load->initiator = &page_;
    if (&named_by != &page_) load->cause = &named_by;
    load->quiet = true;
    load->set_consumed();
    load->add_callback([page = tool::weak_handle<document>(&page_), tell](request& r) {
        const tool::handle<document> keep = page.lock();
        if (!tell(r) || keep->early().is_waiting()) return true;
        for (const auto& told : std::exchange(keep->early().told_, {})) told();
        return true;
    });
    files_.push_back({load, asker_of(named_by)});
    if (!issue_request(*v, load)) return true;
    request_completed(*v, *load);  // the host has it at hand, too
    return false;
}

void early_files::ask_for_module(const tool::string& imported_by, const tool::string& wanted) {
    const tool::string name = resolve_name ? resolve_name(imported_by, wanted) : wanted;
    if (name.is_empty() || name[0] == '@') return;
    const auto ask_for = [this](const tool::string& address) {
        if (is_at_hand(address)) return look_into(address);
        ask(page_, address, request::data_type::script,
            [this](request& r) { ask_for_imports(text_of(r), r.get_final_url()); });
    };
    if (has_path(name)) return ask_for(find_module(imported_by, name));
    const tool::string folder = page_.resolve_url(package_folder(name)), description = folder + "package.json";
    const auto described = [=](request& r) { ask_for(first_module_of_package(folder, text_of(r))); };
    if (!is_at_hand(folder))
        ask(page_, description, request::data_type::data, described);
    else if (page_.view())
        described(*read_now(page_, description, request::data_type::data));
}

void early_files::look_into(const tool::string& address) {
    if (!page_.view() || !looked_into_.insert(address.c_str()).second) return;
    const tool::handle<request> script = read_now(page_, address, request::data_type::script);
    for (const tool::string& name : imported_names(text_of(*script))) ask_for_module(address, name);
}

void early_files::ask_for_imports(tool::wchars script, const tool::string& address) {
    if (is_at_hand(address) && !imports_from_servers(script)) return;
    for (const tool::string& name : imported_names(script)) ask_for_module(address, name);
}

void early_files::ask_for_included(tool::bytes markup, const markup_source& source) {
    constexpr std::string_view tag = "<include";
    // Several times as quick as find().
    if (markup.is_empty() || !memmem(markup.data(), markup.size(), tag.data(), tag.size())) return;
    istream in(markup, source);
    markup_tokenizer tokens(in);
    for (int tag = -1;;) {
        const markup_token token = tokens.next();
        if (token == markup_token::end) return;
        if (token == markup_token::start_tag) tag = tag::id_of_name(tokens.tag_name(), false);
        // What a script or a field says is no markup.
        if (token == markup_token::tag_end && tag > 0 && tag::get_content(tag) == tag::content::raw)
            tokens.read_raw_text(tokens.tag_name());
        if (token != markup_token::attribute || tag != tag::include) continue;
        if (attr::find_id(tokens.attribute_name()) == writer_attribute)
            tag = -1;  // it was refused before the page was saved
        if (tag < 0 || tokens.attribute_name() != "src") continue;
        const tool::string address = tool::url::combine(source.url, tool::utf8::from_wchars(tokens.text()));
        ask(page_, address, request::data_type::data,
            [this, address](request& r) { ask_for_included(r.data_bytes(), {address, r.encoding}); });
    }
}

bool early_files::is_waiting() const {
    return std::ranges::any_of(files_, [](const file& one) { return !is_done(*one.load); });
}

void early_files::when_all_are_there(std::function<void()> tell) { told_.push_back(std::move(tell)); }

void early_files::abort() {
    for (const file& one : std::vector(files_)) one.load->abort(408);
}

const tool::handle<request>* early_files::find_any(const element& named_by, const tool::string& address,
                                                   request::data_type type) const {
    const asker whom = asker_of(named_by);
    const auto known = std::ranges::find_if(files_, [&](const file& one) {
        return one.load->url == address && one.load->type == type && one.whom == whom;
    });
    return known == files_.end() ? nullptr : &known->load;
}

tool::handle<request> early_files::find(const element& named_by, const tool::string& address,
                                        request::data_type type) const {
    const tool::handle<request>* const known = find_any(named_by, address, type);
    return known && is_done(**known) ? *known : nullptr;
}

}  // namespace html
