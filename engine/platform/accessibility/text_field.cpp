/*
 * Answers what readers ask about the text of a field or of a paragraph in rich text, and writes
 * into it for them. A question builds a fresh text_field, whose constructor reads text, caret and
 * selection from the page, and the answer is cut from that reading. Offsets given to ATK count
 * whole characters, so the text is kept as UTF-32; behaviors count units of UTF-16, and units_in
 * converts where the two meet. Rich text is read and selected through readable_text, other fields
 * through their behavior. Writing first places the caret with select and then types through the
 * keyboard.
 */
#include "platform/accessibility/text_field.h"

#include "controls/selection/selection_model.h"
#include "foundation/encodings.h"
#include "foundation/text_convert.h"
#include "style/computed_style.h"
#include "view/accessibility/names.h"
#include "view/accessibility/navigation.h"
#include "view/accessibility/roles.h"
#include "view/events/behavior.h"
#include "view/in_page.h"
#include "view/input/keyboard.h"

#include <algorithm>
#include <cstring>
#include <numeric>

namespace atk {

namespace {

using html::element;
using namespace html::accessibility;
using place = page_object::place;

// Joins surrogate pairs, so that one element is one character and an index into the result can
// serve as an ATK offset.
std::u32string to_characters(tool::wchars text) {
    std::u32string characters;
    while (!text.is_empty()) characters += text.pop_codepoint();
    return characters;
}

// How many units of UTF-16 the first characters take.
int units_in(const std::u32string& text, int characters) {
    // The clamp lets a negative count mean none and too large a count mean the whole text. A
    // character above 0xFFFF takes a surrogate pair: in a letter, an emoji and a letter, the first
    // 2 characters take 1 + 2 = 3 units.
    const auto end = text.begin() + std::clamp<long>(characters, 0, long(text.size()));
    return int(std::accumulate(text.begin(), end, 0, [](int sum, char32_t c) { return sum + (c > 0xFFFF ? 2 : 1); }));
}

// For a drop-down with nothing to type in, typed_part gives back the element itself, hence the
// comparison of addresses.
bool is_typed_in(const place& at) { return at.e->role() == control_kind::drop_down && &typed_part(*at.e) != at.e; }

// Who has the caret: the rich text around a paragraph, or the field.
element& writer_of(const place& at) {
    element* whole = rich_text_around(*at.e);
    return whole ? *whole : is_typed_in(at) ? typed_part(*at.e) : *at.e;
}

// The behavior that makes the element the field that it is. It stays until it has answered, whatever the page does.
template <class Ask>
bool ask_behavior(const element& e, Ask&& ask) {
    // The lambda reports the match as true even when ask says no, and the outcome travels in
    // answer. Without a behavior of the element's own role the answer stays false.
    bool answer = false;
    html::any_behavior(e.behaviors(),
                       [&](html::ctl& c) { return c.control_type() == e.role() && (answer = ask(c), true); });
    return answer;
}

bool is_rich_text(const element& e) {
    return e.role() == control_kind::rich_text || e.role() == control_kind::html_selection;
}

}  // namespace

// Any element inside rich text counts, whatever its role, because the text around it can be read
// and edited there.
bool text_field::is_one(const place& at) {
    if (!at.e) return false;
    const role is = role_of(*at.view, *at.e);
    return is == role::text || is == role::password || is == role::drop_down || is == role::date ||
           is == role::spin_button || rich_text_around(*at.e);
}

bool text_field::has_caret(const place& at) {
    if (!at.e || !is_one(at)) return false;
    const role is = role_of(*at.view, *at.e);
    // A spin button can be one by its role for readers alone. Only one with a control behind it
    // has a caret.
    if (is == role::spin_button) return at.e->role() > html::ctl::no_role;
    if (is == role::date || (is == role::drop_down && !is_typed_in(at))) return false;
    // Rich text as a whole has no caret of its own unless it is itself a text block; otherwise its
    // paragraphs answer for it.
    return !is_rich_text(*at.e) || at.e->is_text_block();
}

bool text_field::has_lines(const place& at) {
    return at.e && (is_rich_text(*at.e) || at.e->role() == control_kind::text_area ||
                    at.e->role() == control_kind::plain_text || rich_text_around(*at.e));
}

// The writer is judged, not the element asked about: a paragraph is as read-only as the rich text
// around it. For a drop-down with a typed part the writer is that part, so refusing drop_down
// below hits only those without one.
bool text_field::can_be_written(const place& at) {
    if (!is_one(at)) return false;
    const element& e = writer_of(at);
    const int kind = e.role();
    return !e.is_disabled() && !e.is_read_only() && kind > html::ctl::no_role && kind != control_kind::password &&
           kind != control_kind::drop_down && kind != control_kind::html_selection;
}

// ATK strings have to be valid UTF-8, and a page can hold half of a surrogate pair, so the bytes
// go through valid_utf8 at the end.
std::string text_field::to_utf8(std::u32string_view text) {
    tool::array<tool::byte> bytes;
    for (const char32_t c : text) tool::utf8::encode_codepoint(c, bytes);
    const tool::chars all(reinterpret_cast<const char*>(bytes.data()), size_t(bytes.size()));
    return std::string(tool::valid_utf8(all).view());
}

// Needs a place with an element, not a text. holder_ is the paragraph itself inside rich text, and
// elsewhere the part that is typed in.
text_field::text_field(const place& at) : at_(at), holder_(&(rich_text_around(*at.e) ? *at.e : typed_part(*at.e))) {
    constexpr int most = 1 << 28;  // units
    const tool::handle<element> writer(&writer_of(at));
    if (is_rich_text(*writer)) {
        const readable_text all = shown();
        text = all.characters();
        ask_behavior(*writer, [&](html::ctl& own) {
            const html::selection_ctx* selected = own.as_selection();
            // Without a valid caret the text is still kept, while caret and selection stay as they
            // were initialized.
            if (!selected || !selected->caret.is_valid()) return false;
            caret = all.place_of(selected->caret);
            // Without an anchor the selection is empty and lies at the caret. The anchor may lie
            // on either side, so the ends are sorted: caret 3 and anchor 8 give a selection from 3
            // to 8 with the caret at its start.
            const size_t other = selected->anchor.is_valid() ? all.place_of(selected->anchor) : caret;
            selection = {std::min(caret, other), std::max(caret, other)};
            return true;
        });
        return;
    }
    // The text is put together from three pieces, and its length between them gives the ends of
    // the selection, so the order must stay. In "Hello world" with "world" selected, start is 6
    // and end is 11, and the caret is at 6 or 11 depending on the side it is on.
    ask_behavior(*writer, [&](html::ctl& own) {
        text = to_characters(own.text_before_caret(*at.view, *writer, most));
        selection.start = text.size();
        text += to_characters(own.selected_text(*at.view, *writer));
        selection.end = text.size();
        caret = own.is_caret_before_selection(*at.view, *writer) ? selection.start : selection.end;
        text += to_characters(own.text_after_caret(*at.view, *writer, most));
        return true;
    });
    // Others only show a value.
    if (text.empty()) text = to_characters(html::accessibility::value_of(*at.view, *at.e));
}

// An offset past the end is taken as the end, where a single character is an empty range. Lines of
// a field without has_lines fall through to the search for line breaks.
text_field::range text_field::part_at(size_t offset, AtkTextGranularity unit) const {
    offset = std::min(offset, text.size());
    if (unit == ATK_TEXT_GRANULARITY_CHAR) return {offset, std::min(offset + 1, text.size())};
    if (unit == ATK_TEXT_GRANULARITY_LINE && has_lines(at_)) {
        if (is_rich_text(*at_.e) && !has_caret(at_)) return {offset, offset};  // its paragraphs tell theirs
        // shown() is a reading of its own and need not be as long as text, so both ends are cut to
        // fit.
        const range line = shown().line_at(offset);
        return {std::min(line.start, text.size()), std::min(line.end, text.size())};
    }
    const std::u32string_view ends = unit == ATK_TEXT_GRANULARITY_WORD       ? U" \t\n"
                                     : unit == ATK_TEXT_GRANULARITY_SENTENCE ? U".!?\n"
                                                                             : U"\n";
    // A part runs from after the previous separator up to and including the next one. For words in
    // "one two", offsets 0 to 3 give 0 to 4, the space included, and offset 4 gives 4 to 7. At
    // offset 0 nothing lies before, and offset - 1 would wrap round and search the whole text.
    const size_t before = offset ? text.find_last_of(ends, offset - 1) : text.npos,
                 after = text.find_first_of(ends, offset);
    return {before == text.npos ? 0 : before + 1, after == text.npos ? text.size() : after + 1};
}

// Plain fields take counts of UTF-16 units, while rich text takes positions in the page, which a
// fresh readable_text finds for the offsets. False when no matching behavior is there or it
// declines.
bool text_field::select(size_t start, size_t end) const {
    const tool::handle<element> writer(&writer_of(at_));
    return ask_behavior(*writer, [&](html::ctl& own) {
        if (!is_rich_text(*writer))
            return own.set_selection_range(*at_.view, *writer, units_in(text, int(start)), units_in(text, int(end)));
        html::selection_model* const selected = html::selection_model::of(own);
        const readable_text all = shown();
        return selected && selected->select(*at_.view, all.position_of(end), all.position_of(start));
    });
}

// ---- What ATK asks of fields

namespace {

place place_of(void* object) { return page_object::of(object).now(); }

// The caller frees the copy with g_free, so even an empty answer has to be allocated.
char* copy(const std::string& text) { return functions().g_strdup(text.c_str()); }

char* get_text(AtkText* o, int start, int end) {
    const place at = place_of(o);
    if (!at) return copy("");
    const text_field field(at);
    const int size = int(field.text.size());
    // A negative end means the end of the text. Start is settled first and then bounds end: with 5
    // characters, start 3 and end 1 give an empty part at 3.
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
    // Relies on the order of ATK's enumeration: character, word, sentence, line. The start and end
    // variants of a boundary get the same unit, and so the same answer.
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
    // A bare caret is an empty selection and counts as none, so the answer is 0 or 1.
    return field.selection.end > field.selection.start;
}

// The number of the selection is ignored, since a field has one at most. With a bare caret both
// ends are the caret and the text is empty.
char* get_selection(AtkText* o, int, int* start, int* end) {
    const place at = place_of(o);
    if (!at) return nullptr;
    const text_field field(at);
    *start = int(field.selection.start), *end = int(field.selection.end);
    return copy(field.part(field.selection));
}

int select(AtkText* o, int start, int end) {
    const place at = place_of(o);
    if (!at) return false;
    const text_field field(at);
    auto within = [&](int place) { return size_t(std::clamp(place, 0, int(field.text.size()))); };
    return field.select(within(start), within(end));
}
int set_selection(AtkText* o, int, int start, int end) { return select(o, start, end); }
// The caret is set as a range of no length, which get_n_selections does not count.
int set_caret(AtkText* o, int offset) { return select(o, offset, offset); }

// ---- Looks and places

// What tells a text from the others around it.
AtkAttributeSet* looks_of(html::view& v, element& e) {
    // Null is the empty set and grows with each attribute added, so text with nothing special
    // about it returns null.
    AtkAttributeSet* all = nullptr;
    const html::style& s = e.used_style(v);
    const int weight = s.font_weight.or_default(), line = s.text_decoration_line.or_default();
    if (weight > 400) add_attribute(all, "weight", std::to_string(weight));
    if (s.font_style.or_default()) add_attribute(all, "style", "italic");
    if (line & 1) add_attribute(all, "underline", "single");
    // Headings and links usually lie further up than the element that holds the letters, so the
    // parents are searched as far as the rich text, which is left out itself. The level comes from
    // the distance between tags: h3 gives 3.
    for (const element* at = &e; at && !is_rich_text(*at); at = at->parent()) {
        if (at->tag >= html::tag::h1 && at->tag <= html::tag::h6)
            add_attribute(all, "paragraph-style", "heading " + std::to_string(at->tag - html::tag::h1 + 1));
        if (at->has_attribute(html::attr::href))
            add_attribute(all, "link", to_utf8(at->get_attribute(html::attr::href)));
    }
    return all;
}

// In rich text, the longest run that looks the same. Elsewhere one: readers leave out a text that has none.
AtkAttributeSet* get_run(AtkText* o, int offset, int* start, int* end) {
    const place at = place_of(o);
    *start = 0, *end = get_count(o);
    // Start and end already cover the whole text here, so a plain field answers with one run that
    // has no attributes.
    if (!at || !is_rich_text(writer_of(at))) return nullptr;
    const readable_text all = text_field(at).shown();
    const auto run = all.style_run_at(size_t(std::max(0, offset)));
    *start = int(run.start), *end = int(run.end);
    element* const e = all.element_at(run.start);
    return e ? looks_of(*at.view, *e) : nullptr;
}

gool::rect box_of(AtkText* o, int start, int end, AtkCoordType from) {
    const place at = place_of(o);
    if (!at) return {};
    const readable_text all = text_field(at).shown();
    // The end is settled first and then bounds the start: with 10 characters, 8 to 20 becomes 8 to
    // 10. An end before the start gives an empty range.
    const size_t last = std::min(size_t(std::max(start, end)), all.size());
    return all.box_of({std::min(size_t(std::max(0, start)), last), last}).translated(origin_of(at, from));
}

void get_letter_place(AtkText* o, int offset, int* x, int* y, int* width, int* height, AtkCoordType from) {
    const gool::rect box = box_of(o, offset, offset + 1, from);
    *x = box.left, *y = box.top, *width = box.width(), *height = box.height();
}

void get_range_place(AtkText* o, int start, int end, AtkCoordType from, AtkTextRectangle* out) {
    const gool::rect box = box_of(o, start, end, from);
    *out = {box.left, box.top, box.width(), box.height()};
}

// ---- Writing

std::u32string decoded(const char* text) {
    return to_characters(tool::utf8::to_wide_string(tool::chars(text, strlen(text))));
}

bool type_into(html::view& v, element& field, const std::u32string& text) {
    const std::string bytes = text_field::to_utf8(text);
    return v.keyboard().write(field, tool::utf8::to_wide_string(tool::chars(bytes.data(), bytes.size())));
}

// As if somebody had typed it. Fields of several parts take a whole value only.
void write(AtkEditableText* o, int start, int end, const std::u32string& text) {
    // The field is tested again after steps that can run code of the page, because that code may
    // remove it.
    const place at = place_of(o);
    if (!at || !text_field::can_be_written(at)) return;
    const text_field before(at);
    std::u32string all = before.text;
    start = std::clamp(start, 0, int(all.size())),
    end = end < 0 ? int(all.size()) : std::clamp(end, start, int(all.size()));
    html::view& v = *at.view;
    const html::in_page field(v, &writer_of(at));
    const bool has_caret = before.select(size_t(start), size_t(start));
    if (!field) return;  // scrolling there has taken it away
    // A field that takes no caret gets its whole value anew: "12" with "5" inserted at 2 becomes
    // "125". If typing that fails and the field is still there, fill_in sets it.
    if (!has_caret) {
        all.replace(size_t(start), size_t(end - start), text);
        if (type_into(v, *field, all) || !field) return;
        const std::string bytes = text_field::to_utf8(all);
        return html::accessibility::fill_in(v, *field,
                                            tool::utf8::to_wide_string(tool::chars(bytes.data(), bytes.size())));
    }
    // delete_around_caret counts units, so the characters are converted: an emoji after one letter
    // gives 3 - 1 = 2. The caret stands at start, hence nothing is removed before it and
    // everything after it.
    const int removed = units_in(all, end) - units_in(all, start);
    const auto remove = [&](html::ctl& own) { return own.delete_around_caret(v, *field, 0, removed); };
    if (removed > 0) ask_behavior(*field, remove);
    if (!text.empty() && field) type_into(v, *field, text);
}

void set_contents(AtkEditableText* o, const char* text) { write(o, 0, -1, decoded(text)); }

// A negative number of bytes inserts nothing. The position moves on by characters, not bytes: a
// letter of two bytes in UTF-8 moves it by 1.
void insert_text(AtkEditableText* o, const char* added, int bytes, int* position) {
    const size_t length = strnlen(added, size_t(std::max(0, bytes)));  // programs of the desktop may say any number
    const std::u32string fresh = decoded(std::string(added, length).c_str());
    write(o, *position, *position, fresh);
    *position += int(fresh.size());
}

void delete_text(AtkEditableText* o, int start, int end) { write(o, start, end, {}); }

}  // namespace

// Both interfaces are added together, so an object may offer writing for a field that cannot be
// written. write then leaves such a field alone.
void add_text_questions(GType type) {
    const GInterfaceInfo reading{.interface_init = [](void* made, void*) {
        auto& i = *static_cast<AtkTextIface*>(made);
        i.get_text = get_text, i.get_text_at_offset = get_text_at, i.get_string_at_offset = answer_part;
        i.get_character_at_offset = get_character, i.get_character_count = get_count;
        i.get_run_attributes = get_run, i.get_character_extents = get_letter_place,
        i.get_range_extents = get_range_place;
        i.get_caret_offset = get_caret, i.set_caret_offset = set_caret;
        i.get_n_selections = get_n_selections, i.get_selection = get_selection, i.set_selection = set_selection;
        // Adding a selection replaces the present one, as there is no room for a second.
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
