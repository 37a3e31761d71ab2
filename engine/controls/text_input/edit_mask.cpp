/*
 * Divides a text into groups that are filled in and literals that stand between them. The mask is
 * built from a string or a list of descriptions; parts keeps the order and points by index into
 * groups, which hold the text. set_text deals a whole text out to the groups, while accepts tests
 * a single character and type adds it. is_typed_ says whether the next digit continues a number or
 * begins a new one, so methods that change a group's text set it as well.
 */
#include "controls/text_input/edit_mask.h"

#include "foundation/text_convert.h"
#include "foundation/typed_text.h"
#include "foundation/unicode_case.h"

#include <algorithm>

namespace html::behavior {

namespace {

bool is_letter(char16_t c) { return tool::uchar::is_letter_or_digit(c) && !tool::uchar::is_digit(c); }

// "a~z" is a range, "\" takes the next character as it is, and "^" at the start turns the set round.
bool is_in_set(tool::wchars set, char16_t c) {
    const bool is_negated = !set.is_empty() && set.front() == u'^';
    if (is_negated) set = set.skip(1);
    bool is_in = false;
    auto take = [&] {
        if (set.size() > 1 && set.front() == u'\\') set = set.skip(1);
        const char16_t first = set.front();
        set = set.skip(1);
        return first;
    };
    while (!set.is_empty()) {
        const char16_t first = take();
        char16_t last = first;
        // A tilde makes a range only with something behind it, and that end may have a backslash,
        // too. "a~" is just these two characters.
        if (set.size() > 1 && set.front() == u'~') set = set.skip(1), last = take();
        is_in |= c >= first && c <= last;
    }
    return is_in != is_negated;
}

tool::ustring repeated(char16_t c, int count) { return {size_t(std::max(0, count)), c}; }

}  // namespace

// ---- A group

int64_t mask_group::highest() const {
    if (most) return *most;
    // Without a limit the width sets one: 2 digits give 99. A nineteenth factor of ten would
    // overflow int64_t.
    constexpr int most_digits = 18;
    int64_t n = 1;
    for (int i = 0; i < std::min(width, most_digits); ++i) n *= 10;
    return n - 1;
}

bool mask_group::accepts(char16_t c) const {
    switch (what) {
        case kind::text: return tool::uchar::is_letter_or_digit(c) && (filter.is_empty() || is_in_set(filter, c));
        case kind::letters: return is_letter(c);
        case kind::choice: return c == u' ' || tool::uchar::is_letter_or_digit(c);
        default: return tool::uchar::is_digit(tool::plain_sign(c));
    }
}

bool mask_group::ends_with(char16_t c) const {
    constexpr std::u16string_view units = u"hH年月日時分秒";
    // The units count as letters in the first test, so they are looked up by themselves: an "h"
    // ends a number as a colon does.
    return is_number() && (!tool::uchar::is_letter_or_digit(c) || units.find(c) != units.npos);
}

bool mask_group::is_full() const {
    if (text_.length() >= width) return true;
    constexpr int base = 10;
    // Full as soon as one more digit would be too much: with 12 as the highest, "2" is full, since
    // 20 is above it, but "1" isn't. A year waits for its whole width.
    return is_number() && !is_year && is_typed_ && number().value_or(0) * base > highest();
}

std::optional<int64_t> mask_group::number() const {
    tool::wchars digits = text_;
    int64_t n = 0;
    if (!tool::parse_int64(digits, n) || !digits.is_empty()) return {};
    constexpr int short_year = 2;
    // At full width a year stands as it is. Shorter ones of one or two digits are completed from
    // the present year; with a width of 4, three digits have no value.
    if (!is_year || text_.length() == width) return n;
    if (text_.length() > short_year) return {};
    return tool::full_year(int(n), tool::date_time::now().split().year);
}

bool mask_group::is_valid() const {
    if (what == kind::choice) return items.contains(text_);
    // For text, the least is a number of characters.
    if (!is_number()) return text_.length() >= least.value_or(0);
    const std::optional<int64_t> n = number();
    return n && *n >= lowest() && *n <= highest();
}

tool::ustring mask_group::shown(bool is_current, char16_t placeholder) const {
    const int missing = width - text_.length();
    if (is_empty()) return repeated(is_current ? u' ' : placeholder, missing);
    if (!is_number()) return text_ + repeated(u' ', missing);
    // With zeros and a width of 2, "5" shows as "05", but as " 5" while the group is current. A
    // short year gets spaces, as zeros would make it look like another year.
    return repeated(what == kind::integer_with_zeros && !is_current && !is_year ? u'0' : u' ', missing) + text_;
}

void mask_group::set_text(tool::wchars text) {
    text = text.trim();
    text_ = tool::ustring(text.sub(0, std::min<size_t>(text.size(), size_t(width))));
    if (what == kind::integer_with_zeros && !is_empty()) text_ = repeated(u'0', width - text_.length()) + text_;
    is_typed_ = false;
}

void mask_group::set_number(int64_t n) { set_text(tool::value(std::clamp(n, lowest(), highest())).to_string()); }

void mask_group::type(char16_t c) {
    if (what == kind::choice) {
        const int count = items.size(), now = items.index_of(text_);
        // Begins behind the present item and comes to it last, so one letter walks through all
        // items that start with it: from "Tue", "t" finds "Thu", and then "Tue" again. A space
        // takes the next item, whatever it is.
        for (int i = 1; i <= count; ++i) {
            const tool::ustring& item = items[(now + i + count) % count];
            const bool fits =
                c == u' ' || (!item.is_empty() && tool::uchar::to_lower(item[0]) == tool::uchar::to_lower(c));
            if (fits) return set_text(item);
        }
        return;
    }
    // A number that was there before is typed anew.
    if (is_full() || (is_number() && !is_typed_)) text_ = {};
    text_ = text_ + repeated(is_number() ? tool::plain_sign(c) : c, 1);
    // is_full() reads this for its digit test, so it has to be true first. Once the group is full
    // it turns false, and the next digit begins a new number.
    is_typed_ = true;
    is_typed_ = !is_full();
}

// An item goes whole, other text by one character. What is left counts as typed, so that the next
// digit is added to it.
void mask_group::erase_last() {
    text_ = what == kind::choice ? tool::ustring()
                                 : tool::ustring(text_.to_slice().sub(0, size_t(std::max(0, text_.length() - 1))));
    is_typed_ = !is_empty();
}

void mask_group::settle() {
    is_typed_ = false;
    if (is_empty()) return;
    // Writes a short year out in full. One without a value stays as typed, and is_valid() turns it
    // down.
    if (const std::optional<int64_t> year = is_year ? number() : std::nullopt) set_text(tool::value(*year).to_string());
    if (what == kind::choice && !items.contains(text_) && !items.is_empty()) set_text(items[0]);
}

// From one end to the other.
bool mask_group::step(int steps) {
    // Steps of -2 and 2 mean the first and the last, not two places.
    if (what == kind::choice) {
        const int count = items.size(), now = items.index_of(text_);
        if (!count) return false;
        // Without a present item, now is -1: a step forward gives 0, the first, and a step back 0
        // - 1 + count, the last.
        const int to = steps == -2  ? 0
                       : steps == 2 ? count - 1
                                    : (std::max(now, steps > 0 ? -1 : 0) + steps + count) % count;
        set_text(items[to]);
        return true;
    }
    if (!is_number()) return false;
    const int64_t now = number().value_or(0), to = steps == -2 ? lowest() : steps == 2 ? highest() : now + steps;
    // Past one end it comes in at the other: between 1 and 12, one step on from 12 gives 1.
    set_number(to < lowest() ? highest() : to > highest() ? lowest() : to);
    return true;
}

tool::value mask_group::get_value() const {
    if (is_empty()) return {};
    if (!is_number()) return text_;
    const std::optional<int64_t> n = number();
    // A number too large for int is read from the text instead; without a number the value is
    // undefined.
    return n && *n == int(*n) ? tool::value(int(*n)) : n ? tool::read_plain_number(text_) : tool::value();
}

bool mask_group::set_value(const tool::value& value) {
    const tool::ustring text = value.is_defined() ? value.to_string() : tool::ustring();
    // All or nothing: a text that is too long, or has one character that isn't accepted, leaves
    // the group as it was. An undefined value empties it. Whether a choice is among the items is
    // only asked in is_valid().
    if (text.length() > width || !std::all_of(text.begin(), text.end(), [&](char16_t c) { return accepts(c); }))
        return false;
    set_text(text);
    return true;
}

// ---- The whole

void edit_mask::add_literal(tool::wchars text) {
    // set_text() reads the first character of each literal, so an empty one mustn't get in.
    if (!text.is_empty()) parts.push({tool::ustring(text)});
}

void edit_mask::add_group(mask_group group) {
    constexpr int widest = 100;
    group.width = std::clamp(group.width, 1, widest);
    // The index is the size before the push below, so the order of these two matters.
    parts.push({{}, groups.size()});
    groups.push(std::move(group));
}

edit_mask::edit_mask(tool::wchars text) {
    auto kind_of = [](char16_t c) {
        using kind = mask_group::kind;
        return c == u'#'   ? kind::integer
               : c == u'0' ? kind::integer_with_zeros
               : c == u'@' ? kind::letters
               : c == u'_' ? kind::text
                           : kind::choice;  // none of them
    };
    while (!text.is_empty()) {
        const char16_t first = text.front();
        const bool is_literal = kind_of(first) == mask_group::kind::choice;
        // A run of one sign is one group, and its length is the width: "##.0000" gives groups of 2
        // and 4 with "." between them.
        size_t end = 1;
        while (end < text.size() && (is_literal ? kind_of(text[end]) == kind_of(first) : text[end] == first)) ++end;
        if (is_literal) {
            add_literal(text.sub(0, end));
        } else {
            mask_group group;
            group.what = kind_of(first);
            group.width = int(end);
            add_group(std::move(group));
        }
        text = text.skip(end);
    }
}

edit_mask::edit_mask(const tool::value& all) {
    auto read_limit = [](const tool::value& n) { return n.is_number() ? std::optional(n.get_int64()) : std::nullopt; };
    auto read_items = [](mask_group& group, const tool::value& items) {
        group.what = mask_group::kind::choice;
        for (int i = 0; items.is_array() && i < items.size(); ++i) {
            group.items.push(items.get_element(i).to_string());
            group.width = std::max(group.width, group.items.back().length());
        }
    };
    for (int i = 0; i < all.size(); ++i) {
        const tool::value part = all.get_element(i), type = part.get_item("type");
        if (part.is_string()) {
            add_literal(part.get_chars());
            continue;
        }
        mask_group group;
        if (part.is_array()) {
            read_items(group, part);
        } else if (type.get_string() == u"enum") {
            read_items(group, part.get_item("items"));
        } else {
            const bool has_zeros = part.get_item("leading-zero").get_bool();
            if (type.get_string() == u"integer")
                group.what = has_zeros ? mask_group::kind::integer_with_zeros : mask_group::kind::integer;
            group.is_year = type.get_string() == u"year";
            if (group.is_year) group.what = mask_group::kind::integer_with_zeros;
            group.filter = part.get_item("filter").get_string();
            group.least = read_limit(part.get_item("min"));
            group.most = read_limit(part.get_item("max"));
            group.width = part.get_item("width").get_int(1);
        }
        group.class_name = part.get_item("class").get_string();
        add_group(std::move(group));
    }
}

// What the mask has between its groups ends a group in the text, too, even one that isn't full: "9:05".
void edit_mask::set_text(tool::wchars text, char16_t placeholder) {
    for (int i = 0; i < parts.size(); ++i) {
        if (parts[i].group < 0) {
            // Where the literal isn't there, nothing is skipped: "0905" fills "##:##" just as
            // "09:05" does.
            if (!text.is_empty() && text.front() == parts[i].literal[0]) text = text.skip(1);
            continue;
        }
        mask_group& group = groups[parts[i].group];
        const bool has_end = i + 1 < parts.size() && parts[i + 1].group < 0;
        const char16_t end = has_end ? parts[i + 1].literal[0] : 0;
        tool::array<char16_t> taken;
        while (!text.is_empty() && taken.size() < group.width && !(has_end && text.front() == end)) {
            // What a group doesn't accept is passed over and takes up none of its width.
            if (text.front() != placeholder && group.accepts(text.front()))
                taken.push(group.is_number() ? tool::plain_sign(text.front()) : text.front());
            text = text.skip(1);
        }
        // Runs even when the text is used up, so the remaining groups are emptied.
        group.set_text(taken.to_slice());
    }
}

bool edit_mask::is_valid() const {
    return std::all_of(groups.begin(), groups.end(), [](const mask_group& g) { return g.is_valid(); });
}

bool edit_mask::is_empty() const {
    return std::all_of(groups.begin(), groups.end(), [](const mask_group& g) { return g.is_empty(); });
}

tool::value edit_mask::get_values() const {
    tool::value all = tool::value::make_array();
    // An empty group adds an undefined value, so that the indexes match those of the groups.
    for (const mask_group& group : groups) all.append(group.get_value());
    return all;
}

}  // namespace html::behavior
