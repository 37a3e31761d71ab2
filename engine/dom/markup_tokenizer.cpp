/*
 * Cuts the units of an input stream into tokens, one for each call of next(). What the last token
 * left in place_ decides how the next unit is read: as text, as a tag behind its "<", or as
 * attributes until the tag ends. Each token leaves its content in text_, tag_name_ or
 * attribute_name_. Selection marks are taken out of the input wherever they turn up and remembered
 * apart. next() never leads to read_raw_text(), so the caller has to choose that when an element's
 * content isn't markup.
 */
#include "dom/markup_tokenizer.h"

#include "dom/character_references.h"
#include "foundation/text_convert.h"

#include <unicode/uchar.h>

namespace html {
namespace {

// A longer name is still read to its end, but the surplus is dropped.
constexpr int longest_name = 255;  // bytes that are kept of a name
constexpr size_t longest_reference = 511;

constexpr bool is_space(char16_t c) { return c == ' ' || (c >= 9 && c <= 13 && c != 11); }

// Objects, so that who gets them calls them in place.
constexpr auto is_letter_or_digit = [](char16_t c) -> bool {
    // Setting bit 0x20 folds capitals onto small letters: "A" is 0x41 and becomes 0x61.
    if (c < 0x80) return (c >= '0' && c <= '9') || ((c | 0x20) >= 'a' && (c | 0x20) <= 'z');
    // Asked of single units, this is false for half a surrogate pair, so a character above U+FFFF
    // ends a tag name.
    return u_isalnum(c);
};
constexpr auto belongs_to_tag_name = [](char16_t c) {
    return is_letter_or_digit(c) || c == '-' || c == '_' || c == ':';
};
// Its answer depends on the units it has seen before, so every name needs a fresh one.
struct in_attribute_name {
    bool operator()(char16_t c) {
        constexpr std::u16string_view ends = u"=/><!#(.";
        // A "-" counts only as the second unit. In "v-model.trim" it keeps the point in the name,
        // while "data-x.y" ends at the point and goes on with the class "y".
        is_for_library |= c == '@' || c == ':' || (c == '-' && length == 1);
        ++length;
        return !is_space(c) && (ends.find(c) == ends.npos || (c == '.' && is_for_library));
    }
    int length = 0;
    bool is_for_library = false;  // @submit.prevent="…", v-model.trim="…": no class begins at the point
};
constexpr auto belongs_to_entity_name = [](char16_t c) { return belongs_to_tag_name(c) || c == '.'; };
// Decides whether a "<" opens anything. In "a <3 b" or "a < b" it doesn't, and stays text.
bool starts_tag(char16_t c) {
    return c == '/' || c == '!' || c == '?' || c == '(' || (is_letter_or_digit(c) && !(c >= '0' && c <= '9'));
}

// What pages mean by the numbers 128 to 159: the characters of windows-1252.
constexpr char16_t windows_characters[32] = {0x20AC, 0,      0x201A, 0x0192, 0x201E, 0x2026, 0x2020, 0x2021,
                                             0x02C6, 0x2030, 0x0160, 0x2039, 0x0152, 0,      0x017D, 0,
                                             0,      0x2018, 0x2019, 0x201C, 0x201D, 0x2022, 0x2013, 0x2014,
                                             0x02DC, 0x2122, 0x0161, 0x203A, 0x0153, 0,      0x017E, 0x0178};

}  // namespace

bool is_tag_name(tool::wchars name) {
    // starts_tag() also lets "/", "!", "?" and "(" pass, but the second test refuses them, so a
    // name has to begin with a letter.
    return !name.is_empty() && starts_tag(name[0]) && std::ranges::all_of(name, belongs_to_tag_name);
}

bool is_attribute_name(tool::wchars name) {
    // The rule alone would accept 0 and selection marks, which the tokenizer could never read back
    // as part of a name. A "|" in front is refused because read_attribute() takes it for the type
    // shorthand.
    auto belongs = [rule = in_attribute_name()](char16_t c) mutable { return rule(c) && c && !is_selection_mark(c); };
    return !name.is_empty() && name[0] != '|' && std::all_of(name.begin(), name.end(), belongs);
}

// ---- characters

char16_t markup_tokenizer::peek() {
    // Marks met here lie outside any text that is being collected, hence the offset of -1. The
    // unit that is returned is the next one in the stream, so that callers may skip exactly one.
    char16_t c;
    while (is_selection_mark(c = in_.peek())) take_mark(-1);
    return c;
}

// Must not be asked for 0: peek() gives that at the end of the input, where there is nothing to
// skip.
bool markup_tokenizer::take_if(char16_t c) {
    if (peek() != c) return false;
    in_.skip(1);
    return true;
}

void markup_tokenizer::skip_space() {
    while (is_space(peek())) in_.skip(1);
}

// The next unit must be a mark, since anything but U+0086 would be recorded as the end of the
// selection. The offset is a position in text_, or -1 for none.
void markup_tokenizer::take_mark(int offset) {
    (in_.next() == 0x86 ? selection_start : selection_end) = {true, offset};
}

// Appends to the text; the unit at which it stops stays unread.
template <class Stop>
void markup_tokenizer::copy_until(Stop&& stops) {
    // Each round handles what is left of one decoded block, so a run may cross any number of
    // blocks.
    for (tool::wchars ready; !(ready = in_.buffered()).is_empty();) {
        const char16_t* at = ready.begin();
        while (at != ready.end() && !stops(*at) && !is_selection_mark(*at)) ++at;
        size_t length = size_t(at - ready.begin());
        text_.push_range({ready.begin(), length});
        in_.skip(length);
        if (length == ready.length()) continue;
        // The caller's condition comes before the mark. read_text() stops at marks itself to
        // record their offsets; for the others they are dropped here. The condition is asked twice
        // about the same unit, so it must not count.
        if (stops(*at)) return;
        take_mark(-1);
    }
}

template <class Belongs>
void markup_tokenizer::read_name(tool::array<char>& to, Belongs&& belongs) {
    to.clear();
    for (;;) {
        // Nearly all names are ASCII, and in one piece.
        tool::wchars ready = in_.buffered();
        size_t length = 0;
        while (length < ready.length() && ready[length] < 0x80 && belongs(ready[length])) ++length;
        int before = to.size();
        // Once 255 bytes are kept, nothing more is copied, but the units are skipped all the same.
        // Of 300 letters, 255 remain and none is left over to be taken for the next token.
        to.resize(std::min(before + int(length), longest_name));
        std::copy_n(ready.begin(), to.size() - before, to.begin() + before);
        in_.skip(length);
        if (length < ready.length() && ready[length] < 0x80) return;

        // Here the block is used up, or a unit beyond ASCII or a mark is next. peek() brings the
        // next block and removes marks; an ASCII unit then goes back to the quick loop.
        char16_t c = peek();
        if (!c || !belongs(c)) return;
        if (c < 0x80) continue;
        // One unit makes at most three bytes of UTF-8, so a character is kept whole or not at all.
        if (to.size() < longest_name - 2) {
            tool::array<tool::byte> encoded;
            tool::utf8::encode_codepoint(c, encoded);
            for (tool::byte b : encoded) to.push(char(b));
        }
        in_.skip(1);
    }
}

// ---- tokens

markup_token markup_tokenizer::next() {
    // The text of the last token is gone from here on, so the caller must have used it before.
    text_.clear();
    switch (place_) {
        case place::tag: return read_tag();
        case place::attributes: return read_attribute();
        case place::output_name: return read_parenthesized();
        case place::empty_tag_end:
            // read_unquoted() has taken the "/" and seen the ">", but left it unread.
            in_.skip(1);
            place_ = place::text;
            return markup_token::empty_tag_end;
        case place::text: break;
    }
    return read_text();
}

markup_token markup_tokenizer::read_text() {
    if (in_doctype_) {
        // Between the brackets of a doctype, white space before a declaration is dropped. The "]"
        // ends this state, and what follows it through ">" makes a second doctype token.
        skip_space();
        if (take_if(']')) {
            in_doctype_ = false;
            return read_past(u">", markup_token::doctype);
        }
    }
    for (;;) {
        copy_until([](char16_t c) { return c == '<' || c == '&' || is_selection_mark(c); });
        char16_t c = in_.next();
        if (c == '&') {
            // A reference adds its character to the same text, so "a&amp;b" arrives as one token.
            read_reference();
        } else if (is_selection_mark(c)) {
            (c == 0x86 ? selection_start : selection_end) = {true, text_.size()};
        } else if (c == 0) {
            // Text before the end is handed out first. place_ is still text, so the next call
            // comes here again and reports the end.
            return text_.is_empty() ? markup_token::end : markup_token::text;
        } else if (starts_tag(peek())) {
            break;
        } else {
            text_.push(c);
        }
    }
    // The "<" is taken already. If there is text before it, that goes out now and the next call
    // reads the tag.
    place_ = place::tag;
    if (!text_.is_empty()) return markup_token::text;
    // No text token comes of this, so marks that stood right before the tag can't keep an offset
    // into one.
    selection_start.offset = selection_end.offset = -1;
    return read_tag();
}

// Behind a "<" that really opens something.
markup_token markup_tokenizer::read_tag() {
    // Everything but a start tag is read whole in this call, and text follows it.
    place_ = place::text;
    if (take_if('/')) return read_end_tag();
    if (take_if('!')) return read_declaration();
    if (take_if('?')) {
        read_past(u">", markup_token::instruction);
        if (!text_.is_empty() && text_.back() == '?') text_.pop();
        return markup_token::instruction;
    }
    if (take_if('(')) {  // <(total)> is short for <output name=total>
        tag_name_.clear();
        tag_name_.push_range(tool::chars("output"));
        // The next call returns "total" as the value of a name attribute, and only then come the
        // ordinary attributes.
        place_ = place::output_name;
    } else {
        read_name(tag_name_, belongs_to_tag_name);
        place_ = place::attributes;
    }
    return markup_token::start_tag;
}

markup_token markup_tokenizer::read_end_tag() {
    read_name(tag_name_, belongs_to_tag_name);
    // Anything behind the name is dropped. A "<" stays unread, so "</b <i>" still opens the i.
    copy_until([](char16_t c) { return c == '>' || c == '<'; });
    take_if('>');
    text_.clear();
    return tag_name_.is_empty() ? markup_token::error : markup_token::end_tag;
}

markup_token markup_tokenizer::read_declaration() {
    if (take_if('-')) return take_if('-') ? read_comment() : read_past(u">", markup_token::error);
    bool section = take_if('[');
    tool::array<char> word;
    read_name(word, is_letter_or_digit);
    tool::chars name = word;
    if (section) {
        // CDATA must be in capitals, unlike the words below. Other sections, such as "<![if x]>",
        // become an error token through their ">".
        if (name == tool::chars("CDATA") && take_if('[')) return read_past(u"]]>", markup_token::cdata);
    } else if (name.equals_ignore_case("doctype")) {
        return read_doctype();
    } else if (name.equals_ignore_case("entity") && entities_) {
        return read_entity();
    }
    return read_past(u">", markup_token::error);
}

// Through the end mark, which isn't kept. The end of the input ends it, too.
markup_token markup_tokenizer::read_past(std::u16string_view end, markup_token token, int from) {
    for (;;) {
        copy_until([&](char16_t c) { return c == end.back(); });
        if (!take_if(end.back())) return token;
        text_.push(end.back());
        // Only what lies behind "from" may form the end mark. Otherwise the "]]" of earlier text
        // and a ">" at the start of a section would close it.
        if (text_.to_slice().skip(size_t(from)).ends_with(end)) {
            text_.resize(text_.size() - int(end.size()));
            return token;
        }
    }
}

// The dashes that open it may also close it: <!--> and <!---> are empty.
markup_token markup_tokenizer::read_comment() {
    // The opening dashes are put back so that they can count as closing ones. "<!--a-->" is
    // collected as "--a--", cut to "--a", and ends as "a".
    text_.push_range(tool::wchars(u"--"));
    while (peek()) {
        read_past(u">", markup_token::comment);
        const tool::wchars text = text_;
        const int end = text.ends_with(u"--") ? 2 : text.ends_with(u"--!") ? 3 : 0;
        text_.resize(text_.size() - end);
        if (end || !peek()) break;
        // This ">" was part of the comment, and read_past() has removed it.
        text_.push('>');
    }
    // Of the two dashes put in front, the closing mark may have used some: "<!-->" leaves none and
    // "<!--->" leaves one.
    text_.remove_range(0, std::min(2, text_.size()));
    return markup_token::comment;
}

markup_token markup_tokenizer::read_doctype() {
    copy_until([](char16_t c) { return c == '>' || c == '['; });
    // With a "[", the declarations inside are read by further calls, as text and tags, until
    // read_text() meets the "]".
    in_doctype_ = take_if('[');
    if (!in_doctype_) take_if('>');
    return markup_token::doctype;
}

// <!ENTITY name "value">; given back as text when it isn't that.
markup_token markup_tokenizer::read_entity() {
    skip_space();
    tool::array<char> name;
    read_name(name, belongs_to_entity_name);
    skip_space();
    char16_t quote = peek();
    if (!name.is_empty() && (quote == '"' || quote == '\'')) {
        in_.skip(1);
        // References in the value are resolved now, so the definition holds finished text.
        read_quoted(quote);
        skip_space();
        if (take_if('>')) {
            entities_->define_entity(tool::string(name.to_slice()), tool::ustring(text_.to_slice()));
            return markup_token::entity;
        }
    }
    tool::ustring given = u"<!ENTITY ";
    given += tool::utf8::to_wide_string(name.to_slice());
    given += ' ';
    text_.insert_range(0, given);
    return markup_token::text;
}

markup_token markup_tokenizer::read_raw_text(tool::chars tag_name, bool has_references) {
    text_.clear();
    // A quote behind it makes a string of a script or sheet of what looks like an end tag.
    auto ends_tag_name = [](char16_t c) { return !c || is_space(c) || c == '/' || c == '>'; };
    // What matches goes into text_ as it was written, and the first unit that differs stays
    // unread. A failed attempt such as "</scr" therefore needs no undoing: it is simply text.
    auto follows = [&](std::string_view word) {
        for (char expected : word) {
            char16_t c = peek();
            if (tool::uchar::to_lower(c) != tool::uchar::to_lower(char32_t(expected))) return false;
            text_.push(c);
            in_.skip(1);
        }
        return true;
    };
    for (;;) {
        copy_until([=](char16_t c) { return c == '<' || (has_references && c == '&'); });
        if (has_references && take_if('&')) {
            read_reference();
            continue;
        }
        // Remembers where the "<" goes, so that an end tag or the opening of a section can be cut
        // off again.
        int start = text_.size();
        if (!take_if('<')) return markup_token::cdata;
        text_.push('<');
        if (peek() == '!') {
            // A section carries text in which even the end tag is text.
            if (!follows("![CDATA[")) continue;
            text_.resize(start);
            read_past(u"]]>", markup_token::cdata, start);
        } else if (!tag_name.is_empty() && follows("/") && follows(tag_name) && ends_tag_name(peek())) {
            // The end tag is used up here with whatever it contains, so no end_tag token follows.
            // "</scripts>" doesn't end a script, as the name must stop there. With an empty tag
            // name, only the end of the input ends the text.
            text_.resize(start);
            while (peek() && !take_if('>')) in_.skip(1);
            return markup_token::cdata;
        }
    }
}

// ---- attributes

markup_token markup_tokenizer::read_attribute() {
    attribute_name_.clear();
    skip_space();
    if (take_if('>')) {
        place_ = place::text;
        return markup_token::tag_end;
    }
    if (take_if('/')) {
        // After an error place_ is unchanged, so the next call goes on with the attributes of the
        // same tag.
        if (!take_if('>')) return markup_token::error;
        place_ = place::text;
        return markup_token::empty_tag_end;
    }
    if (take_if('<')) return markup_token::error;
    if (take_if('#')) return read_shorthand("id");
    if (take_if('.')) return read_shorthand("class");
    if (take_if('!') || take_if('|')) return read_shorthand("type");
    if (take_if('(')) return read_parenthesized();
    if (!peek()) return markup_token::end;

    // Units that can't be in a name have been taken above, except "=", which is taken below. So
    // each call moves on, even when the name is empty.
    read_name(attribute_name_, in_attribute_name());
    skip_space();
    // Without a "=" the text stays empty, so "checked" and "checked=''" give the same token.
    if (take_if('=')) {
        skip_space();
        if (take_if('"'))
            read_quoted('"');
        else if (take_if('\''))
            read_quoted('\'');
        else
            read_unquoted(u"");
    }
    return markup_token::attribute;
}

void markup_tokenizer::read_quoted(char16_t quote) {
    // A reference leaves unread what ends it, so the quote in "a&" still closes the value. The
    // comma makes the condition true after each reference.
    do copy_until([&](char16_t c) { return c == quote || c == '&'; });
    while (take_if('&') && (read_reference(), true));
    take_if(quote);
}

// Up to white space, the end of the tag, or one of the ends given.
void markup_tokenizer::read_unquoted(std::u16string_view ends) {
    for (;;) {
        copy_until(
            [&](char16_t c) { return is_space(c) || c == '>' || c == '&' || c == '/' || ends.find(c) != ends.npos; });
        if (take_if('&')) {
            // A shorthand stops at "/" and leaves it to read_attribute(). In a plain value it is
            // kept unless ">" follows: "href=/x/y/>" gives "/x/y" and then an empty tag's end.
            read_reference();
        } else if (!ends.empty() || !take_if('/')) {
            return;
        } else if (peek() == '>') {
            place_ = place::empty_tag_end;
            return;
        } else {
            text_.push('/');
        }
    }
}

// <div#main.big>, <input|checkbox>
markup_token markup_tokenizer::read_shorthand(std::string_view attribute) {
    attribute_name_.push_range(tool::chars(attribute));
    // Stops where the next shorthand begins, so ".a.b" comes as two class attributes, one for each
    // call.
    read_unquoted(u"!#(.|/");
    return markup_token::attribute;
}

markup_token markup_tokenizer::read_parenthesized() {
    // From place::output_name, next() comes here directly, so the place and the attribute name
    // have to be set here.
    place_ = place::attributes;
    attribute_name_.clear();
    attribute_name_.push_range(tool::chars("name"));
    for (int depth = 1;;) {
        copy_until([](char16_t c) { return c == '(' || c == ')'; });
        char16_t c = in_.next();
        // Inner parentheses belong to the name: "(f(x))" gives "f(x)". At the end of the input the
        // count no longer matters, as the next line tests for 0 first.
        depth += c == '(' ? 1 : -1;
        if (!c || !depth) return c ? markup_token::attribute : markup_token::end;
        text_.push(c);
    }
}

// ---- references

// Behind a "&". What is none stays as it was written, and what ends it early is left unread.
void markup_tokenizer::read_reference() {
    char16_t name[longest_reference];
    size_t length = 0;
    // Goes unit by unit through peek(), so the name may cross a block or contain a selection mark.
    for (char16_t c; length < longest_reference && (belongs_to_entity_name(c = peek()) || c == '#'); in_.skip(1))
        name[length++] = c;
    if (length < longest_reference && peek() == ';') {
        if (resolve({name, length})) {
            in_.skip(1);
            return;
        }
    }
    // Of "&copy2", four units are used and "2" follows the sign as text. If none is used, the "&"
    // comes back with the whole name. A ";" is still unread and arrives as text.
    const size_t used = resolve_without_semicolon({name, length});
    if (!used) text_.push('&');
    text_.push_range({name + used, length - used});
}

// Old pages leave the semicolon out. In an address, "&copy=2" is a parameter.
size_t markup_tokenizer::resolve_without_semicolon(tool::wchars name) {
    if (name.is_empty()) return 0;
    size_t length = 0;
    if (name[0] == '#') {
        const bool is_hexadecimal = name.length() > 1 && (name[1] | 0x20) == 'x';
        // Both start behind the "#" or "#x". If length doesn't move past that, there was no digit
        // and so no reference.
        const size_t digits = length = is_hexadecimal ? 2 : 1;
        while (length < name.length() &&
               (is_hexadecimal ? u_isxdigit(name[length]) : tool::uchar::is_digit(name[length])))
            ++length;
        if (length == digits) return 0;
    } else {
        length = length_without_semicolon(name);
        // In an attribute the name must be complete, so "&copy2" and "&copy=2" both stay as they
        // are.
        if (place_ == place::attributes && (length < name.length() || peek() == '=')) return 0;
    }
    return length && resolve(name.sub(0, int(length))) ? length : 0;
}

bool markup_tokenizer::resolve(tool::wchars name) {
    if (name.is_empty()) return false;
    if (name[0] != '#') {
        // Character references come first, so an entity that the page defines can't replace one of
        // them.
        if (append_character_reference(name, text_)) return true;
        tool::ustring value;
        if (!entities_ || !entities_->resolve_entity(tool::utf8::from_wchars(name), value)) return false;
        // The allowance is shared by all references of this tokenizer and isn't refilled here. It
        // keeps entities built from other entities from growing without bound; a value that no
        // longer fits leaves its reference as written.
        if (value.length() > expansion_left_) return false;
        expansion_left_ -= value.length();
        text_.push_range(value);
        return true;
    }
    bool hexadecimal = name.length() > 1 && (name[1] | 0x20) == 'x';
    name = name.skip(hexadecimal ? 2 : 1);
    uint32_t c = 0;
    if (!tool::parse_uint(name, c, hexadecimal ? 16 : 10)) {
        // Digits beyond all numbers are no character; other things are no number.
        bool digits = std::all_of(name.begin(), name.end(),
                                  [&](char16_t d) { return hexadecimal ? u_isxdigit(d) : tool::uchar::is_digit(d); });
        if (digits && !name.is_empty()) text_.push(u'\uFFFD');
        return digits && !name.is_empty();
    }
    // Something follows the digits, as in "&#65x;". The caller then tries without the semicolon
    // and gets "Ax;".
    if (!name.is_empty()) return false;
    // 128 becomes U+20AC. Where the table has 0, the number stands for itself.
    if (c >= 128 && c < 160 && windows_characters[c - 128]) c = windows_characters[c - 128];
    // Zero, halves of surrogate pairs and numbers beyond Unicode can't stand in the text as
    // characters.
    if (c == 0 || c > 0x10FFFF || (c >= 0xD800 && c < 0xE000)) c = 0xFFFD;
    if (c > 0xFFFF) {
        // 0xD7C0 is 0xD800 less 0x40, which is 0x10000 shifted by ten. U+1F600 gives 0xD83D here
        // and 0xDE00 as the second unit.
        text_.push(char16_t(0xD7C0 + (c >> 10)));
        c = 0xDC00 + (c & 0x3FF);
    }
    text_.push(char16_t(c));
    return true;
}

}  // namespace html
