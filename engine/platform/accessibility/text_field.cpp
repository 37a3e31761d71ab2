#include "platform/accessibility/text_field.h"

#include "foundation/text_convert.h"
#include "view/accessibility/names.h"
#include "view/accessibility/navigation.h"
#include "view/accessibility/roles.h"
#include "view/events/behavior.h"
#include "view/in_page.h"

#include <algorithm>
#include <cstring>
#include <numeric>

namespace atk {

namespace {

using html::element;
using html::accessibility::control_kind;
using place = page_object::place;

std::u32string to_characters(tool::wchars text) {
    const tool::string all = tool::utf8::from_wchars(text);
    std::u32string characters;
    for (tool::bytes rest(reinterpret_cast<const tool::byte*>(all.c_str()), size_t(all.length())); !rest.is_empty();)
        characters += tool::utf8::pop_codepoint(rest);
    return characters;
}

// How many units of UTF-16 the first characters take.
int units_in(const std::u32string& text, int characters) {
    const auto end = text.begin() + std::clamp<long>(characters, 0, long(text.size()));
    return int(std::accumulate(text.begin(), end, 0, [](int sum, char32_t c) { return sum + (c > 0xFFFF ? 2 : 1); }));
}

// That makes the element the field that it is.
html::ctl* behavior_of(const place& at) {
    html::ctl* found = nullptr;
    if (at.e) {
        const int kind = at.e->role();
        html::any_behavior(at.e->behaviors(), [&](html::ctl& c) { return c.control_type() == kind && (found = &c); });
    }
    return found;
}

}  // namespace

bool text_field::is_one(const place& at) {
    using html::accessibility::role;
    if (!at.e) return false;
    const role is = html::accessibility::role_of(*at.view, *at.e);
    return is == role::text || is == role::password || is == role::drop_down || is == role::date ||
           is == role::spin_button;
}

bool text_field::has_caret(const place& at) {
    using html::accessibility::role;
    const role is = at.e ? html::accessibility::role_of(*at.view, *at.e) : role::group;
    return is == role::text || is == role::password || (is == role::spin_button && at.e->role() > html::ctl::no_role);
}

bool text_field::has_lines(const place& at) {
    constexpr int kinds[] = {control_kind::text_area, control_kind::html_selection, control_kind::rich_text,
                             control_kind::plain_text};
    return at.e && std::ranges::find(kinds, at.e->role()) != std::end(kinds);
}

bool text_field::can_be_written(const place& at) {
    if (!is_one(at) || at.e->is_disabled() || at.e->is_read_only()) return false;
    const int kind = at.e->role();
    return kind > html::ctl::no_role && kind != control_kind::password && kind != control_kind::drop_down &&
           kind != control_kind::html_selection;
}

std::string text_field::to_utf8(std::u32string_view text) {
    tool::array<tool::byte> bytes;
    for (const char32_t c : text) tool::utf8::encode_codepoint(c, bytes);
    return {reinterpret_cast<const char*>(bytes.data()), size_t(bytes.size())};
}

text_field::text_field(const place& at) {
    constexpr int most = 1 << 28;  // units
    if (html::ctl* own = behavior_of(at)) {
        text = to_characters(own->text_before_caret(*at.view, *at.e, most));
        selection.start = text.size();
        text += to_characters(own->selected_text(*at.view, *at.e));
        selection.end = text.size();
        caret = own->is_caret_before_selection(*at.view, *at.e) ? selection.start : selection.end;
        text += to_characters(own->text_after_caret(*at.view, *at.e, most));
    }
    // Others only show a value.
    if (text.empty()) text = to_characters(html::accessibility::value_of(*at.view, *at.e));
}

text_field::range text_field::part_at(size_t offset, AtkTextGranularity unit) const {
    offset = std::min(offset, text.size());
    if (unit == ATK_TEXT_GRANULARITY_CHAR) return {offset, std::min(offset + 1, text.size())};
    const std::u32string_view ends = unit == ATK_TEXT_GRANULARITY_WORD       ? U" \t\n"
                                     : unit == ATK_TEXT_GRANULARITY_SENTENCE ? U".!?\n"
                                                                             : U"\n";
    const size_t before = offset ? text.find_last_of(ends, offset - 1) : text.npos,
                 after = text.find_first_of(ends, offset);
    return {before == text.npos ? 0 : before + 1, after == text.npos ? text.size() : after + 1};
}

// ---- What ATK asks of fields

namespace {

place place_of(void* object) { return page_object::of(object).now(); }

char* copy(const std::string& text) { return functions().g_strdup(text.c_str()); }

char* get_text(AtkText* o, int start, int end) {
    const place at = place_of(o);
    if (!at) return copy("");
    const text_field field(at);
    const int size = int(field.text.size());
    start = std::clamp(start, 0, size), end = end < 0 ? size : std::clamp(end, start, size);
    return copy(field.part({size_t(start), size_t(end)}));
}

char* answer_part(AtkText* o, int offset, AtkTextGranularity unit, int* start, int* end) {
    const place at = place_of(o);
    if (!at) return *start = *end = 0, copy("");
    const text_field field(at);
    const text_field::range part = field.part_at(size_t(std::max(0, offset)), unit);
    *start = int(part.start), *end = int(part.end);
    return copy(field.part(part));
}

char* get_text_at(AtkText* o, int offset, AtkTextBoundary boundary, int* start, int* end) {
    const AtkTextGranularity unit = boundary == ATK_TEXT_BOUNDARY_CHAR           ? ATK_TEXT_GRANULARITY_CHAR
                                    : boundary <= ATK_TEXT_BOUNDARY_WORD_END     ? ATK_TEXT_GRANULARITY_WORD
                                    : boundary <= ATK_TEXT_BOUNDARY_SENTENCE_END ? ATK_TEXT_GRANULARITY_SENTENCE
                                                                                 : ATK_TEXT_GRANULARITY_LINE;
    return answer_part(o, offset, unit, start, end);
}

gunichar get_character(AtkText* o, int offset) {
    const place at = place_of(o);
    const std::u32string text = at ? text_field(at).text : std::u32string();
    return offset >= 0 && size_t(offset) < text.size() ? text[size_t(offset)] : 0;
}

int get_count(AtkText* o) {
    const place at = place_of(o);
    return at ? int(text_field(at).text.size()) : 0;
}

int get_caret(AtkText* o) {
    const place at = place_of(o);
    return at ? int(text_field(at).caret) : -1;
}

int get_n_selections(AtkText* o) {
    const place at = place_of(o);
    if (!at) return 0;
    const text_field field(at);
    return field.selection.end > field.selection.start;
}

char* get_selection(AtkText* o, int, int* start, int* end) {
    const place at = place_of(o);
    if (!at) return nullptr;
    const text_field field(at);
    *start = int(field.selection.start), *end = int(field.selection.end);
    return copy(field.part(field.selection));
}

int select(AtkText* o, int start, int end) {
    const place at = place_of(o);
    html::ctl* writing = behavior_of(at);
    if (!writing) return false;
    const std::u32string text = text_field(at).text;
    return writing->set_selection_range(*at.view, *at.e, units_in(text, start), units_in(text, end));
}
int set_selection(AtkText* o, int, int start, int end) { return select(o, start, end); }
int set_caret(AtkText* o, int offset) { return select(o, offset, offset); }

// One run: readers leave out a text that has none.
AtkAttributeSet* get_run(AtkText* o, int, int* start, int* end) { return *start = 0, *end = get_count(o), nullptr; }

std::u32string decoded(const char* text) {
    return to_characters(tool::utf8::to_wide_string(tool::chars(text, strlen(text))));
}

bool type_into(html::view& v, element& field, const std::u32string& text) {
    const std::string bytes = text_field::to_utf8(text);
    html::event_key typed(&field, html::event_key::composition_end, 0, 0);
    typed.composition_text = tool::utf8::to_wide_string(tool::chars(bytes.data(), bytes.size()));
    return v.dispatch_event(typed);
}

// As if somebody had typed it. Fields of several parts take a whole value only.
void write(AtkEditableText* o, int start, int end, const std::u32string& text) {
    const place at = place_of(o);
    if (!at || !text_field::can_be_written(at)) return;
    std::u32string all = text_field(at).text;
    start = std::clamp(start, 0, int(all.size())),
    end = end < 0 ? int(all.size()) : std::clamp(end, start, int(all.size()));
    html::view& v = *at.view;
    const html::in_page field(v, at.e);
    html::ctl* own = behavior_of(at);
    const int from = units_in(all, start), to = units_in(all, end);
    if (!own || !own->set_selection_range(v, *field, from, from)) {
        all.replace(size_t(start), size_t(end - start), text);
        if (type_into(v, *field, all) || !field) return;
        const std::string bytes = text_field::to_utf8(all);
        return html::accessibility::fill_in(v, *field,
                                            tool::utf8::to_wide_string(tool::chars(bytes.data(), bytes.size())));
    }
    if (to > from) own->delete_around_caret(v, *field, 0, to - from);
    if (!text.empty() && field) type_into(v, *field, text);
}

void set_contents(AtkEditableText* o, const char* text) { write(o, 0, -1, decoded(text)); }

void insert_text(AtkEditableText* o, const char* added, int bytes, int* position) {
    const std::u32string fresh = decoded(std::string(added, size_t(std::max(0, bytes))).c_str());
    write(o, *position, *position, fresh);
    *position += int(fresh.size());
}

void delete_text(AtkEditableText* o, int start, int end) { write(o, start, end, {}); }

}  // namespace

void add_text_questions(GType type) {
    const GInterfaceInfo reading{.interface_init = [](void* made, void*) {
        auto& i = *static_cast<AtkTextIface*>(made);
        i.get_text = get_text, i.get_text_at_offset = get_text_at, i.get_string_at_offset = answer_part;
        i.get_character_at_offset = get_character, i.get_character_count = get_count;
        i.get_caret_offset = get_caret, i.set_caret_offset = set_caret;
        i.get_n_selections = get_n_selections, i.get_selection = get_selection, i.set_selection = set_selection;
        i.add_selection = select, i.get_run_attributes = get_run;
    }};
    const GInterfaceInfo writing{.interface_init = [](void* made, void*) {
        auto& i = *static_cast<AtkEditableTextIface*>(made);
        i.set_text_contents = set_contents, i.insert_text = insert_text, i.delete_text = delete_text;
    }};
    functions().g_type_add_interface_static(type, functions().atk_text_get_type(), &reading);
    functions().g_type_add_interface_static(type, functions().atk_editable_text_get_type(), &writing);
}

}  // namespace atk
