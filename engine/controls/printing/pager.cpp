/*
 * Puts a document into a page template, cuts it into pages and shows them in a grid. Attaching
 * posts begin, which opens the template and loads the source. Later changes of the paper or the
 * document go through cut_soon, which gathers them into one posted cut_if_due; make_whole takes
 * the same steps without waiting for the posts. Event handlers and waiting may replace sheets_ in
 * the middle of a cut, so cut holds its own pointer and compares it with sheets_ after waiting and
 * after cutting.
 */
#include "controls/printing/pager.h"

#include "controls/shared/control_codes.h"
#include "controls/shared/settings.h"
#include "dom/edited_text.h"
#include "dom/writers.h"
#include "foundation/debug_output.h"
#include "foundation/scope.h"
#include "foundation/text_convert.h"
#include "view/awaited_files.h"
#include "view/document_events.h"
#include "view/request_rights.h"
#include "view/strangers_work.h"
#include "view/view.h"

namespace html::behavior {

namespace {

constexpr int pagination_start = 224, pagination_end = 226;

int count_in(const element& e, const char* attribute) {
    int count = 1;
    e.get_attribute_or_style_int(attr::id_of_name(attribute), count);
    // Zero and negative counts become 1, since the grid divides by them.
    return std::max(count, 1);
}

}  // namespace

// ---- Coming and going

bool pager_ctl::attached(view& v, element& e) {
    if (is_in_editor(e)) return false;
    if (v.is_print_view()) {
        debug_printf(debug_subsystem::markup, debug_severity::rejected,
                     "behavior:pager cannot be created inside a print view\n");
        return false;
    }
    element_ = &e;
    grid_.rows = count_in(e, "rows");
    grid_.columns = count_in(e, "cols");
    // A page-size that is missing or can't be read gives letter paper.
    paper_ = parse_page_size(e.get_attribute(attr::id_of_name("page-size"))).value_or(*parse_page_size(u"letter"));
    // The template is opened only after attaching is over. The handles keep behavior and element
    // alive until then, but the element may have left the view, hence the check.
    v.post([self = tool::handle<pager_ctl>(this), &v, e = tool::handle<element>(&e)] {
        const call_scope call(*self);
        if (!self->has_left && e->view() == &v) self->begin(v, *e);
    });
    return true;
}

tool::value pager_ctl::begin(view& v, element& e, arguments) {
    // While the template is still on its way there is nothing to open; begin is handed over to be
    // called again.
    if (awaits_template(e, {}, 0, &pager_ctl::begin)) return true;
    // A script may have loaded something else already.
    if (!sheets_ && open(v, e, {}) && !e.get_attribute(attr::src).is_empty()) load_source(v, e);
    if (!sheets_) return false;
    event_behavior ready(&e, &e, behavior_code::named);
    ready.custom_name = u"paginationready";
    v.post_event(ready);
    return true;
}

void pager_ctl::detached(view* v, element& e) {
    grid_ = {};
    e.clear(v);
    sheets_ = nullptr;
    // From here on cut_soon finds no view and does nothing.
    element_ = nullptr;
}

void pager_ctl::on_attribute_change(view& v, element& e, int attribute) {
    static const int size = attr::id_of_name("page-size");
    // Before there are sheets nothing needs loading here: begin reads the attribute once it has
    // opened the template.
    if (attribute == attr::src && sheets_) load_source_soon(v, e);
    // A size that can't be read leaves the paper as it was.
    if (const auto paper = attribute == size ? parse_page_size(e.get_attribute(size)) : std::nullopt) set_paper(*paper);
}

// ---- The template, and the document in it

tool::string pager_ctl::template_of(const element& e) {
    static const int own_template = attr::id_of_name("page-template");
    // A text names no page of the program, as in its frames; nor does a record that somebody has put into a sandbox.
    const bool is_put_away = is_from_anybody(e, own_template) && flag_setting(e, attr::sandbox);
    const tool::string address = e.get_url_attribute(own_template);
    // For an empty answer, open takes the default template.
    return is_quoted(e) || is_put_away || is_led_away(e, own_template, address) ? tool::string() : address;
}

bool pager_ctl::open(view& v, element& e, const tool::string& template_address) {
    tool::string address = template_address.is_empty() ? template_of(e) : template_address;
    if (address.is_empty()) address = "fenlow:default-page-template.htm";
    // Opened apart from the present sheets, which stay if the new template can't be loaded.
    auto fresh = std::make_shared<page_template>(v, e);
    if (!fresh->open(address)) return false;
    // The callback goes through sheets_; if it held the new template itself, that would keep
    // itself alive for good.
    fresh->updated() = [this] {
        if (sheets_ && sheets_->has_changed()) cut_soon();
    };
    sheets_ = std::move(fresh);
    sheets_->set_size(sheets_->to_pixels(paper_.width, paper_.height));
    return true;
}

// As frames do: whoever sets it may say `sandbox` only then.
void pager_ctl::load_source_soon(view& v, element& e) {
    // Several changes in a row give one load, with the address that the attribute has by then.
    if (std::exchange(loads_soon_, true)) return;
    v.post([self = tool::handle<pager_ctl>(this), &v, e = tool::handle<element>(&e)] {
        const call_scope call(*self);
        // load clears this flag too, so a document loaded in between isn't replaced by this one.
        if (std::exchange(self->loads_soon_, false) && !self->has_left && e->view() == &v) self->load_source(v, *e);
    });
}

void pager_ctl::load_source(view& v, element& e) { load(v, e, {}, e.get_url_attribute(attr::src)); }

// From the address, or markup with this address.
bool pager_ctl::load(view& v, element& e, const tool::value& markup, const tool::string& address) {
    // Opens the element's own template if there is none yet. One without a page frame can't take a
    // document.
    const tool::handle<element> frame = sheets_ || open(v, e, {}) ? sheets_->frame() : nullptr;
    if (!frame) return false;
    page_ = 1;
    loads_soon_ = false;
    view& paper = sheets_->paper();
    frame->used_style(paper);  // brings its behavior
    static const int sheet = attr::id_of_name("content-style");
    // Who has written the attribute goes along, so that a style from anybody isn't taken for one
    // of the program.
    frame->set_attribute(sheet, tool::utf8::to_wide_string(e.get_url_attribute(sheet)), &paper,
                         is_from_anybody(e, sheet) ? writer::anybody : writer::program);
    // True says nothing here about whether the document can be had. The cut follows when the page
    // frame hears that it is complete; markup is cut right after loading instead.
    if (!markup.is_defined()) return load_into(paper, *frame, address, &e), true;
    method_call call{by_name, u"loadDocument", {markup, tool::value::make_utf8(address)}, {}};
    const bool is_loaded = frame->call_behavior_method(paper, call) && call.result.to_bool();
    if (is_loaded) cut_soon();
    return is_loaded;
}

void pager_ctl::set_paper(const paper_size& paper) {
    paper_ = paper;
    // Without sheets the size is only remembered, and open applies it.
    if (!sheets_) return;
    sheets_->set_size(sheets_->to_pixels(paper.width, paper.height));
    cut_soon();
}

// ---- Pages

void pager_ctl::cut_soon() {
    view* v = element_ ? element_->view() : nullptr;
    if (!v || std::exchange(is_cut_soon_, true)) return;
    v->post([self = tool::handle<pager_ctl>(this), v] {
        const call_scope call(*self);
        if (!self->has_left && self->element_->view() == v) self->cut_if_due(*v);
    });
}

// Answers the address of the first thing that couldn't be had. Empty means that nothing is known
// to be missing, which is also the answer without any sheets.
tool::string pager_ctl::make_whole(view& v, element& e) {
    if (const tool::handle<request> page = awaited_template_.lock(); page && !await(v, page)) return page->url;
    if (!sheets_) begin(v, e);
    if (loads_soon_) load_source(v, e);
    const std::shared_ptr<page_template> sheets = sheets_;
    const tool::string missing = sheets ? sheets->await(longest_wait_ms) : tool::string();
    if (!missing.is_empty() || has_left || e.view() != &v) return missing;
    cut_if_due(v, longest_wait_ms);
    return {};
}

void pager_ctl::cut_if_due(view& v, int patience_ms) {
    if (!sheets_ || is_cutting_) return;
    sheets_->paper().flush_updates();
    // The flag is cleared before cutting, so that a change during the cut can ask for another one.
    if (std::exchange(is_cut_soon_, false) || sheets_->has_changed()) cut(v, *element_, patience_ms);
}

void pager_ctl::cut(view& v, element& e, int patience_ms) {
    if (!sheets_->content()) return;
    const tool::auto_state cutting(is_cutting_, true);  // who hears of it may ask for the pages
    event_behavior begins(&e, &e, pagination_start);
    v.send_event(begins);
    // Taken only after the event, whose handlers may have opened another template.
    const std::shared_ptr<page_template> sheets = sheets_;
    // Each of its steps may be short, as those of a page that changes whenever it is cut.
    const work_on_page work(sheets ? sheets->content() : nullptr);
    if (sheets) sheets->await(patience_ms);  // for the pictures that scripts have put into the template
    if (!sheets || sheets != sheets_ || !sheets->content()) return;
    const int pages = sheets->cut();
    if (sheets != sheets_) return;
    v.post_event(event_behavior(&e, &e, pagination_end, pages));
    // There may be fewer pages than before: if page 7 came first and 4 are left, it becomes 4;
    // with no pages it becomes 1.
    page_ = std::clamp(page_, 1, std::max(pages, 1));
    // Page number and size may be the same as before, and the boxes would then keep their old
    // pictures.
    grid_.forget_pictures();
    update_grid(v, e);
}

void pager_ctl::on_size(view& v, element& e) { update_grid(v, e); }

void pager_ctl::update_grid(view& v, element& e) {
    if (!sheets_) return;
    // The grid measures the content box of the pager, so waiting changes must be applied first.
    v.flush_updates();
    const work_on_page work(sheets_->content());
    grid_.update(v, e, *sheets_, page_);
}

}  // namespace html::behavior
