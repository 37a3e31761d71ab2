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

    // The document has changed. It is cut into pages with the next update, or when somebody asks for them.
    void cut_soon();

private:
    // ---- pager.cpp
    using arguments = tool::slice<tool::value>;
    tool::value begin(view&, element&, arguments = {});
    bool open(view&, element&, const tool::string& template_address);
    void load_source_soon(view&, element&);
    void load_source(view&, element&);
    bool load(view&, element&, const tool::value& source, const tool::string& address);
    void set_paper(const paper_size&);
    void cut_if_due(view&);
    void cut(view&, element&);
    void update_grid(view&, element&);

    // ---- pager_members.cpp: what scripts call
    // Whether a server still has the template that the call needs: the one among its arguments, or else that of the
    // element. The call is made again once it has come.
    bool awaits_template(element&, arguments, size_t at, tool::value (pager_ctl::*call)(view&, element&, arguments));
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
    std::unique_ptr<page_template> sheets_;  // null until the template is there
    page_grid grid_;
    paper_size paper_;
    int page_ = 1;  // in the first cell
    bool is_cut_soon_ = false, loads_soon_ = false;
};

}  // namespace html::behavior
