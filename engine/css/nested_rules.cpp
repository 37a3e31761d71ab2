// Rules within rules, ".card { & > h2 { … } }", and layers of rules.
#include "css/known_blocks.h"
#include "css/media_condition.h"
#include "css/program_declarations.h"
#include "css/selector_parser.h"
#include "css/sheet_parser.h"
#include "foundation/scope.h"
#include "style/style_bag.h"

#include <algorithm>

namespace html {

namespace {

// The function comes with its opening parenthesis, and the closing one is added here: ":is(" with
// .a and .b gives ":is(.a, .b)".
tool::ustring any_of(const char16_t* function, const tool::array<tool::handle<style_def>>& selectors) {
    tool::ustring all = function;
    for (const tool::handle<style_def>& selector : selectors) {
        if (selector != selectors[0]) all.append(u", ");
        all.append(selector->selector_text);
    }
    return all + u")";
}

// "> h2, &.wide" in a rule for ".card" is ":is(.card) > h2, :is(.card).wide".
tool::ustring outer_selectors(tool::wchars inner, const tool::ustring& parent) {
    tool::ustring all, part;
    auto add_part = [&] {
        if (!all.is_empty()) all.append(u", ");
        // Every "&" has been replaced by now, so the parent's own text is searched for. A part
        // without it lies inside the parent: "h2" becomes ":is(.card) h2".
        if (part.to_slice().index_of(parent) < 0) all.append(parent + u" ");
        all.append(part);
        part = {};
    };
    int depth = 0;
    for (char16_t c : inner) {
        // Commas within brackets belong to one selector, so ":not(.a, .b)" isn't split. An "&" is
        // replaced at any depth.
        depth += (c == '(' || c == '[') - (c == ')' || c == ']');
        if (c == ',' && !depth)
            add_part();
        else if (c == '&')
            part.append(parent);
        else
            part.append(tool::wchars(&c, 1));
    }
    // No comma follows the last part, so it is added here.
    add_part();
    return all;
}

}  // namespace

// Reads the declarations of a rule together with the rules inside it. Inner rules only wait in
// waiting_; the outermost call hands them all to the bag, after its own selectors and in the order
// of the sheet. The selectors are moved away, so the caller can't use them afterwards.
void sheet_parser::read_rule_body(tool::array<tool::handle<style_def>>& selectors) {
    const tool::wchars text = known_blocks::find_text(lexer_.rest());
    const style_prop_list* known = text.is_empty() ? nullptr : known_blocks::find(text);
    // A list of its own even for a known block, since the owner and the filter below are specific
    // to this rule.
    auto list = known ? tool::make_handle<style_prop_list>(*known) : tool::make_handle<style_prop_list>();
    list->owner_bag = bag_;
    // Must be read before around_ is pointed at this rule's selectors further down.
    const bool is_inner = around_;
    // An index and not a reference, because the inner rules push to the same array and may move
    // its items.
    const int place = is_inner ? waiting_.push({}) : 0;  // before those that it holds
    if (known) {
        // Continues one character behind the text, where reading the block would have ended too.
        lexer_.go_back_to(text.end() + 1);
    } else {
        tool::auto_state within(around_, &selectors);
        const bool makes_sense = declarations_.read_block(*list);
        // A parenthesis that nobody closes may have taken more.
        if (makes_sense && !text.is_empty() && lexer_.rest().begin() == text.end() + 1) known_blocks::add(text, *list);
    }
    // Comes after both branches, so a block taken from known_blocks is filtered for this source as
    // well.
    if (!source_.brings_programs()) leave_out_programs(*list);
    if (is_inner) {
        // By now the inner rules have built their selectors from these, so they may be moved. The
        // condition is kept for each rule, because an inner @media changes it.
        waiting_[place] = {std::move(selectors), list, condition_};
        return;
    }
    const int layer = layer_.is_empty() ? 0 : bag_->number_of_layer(layer_);
    auto add = [&](tool::array<tool::handle<style_def>>& all, const auto& declarations, const auto& condition) {
        for (tool::handle<style_def>& selector : all) {
            selector->condition = condition;
            selector->layer = layer;
            selector->within = within_;
            bag_->add_rule(source_.origin_key, std::move(selector), declarations);
        }
    };
    add(selectors, list, condition_);
    for (waiting_rule& rule : waiting_) add(rule.selectors, rule.declarations, rule.condition);
    // The next outermost rule must start with an empty list.
    waiting_.clear();
}

// Tries to read a rule or an inner @media or @supports at the current token. False means that it
// is none, and the lexer stands where it stood, so the caller can read the text as something else.
// True means that the text is used up, even if the block was skipped.
bool sheet_parser::read_inner_rule() {
    constexpr int deepest = 32;
    if (!around_ || depth_ >= deepest) return false;
    const char16_t* start = lexer_.token_start();
    const int line = lexer_.line();
    // An inner rule without an @media of its own keeps the condition around it.
    tool::handle<media_query> condition = condition_;
    tool::wchars text;
    const bool is_at_rule = lexer_.next_selector_token() == css_token::at_name;
    const bool is_media = is_at_rule && lexer_.token_text() == u"media";
    const bool is_supports = is_at_rule && lexer_.token_text() == u"supports";
    const bool is_condition = is_media || is_supports;
    // The token just read is the start of the selector and has to be read again as part of it.
    if (!is_condition) lexer_.go_back_to(start);
    if (!lexer_.read_until('{', text) || (!is_condition && text.trim().is_empty()))
        return lexer_.go_back_to(start), false;
    if (is_media) condition = make_condition(text, line);
    if (is_supports && (!owner_ || !supports_condition(*owner_, text))) return lexer_.skip_block(), true;

    // Declarations directly in an inner @media are for the parent's own elements, which is what
    // "&" says.
    const tool::wchars own = is_condition ? tool::wchars(u"&") : text.trim();
    const tool::ustring parent = any_of(u":is(", *around_);
    // Counts how often the parent's text can be inserted, before any of it is built. For "> h2,
    // &.wide" in ".card" that is (1 + 2) times the 10 characters of ":is(.card)", or 30. Without
    // this limit a list such as "&, &" would double the text at each level.
    inner_text_left_ -=
        (1 + std::ranges::count_if(own, [](char16_t c) { return c == ',' || c == '&'; })) * parent.length();
    if (inner_text_left_ < 0) {
        report(debug_severity::rejected, "rules lie too deep within long lists of selectors at (%s(%d))\n");
        return lexer_.skip_block(), true;
    }
    const tool::ustring whole = outer_selectors(own, parent);
    css_lexer inner(whole, lexer_.source, line);
    tool::array<tool::handle<style_def>> selectors;
    if (!read_selectors(inner, true, selectors)) return lexer_.go_back_to(start), false;
    ++depth_;
    // Holds while the body is read, so that read_rule_body() stores this condition with the rule,
    // and falls back to the outer one afterwards.
    tool::auto_state under(condition_, condition);
    read_rule_body(selectors);
    --depth_;
    return true;
}

// "@layer base, theme;" gives the order; "@layer base { … }" holds rules.
void sheet_parser::read_layer() {
    // A layer within another gets a dotted name: "b" inside "a" is "a.b".
    const tool::ustring outer = layer_.is_empty() ? tool::ustring() : layer_ + u".";
    tool::ustring name;
    for (;;) {
        const int token = lexer_.next_selector_token();
        // The lexer gives "base.theme" as an identifier and a class name without its dot, which is
        // put back here.
        if (token == css_token::identifier || token == css_token::class_name) {
            name.append(token == css_token::class_name ? u"." + tool::ustring(lexer_.token_text())
                                                       : tool::ustring(lexer_.token_text()));
            continue;
        }
        // Each one without a name is a layer of its own.
        if (name.is_empty() && token == '{') name = tool::wformat("#%d", int(bag_->rules().size()));
        // Called for its effect alone: a name that is only listed gets its number here, before
        // later blocks mention it.
        if (!name.is_empty()) bag_->number_of_layer(outer + name);
        if (token == '{') {
            tool::auto_state within(layer_, outer + name);
            read_block();
            return;
        }
        // A comma leads to the next name, and ";" or the end of the text finishes the list. Any
        // other token gives up the rest of the statement, while the names before it keep their
        // numbers.
        if (token != ',') return token == ';' || token == css_token::end ? void() : lexer_.skip_statement();
        name = {};
    }
}

}  // namespace html
