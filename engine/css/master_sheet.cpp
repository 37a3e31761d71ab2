#include "css/master_sheet.h"

#include "css/css_parser.h"
#include "dom/document.h"
#include "foundation/scope.h"
#include "foundation/text_convert.h"
#include "foundation/text_format.h"
#include "platform/application.h"

namespace html {

namespace {

#pragma clang diagnostic ignored "-Wc23-extensions"
constexpr tool::byte master_base[] = {
#embed "../resources/master-base.css"
};
constexpr tool::byte ux_master[] = {
#embed "../resources/ux-master.css"
};

bool is_building = false;  // under the global lock

}  // namespace

tool::bytes built_in_sheet(tool::chars name) {
    if (name == "ux-master.css") return {ux_master, sizeof ux_master};
    if (name == "master-base.css") return {master_base, sizeof master_base};
    return {};
}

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
        constexpr const char* built_in = "ux-master.css";
        master_sheets_.push({tool::string("fenlow:") + built_in, tool::utf8::to_wide_string(built_in_sheet(built_in))});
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
