// What scripts call on a pager.
#include "controls/printing/pager.h"
#include "dom/document.h"
#include "dom/early_files.h"
#include "foundation/text_format.h"
#include "view/events/script_members.h"
#include "view/page_rights.h"
#include "view/pdf_export.h"
#include "view/posted_work.h"
#include "view/strangers_work.h"
#include "view/view.h"

namespace html::behavior {

namespace {

// A missing argument reads as a default value, so callers can test its type without counting
// first.
tool::value argument(tool::slice<tool::value> all, size_t i) { return i < all.size() ? all[i] : tool::value(); }

// Relative addresses are resolved against the element's base. What isn't a string gives an empty
// address, which awaits_template takes as no template named.
tool::string address_in(const element& e, const tool::value& given) {
    return given.is_string() ? tool::url::combine(e.base_url(), given.to_string_utf8()) : tool::string();
}

// Up to the first that doesn't exist. All of them when none is named.
tool::array<int> pages_in(const tool::value& wanted, int count) {
    tool::array<int> pages;
    // An empty array counts as no choice and means all pages. Order and repeats are kept: with 5
    // pages, [3, 1, 3, 9, 2] gives 3, 1, 3 and stops at 9, so the 2 is dropped as well.
    const bool is_list = wanted.is_array() && wanted.size();
    for (int i = 0; i < (is_list ? wanted.size() : count); ++i) {
        const int page = is_list ? wanted.get_element(i).get_int() : i + 1;
        if (page < 1 || page > count) break;
        pages.push(page);
    }
    return pages;
}

}  // namespace

// True means that the caller must return at once, because the lambda below makes the same call
// again with the same arguments. False lets it go on now: there is no document, or sheets are
// there and the call names no template, or ask() has nothing to wait for.
bool pager_ctl::awaits_template(element& e, arguments given, size_t at,
                                tool::value (pager_ctl::*call)(view&, element&, arguments)) {
    if (!e.get_document() || (sheets_ && at >= given.size())) return false;
    const tool::string own = address_in(e, argument(given, at));
    const tool::string address = own.is_empty() ? template_of(e) : own;
    // The arguments are copied, since the slice may not outlive this call. The value of loads_ is
    // kept so that a later loadFile or loadHtml, which raises it, makes this call too late; begin
    // isn't counted and runs whatever the number is.
    const auto arrived = [self = tool::handle<pager_ctl>(this), given = tool::array<tool::value>(given), call,
                          load = loads_](request&) {
        const call_scope scope(*self);
        const tool::handle<element> e(self->element_);
        const bool is_too_late = call != &pager_ctl::begin && load != self->loads_;
        if (e && !is_too_late && !self->has_left && e->view()) (self.get()->*call)(*e->view(), *e, given.to_slice());
    };
    if (!e.get_document()->early().ask(e, address, request::data_type::html, arrived)) return false;
    for (const tool::weak_handle<request>& one : e.view()->posted().loading) {
        if (const request* r = one.get(); r && r->url == address && r->type == request::data_type::html)
            awaited_template_ = one;
    }
    return true;
}

// The count goes up first, so that awaits_template remembers the new number. While the template is
// on its way the answer is true, and the load itself happens in the repeated call, which counts
// again.
tool::value pager_ctl::load_file(view& v, element& e, arguments given) {
    ++loads_;
    if (awaits_template(e, given, 1, &pager_ctl::load_file)) return true;
    const bool has_template = given.size() < 2 || open(v, e, address_in(e, given[1]));
    // The template has been opened before the document, and if that failed, && leaves the document
    // unloaded. note_load keeps the outcome for save_pdf.
    return note_load(has_template && argument(given, 0).is_string() && load(v, e, {}, address_in(e, given[0])));
}

tool::value pager_ctl::load_html(view& v, element& e, arguments given) {
    ++loads_;
    if (awaits_template(e, given, 2, &pager_ctl::load_html)) return true;
    const bool has_template = given.size() < 3 || open(v, e, address_in(e, given[2]));
    // Without an address of its own the markup gets the element's base. The template is the third
    // argument here, not the second as in load_file.
    const tool::string own = address_in(e, argument(given, 1)), address = own.is_empty() ? e.base_url() : own;
    return note_load(has_template && given.size() && load(v, e, given[0], address));
}

tool::value pager_ctl::save_pdf(view& v, element& e, arguments given) {
    const tool::string missing = make_whole(v, e);
    if (!missing.is_empty())
        return tool::value::make_error(tool::format("cannot load \"%s\"", tool::url(missing).to_printable()));
    // After a failed load the sheets still show what was loaded before it, so saving them would
    // give the wrong document.
    if (has_failed_) return tool::value::make_error("what was to be printed couldn't be loaded");
    // A copy of the pointer, because scripts may put another template in sheets_ meanwhile: pages
    // are counted and drawn from the same one.
    const std::shared_ptr<page_template> sheets = sheets_;
    if (!sheets) return false;
    if (!sheets->is_whole()) return tool::value::make_error("there are too many pages");
    const tool::array<int> pages = pages_in(argument(given, 1), sheets->page_count());
    tool::value options = tool::value::make_map();
    // Only these three options are passed on, and only as strings; anything else in the map is
    // dropped.
    for (const char* key : {"filePath", "title", "creator"}) {
        const tool::value own = argument(given, 0).get_item(key);
        if (own.is_string()) options.set_item(key, own);
    }
    if (has_left || !e.get_document()) return false;  // by now: scripts may have been asked for all of this
    const document* page = sheets->content();
    const element* title = page ? page->find_by_tag(tag::title) : nullptr;
    if (title && !options.get_item("title").is_string()) options.set_item("title", title->get_text_content());
    if (options.get_item("filePath").is_string() && !may_write_files(e))
        return tool::value::make_error("file I/O is disabled");
    const document& caller = *e.get_document();
    if (page && !is_trusted(&caller) && !(may_see(caller, *page) && may_read_pixels(*page)))
        return tool::value::make_error("the sheets show what their page may not read");
    const work_on_page work(sheets->content());
    // Page numbers come from 1 but the array starts at 0: for pages 4 and 7, number 2 draws page
    // 7.
    return export_pdf(sheets->size(), pages.size(), options,
                      [&](gool::graphics& g, int number) { sheets->draw(g, pages[number - 1]); });
}

// ---- What is shown

tool::value pager_ctl::get_page_count(view& v, element&) {
    cut_if_due(v);
    return sheets_ ? sheets_->page_count() : 0;
}
tool::value pager_ctl::get_page(view&, element&) { return page_; }

void pager_ctl::set_page(view& v, element& e, const tool::value& page) {
    // The inner max keeps the upper bound at 1 or more, as std::clamp needs its bounds in order.
    // With 4 pages, 9 becomes 4 and 0 becomes 1; without sheets the result is 1.
    page_ = std::clamp(page.get_int(), 1, std::max(1, sheets_ ? sheets_->page_count() : 1));
    update_grid(v, e);
}

tool::value pager_ctl::get_rows(view&, element&) { return grid_.rows; }
void pager_ctl::set_rows(view& v, element& e, const tool::value& count) {
    grid_.rows = std::max(count.get_int(), 1);
    update_grid(v, e);
}

tool::value pager_ctl::get_columns(view&, element&) { return grid_.columns; }
void pager_ctl::set_columns(view& v, element& e, const tool::value& count) {
    grid_.columns = std::max(count.get_int(), 1);
    update_grid(v, e);
}

tool::value pager_ctl::get_document(view&, element&) {
    return tool::value::make_resource(sheets_ ? sheets_->content() : nullptr);
}
tool::value pager_ctl::get_template(view&, element&) {
    return tool::value::make_resource(sheets_ ? sheets_->paper().root() : nullptr);
}

// ---- The paper

tool::value pager_ctl::get_page_width(view&, element&) { return paper_.width.to_value(); }
tool::value pager_ctl::get_page_height(view&, element&) { return paper_.height.to_value(); }
tool::value pager_ctl::get_page_size(view&, element&) {
    return tool::wformat("%S,%S", paper_.width.to_string(), paper_.height.to_string());
}

void pager_ctl::set_page_size(view&, element&, const tool::value& size) {
    // Text that names no paper leaves the size as it was, without an error.
    if (const std::optional<paper_size> paper = parse_page_size(size.to_string())) set_paper(*paper);
}

const script_members* pager_ctl::members() const {
    using self = pager_ctl;
    // Members with only a getter can't be set by scripts, which change width and height together
    // through pageSize.
    static constexpr script_member rows[] = {
        script_method<&self::load_file>("loadFile"),
        script_method<&self::load_html>("loadHtml"),
        script_method<&self::save_pdf>("savePDF"),
        script_property<&self::get_page_count>("pages"),
        script_property<&self::get_page, &self::set_page>("page"),
        script_property<&self::get_rows, &self::set_rows>("rows"),
        script_property<&self::get_columns, &self::set_columns>("columns"),
        script_property<&self::get_document>("document"),
        script_property<&self::get_template>("templateDocument"),
        script_property<&self::get_page_width>("pageWidth"),
        script_property<&self::get_page_height>("pageHeight"),
        script_property<&self::get_page_size, &self::set_page_size>("pageSize"),
    };
    static constexpr script_members all{"pager", {rows, std::size(rows)}};
    return &all;
}

}  // namespace html::behavior
