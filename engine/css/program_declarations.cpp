#include "css/program_declarations.h"

#include "css/css_parser.h"
#include "dom/behavior_questions.h"
#include "dom/vocabulary.h"

namespace html {

using id = css_property_id;

namespace {

bool is_program_property(int p) { return p == int(id::prototype) || p == int(id::aspect) || p == int(id::behavior); }
bool is_program(const declaration& d) { return is_program_property(d.property); }

bool leave_out_frame_settings(style_prop_list& list) {
    static const int content_style = attr::id_of_name("content-style");
    const bool had_sheet = list.custom_properties.remove(content_style);
    return list.custom_properties.remove(attr::sandbox) || had_sheet;
}

// Behaviors that load, send or run what the element's attributes and its text say.
bool leads_on(const tool::string& behavior) {
    for (const char* one : {"frame", "pager", "hyperlink", "form", "style-bag", "reactor"}) {
        if (behavior == one) return true;
    }
    return false;
}

// "none" and "initial" give nothing.
bool is_harmless(const declaration& d, const tool::value& name) {
    if (name.is(tool::value::kind::null)) return true;
    const tool::string behavior = name.is_string() ? name.to_string_utf8() : tool::string();
    return d.property == int(id::behavior) && !leads_on(behavior) && is_behavior_known(behavior);
}

void leave_out_foreign(tool::array<declaration>& all) {
    for (declaration& d : all) {
        if (!is_program(d)) continue;
        tool::array<tool::value> kept;
        for (const tool::value& name : d.value.style_items()) {
            if (is_harmless(d, name)) kept.push(name);
        }
        if (kept.size() == int(d.value.style_items().size())) continue;
        d.value = kept.is_empty() ? tool::value() : tool::value::make_array(kept, d.value.units());
    }
    all.remove_if([](const declaration& d) { return is_program(d) && d.value.is_undefined(); });
}

}  // namespace

bool is_program_text(int property, tool::wchars text) {
    if (property >= 0) return is_program_property(property);
    const auto read = tool::make_handle<style_prop_list>();
    return parse_style_declarations(*read, nullptr, {}, text, true) && leave_out_frame_settings(*read);
}

void leave_out_programs(tool::array<declaration>& all) { all.remove_if(is_program); }

void leave_out_programs(style_prop_list& list) {
    leave_out_programs(list.declarations);
    leave_out_programs(list.important_declarations);
    leave_out_frame_settings(list);
}

bool leave_out_foreign_programs(style_prop_list& list) {
    bool is_changed = leave_out_frame_settings(list);
    for (tool::array<declaration>* all : {&list.declarations, &list.important_declarations}) {
        if (std::none_of(all->begin(), all->end(), is_program)) continue;
        const tool::array<declaration> before = *all;
        leave_out_foreign(*all);
        is_changed |= !(before == *all);
    }
    return is_changed;
}

}  // namespace html
