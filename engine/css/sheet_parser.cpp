/*
 * Turns the text of a style sheet, or of the body of a set, into rules, sets, constants, mixins
 * and keyframes in a bag. One loop takes statements from the lexer and hands each to the rule
 * reader or, through a table, to the reader of its at-rule; blocks come back to the same loop. The
 * readers share the lexer's position, the current bag and the current condition, and each must
 * leave the lexer behind its own statement, even a faulty one. Constants and mixins are tested
 * against the condition while reading; sets and keyframes take it along into the bag.
 */
#include "css/sheet_parser.h"

#include "css/master_sheet.h"
#include "css/media_condition.h"
#include "css/program_declarations.h"
#include "css/selector_parser.h"
#include "dom/document.h"
#include "foundation/patience.h"
#include "foundation/scope.h"
#include "foundation/text_convert.h"
#include "style/animation/keyframes.h"
#include "style/style_bag.h"

namespace html {

// The first flag allows the statement inside a set, the second in a sheet whose within_ isn't 0.
// So @font-face, with neither, stands only at sheet level where within_ is 0, while @set may also
// stand inside another set.
const sheet_parser::at_rule sheet_parser::at_rules[] = {
    {u"media", &sheet_parser::read_media, true, true},
    {u"import", &sheet_parser::read_import, false, true},
    {u"set", &sheet_parser::read_set, true, false},
    {u"const", &sheet_parser::read_constants, true, false},
    {u"mixin", &sheet_parser::read_mixin, true, false},
    {u"keyframes", &sheet_parser::read_keyframes, true, true},
    {u"include", &sheet_parser::read_include, false, true},
    {u"font-face", &sheet_parser::read_font_face, false, false},
    {u"image-map", &sheet_parser::read_image_map, false, false},
    {u"supports", &sheet_parser::read_supports, false, true},
    {u"if", &sheet_parser::read_if, true, true},
    {u"layer", &sheet_parser::read_layer, false, true},
};

// declarations_ is given lexer_, so lexer_ must stay declared before it. The budget for inner
// rules grows with the text: 1000 characters give 1,048,576 + 4000.
sheet_parser::sheet_parser(style_bag& bag, document* owner, const sheet_source& source, tool::wchars text)
    : bag_(&bag),
      owner_(owner),
      source_(source),
      lexer_(text, source.url, source.line),
      declarations_(lexer_, source.url, &bag),
      within_(owner ? owner->text_of_sheet(source.origin_key) : 0),
      condition_(source.condition),
      inner_text_left_((1 << 20) + 4 * int64_t(text.length())) {
    // within_ has been looked up with the key as it came. Whatever is defined from here on carries
    // the longer key: "k" becomes "kA".
    source_.origin_key += 'A';
    // The callback keeps this, so a parser must not be copied or moved.
    declarations_.read_inner_rule = [this] { return read_inner_rule(); };
}

void sheet_parser::read_sheet() {
    // Media of nothing but spaces counts as no condition.
    if (!source_.media.to_slice().trim().is_empty()) {
        auto own = tool::make_handle<media_condition>(source_.media, condition_, bag_, source_.url, source_.line);
        if (!owner_) return;
        if (!own->evaluate_alone(*owner_)) {
            // The reader may run after this parser and its text are gone, so it owns copies of
            // both source and text. The copied source still has its media, so the condition is
            // tested again then, and the sheet can be put off once more.
            auto read = [source = source_, text = tool::ustring(lexer_.rest())](style_bag& bag, document& page,
                                                                                const tool::string& origin) {
                sheet_source placed = source;
                placed.origin_key = origin;
                parse_style_sheet(bag, page, placed, text);
            };
            return bag_->put_off_sheet(source_.origin_key, own, std::move(read));
        }
        condition_ = own;
    }
    read_statements(false);
}

// Reaching the end of the text is the good outcome here. A "}" that ends the block has no partner,
// so "p { } }" fails and its rules stay unsorted.
bool sheet_parser::read_set_body() {
    place_ = place::set;
    if (read_block()) {
        report(debug_severity::ignored, "unexpected token in style block at (%s(%d))\n");
        return false;
    }
    bag_->sort_rules();
    return true;
}

bool sheet_parser::read_statements(bool in_block) {
    constexpr int deepest = 32;
    // The outermost call takes the first of the 32 levels. The block is passed up to its end and
    // reported as closed, so that the statements around it go on as usual.
    if (depth_ == deepest) {
        report(debug_severity::rejected, "blocks are nested too deeply at (%s(%d))\n");
        lexer_.skip_block();
        return true;
    }
    ++depth_;
    int token = css_token::end;
    // Patience is asked before a token is read. When it runs out inside a block, token is still
    // the start of the last statement and not "}", so the block counts as unclosed.
    while (!tool::patience::is_over() && (token = lexer_.next_selector_token()) != css_token::end &&
           (token != '}' || !in_block)) {
        if (token == css_token::at_name) {
            read_at_rule();
        } else if (token == '}') {
            // It closes nothing, and begins a rule that makes no sense.
            report(debug_severity::ignored, "unrecognized css selector at (%s(%d))\n");
            lexer_.skip_statement();
        } else {
            // The token already belongs to the selector, so read_rule has to meet it again.
            lexer_.push_back();
            read_rule();
        }
    }
    --depth_;
    return token == '}';
}

void sheet_parser::read_rule() {
    const char16_t* start = lexer_.token_start();
    // read_selectors also succeeds at the end of the text, so a last "p b" without a block is
    // caught only by the test for "{".
    if (!read_selectors(lexer_, true, selectors_) || lexer_.next_selector_token() != '{')
        return skip(start, debug_severity::ignored, "unrecognized css selector at (%s(%d))\n");
    read_rule_body(selectors_);
}

void sheet_parser::read_at_rule() {
    // Readers go back here when they fail. At-rules inside a block overwrite it, so a reader
    // copies it before reading on.
    statement_ = lexer_.token_start();
    tool::wchars name = lexer_.token_text();
    constexpr tool::wchars prefix(u"-webkit-");
    if (name.starts_with(prefix)) name = name.skip(prefix.length());
    for (const at_rule& rule : at_rules) {
        if (!name.equals_ignore_case(rule.name)) continue;
        const bool is_in_place = place_ == place::sheet || rule.in_sets;
        if (is_in_place && (!within_ || rule.in_parts)) return (this->*rule.read)();
        return skip(statement_, debug_severity::rejected, "AT-rule is not acceptable in this context, at (%s(%d))\n");
    }
    // An unknown at-rule is passed without a report.
    lexer_.skip_statement();
}

// ---- What other rules refer to by name

// @set name < parent { … }
void sheet_parser::read_set() {
    const char16_t* start = statement_;
    tool::string name, parent;
    int token = lexer_.next_selector_token();
    if (token == css_token::identifier) {
        name = lexer_.token_utf8();
        token = lexer_.next_selector_token();
        // In "@set a < {" no name follows, token remains "<", and the test for "{" below rejects
        // the statement.
        if (token == '<' && lexer_.next_selector_token() == css_token::identifier) {
            parent = lexer_.token_utf8();
            token = lexer_.next_selector_token();
        }
    }
    if (name.is_empty() || token != '{')
        return skip(start, debug_severity::rejected, "in @set statement at (%s(%d))\n");

    auto set = tool::make_handle<style_bag>(bag_);
    if (!parent.is_empty()) {
        // The current bag is asked first, the master sets only if it has no such set. An unknown
        // parent is reported, but the set is still read and defined without it.
        tool::handle<style_bag> base = bag_->get_style_set(parent, owner_);
        if (!base && owner_) base = find_master_set(parent, *owner_);
        if (base)
            set->derive_from(*base);
        else
            report(debug_severity::rejected, "in @set statement, parent set %s not found at (%s(%d)) \n", parent);
    }
    bool is_closed;
    {
        // While the body is read, its statements define into the new set. The scope must end
        // before define_style_set, which has to reach the outer bag. declarations_ keeps a bag of
        // its own and is switched by hand, back only once bag_ is restored.
        tool::auto_state inside(bag_, set.get());
        tool::auto_state here(place_, place::set);
        declarations_.set_bag(set.get());
        is_closed = read_block();
    }
    declarations_.set_bag(bag_);
    // A set without its "}" is dropped, although its text has been used up.
    if (!is_closed) return report(debug_severity::ignored, "premature end of style block at (%s(%d))\n");
    set->sort_rules();
    bag_->define_style_set(name, set, source_.origin_key, condition_);
}

// @const name: value, other: value;
void sheet_parser::read_constants() {
    const char16_t* start = statement_;
    // The values are read even if the condition fails, so that the lexer gets past them and
    // mistakes are still reported.
    bool counts = holds();
    for (;;) {
        int token = lexer_.next_declaration_token();
        if (token == ';' || token == css_token::end) return;
        if (token == ',') continue;
        tool::string name(token == css_token::identifier ? lexer_.token_utf8() : tool::chars());
        // A mistake passes the whole statement, but names before it stay defined: "@const a: 1,
        // b;" keeps a.
        if (name.is_empty() || lexer_.next_declaration_token() != ':' || !values().read(value_reader::place::constant))
            return skip(start, debug_severity::ignored, "wrong @const declaration at (%s(%d))\n");
        if (counts) bag_->define_constant(name, values().to_value(), source_.origin_key);
    }
}

// @mixin name(parameter, …) { … }
void sheet_parser::read_mixin() {
    const char16_t* start = statement_;
    auto fail = [&](const char* expected) {
        skip(start, debug_severity::ignored, "wrong @mixin declaration: %s at (%s(%d))\n", expected);
    };
    if (lexer_.next_declaration_token() != css_token::identifier) return fail("name expected");
    tool::string name(lexer_.token_utf8());
    auto made = tool::make_handle<mixin>();
    int token = lexer_.next_declaration_token();
    if (token == '(') {
        // The end of the text is neither a comma nor an identifier, so an open list fails instead
        // of looping.
        while ((token = lexer_.next_declaration_token()) != ')') {
            if (token == ',') continue;
            if (token != css_token::identifier) return fail("name expected");
            made->parameters.push(lexer_.token_text());
        }
        token = lexer_.next_declaration_token();
    }
    if (token != '{') return fail("'{' expected");

    // The end of the text closes the body as "}" does, and the mixin is kept.
    while ((token = lexer_.next_declaration_token()) != '}' && token != css_token::end) {
        if (token == ';') continue;
        // A faulty declaration goes back only to its own start, so the others in the body survive.
        const char16_t* item = lexer_.token_start();
        auto fail_item = [&](const char* expected) {
            skip(item, debug_severity::ignored, "wrong @mixin declaration: %s at (%s(%d))\n", expected);
        };
        if (token == css_token::at_name) {
            declarations_.apply_mixin(made->body);
        } else if (token != css_token::identifier) {
            fail_item("name expected");
        } else {
            // The name must be looked up before the next token replaces it.
            int property = css_property::id_of_name(lexer_.token_utf8());
            if (lexer_.next_declaration_token() != ':')
                fail_item("':' expected");
            else if (!values().read(value_reader::place::declaration))
                fail_item("mixin property value");
            else
                made->body.push({property, values().to_value()});
        }
    }
    // Done after the loop, so that it also covers what apply_mixin has added.
    if (!source_.brings_programs()) leave_out_programs(made->body);
    made->origin = source_.origin_key;
    if (holds()) bag_->define_mixin(name, made);
}

// @keyframes name { from, 50% { … } to { … } }
void sheet_parser::read_keyframes() {
    const char16_t* start = statement_;
    auto fail = [&](const char* expected) {
        skip(start, debug_severity::ignored, "keyframes: %s at (%s(%d))\n", expected);
    };
    const int named = lexer_.next_value_token();
    if (named != css_token::identifier && named != css_token::string) return fail("name expected");
    auto made = tool::make_handle<keyframes>();
    made->name = lexer_.token_utf8();
    made->within = within_;
    if (lexer_.next_value_token() != '{') return fail("'{' expected");

    bool understood = true;
    // peek gives 0 at the end of the text, which ends an unclosed block too.
    for (char16_t next; (next = lexer_.peek()) && next != '}';) {
        if (next == ';') {
            lexer_.next_value_token();
            continue;
        }
        tool::array<float> positions;
        // The faulty block has been passed already, so the loop goes on with the next one.
        if (!read_positions(positions)) {
            understood = false;
            continue;
        }
        // All positions of a block share this list: "from, 50% { … }" makes two frames with one
        // list, and a change to it shows in both.
        auto list = tool::make_handle<style_prop_list>();
        list->owner_bag = bag_;
        declarations_.read_block(*list);
        if (!source_.brings_programs()) leave_out_programs(*list);
        auto is_unknown = [](const declaration& d) { return css_property::place_of(d.property) < 0; };
        if (list->declarations.remove_if(is_unknown))
            report(debug_severity::ignored, "keyframes: %s at (%s(%d))\n", "unknown property");
        for (float position : positions) {
            // Keeps the frames in ascending order. With frames at 0 and 1, a new 0.5 moves from
            // index 2 to 1. Equal positions stay in the order of the text.
            int at = made->frames.size();
            while (at && made->frames[at - 1].position > position) --at;
            made->frames.insert(at, {position, list});
        }
    }
    lexer_.next_value_token();
    // An empty "@keyframes a { }" is defined without frames; one that has no frames because its
    // blocks failed is not.
    if (understood || !made->frames.is_empty())
        bag_->define_keyframes(made->name, made, source_.origin_key, condition_);
}

// "from", "to" and percentages up to the "{", which is passed. On failure the block is passed too.
bool sheet_parser::read_positions(tool::array<float>& positions) {
    const char16_t* start = nullptr;
    for (;;) {
        int token = lexer_.next_value_token();
        // The first token is remembered, so that a failure at a later position still passes the
        // whole block.
        if (!start) start = lexer_.token_start();
        if (token == ',') continue;
        if (token == '{') return true;
        tool::wchars text = lexer_.token_text();
        // parse_double takes the number off the text and leaves the unit. "25%" gives 0.25, "150%"
        // is held to 1, and "10px" fails because "px" is left. For the words, the comparison
        // itself is the position: 0 for "from", 1 for "to".
        double percent = 0;
        if (token == css_token::identifier && (text == u"from" || text == u"to"))
            positions.push(text == u"to");
        else if (token == css_token::length && tool::parse_double(text, percent) && text == u"%")
            positions.push(float(std::clamp(percent / 100, 0.0, 1.0)));
        else
            break;
    }
    skip(start, debug_severity::ignored, "keyframes: unrecognized position value at (%s(%d))\n");
    return false;
}

void parse_style_sheet(style_bag& bag, document& owner, const sheet_source& source, tool::wchars text) {
    // read_sheet leaves the rules unsorted, so they are sorted once, after the whole text. Sheets
    // that were put off come through here as well.
    sheet_parser(bag, &owner, source, text).read_sheet();
    bag.sort_rules();
}

tool::handle<style_bag> parse_style_set(document& page, const tool::string& base_url, tool::wchars text,
                                        bool is_anybodys) {
    auto set = tool::make_handle<style_bag>(&page.styles());
    sheet_source source;
    source.url = base_url;
    // The parser copies the source, so the mark has to be in the chain before it is made.
    if (is_anybodys) source.import_chain.push(sheet_source::anybodys_text);
    // Only a stray "}" gives null; other mistakes cost just their own statement or declaration.
    return sheet_parser(*set, &page, source, text).read_set_body() ? set : nullptr;
}

}  // namespace html
