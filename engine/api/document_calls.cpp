// A window's page as a whole, and what styles ask for beyond it.
#include "api/host_addresses.h"
#include "api/window_call.h"
#include "css/css_parser.h"
#include "dom/page_changes.h"
#include "foundation/system_environment.h"
#include "foundation/text_convert.h"
#include "foundation/url.h"
#include "layout/layout_record.h"
#include "layout/used_sizes.h"
#include "net/request.h"
#include "platform/application.h"
#include "platform/system_services.h"
#include "script/script_view.h"
#include "view/host_callback.h"

using api::called_window;
using html::view;

namespace {

// Only a view of the host's memory, so it is good for no longer than the call.
tool::bytes as_bytes(const void* data, uint32_t size) { return {static_cast<const tool::byte*>(data), size}; }

// Each, between commas, becomes true.
void set_media_types(view& v, tool::wchars names) {
    while (!names.is_empty()) v.set_media_var(tool::ustring(names.chop(u',').trim()), true);
}

}  // namespace

fenlow_bool FenlowLoadFileImp(fenlow_window window, const char16_t* path_or_url) {
    if (!path_or_url) return false;
    auto load = [](view& v, tool::chars url) { return v.load_url(url); };
    // The call yields no value when there is no view to run it on, and that becomes false. The
    // same pattern ends most functions below.
    return called_window(window).call(load, tool::chars(api::as_url(path_or_url))).value_or(false);
}

fenlow_bool FenlowLoadHtmlImp(fenlow_window window, const void* markup, uint32_t size, const char16_t* base_url) {
    if (!markup) return false;
    const called_window called(window);
    if (!called) return false;
    tool::handle<html::request> page =
        new html::request(tool::utf8::from_wchars(tool::wchars(base_url)), html::request::data_type::html);
    page->method = "-push-";
    // The request may be loaded after this function has returned, so it gets an array of its own.
    page->data = tool::array<tool::byte>(as_bytes(markup, size));
    auto load = [](view& v, html::request* page) {
        // Markup without a base URL takes the home URL of the view, so that its relative addresses
        // have something to start from.
        if (auto* with_scripts = tool::as<qjs::xview>(&v); with_scripts && page->url.is_empty())
            page->url = with_scripts->home_url;
        // The host hears of the data before the document is made from it.
        if (const tool::handle<html::host_callback> host = html::host_of(v)) host->data_loaded(v, *page);
        // A view in use does not load here: the request is attached and marked as done, to be
        // taken up later. The true returned then means that the page is waiting, not that it has
        // loaded.
        if (!html::is_in_use(v)) return v.load_document(*page);
        page->attach_to_view(v);
        page->succeeded();  // it comes with an update
        return true;
    };
    return called.call(load, page.get()).value_or(false);
}

fenlow_bool FenlowSetHomeURLImp(fenlow_window window, const char16_t* url) {
    auto set = [](view& v, tool::wchars url) {
        // Only views with scripts have a home URL. For others nothing is stored, and the result is
        // still true.
        if (auto* with_scripts = tool::as<qjs::xview>(&v)) with_scripts->home_url = tool::utf8::from_wchars(url);
        return true;
    };
    return called_window(window).call(set, tool::wchars(url)).value_or(false);
}

fenlow_bool FenlowSetMediaTypeImp(fenlow_window window, const char16_t* media_type) {
    if (!media_type) return false;
    // Types are only switched on here; those set by an earlier call stay true.
    auto set = [](view& v, tool::wchars names) { return set_media_types(v, names), true; };
    return called_window(window).call(set, tool::wchars(media_type)).value_or(false);
}

// Those of the process are what new windows begin with.
static void set_media_vars_of_process(const tool::value& map) {
    map.for_each([](const tool::value& name, const tool::value& item) {
        // The true lets for_each go on to the next item.
        return html::application::set_media_var(name.get_string(), item), true;
    });
    const tool::ustring language = map.get_item("lang").get_string(), country = map.get_item("country").get_string();
    // Both parts are needed: "de" and "AT" make "de-AT", while a language alone leaves the locale
    // as it was.
    if (!language.is_empty() && !country.is_empty()) tool::set_user_locale(language + u"-" + country);
}

