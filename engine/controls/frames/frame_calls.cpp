// What scripts call on a frame: as its members, and by older names.
#include "controls/forms/form_values.h"
#include "controls/frames/frame.h"
#include "controls/shared/control_codes.h"
#include "dom/markup.h"
#include "dom/page_changes.h"
#include "foundation/encodings.h"
#include "foundation/file_names.h"
#include "foundation/file_writing.h"
#include "foundation/text_convert.h"
#include "foundation/text_format.h"
#include "view/events/script_members.h"
#include "view/page_rights.h"
#include "view/saved_pages.h"
#include "view/view.h"

namespace html::behavior {

namespace {

constexpr const char* utf8_mark = "\xEF\xBB\xBF";

// Text or bytes; nothing for anything else. A text is one already, whatever encoding it names.
std::optional<tool::string> markup_in(const tool::value& value) {
    if (value.is_string()) return utf8_mark + value.to_string_utf8();
    const tool::bytes data = value.get_bytes();
    if (data.is_empty()) return std::nullopt;
    return tool::string(tool::chars(reinterpret_cast<const char*>(data.data()), data.size()));
}

tool::string saved_markup(const element& frame) {
    tool::string markup = utf8_mark;
    if (const document* page = readable_page_in(frame))
        markup += tool::utf8::from_wchars(beginning_to_save(*page) + markup_to_save(*page));
    return markup;
}

constexpr const char *not_markup = "string or bytes expected", *no_files = "file I/O is disabled",
                     *not_written = "file I/O error";

tool::value cannot_load(const tool::string& address) {
    return tool::value::make_error(tool::format("cannot load \"%s\"", tool::url(address).to_printable()));
}

}  // namespace

tool::value frame_ctl::load_html(view& v, element& e, tool::slice<tool::value> arguments) {
    const std::optional<tool::string> markup = markup_in(arguments.size() ? arguments[0] : tool::value());
    if (!markup) return false;
    const tool::string address = arguments.size() > 1 ? arguments[1].to_string_utf8() : tool::string();
    return show_markup(v, e, bytes_of(*markup), tool::url::combine(e.base_url(), tool::url::escape(address)));
}

tool::value frame_ctl::load_file(view& v, element& e, tool::slice<tool::value> arguments) {
    if (!arguments.size() || !arguments[0].is_string()) return false;
    return load(v, e, arguments[0]), true;
}

tool::value frame_ctl::load_empty(view& v, element& e, tool::slice<tool::value>) {
    return show_markup(v, e, tool::bytes_of("<html><body></body></html>"), "about:blank");
}

tool::value frame_ctl::save_file(view& v, element& e, tool::slice<tool::value> arguments) {
    if (!may_write_files(e)) return tool::value::make_error(no_files);
    if (!arguments.size() || !arguments[0].is_string()) return tool::value::make_error("path is not a string");
    if (const tool::string missing = await_page(v, e); !missing.is_empty()) return cannot_load(missing);
    const tool::string path = tool::file_at(arguments[0].to_string_utf8());
    return tool::write_file(path, bytes_of(saved_markup(e))) ? tool::value(true) : tool::value::make_error(not_written);
}

tool::value frame_ctl::save_bytes(view& v, element& e, tool::slice<tool::value>) {
    if (const tool::string missing = await_page(v, e); !missing.is_empty()) return cannot_load(missing);
    return tool::value::make_bytes(bytes_of(saved_markup(e)));
}

tool::value frame_ctl::get_variables(view&, element&) {
    tool::value all = tool::value::make_map();
    for (const auto& [name, value] : settings_.media_variables) all.set_item(name, value);
    return all;
}

void frame_ctl::set_variables(view&, element& e, const tool::value& more) {
    if (!is_map(more)) return;
    more.for_each([&](const tool::value& name, const tool::value& value) {
        settings_.media_variables.set(name.to_string(), value);
        return true;
    });
    if (document* page = page_of(e)) page->set_media_variables(settings_.media_variables);
}

tool::value frame_ctl::get_url(view&, element& e) {
    const document* page = directed_page_of(e);
    return page ? tool::value::make_utf8(page->url().source) : tool::value(u"");
}

void frame_ctl::set_url(view&, element& e, const tool::value& address) {
    if (document* page = directed_page_of(e)) page->set_url(address.to_string_utf8());
}

tool::value frame_ctl::get_debug_mode(view&, element&) { return settings_.debug_mode; }
void frame_ctl::set_debug_mode(view&, element&, const tool::value& on) { settings_.debug_mode = on.to_bool(); }

tool::value frame_ctl::get_page(view&, element& e) {
    document* page = page_of(e);
    return page ? tool::value::make_resource(page) : tool::value();
}

const script_members* frame_ctl::members() const {
    static constexpr script_member rows[] = {
        script_method<&frame_ctl::load_html>("loadHtml", 2),
        script_method<&frame_ctl::load_file>("loadFile", 1),
        script_method<&frame_ctl::load_empty>("loadEmpty", 0),
        script_method<&frame_ctl::save_file>("saveFile", 1),
        script_method<&frame_ctl::save_bytes>("saveBytes", 0),
        script_property<&frame_ctl::get_variables, &frame_ctl::set_variables>("mediaVars"),
        script_property<&frame_ctl::get_url, &frame_ctl::set_url>("url"),
        script_property<&frame_ctl::get_debug_mode, &frame_ctl::set_debug_mode>("debugMode"),
        script_property<&frame_ctl::get_page>("document"),
    };
    static constexpr script_members all{"frame", {rows, std::size(rows)}};
    return &all;
}

bool frame_ctl::on_method_call(view& v, element& e, method_call& call) {
    if (call.id != by_name) return false;
    const tool::slice<tool::value> arguments = call.arguments;
    const size_t count = arguments.size();
    if (call.name == u"loadDocument" && (count == 1 || (count == 2 && arguments[1].is_string()))) {
        if (!markup_in(arguments[0]))
            call.result = tool::value::make_error(not_markup);
        else if (count == 1)
            load(v, e, arguments[0]), call.result = true;
        else
            call.result = load_html(v, e, arguments);
    } else if (call.name == u"saveDocument" && count <= 1) {
        call.result = count ? save_file(v, e, arguments) : save_bytes(v, e, arguments);
    } else if (call.name == u"clearDocument" && !count) {
        load_empty(v, e, arguments);
    } else if (call.name == u"mediaVars" && !count) {
        call.result = get_variables(v, e);
    } else if (call.name == u"mediaVars" && count <= 2 && is_map(arguments[0])) {
        if (count == 2 && arguments[1].to_bool()) settings_.media_variables = {};
        set_variables(v, e, arguments[0]);
    } else {
        return false;
    }
    return true;
}

}  // namespace html::behavior
