#include "controls/forms/form_submission.h"

#include "dom/edited_text.h"
#include "dom/element_walker.h"
#include "dom/given_values.h"
#include "dom/page_changes.h"
#include "dom/writers.h"
#include "foundation/date_time.h"
#include "foundation/file_names.h"
#include "foundation/mapped_file.h"
#include "foundation/mime_types.h"
#include "foundation/text_convert.h"
#include "foundation/typed_text.h"
#include "net/multipart_writer.h"
#include "view/accessibility/roles.h"
#include "view/document_events.h"
#include "view/framed_view.h"
#include "view/page_rights.h"
#include "view/view.h"

namespace html::behavior {

namespace {

// The frame that shows the answer, or the view's own page.
element* find_receiver(view& v, const element& form, document& page) {
    const tool::ustring& target = form.get_attribute(attr::target);
    const auto around = [&](const document& one) { return frame_of(one) ? frame_of(one) : v.root(); };
    if (page.host_element()) {
        if (target == u"_top") return v.root();
        if (target == u"_parent") return around(*page.host_element()->get_document());
    }
    element* named = target.is_empty() ? nullptr : find_frame(page, target, &form);
    return named ? named : around(page);
}

// Dates as a clock shows them here, without its zone: "2024-05-17", "11:59:00".
tool::ustring sent_text(const tool::value& v) {
    using tool::date_time;
    if (is_nothing(v)) return {};
    if (!v.is(tool::value::kind::date)) return tool::exact_text(v);
    return date_time(v).to_local().to_string(v.units() & ~uint32_t(date_time::has_zone));
}

// Pages of strangers are written for browsers, which send what a button says, and no boxes but those that are ticked.
tool::value as_browsers_send(const tool::value& values, const element* submitter) {
    static const int name = attr::id_of_name("name");
    tool::value all = tool::value::make_map();
    values.for_each([&](const tool::value& key, const tool::value& value) {
        const bool is_button = submitter && submitter->get_attribute(name) == key.to_string();
        if (!value.is(tool::value::kind::boolean))
            all.set_item(key, value);
        else if (value.to_bool())
            all.set_item(key, is_button ? submitter->get_attribute(attr::value) : tool::ustring(u"on"));
        return true;
    });
    return all;
}

// A list has a pair for each of its items, also for empty ones: they are fields in the rows of a table. Ends when one
// isn't taken, and answers whether all were.
template <class Take>
bool each_pair(const tool::value& values, Take&& take) {
    bool all = true;
    values.for_each([&](const tool::value& name, const tool::value& value) {
        value.each_item([&](const tool::value& one) {
            const bool is_sent = one.is_defined() || value.is_array();
            all = all && (!is_sent || take(name.to_string(), one));
        });
        return all;
    });
    return all;
}

bool write_parts(request& r, const tool::value& values) {
    multipart_writer writer(r);
    const bool all = each_pair(values, [&](const tool::ustring& wide_name, const tool::value& value) {
        const tool::string name = tool::utf8::from_wchars(wide_name);
        if (!value.is_string() || value.units() != tool::value::file)
            return writer.add_field(name, sent_text(value)), true;
        const tool::string path = value.to_string_utf8();
        tool::mm_file file;
        if (!file.open(tool::file_at(path))) {
            debug_printf(debug_subsystem::markup, debug_severity::rejected,
                         "the form isn't sent, \"%S\" can't be read\n", value.get_string());
            return false;
        }
        const tool::chars file_name(path.view().substr(path.view().rfind('/') + 1));
        writer.add_file(name, file.content(), file_name, tool::type_of_file(file_name));
        return true;
    });
    writer.finish();
    return all;
}

bool has_files(const element& form) {
    return find_below(form, [](const element& e) { return e.role() == accessibility::control_kind::file; });
}

// The program has put another text into that of the form, as a field for an answer. Whoever wrote the form isn't meant.
bool has_fields_of_another_text(const element& form) {
    static const int name = attr::id_of_name("name");
    return find_below(form, [&](const element& e) {
        return is_quoted(e) && text_of(e) != text_of(form) && e.has_attribute(name) && e.role() != ctl::no_role;
    });
}

}  // namespace

bool send_form(view& v, element& form, element* submitter, const tool::value& submitted) {
    static const int action = attr::id_of_name("action"), method = attr::id_of_name("method"),
                     encoding = attr::id_of_name("enctype");
    document* page = form.get_document();
    if (!page || (!page->parent() && page != v.root())) return false;  // a handler may have shown another one instead
    if (is_in_editor(form)) return false;                              // its answer would replace the page around it
    if (v.frame() && view_in(*v.frame()) != &v) return false;          // a history keeps it, and another one shows
    const tool::ustring& wanted = form.get_attribute(action);
    const tool::string address = wanted.is_empty() ? page->url().source : form.get_url_attribute(action);
    const tool::url server(address);
    if (server.host.is_empty() || !server.scheme.to_slice().starts_with("http")) return false;
    const bool is_own_server = server.compose_origin() == origin_of(*page).server;
    if (is_quoted(form) && !is_own_server && has_fields_of_another_text(form)) {
        debug_printf(debug_subsystem::markup, debug_severity::rejected,
                     "the form isn't sent to %s: what was put into it later isn't for that server\n", address.c_str());
        return false;
    }
    element* const receiver = find_receiver(v, form, *page);
    if (receiver && !may_replace(*receiver, *page, form, address)) return false;

    // Whoever frames a stranger's page is asked, as about its links.
    event_behavior asked(&form, &form, behavior_code::navigate);
    asked.data.set_item(u"url", tool::value::make_utf8(address));
    asked.data.set_item(u"target", tool::value(form.get_attribute(attr::target)));
    const tool::handle<view> keep_view(&v);
    const tool::handle<element> keep_receiver(receiver), keep_submitter(submitter);
    if (around_frame::tell(v, asked) || form.view() != &v || form.get_document() != page) return true;

    const bool is_for_browsers = !is_trusted(page);
    tool::value values = is_for_browsers ? as_browsers_send(submitted, submitter) : submitted;
    values.isolate();
    const bool has_parts =
        form.get_attribute(encoding).to_slice().equals_ignore_case(u"multipart/form-data") || has_files(form);
    tool::handle<request> r = new request(address, request::data_type::html);
    if (has_parts || form.get_attribute(method).to_slice().equals_ignore_case(u"post")) r->method = "POST";
    if (has_parts) {
        if (!write_parts(*r, values)) return true;
    } else {
        each_pair(values, [&](const tool::ustring& name, const tool::value& value) {
            r->parameters.push({name, sent_text(value)});
            return true;
        });
    }
    if (is_for_browsers && r->sends_parameters_in_address()) {  // the next page reads them there
        r->url = tool::string(address.to_slice().chop('#').chop('?')) + "?" + r->encode_parameters();
        r->parameters.clear();
    }
    r->initiator = receiver;
    r->cause = submitter && submitter->get_document() == page ? submitter : &form;  // a handler may have taken it away
    v.issue_request(r);
    return true;
}

}  // namespace html::behavior
