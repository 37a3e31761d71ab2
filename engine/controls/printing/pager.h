// Pagers: elements that show a document as it will be printed, and save it as a PDF file.
#pragma once

#include "controls/printing/page_grid.h"
#include "controls/printing/paper_sizes.h"

namespace html::behavior {

class pager_ctl final : public ctl {
public:
    pager_ctl() : ctl(all_but_size | size) {}
    tool::string name() const override { return "pager"; }
    int control_type() const override { return 31; }
    const script_members* members() const override;

    bool attached(view&, element&) override;
    void detached(view*, element&) override;
    void on_size(view&, element&) override;
    void on_attribute_change(view&, element&, int attribute) override;

    // What stands on the sheets has changed. It is cut into pages with the next update, or when somebody asks for them.
    void cut_soon();

private:
    // ---- pager.cpp
    using arguments = tool::slice<tool::value>;
    tool::value begin(view&, element&, arguments = {});
    // As the element names it, if that may run with the program's rights; else there is none.
    static tool::string template_of(const element&);
    bool open(view&, element&, const tool::string& template_address);
    void load_source_soon(view&, element&);
    void load_source(view&, element&);
    bool load(view&, element&, const tool::value& source, const tool::string& address);
    void set_paper(const paper_size&);
    // Waits for what scripts have asked for, and cuts it as it is now. Answers why that can't be had.
    tool::string make_whole(view&, element&);
    void cut_if_due(view&, int patience_ms = 0);
    void cut(view&, element&, int patience_ms);
    void update_grid(view&, element&);

    // ---- pager_members.cpp: what scripts call
    // Whether a server still has the template that the call needs: the one among its arguments, or else that of the
    // element. The call is made again once it has come.
    bool awaits_template(element&, arguments, size_t at, tool::value (pager_ctl::*call)(view&, element&, arguments));
    bool note_load(bool is_loaded) { return !(has_failed_ = !is_loaded); }
    tool::value load_file(view&, element&, arguments);
    tool::value load_html(view&, element&, arguments);
    tool::value save_pdf(view&, element&, arguments);
    tool::value get_page_count(view&, element&);
    tool::value get_page(view&, element&);
    void set_page(view&, element&, const tool::value&);
    tool::value get_rows(view&, element&);
    void set_rows(view&, element&, const tool::value&);
    tool::value get_columns(view&, element&);
    void set_columns(view&, element&, const tool::value&);
    tool::value get_document(view&, element&);
    tool::value get_template(view&, element&);
    tool::value get_page_width(view&, element&);
    tool::value get_page_height(view&, element&);
    tool::value get_page_size(view&, element&);
    void set_page_size(view&, element&, const tool::value&);

    element* element_ = nullptr;
    // Null until the template is there. Scripts of the page in it may put another one in its place: who calls them
    // holds it.
    std::shared_ptr<page_template> sheets_;
    page_grid grid_;
    paper_size paper_;
    int page_ = 1;  // in the first cell
    bool is_cut_soon_ = false, is_cutting_ = false, loads_soon_ = false;
    tool::weak_handle<request> awaited_template_;
    int loads_ = 0;            // that scripts have asked for: the last one counts, also when its template comes late
    bool has_failed_ = false;  // that one: what is shown was asked for before it
};

}  // namespace html::behavior
