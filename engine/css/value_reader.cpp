/*
 * Builds style values out of the lexer's tokens. read takes a whole value: tokens go through
 * read_item, the results gather in group_, and commas or slashes move finished groups on to
 * items_, from where items and to_value hand them out. Calls go from read_item to read_call and
 * read_argument and back to read_item, so they nest, with depth_ as their common limit. Texts come
 * from the lexer's current token, so they have to be used before the next one is read. The token
 * that ends a value or an argument is pushed back for whoever reads on.
 */
#include "css/value_reader.h"

#include "css/css_parser.h"
#include "css/css_script.h"
#include "foundation/text_convert.h"
#include "foundation/url.h"
#include "style/color_value.h"
#include "style/length.h"
#include "style/style_bag.h"

#include <algorithm>
#include <limits>

namespace html {

using tool::value;

namespace {

// Calls and slashes count together, as read_call and read_argument both raise depth_. Beyond 32
// the result is undefined, which keeps the recursion from using up the stack.
constexpr int deepest_call = 32;

const value& slash() {
    static const value text = value::make_symbol("/");
    return text;
}
bool is_slash(const value& v) { return v.is_symbol() && v.get_chars() == u"/"; }

// "12.5ms" → 12.5, with the text left at the unit.
double take_number(tool::wchars& text) {
    double number = 0;
    tool::parse_double(text, number);
    return number;
}

value number_value(tool::wchars text) {
    int whole = 0;
    // Parses a copy, so that text is still whole if a fraction follows: "12" is used up and stays
    // an int, while "1.5" leaves something over and is read again as a double.
    tool::wchars rest = text;
    if (tool::parse_int(rest, whole) && rest.is_empty()) return whole;
    return take_number(text);
}

// Pages write 99999999999 for "above everything". The least two numbers have a meaning of their own in styles.
value integer_value(tool::wchars text) {
    if (text.contains(u'e') || text.contains(u'E')) return take_number(text);
    // With 32-bit ints, 99999999999 becomes 2147483646, and nothing falls below -2147483646. The
    // clamp comes before the cast because casting a double that doesn't fit an int is undefined in
    // C++.
    constexpr double most = std::numeric_limits<int>::max() - 1;
    return int(std::clamp(take_number(text), -most, most));
}

value angle_value(tool::wchars text) {
    // Has to come first: it moves text past the number, so that just the unit is left to compare.
    // What isn't deg, grad or turn counts as radians.
    double number = take_number(text);
    tool::angle_unit unit = text == u"deg"    ? tool::angle_unit::deg
                            : text == u"grad" ? tool::angle_unit::grad
                            : text == u"turn" ? tool::angle_unit::turn
                                              : tool::angle_unit::rad;
    return tool::angle::of(number, unit);
}

value duration_value(tool::wchars text) {
    double number = take_number(text);
    return tool::duration::of(number, text == u"s" ? tool::time_unit::s : tool::time_unit::ms);
}

value color_value_of(tool::chars text) {
    color_v color = read_color_text(text);
    return color.is_defined() ? color.to_value() : value();
}

// Items of a list that isn't separated.
value list_of(tool::slice<value> items, uint32_t kind) {
    // One item stands for itself; none gives undefined, which read_call and read_argument take as
    // a failure.
    return items.size() == 1 ? items[0] : items.is_empty() ? value() : value::make_array(items, kind);
}

}  // namespace

// ---- One value

value value_reader::read_word() {
    tool::wchars word = lexer_.token_text();
    uint32_t hash = tool::hash_text(word);
    // The hash narrows the search and the text decides, so different words with one hash keep
    // their own entries. A negative result means that the word is new.
    int known = word_index_.find(hash, [&](int i) { return words_[i].text == word; });
    if (known < 0) word_index_.add(hash, known = words_.push({word, meaning_of(word)}));
    return words_[known].meaning;
}

value value_reader::meaning_of(tool::wchars word) {
    constexpr struct {
        std::u16string_view word;
        uint32_t keyword;
    } keywords[] = {{u"none", value::none},
                    {u"auto", value::automatic},
                    {u"inherit", value::inherit},
                    {u"initial", value::initial},
                    {u"unset", value::unset}};
    // The first match wins, so these words come before colours, colours before length keywords,
    // and what nothing claims stays a symbol.
    for (auto [text, keyword] : keywords) {
        if (word.view() == text) return value::make_null(keyword);
    }
    if (word.equals_ignore_case(u"currentcolor")) return value::make_function(u"currentcolor");
    // Reads the lexer's token and not word, so this holds only while word is the current token, as
    // it is in read_word.
    if (value color = color_value_of(lexer_.token_utf8()); color.is_defined()) return color;
    if (size_v length; parse_length_keyword(word, length)) return length.to_value();
    return value(word, value::symbol);
}

value value_reader::read_expression(tool::wchars text) {
    auto program = compile_calc(text, constants_, lexer_.source, lexer_.line());
    if (!program) return {};
    const value constant = constant_value(*program);
    return constant.is_defined() ? constant : value::make_object(const_cast<tool::eval::program*>(program.get()));
}

value value_reader::read_item(int token) {
    tool::wchars text = lexer_.token_text();
    switch (token) {
        case css_token::identifier: return read_word();
        case css_token::string:
        case css_token::selector: return value(text);
        case css_token::integer: return integer_value(text);
        case css_token::number: return number_value(text);
        case css_token::length: return parse_length(text, bare_number::pixels).to_value();
        case css_token::duration: return duration_value(text);
        case css_token::angle: return angle_value(text);
        case css_token::resolution: return value(int(take_number(text)), 2);
        case css_token::hash: return color_value_of(lexer_.token_utf8());
        case css_token::url: return value::make_utf8(tool::url::combine(base_url_, lexer_.token_utf8()), value::url);
        case css_token::path: return value(text, value::path);
        case css_token::icon: return value(text, value::icon);
        case css_token::library: return value(text, value::library);
        case css_token::calc: return read_expression(text);
        case css_token::function: return read_call();
        case css_token::at_name: {
            // Without a bag or an entry in it, the name itself goes on as a symbol; an unknown
            // constant is no error here.
            value constant = constants_ ? constants_->get_constant(lexer_.token_utf8()) : value();
            return constant.is_defined() ? constant : value(text, value::symbol);
        }
        default: return {};
    }
}

value value_reader::read_one() {
    int token = lexer_.next_value_token();
    // These three words are special only here. read goes straight to read_item, where they are
    // words like others.
    if (token == css_token::identifier) {
        tool::wchars word = lexer_.token_text();
        if (word == u"true" || word == u"false") return word == u"true";
        if (word == u"null") return value::make_null();
    }
    value v = read_item(token);
    if (v.is_symbol()) v.set_units(value::plain);
    return v;
}

// ---- Calls

// From behind the opening parenthesis.
value value_reader::read_call() {
    if (depth_ == deepest_call) return {};
    // "VAR" is stored as "var", so that the test of the call's name at the end finds it.
    const bool is_variable = lexer_.token_text().equals_ignore_case(u"var");
    tool::handle<tool::function_value> call =
        new tool::function_value(is_variable ? std::u16string_view(u"var") : lexer_.token_text().view());
    ++depth_;
    int token;
    // The end of the text closes what is open.
    while ((token = lexer_.next_value_token()) != ')' && token != css_token::end) {
        if (token == ',') {
            // "var(--name,)" is nothing where there is no such variable.
            if (is_variable && lexer_.peek() == ')') call->add_param(value::make_array({}, value::appended_list));
            continue;
        }
        lexer_.push_back();
        value name, argument = read_argument(name);
        // token is still the first of the argument, neither ")" nor the end, so is_closed comes
        // out false and the whole call is undefined.
        if (argument.is_undefined()) break;
        call->add_param(name, std::move(argument));
    }
    --depth_;
    const bool names_nothing = call->name == u"var" && !call->param(0).is_string();
    const bool is_closed = token == ')' || token == css_token::end;
    return is_closed && !names_nothing ? value::make_function(call.get()) : value();
}

// "a b", "name: a" or "a b / c": several values are a list, and a slash makes a pair of what stands beside it.
value value_reader::read_argument(value& name) {
    tool::array<value> items;
    for (;;) {
        int token = lexer_.next_value_token();
        if (token == ',' || token == ')' || token == css_token::end) {
            lexer_.push_back();
            return list_of(items, value::space_list);
        }
        if (token == '/') {
            if (depth_ == deepest_call) return {};
            ++depth_;
            value inner_name;
            // The rest is read by a call of its own, so slashes nest to the right: "a / b / c" is
            // a beside the pair of b and c. Nothing behind the slash makes the argument undefined,
            // and a name found there is dropped.
            const value sides[] = {list_of(items, value::space_list), read_argument(inner_name)};
            --depth_;
            return sides[1].is_defined() ? value::make_array(sides, value::slash_list) : value();
        }
        value item;
        if (token == css_token::identifier && lexer_.peek() == ':') {
            name = value(lexer_.token_text(), value::symbol);
            // Takes the colon that peek saw, so that read_one starts at the value. More values may
            // follow: "name: a b" is one named argument with a list of two.
            lexer_.next_declaration_token();
            item = read_one();
        } else {
            item = token == '[' ? read_bracketed_names() : read_item(token);
        }
        if (item.is_undefined()) return {};
        items.push(std::move(item));
    }
}

// ---- Whole values

void value_reader::close_group(uint32_t kind) {
    // An empty group counts, too: "a,,b" gives three, the middle one empty.
    items_.push(value::make_array(group_, kind));
    group_.clear();
}

// A constant stands for its values as they were written. The limit keeps constants made of constants from growing
// without end.
void value_reader::add_constant(const value& constant) {
    constexpr int most = 31;
    if (group_.size() > most) return;
    bool has_groups = constant.units() == value::comma_list || constant.units() == value::slash_list;
    if (!constant.is(value::kind::array) || !has_groups) return group_.push_range(constant.style_items());
    for (int i = 0; i < constant.size() && items_.size() <= most; ++i) {
        // The first part joins the open group and the last stays open. With a constant of "a, b",
        // "x @c y" becomes the groups "x a" and "b y".
        if (i && constant.units() == value::comma_list) close_group(value::plain_list);
        if (i && constant.units() == value::slash_list) group_.push(slash()), ++slashes_;
        group_.push_range(constant.get_element(i).style_items());
    }
}

// [first second] is one name.
value value_reader::read_bracketed_names() {
    tool::ustring names;
    int token;
    while ((token = lexer_.next_value_token()) == css_token::identifier) {
        if (!names.is_empty()) names += u' ';
        names += lexer_.token_text();
    }
    if (token == ']') return value(names, value::symbol);
    // What doesn't belong is left to the caller: read goes on with it and without the names,
    // read_argument fails.
    lexer_.push_back();
    return {};
}

void value_reader::split_at_slashes() {
    tool::array<value> all;
    // The swap empties group_, to be filled anew. For "a b / c", items_ gets "a b", and c stays in
    // group_ for read to close.
    all.swap(group_);
    for (value& item : all) {
        if (is_slash(item))
            close_group(value::plain_list);
        else
            group_.push(std::move(item));
    }
}

bool value_reader::is_end(int token, place where) {
    if (token == ';' || token == '}' || token == css_token::end) return true;
    if (token == ')') return where == place::argument || where == place::parentheses;
    if (token != ',') return false;
    if (where != place::constant) return where == place::argument;
    // Behind the comma may stand another value, or the name of another constant.
    const char16_t* comma = lexer_.token_start();
    // In "a: 1, 2, b: 3" a value follows the first comma, so reading goes on; a name and its colon
    // follow the second, which ends the value.
    bool is_name = lexer_.next_value_token() == css_token::identifier && lexer_.peek() == ':';
    lexer_.go_back_to(comma);
    // Looking ahead moved the lexer, so the comma is read again to be the current token, as read
    // expects.
    if (!is_name) lexer_.next_value_token();
    return is_name;
}

bool value_reader::read(place where, bool in_groups) {
    items_.clear();
    group_.clear();
    is_important_ = false;
    slashes_ = 0;
    bool is_loose = where == place::variable || where == place::argument;
    for (;;) {
        int token = lexer_.next_value_token();
        if (is_end(token, where)) break;
        if (is_important_) return false;  // is the last word
        switch (token) {
            case ',': close_group(value::plain_list); break;
            case '/': group_.push(slash()), ++slashes_; break;
            case '[':
                if (value names = read_bracketed_names(); names.is_defined()) group_.push(std::move(names));
                break;
            case css_token::important: is_important_ = true; break;
            default: {
                value item = read_item(token);
                if (item.is_undefined() && token == css_token::hash && is_loose) item = lexer_.token_text();
                if (item.is_undefined()) return false;
                if (token == css_token::at_name)
                    add_constant(item);
                else
                    group_.push(std::move(item));
            }
        }
    }
    lexer_.push_back();

    // Among commas a slash is an item of its group: the two couldn't be told apart.
    bool has_commas = !items_.is_empty() || in_groups;
    // "a b, c" is a comma list of two groups, "a / b" a slash list of two, and "a / b, c" a comma
    // list whose first group has three items, the slash among them. With in_groups, a lone "a" is
    // a comma list of one group.
    list_kind_ = has_commas ? value::comma_list : slashes_ ? value::slash_list : value::space_list;
    if (list_kind_ == value::slash_list) split_at_slashes();
    // No comma closed a group in this case, so items_ is empty and the swap leaves group_ empty.
    if (list_kind_ == value::space_list)
        items_.swap(group_);
    else
        close_group(value::space_list);
    return is_loose || !items_.is_empty();
}

value value_reader::to_value() const {
    if (list_kind_ != value::space_list) return value::make_array(items_, list_kind_);
    // No items give an empty appended list, the same as the empty fallback in "var(--name,)".
    return items_.size() == 1 ? items_[0] : value::make_array(items_, value::appended_list);
}

}  // namespace html
