// Plain text comes from files, and goes back into them.
#include "controls/editor/plain_text_editor.h"
#include "foundation/encodings.h"
#include "foundation/file_names.h"
#include "foundation/file_writing.h"
#include "foundation/text_convert.h"
#include "net/request.h"
#include "view/page_rights.h"
#include "view/view.h"

namespace html::behavior {

// What lies on this machine is there when this returns.
bool plaintext_ctl::load(view& v, element& e, const tool::string& url) {
    const tool::handle<request> r = new request(tool::url::combine(e.base_url(), url), request::data_type::data);
    r->initiator = &e;
    load_ = r;
    v.issue_request(r, tool::names_file(r->url));
    return r->get_progress() != request::progress::failed;
}

// When nothing came, the text stays. The page hears of both.
bool plaintext_ctl::on_data_arrived(view& v, element& e, request& r) {
    if (&r != load_) return htmlarea_ctl::on_data_arrived(v, e, r);
    load_ = nullptr;
    const bool is_there = r.get_progress() == request::progress::succeeded;
    if (is_there) set_text(v, e, read_text_file(r.data_bytes(), form_).to_slice());
    v.post_event(event_behavior(&e, &e, is_there ? behavior_code::image_load : behavior_code::image_error));
    return is_there;
}

tool::value plaintext_ctl::save(view& v, element& e, const tool::string& url) {
    if (!may_write_files(e)) return tool::value::make_error("file I/O is disabled");
    const tool::string address = tool::url::combine(e.base_url(), url);
    if (!tool::names_file(address)) return false;
    const tool::string path = tool::file_at(address);
    if (!tool::write_file(path, write_text_file(joined_lines(true), form_))) return false;
    history.set_saved(v);
    return true;
}

}  // namespace html::behavior
