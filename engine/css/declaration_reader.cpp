/*
 * Turns the text of declarations into entries of a style_prop_list, and single value texts into
 * values. read_block takes a token at a time and hands each declaration to read_property,
 * read_named_value or apply_mixin, which read values through values_ on the same lexer. start_
 * must mark the beginning of the current declaration before skip can run, since skip goes back
 * there to report it and then passes over the statement. The free functions at the end set up a
 * lexer for one text each.
 */
#include "css/declaration_reader.h"

#include "css/css_parser.h"
#include "dom/document.h"
#include "dom/vocabulary.h"
#include "foundation/text_convert.h"
#include "style/style_bag.h"

namespace html {

using tool::value;

// makes_sense_ starts afresh with each block, so one reader can read several in turn. Declarations
// that do read well stay in the list even when the answer is false.
bool declaration_reader::read_block(style_prop_list& list) {
    makes_sense_ = true;
    for (;;) {
        int token = lexer_.next_declaration_token();
        start_ = lexer_.token_start();
        const int property = token == css_token::identifier ? css_property::find_id(lexer_.token_utf8()) : -1;
        const bool is_end = token == ';' || token == '}' || token == css_token::end || token == css_token::variable;
        // What is no known property may open a nested rule, as the div in "div { ... }" does, so
        // the callback gets the first try. When it answers false it must have left the lexer at
        // start_: the token is then simply read again, and the switch goes on with its old code.
        if (read_inner_rule && property < 0 && !is_end) {
            lexer_.go_back_to(start_);
            if (read_inner_rule()) continue;
            lexer_.next_declaration_token();
        }
        switch (token) {
            case ';': break;
            case '}':
            case css_token::end: return makes_sense_;
            case css_token::identifier:
                if (property < 0 && lexer_.token_text().starts_with(u"-"))
                    read_named_value(list, token);
                else
                    read_property(list, property);
                break;
            case css_token::variable:
            case css_token::attribute: read_named_value(list, token); break;
            case css_token::at_name: {
                tool::array<declaration> body;
                apply_mixin(body);
                for (declaration& d : body) list.add_declaration(d.property, std::move(d.value));
                break;
            }
            default: skip(debug_severity::ignored, "unrecognized property name syntax at (%s(%d))\n");
        }
    }
}

// Of the value that was just read, from there on.
static tool::wchars value_text(const css_lexer& lexer, const value_reader& values, const char16_t* start) {
    const tool::wchars text = lexer.text_from(start);
    // For "red !important" the last "!" is at index 4, which leaves "red " and, trimmed, "red".
    // The search runs from the end because a quoted text in the value may hold a "!" of its own.
    return values.is_important() ? tool::wchars(text.data(), text.view().rfind(u'!')).trim() : text.trim();
}

void declaration_reader::read_property(style_prop_list& list, int property) {
    if (property < 0) property = css_property::id_of_name(lexer_.token_utf8());
    const bool has_value = lexer_.next_declaration_token() == ':';
    // Taken before the value is read, because rest() moves on with the lexer and value_text
    // measures from here.
    const char16_t* const behind_colon = lexer_.rest().data();
    if (!has_value)
        skip(debug_severity::rejected, "bad property declaration syntax of '%s' at (%s(%d))\n",
             css_property::name_of_id(property));
    else if (!values_.read(value_reader::place::declaration))
        skip(debug_severity::ignored, "unrecognized property syntax of '%s' at (%s(%d))\n",
             css_property::name_of_id(property));
    else {
        list.add_parsed(property, values_.items(), values_.list_kind(), values_.is_important());
        if (hear_text) hear_text(property, values_.is_important(), value_text(lexer_, values_, behind_colon));
    }
}

// Variables, and what elements and controls ask for by its name.
void declaration_reader::read_named_value(style_prop_list& list, int token) {
    tool::string name(lexer_.token_utf8());
    bool is_variable = token == css_token::variable;
    if (lexer_.next_declaration_token() != ':')
        skip(debug_severity::rejected,
             is_variable ? "bad variable declaration syntax of '%s' at (%s(%d))\n"
                         : "bad attribute declaration syntax of '%s' at (%s(%d))\n",
             name);
    else if (!values_.read(value_reader::place::variable))
        skip(debug_severity::ignored, "unrecognized property syntax of '%s' at (%s(%d))\n", name);
    else {
        named_value_list& named = !is_variable             ? list.custom_properties
                                  : values_.is_important() ? list.important_variables
                                                           : list.variables;
        named.set(attr::id_of_name(name.to_slice()), values_.to_value());
        // The text starts at the name, not behind the colon as in read_property: with −1 for the
        // property, the listener can learn the name only from it.
        if (hear_text) hear_text(-1, false, lexer_.text_from(start_).trim());
    }
}

void declaration_reader::apply_mixin(tool::array<declaration>& out) {
    start_ = lexer_.token_start();
    tool::string name(lexer_.token_utf8());
    tool::handle<mixin> used = bag_ ? bag_->find_mixin(name) : nullptr;
    if (!used) return skip(debug_severity::ignored, "unknown mixin '%s' at (%s(%d))\n", name);

    tool::dictionary<tool::ustring, value> arguments;
    if (lexer_.peek() == '(') {
        lexer_.next_value_token();
        for (int token; (token = lexer_.next_value_token()) != ')' && token != css_token::end;) {
            if (token == ',') continue;
            // The loop took the value's first token to look for ")" and ","; the value reader
            // needs it back.
            lexer_.push_back();
            const char* complaint = nullptr;
            // The number of arguments so far is also the index of the next parameter. With two
            // parameters, (1px, 2px, 3px) fills 0 and 1, then finds size 2 equal to the parameter
            // count and complains. The body is still appended, with the arguments read until then.
            if (arguments.size() == used->parameters.size())
                complaint = "too many mixin parameters at (%s(%d))\n";
            else if (!values_.read(value_reader::place::argument))
                complaint = "unrecognized mixin parameter syntax at (%s(%d))\n";
            if (complaint) {
                debug_printf(debug_subsystem::css, debug_severity::ignored, complaint, lexer_.source, lexer_.line());
                break;
            }
            arguments.set(used->parameters[arguments.size()], values_.to_value());
        }
    }
    lexer_.skip_statement();
    for (const declaration& d : used->body)
        out.push({d.property, arguments.is_empty() ? d.value : d.value.resolve_symbols(arguments)});
}

void parse_style_declarations(style_prop_list& list, document* page, const tool::string& base_url, tool::wchars text) {
    css_lexer lexer(text, base_url);
    declaration_reader(lexer, base_url, page ? &page->styles() : nullptr).read_block(list);
}

// Without a bag each mixin is unknown and skipped, so nothing is heard of its declarations. The
// list is there only because read_block has to store somewhere, and goes away after the call.
void for_each_declaration(tool::wchars text, const std::function<void(int, bool, tool::wchars)>& hear_text) {
    css_lexer lexer(text, {});
    declaration_reader reader(lexer, {}, nullptr);
    reader.hear_text = hear_text;
    reader.read_block(*tool::make_handle<style_prop_list>());
}

bool set_style_property_text(style_prop_list& list, int property, document* page, const tool::string& base_url,
                             tool::wchars text) {
    if (text.is_empty()) return list.add_declaration(property, value());
    css_lexer lexer(text, base_url);
    value_reader values(lexer, base_url, page ? &page->styles() : nullptr);
    if (!values.read(value_reader::place::declaration) ||
        !list.add_parsed(property, values.items(), values.list_kind(), false))
        return false;
    // Reached only when the list has taken the value. An "!important" is cut from the kept text,
    // and since false was passed for it above, it has no effect here.
    list.keep_text(property, value_text(lexer, values, text.data()));
    return true;
}

value parse_css_value(document* page, const tool::string& base_url, tool::wchars text) {
    css_lexer lexer(text, base_url);
    return value_reader(lexer, base_url, page ? &page->styles() : nullptr).read_one();
}

value parse_css_variable(document* page, const tool::string& base_url, tool::wchars text) {
    css_lexer lexer(text, base_url);
    value_reader values(lexer, base_url, page ? &page->styles() : nullptr);
    return values.read(value_reader::place::variable) ? values.to_value() : value();
}

}  // namespace html
