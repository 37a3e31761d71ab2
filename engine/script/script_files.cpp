/*
 * Fetches script files, turns them into UTF-8 and runs them. load_script marks the address as
 * begun, gets the request from load_script_file, asks has_arrived how it went and passes what
 * script_text makes of it on for evaluation. A page's request goes through its view; a program
 * without one reads local files only.
 */
#include "script/script_files.h"

#include "dom/early_files.h"
#include "foundation/dispatch.h"
#include "foundation/encodings.h"
#include "foundation/text_convert.h"
#include "foundation/url.h"
#include "net/resource_loader.h"
#include "script/context_parts.h"
#include "script/module_loading.h"
#include "script/script_startup.h"
#include "view/awaited_files.h"
#include "view/request_rights.h"
#include "view/view.h"

namespace qjs {

namespace {

// For programs without a page, which have nobody to wait for the network.
void read_file(html::request& load) { tool::url(load.url).is_remote() ? load.failed(404) : html::load_resource(load); }

}  // namespace

tool::handle<html::request> load_script_file(const xcontext& c, const tool::string& url, bool quiet,
                                             html::request::data_type type) {
    if (html::document* page = c.document()) {
        // A request that the page has already under way is taken as it is; quiet has no effect on
        // it.
        if (const tool::handle<html::request> early = page->early().find(*page, url, type)) return early;
    }
    tool::handle<html::request> load = new html::request(url, type);
    load->quiet = quiet;
    load->set_consumed();
    if (html::view* v = c.view()) {
        load->initiator = c.document();
        v->issue_request(load, true);
    } else if (c.page().is_bootstrap()) {
        read_file(*load);
    } else {
        load->failed(404);
    }
    return load;
}

bool has_arrived(const html::request& load, bool is_module) {
    // A classic script passes wherever it came from. For a module the final address counts: a
    // remote one needs may_read as well.
    const bool is_open = !is_module || !tool::url(load.get_final_url()).is_remote() || html::may_read(load);
    return load.get_progress() == html::request::progress::succeeded && is_open;
}

void wait_for(html::view& v, const html::request& load) {
    constexpr int longest_wait = 60'000;
    const int64_t deadline = tool::async::clock_ms() + longest_wait;
    while (load.get_progress() == html::request::progress::pending && !v.is_closing()) {
        // Worked out anew each turn: after 45 seconds the next turn gets at most 15'000 ms. When
        // the minute is over the request may still be pending, so ask has_arrived afterwards.
        const int64_t left = deadline - tool::async::clock_ms();
        if (left <= 0) return;
        html::serve_connections(v, int(left));
    }
}

tool::string script_text(const html::request& load) {
    tool::bytes content = load.data_bytes();
    constexpr tool::byte mark[] = {0xEF, 0xBB, 0xBF};
    if (content.starts_with(mark)) content = content.skip(std::size(mark));
    const tool::string encoding = load.encoding.to_lower();
    // Bytes go up to 255, so only FE FF and FF FE, in either order, add up to 509. Such text is
    // decoded even if it is labelled utf-8.
    const bool has_wide_mark = content.size() > 1 && content[0] + content[1] == 0xFE + 0xFF;
    if (!has_wide_mark && (encoding.is_empty() || encoding == "utf-8" || encoding == "us-ascii"))
        return {reinterpret_cast<const char*>(content.data()), content.size()};
    return tool::utf8::from_wchars(tool::decode_text(content, load.encoding));
}

bool load_script(const xcontext& c, tool::chars relative) {
    context& page = c.page();
    const tool::string url = page.document() ? page.document()->resolve_url(relative) : tool::string(relative);
    // Marked before loading, so that asking for the same address meanwhile gives false. Only a
    // failed load takes the mark back; a script that throws keeps it.
    if (!page.parts().files.begin(url)) return false;
    const tool::handle<html::request> load = load_script_file(c, url);
    if (!has_arrived(*load)) {
        page.parts().files.forget(url);
        throw om::type_error("script file not found");
    }
    const tool::string text = script_text(*load);
    // A program is a module, and done when that is.
    if (page.is_bootstrap()) return reported(c, [&] { eval_module(c, text, url); });
    return eval_in_page(c, text, url, false);
}

}  // namespace qjs
