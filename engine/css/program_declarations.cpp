/*
 * Removes declarations that bring programs or frame settings from style texts. The public
 * functions differ in how strict they are: leave_out_programs() takes out all values of such
 * properties, while leave_out_foreign_programs() keeps those that is_harmless() accepts. Both go
 * through leave_out(), which treats normal and important declarations alike and reports each
 * declaration it changes.
 */
#include "css/program_declarations.h"

#include "css/css_parser.h"
#include "dom/behavior_questions.h"
#include "dom/vocabulary.h"
#include "foundation/debug_output.h"

#include <algorithm>

namespace html {

using id = css_property_id;

bool names_program(int property) {
    constexpr int all[] = {int(id::prototype), int(id::aspect), int(id::behavior), int(id::context_menu)};
    return std::ranges::count(all, property);
}

namespace {

bool leave_out_frame_settings(style_prop_list& list) {
    // Looked up once, at the first call, because two of the ids come from a lookup by name.
    static const int all[] = {attr::sandbox, attr::id_of_name("content-style"), attr::id_of_name("debug-mode")};
    // Counting visits every setting. std::ranges::any_of would stop at the first one removed and
    // leave the others in the list.
    return std::ranges::count_if(all, [&](int setting) { return list.custom_properties.remove(setting); });
}

// Behaviors that load, send or run what the element's attributes and its text say.
bool leads_on(const tool::string& behavior) {
    constexpr std::string_view all[] = {"frame",     "pager",   "htmlarea", "hyperlink",   "form",
                                        "style-bag", "reactor", "video",    "custom-video"};
    return std::ranges::count(all, behavior.view());
}

// "none" and "initial" give nothing, nor does an empty text. A menu of the page is one already.
bool is_harmless(int property, const tool::value& name) {
    if (name.is(tool::value::kind::null) || name.is_undefined()) return true;
    if (property == int(id::context_menu)) return name.is_string() && name.units() != tool::value::url;
    const tool::string behavior = name.is_string() ? name.to_string_utf8() : tool::string();
    return property == int(id::behavior) && !leads_on(behavior) && is_behavior_known(behavior);
}

void tell_left_out(int property) {
    debug_printf(debug_subsystem::css, debug_severity::ignored,
                 "\"%s\" is left out of a text or a record: its place is a sheet of the page, or e.style\n",
                 css_property::name_of_id(property));
}

bool leave_out(tool::array<declaration>& all, bool keeps_harmless) {
    bool any = false;
    // Backwards, so that removing an item doesn't shift those still to be visited.
    for (int i = all.size(); i-- > 0;) {
        const int property = all[i].property;
        if (!names_program(property)) continue;
        tool::array<tool::value> names(all[i].value.style_items());
        // One declaration can name several programs, and each is judged alone: of "frame" and a
        // harmless behavior only the second stays. Without keeps_harmless nothing stays and the
        // declaration goes.
        const auto is_unwanted = [&](const tool::value& n) { return !keeps_harmless || !is_harmless(property, n); };
        if (!names.remove_if(is_unwanted)) continue;
        any = true;
        tell_left_out(property);
        if (names.is_empty())
            all.remove(i);
        else
            all[i].value = tool::value::make_array(names, all[i].value.units());
    }
    return any;
}

bool leave_out(style_prop_list& list, bool keeps_harmless) {
    // All three steps must run, so their answers are stored first. Joined directly with ||, the
    // first success would skip the rest.
    const bool had_settings = leave_out_frame_settings(list), had_any = leave_out(list.declarations, keeps_harmless);
    return leave_out(list.important_declarations, keeps_harmless) || had_any || had_settings;
}

}  // namespace

bool is_program_text(int property, tool::wchars text) {
    if (property >= 0) return names_program(property);
    // Without a property the name stands in the text, so it is parsed into a list made for this
    // question, and whatever gets removed there gives the answer.
    const auto read = tool::make_handle<style_prop_list>();
    parse_style_declarations(*read, nullptr, {}, text);
    return leave_out_frame_settings(*read);
}

void leave_out_programs(tool::array<declaration>& all) { leave_out(all, false); }
void leave_out_programs(style_prop_list& list) { leave_out(list, false); }
bool leave_out_foreign_programs(style_prop_list& list) { return leave_out(list, true); }
void leave_out_behaviors(style_prop_map& own) {
    // The normal and the important declaration are separate, and either could bring a behavior.
    // The other properties of names_program() aren't touched.
    for (const bool is_important : {false, true}) {
        if (own.add_declaration(int(id::behavior), {}, is_important)) tell_left_out(int(id::behavior));
    }
}

}  // namespace html
