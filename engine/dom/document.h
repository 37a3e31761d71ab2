// html::document: the root element of a page, and the owner of what belongs to the page as a whole.
#pragma once

#include "css/media_query.h"
#include "dom/element.h"
#include "foundation/dictionary.h"
#include "foundation/url.h"
#include "style/effects/image_ref.h"

namespace gool {
class cursor;
}

namespace tool {
class cabinet;
namespace async {
class dispatch;
}
}  // namespace tool

namespace html {

class application;
class doc_style_bag;
class early_files;
struct image_map_rule;

// Constructed → attached to a view → parsed → ready → complete → unloaded. Lives on its view's thread.
class document : public tool::resource_x<document, element> {
public:
    // Where the page came from decides what it may load: pages from the network reach no local files.
    explicit document(tool::chars url, int tag_id = tag::html);
    ~document() override;

    std::string_view class_name() const override { return "html.document"; }
    int node_type() const override { return 9; }
    tool::string debug_name() const override;
    bool is_document() const override { return true; }
    virtual bool is_svg_document() const { return false; }
    virtual bool is_service_document() const { return false; }
    document* get_document() const override { return const_cast<document*>(this); }
    html::view* view() const override;
    tool::handle<node> clone() const override;
    void unbind(html::view*) override;
    // The frame element that shows this document; null for a view's root, and for a page that sees nothing around it.
    element* host_element() const;
    void attach_view(html::view*);

    // ---- dom/document.cpp
    const tool::url& url() const { return url_; }
    const tool::url& resolution_url() const;  // against which relative addresses are resolved
    void set_url(tool::chars url) { url_.parse(url); }
    void set_base_url(tool::chars);
    tool::string resolve_url(tool::chars relative) const;
    element& get_body();
    element& get_head();
    element* find_by_id(tool::wchars id, const element* meant_by = nullptr) const;  // dom/writers.h
    element* find_by_uid(int uid) const;
    void note_id(element&, tool::wchars old, tool::wchars fresh);  // keeps the index of ids
    void note_attached(tool::slice<tool::handle<node>>, bool with_sheets = false);  // with all below them
    void note_detached(tool::slice<tool::handle<node>>);
    bool resolve_entity(tool::chars name, tool::ustring& out) const;
    void define_entity(const tool::string& name, tool::ustring value);  // the first definition wins
    bool get_media_variable(const tool::ustring& name, tool::value& out) const;
    void set_media_variables(const tool::dictionary<tool::ustring, tool::value>&);  // the page's own
    int media_vars_generation_total() const;
    bool is_debug_mode() const;
    tool::async::dispatch* dispatch() const;
    // False while this very element is being evaluated.
    bool begin_evaluation(const element&);
    void end_evaluation(const element&);

    // ---- view/page_rights.cpp
    bool is_remote() const;  // a server has written it

    // ---- view/document_sheets.cpp
    doc_style_bag& styles() const;  // made when the first sheet or style needs it
    style_bag* find_style_set(const tool::string& name) const;
    // The text in which a sheet counts, by the key of its place; 0 for all of the page.
    int text_of_sheet(tool::chars key) const;
    // A STYLE or LINK has come, changed or gone, or many at once, and the page looks accordingly.
    void style_element_changed(element&);
    void style_elements_changed(tool::slice<tool::handle<element>>);
    void forget_style_element(element&);  // whose sheet goes, while it may stay
    bool read_ready_sheets();             // in their order; whether there were any
    bool has_unread_sheets() const;
    void restyle_for_sheets();  // that have come, changed or gone since the last time
    void restyle_all();
    // At once. It comes after the sheets of the page, and that of its frame before all of them.
    bool load_style_sheet(tool::chars url, element* frame = nullptr, style_bag* apart = nullptr);
    // Before all others; that of a server is waited for, like those that the page names itself.
    void add_first_sheet(const tool::string& url, element& frame);
    // A script's text is asked for as soon as the script is seen, with what it imports; it runs when its turn comes.
    void request_script(element&);
    html::early_files& early();

    // ---- view/document_resources.cpp
    // Addresses below this one are answered by the archive, here and in the pages that this one frames.
    void mount_archive(tool::chars address, tool::handle<tool::cabinet>);
    // Whose archive has the address; without data, if the archive lacks it.
    const document* find_in_archives(tool::chars url, tool::bytes& data) const;
    // As it is; styles request it when it is to be seen. Texts that people edit have records of their own.
    gool::image_ref image_record(tool::chars url, bool is_in_editor = false);
    gool::image_ref get_image(tool::chars url, element* shown_by = nullptr);
    void request_image(image_rec&, element* shown_by);  // who is told when it is there
    gool::image_ref get_path_image(tool::wchars path_data);
    gool::image_ref get_icon_image(tool::wchars name);
    gool::image_ref get_gradient_image(const tool::value&);
    gool::image_ref get_image_map_cell(const tool::ustring& map, const tool::ustring& cell);
    gool::image_ref get_image_map_cell_at(const tool::ustring& map, int column, int row);
    bool define_image_map(const tool::ustring& name, const image_map_rule&);  // false when it makes no sense
    tool::handle<gool::cursor> get_cursor(tool::chars url, gool::point hot_spot, element& shown_by);
    bool data_arrived(html::view&, request&) override;
    // Every image, sheet and cursor is counted once; "load" comes when none is outstanding.
    void request_issued(const request&);
    void request_finished(const request&);
    bool is_loading() const;
    void report_load_if_complete();

    // ---- view/document_events.cpp
    bool handle_event(html::view&, event&) override;
    // The element of that id, or a popup made of the text, of the markup, or of what the owner shows as text.
    enum class tooltip { of_id, of_text, of_markup, of_owner };
    element* create_tooltip(html::view&, tooltip, const tool::ustring& text, element& owner);
    // The page keeps popups that stand in no child list.
    void adopt_popup(element&);
    void drop_popup(html::view&, element&);

    bool scripts_enabled = true;
    bool styles_enabled = true;
    mutable tool::handle<tool::resource> rights;  // view/page_rights.h
    bool debug_mode = false;
    bool style_attributes_are_runtime = false;
    int media_vars_generation = 0;
    media_answers condition_answers;
    enum class progress : uint8_t { fresh, loaded, unloaded } load_state = progress::fresh;
    bool is_leaving = false;  // its frame, which shows nothing else before that: the page would have to go again
    tool::handle<request> document_request;
    std::vector<tool::url> sheets_of_frame;                          // that the page around has given to this one
    int imported_sheets = 0;                                         // each may import others
    tool::dictionary<tool::string, tool::string> string_properties;  // aliases declared by META elements

private:
    struct tables;  // dom/document_tables.h
    const element* bringer_of_sheet(tool::chars key) const;  // the STYLE or LINK, if any
    bool has_sheet(tool::chars address, const element* named_by) const;
    void request_sheet(element&);
    bool forget_sheets(tool::slice<tool::handle<element>> from);
    tool::string place_sheet(element&);
    void sheet_arrived(request&);
    void image_arrived(html::view&, request&);
    template <class Make>
    gool::image_ref shared_image(const tool::string& key, Make&&);
    void image_added();

    tool::url url_, base_url_;
    tool::weak_handle<html::view> view_;
    mutable tool::handle<doc_style_bag> styles_;
    std::unique_ptr<tables> tables_;
    bool load_reported_ = false;
};

}  // namespace html