fenlow_bool FenlowSetMediaVarsImp(fenlow_window window, const fenlow_value* variables) {
    if (!variables) return false;
    // Relies on fenlow_value and tool::value having the same layout.
    const auto& map = reinterpret_cast<const tool::value&>(*variables);
    // Without a window, the variables go to the process and the call succeeds.
    if (!called_window(window)) return set_media_vars_of_process(map), true;
    auto set = [](view& v, const tool::value& map) {
        return map.for_each([&v](const tool::value& name, const tool::value& item) {
            return v.set_media_var(name.get_string(), item), true;
        });
    };
    return called_window(window).call(set, map).value_or(false);
}

// ---- Style sheets

fenlow_bool FenlowSetMasterCSSImp(const char* css, uint32_t size) {
    if (!css || !size) return false;
    // The false replaces the master style sheet; FenlowAppendMasterCSSImp passes true to add to
    // it.
    html::application::set_master_css(as_bytes(css, size), false);
    return true;
}

fenlow_bool FenlowAppendMasterCSSImp(const char* css, uint32_t size) {
    if (!css || !size) return false;
    html::application::set_master_css(as_bytes(css, size), true);
    return true;
}

fenlow_bool FenlowSetCSSImp(fenlow_window window, const char* css, uint32_t size, const char16_t* base_url,
                            const char16_t* media_type) {
    if (!css || !size) return false;
    auto set = [](view& v, tool::wchars css, tool::chars base_url, tool::wchars media_type) {
        // Done before the test for a page, so the media types are set even when the call then
        // returns false.
        if (!media_type.is_empty()) set_media_types(v, media_type);
        html::document* page = v.root();
        if (!page) return false;
        // The new sheet takes the place of the page's present styles, so these go before it is
        // parsed.
        page->styles().clear();
        html::sheet_source source;
        // Without a base URL, addresses in the sheet count from that of the page.
        source.url = base_url.is_empty() ? page->url().source : tool::string(base_url);
        html::parse_style_sheet(page->styles(), *page, source, css);
        // Elements still have styles from the old rules, so they are all styled again, and then
        // laid out.
        page->restyle_all();
        v.request_relayout(*page);
        return true;
    };
    // The slices passed below point into these two strings, which must live until the call has
    // returned.
    const tool::ustring text = tool::utf8::to_wide_string(tool::chars(css, size));
    const tool::string base = tool::utf8::from_wchars(tool::wchars(base_url));
    return called_window(window).call(set, text.to_slice(), base.to_slice(), tool::wchars(media_type)).value_or(false);
}

// ---- Sizes

uint32_t FenlowGetMinWidthImp(fenlow_window window) {
    auto measure = [](view& v) {
        // Pending changes are applied first, or the width would be that of an outdated page.
        // FenlowGetMinHeightImp does the same.
        v.flush_updates();
        html::document* page = v.root();
        if (!page) return 0;
        return html::layout::get_min_content_width(v, *page) + html::layout::get_horizontal_outer_extras(v, *page);
    };
    return uint32_t(called_window(window).call(measure).value_or(0));
}

uint32_t FenlowGetMinHeightImp(fenlow_window window, uint32_t width) {
    auto measure = [](view& v, int width) {
        v.flush_updates();
        html::document* page = v.root();
        if (!page) return 0;
        // Laid out with the width asked for and a height of 0, so that the window's present height
        // cannot stretch the result.
        page->layout_to_size(v, width, 0);
        const int content =
            std::max(page->layout().content_extent.bottom, html::layout::get_min_content_height(v, *page));
        const int height = content + html::layout::get_vertical_outer_extras(v, *page);
        // The measuring changed the layout of the page itself, so the size of the window is put
        // back before returning. The height has to be worked out before this.
        page->layout_to_size(v, v.client_size().width, v.client_size().height);  // as it is shown
        return height;
    };
    return uint32_t(called_window(window).call(measure, int(width)).value_or(0));
}

void FenlowGetPPIImp(fenlow_window window, uint32_t* x, uint32_t* y) {
    if (!x || !y) return;
    // Without a view, the resolution of the screen is given instead.
    const gool::size ppi = called_window(window)
                               .call([](view& v) { return v.pixels_per_inch(); })
                               .value_or(platform::system().screen_resolution());
    *x = uint32_t(ppi.width);
    *y = uint32_t(ppi.height);
}
