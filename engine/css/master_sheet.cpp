#include "css/master_sheet.h"

#include "css/css_parser.h"
#include "dom/document.h"
#include "foundation/scope.h"
#include "foundation/text_convert.h"
#include "foundation/text_format.h"
#include "platform/application.h"

namespace html {

namespace {

bool is_building = false;  // under the global lock

}  // namespace

// Readers keep the bag that they have got: a new one takes its place as a whole.
void application::read_master_sheets() {
    tool::auto_state building(is_building, true);
    auto page = tool::make_handle<document>(master_sheets_[0].url);
    sheet_source source;
    for (int i = 0; i < master_sheets_.size(); ++i) {
        source.url = master_sheets_[i].url;
        source.origin_key = tool::format("%08d", i);
        parse_style_sheet(page->styles(), *page, source, master_sheets_[i].text);
    }
    master_document_ = page;
}

document* application::master_document() {
    std::lock_guard guard(tool::global_lock());
    if (!master_document_ && !is_building) {
        master_sheets_.push(
            {"fenlow:ux-master.css", tool::utf8::to_wide_string(get_builtin_resource(u"ux-master.css"))});
        read_master_sheets();
    }
    return master_document_.get();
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
        master_sheets_.clear();
    master_sheets_.push({"fenlow:master.css", tool::utf8::to_wide_string(text)});
    read_master_sheets();
}

tool::handle<style_bag> find_master_set(const tool::string& name, document& reader) {
    std::lock_guard guard(tool::global_lock());
    tool::handle<style_bag> master = is_building ? nullptr : application::instance().get_master_style_bag();
    return master ? master->get_style_set(name, &reader) : nullptr;
}

}  // namespace html
