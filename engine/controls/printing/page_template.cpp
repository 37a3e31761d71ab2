/*
 * Loads a template into a print view of its own and cuts the document in its page frame into
 * sheets. The template is opened and given its size first; then await lets everything arrive, cut
 * fills in title, address and number of pages, and draw sets the page number and paints one sheet.
 * Filling these in changes the paper as well, so cut and prepare note the new change count in
 * cut_at_; otherwise each sheet drawn would seem to call for another cut.
 */
#include "controls/printing/page_template.h"

#include "controls/frames/document_replacement.h"
#include "controls/frames/frame.h"
#include "dom/early_files.h"
#include "dom/element_walker.h"
#include "foundation/debug_output.h"
#include "layout/layout_record.h"
#include "layout/used_sizes.h"
#include "platform/application.h"
#include "view/awaited_files.h"
#include "view/page_rights.h"
#include "view/request_rights.h"
#include "view/strangers_work.h"

namespace html::behavior {

page_template::page_template(view& shown_in, element& owner)
    : printer_(shown_in.application().create_print_view(&shown_in)), paper_(&printer_->paper()), owner_(&owner) {
    printer_->owner = &owner;
}

page_template::~page_template() { paper_->close(); }

bool page_template::open(const tool::string& address) {
    const tool::handle<element> asked_by = owner_.lock();
    document* const page = asked_by ? asked_by->get_document() : nullptr;
    tool::handle<request> r = page ? page->early().find(*asked_by, address, request::data_type::html) : nullptr;
    // The old cut no longer counts, even if loading fails: draw paints nothing until the next one.
    pages_ = 0;
    // If no early request was made for this address, one is issued now. Its progress is read right
    // below, so it has to be finished when issue_request returns.
    if (!r) {
        r = new request(address, request::data_type::html);
        r->initiator = asked_by.get();
        r->set_consumed();
        paper_->issue_request(r, true);
    }
    const bool is_there =
        r->get_progress() == request::progress::succeeded && may_read(*r) && paper_->load_document(*r);
    if (!is_there)
        debug_printf(debug_subsystem::markup, debug_severity::rejected, "cannot load page template %s\n", address);
    return is_there;
}

void page_template::set_size(gool::size size) { paper_->on_size(size); }

gool::size page_template::to_pixels(const size_v& width, const size_v& height) const {
    const element& root = *paper_->root();
    return {layout::to_pixels(*paper_, root, width, layout::axis::horizontal, 0),
            layout::to_pixels(*paper_, root, height, layout::axis::vertical, 0)};
}

element* page_template::frame() const { return paper_->root() ? paper_->root()->find_by_tag(tag::pageframe) : nullptr; }

document* page_template::content() const {
    const element* holder = frame();
    return holder ? page_of(*holder) : nullptr;
}

tool::string page_template::await(int most_ms) {
    const tool::handle<view> paper = paper_;
    // What moves or fades in is where it belongs: first it begins, then it is over.
    constexpr int steps = 3, long_enough_ms = 24 * 3'600'000;
    // After each wait the clock of the paper jumps 24 hours ahead, 86,400,000 ms, and the next
    // round waits for what that has set going. The limit holds for each round, so all three
    // together may take three times as long.
    for (int step = 0; step < steps; ++step) {
        if (const tool::string missing = await_all(*paper, most_ms); !missing.is_empty()) return missing;
        paper->set_frame_time(paper->frame_time() + long_enough_ms);
    }
    const frame_ctl* shown = frame() ? frame_ctl::of(*frame()) : nullptr;
    return shown ? shown->missing() : tool::string();
}

// Receipts and mails have neither title nor address: their sheets show nothing else than them.
int page_template::cut() {
    static const int has_title = attr::id_of_name("has-title"), has_address = attr::id_of_name("has-address");
    document* page = content();
    if (!page) return pages_ = 0;
    const work_on_page work(page);
    const tool::handle<element> shown_by = owner_.lock();
    // Whoever may not know what it is and where it lies would read that in his template.
    const bool may_know = !shown_by || may_direct(shown_by->get_document(), *page);
    const element* title = may_know ? page->find_by_tag(tag::title) : nullptr;
    const tool::ustring name = title ? title->get_text_content() : tool::ustring();
    const tool::url& address = page->url();
    const bool is_text = shown_by && shown_by->base_url() == address.source;  // which has that of the page around it
    // An address that is borrowed from the page around, or that names no real place, would mean
    // nothing on paper: has-address is removed and the field is emptied.
    const bool is_made_up =
        !may_know || is_text || address.scheme == "fenlow" || address.scheme == "about" || address.scheme == "data";
    // A title of blanks alone counts as none.
    const std::pair<int, bool> known[] = {{has_title, !name.to_slice().trim().is_empty()}, {has_address, !is_made_up}};
    for (const auto& [attribute, is_there] : known)
        is_there ? paper_->root()->set_attribute(attribute, {}, paper_.get())
                 : paper_->root()->remove_attribute(attribute, paper_.get());
    fill_in(u"document-title", name);
    fill_in(u"document-url", is_made_up ? tool::value(u"") : tool::value::make_utf8(address.to_printable()));
    const auto room = [this](int number) {
        prepare(number);  // it may depend on the sheet
        return frame() ? frame()->layout().height : 0;
    };
    constexpr int most_rounds = 3;  // the number of sheets is written on them, and may take room itself
    // Starting from -1, the first round takes place whatever pages_ was. If it gives 9 sheets and
    // the second, with the 9 written on them, 10, a third follows, and its result stands. If the
    // second gives 9 again, that is the end.
    for (int round = 0, before = -1; round < most_rounds && pages_ != before; ++round) {
        before = pages_;
        pages_ = printer_->cut_into_pages(*page, room);
        fill_in(u"total-pages", pages_);
    }
    paper_->flush_updates();
    // Read after the flush, so that the numbers just filled in belong to this cut and has_changed
    // answers false.
    cut_at_ = printer_->changes;
    return pages_;
}

void page_template::fill_in(const char16_t* id, const tool::value& value) {
    // A template needn't have every field; one that is missing is passed over.
    if (element* e = paper_->root()->find_by_id(id)) e->set_value(paper_.get(), value);
}

// Only the template is another one: the document keeps its styles and its boxes.
void page_template::prepare(int page) {
    static const int page_no = attr::id_of_name("page-no"), page_parity = attr::id_of_name("page-parity");
    // Changes still waiting must be counted before has_changed is asked, or they would be taken
    // for those made below.
    paper_->flush_updates();
    const bool is_known = !has_changed();
    element& root = *paper_->root();
    root.set_attribute(page_no, tool::wformat("%d", page), paper_.get());
    root.set_attribute(page_parity, page % 2 ? u"odd" : u"even", paper_.get());
    fill_in(u"page-no", page);
    paper_->flush_updates();
    // Only the page number has changed, so the cut still holds. If something else had changed
    // before, cut_at_ stays behind and has_changed goes on asking for a new cut.
    if (is_known) cut_at_ = printer_->changes;
}

void page_template::draw(gool::graphics& g, int page) {
    // Pages count from 1, and before the first cut pages_ is 0.
    if (page < 1 || page > pages_) return;
    prepare(page);
    printer_->draw_page(g, page);
}

}  // namespace html::behavior
