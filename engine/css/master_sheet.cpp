#include "css/master_sheet.h"

#include "css/css_parser.h"
#include "dom/document.h"
#include "foundation/scope.h"
#include "foundation/text_convert.h"
#include "foundation/text_format.h"
#include "platform/application.h"

namespace html {

namespace {

// Under the global lock. Never destroyed: documents of other static objects may still need it.
struct master_sheets {
    struct sheet {
        tool::string url;
        tool::ustring text;
    };
    tool::array<sheet> sheets;  // those of the host come after the built-in one, or replace it
    tool::value page;           // another thread may replace it
    bool is_building = false;

    void read();
};

master_sheets& master() {
    static master_sheets& all = *new master_sheets;
    return all;
}

// Readers keep the bag that they have got: a new one takes its place as a whole.
void master_sheets::read() {
    tool::auto_state building(is_building, true);
    auto fresh = tool::make_handle<document>(sheets[0].url);
    sheet_source source;
    for (int i = 0; i < sheets.size(); ++i) {
        source.url = sheets[i].url;
        source.origin_key = tool::format("%08d", i);
        parse_style_sheet(fresh->styles(), *fresh, source, sheets[i].text);
    }
    fresh->styles().make_index();  // all threads read it
    page = tool::value::make_resource(fresh.get());
}

}  // namespace

document* application::master_document() {
    std::lock_guard guard(tool::global_lock());
    if (!master().page.is_defined() && !master().is_building) {
        master().sheets.push(
            {"fenlow:ux-master.css", tool::utf8::to_wide_string(instance().get_builtin_resource(u"ux-master.css"))});
        master().read();
    }
    return tool::as<document>(master().page.get_resource());
}

tool::handle<style_bag> application::get_master_style_bag() {
    std::lock_guard guard(tool::global_lock());
    document* page = master_document();
    return page ? &page->styles() : nullptr;
}

void application::set_master_css(tool::bytes text, bool append) {
    std::lock_guard guard(tool::global_lock());
    if (append)
        master_document();
    else
        master().sheets.clear();
    master().sheets.push({"fenlow:master.css", tool::utf8::to_wide_string(text)});
    master().read();
}

tool::handle<style_bag> find_master_set(const tool::string& name, document& reader) {
    std::lock_guard guard(tool::global_lock());
    tool::handle<style_bag> sheet = master().is_building ? nullptr : application::get_master_style_bag();
    return sheet ? sheet->get_style_set(name, &reader) : nullptr;
}

}  // namespace html
