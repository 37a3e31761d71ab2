#include "css/css_script.h"

#include "foundation/debug_output.h"
#include "foundation/text_convert.h"
#include "foundation/text_format.h"
#include "foundation/url.h"
#include "style/length.h"
#include "style/style_bag.h"

namespace html {

namespace {

using tool::value;
using tool::eval::opcode;

constexpr int max_nesting = 64;

struct syntax_error {
    tool::string message;
};

// Single characters are tokens with their own code.
enum token : int {
    at_end = 0,
    number = 256,
    length,
    duration,
    string,
    constant,
    name,
    true_,
    false_,
    null,
    self,
    cancel,
    return_,
    like,
    arrow,
    less_equal,
    greater_equal,
    equal,
    not_equal,
    function,
    and_,
    or_,
    double_colon,
    range
};

class compiler {
public:
    compiler(tool::wchars text, const style_bag* constants, const tool::string& source, int line)
        : text_(text), constants_(constants), line_(line), program_(new tool::eval::program) {
        program_->source = source;
        locals_.push({});
        next();
    }

    // Expressions separated by commas: of conditions the first true one counts, of statements the last.
    tool::handle<const tool::eval::program> compile(bool is_condition) {
        emit(opcode::enter);
        tool::array<int> ends;
        if (is_condition) {
            for (ternary(); token_ == ','; next(), ternary()) ends.push(emit(opcode::jump_if_true));
        } else {
            statements();
        }
        for (int jump : ends) program_->code[jump].a = program_->code.size();
        if (token_ != at_end && token_ != ';') unexpected();
        program_->code[0].b = locals_[0].size();
        emit(opcode::finish);
        return program_;
    }

private:
    using names = tool::array<tool::ustring>;

    // ---- Tokens
    static bool is_digit(char16_t c) { return c >= '0' && c <= '9'; }
    static bool is_letter(char16_t c) { return ((c | 0x20) >= 'a' && (c | 0x20) <= 'z') || c == '$' || c == '_'; }
    char16_t ahead(size_t i) const { return i < text_.length() ? text_[i] : 0; }

    void next() {
        for (;;) {
            while (!text_.is_empty() && tool::uchar::is_space(text_[0])) line_ += text_.pop_front() == '\n';
            if (ahead(0) == '/' && ahead(1) == '*') {
                int end = text_.index_of(tool::wchars(u"*/"), 2);
                text_ = end < 0 ? tool::wchars() : text_.skip(size_t(end) + 2);
            } else if (ahead(0) == '/' && ahead(1) == '/') {
                text_.chop('\n');
                ++line_;
            } else {
                break;
            }
        }
        token_ = scan();
    }

    int take(size_t count, int kind) {
        token_text_ = text_.sub(0, int(count));
        text_ = text_.skip(count);
        return kind;
    }

    int scan() {
        if (text_.is_empty()) return at_end;
        char16_t c = text_[0];
        if (is_digit(c) || (c == '.' && is_digit(ahead(1)))) return scan_number();
        if (is_letter(c) || (c == '-' && (is_letter(ahead(1)) || ahead(1) == '-'))) return scan_name();
        if (c == '"') return scan_string();
        if (c == '\'') return scan_character();
        if (c == '@') {
            if (ahead(1) == '(') return take(2, function);
            size_t end = 1;
            while (is_letter(ahead(end)) || is_digit(ahead(end)) || ahead(end) == '-') ++end;
            take(end, constant);
            token_text_ = token_text_.skip(1);
            return constant;
        }
        constexpr struct {
            std::u16string_view text;
            int kind;
        } doubles[] = {{u"!=", not_equal},    {u"&&", and_},  {u"..", range},
                       {u"::", double_colon}, {u"==", equal}, {u">=", greater_equal},
                       {u"<=", less_equal},   {u"->", arrow}, {u"||", or_}};
        for (auto [text, kind] : doubles) {
            if (text_.starts_with(text)) return take(2, kind);
        }
        if (std::u16string_view(u"#%()*+,;?[]^{}!&.:=><-|/").find(c) == std::u16string_view::npos)
            throw syntax_error{tool::format("unknown character with code 0x%x", int(c))};
        return take(1, c);
    }

    int scan_number() {
        tool::wchars rest = text_;
        double n = 0;
        tool::parse_double(rest, n);
        size_t digits = text_.length() - rest.length();
        if (text_[digits - 1] == '.' && ahead(digits) == '.') --digits;  // 1..4 is a range
        size_t end = digits;
        while (is_letter(ahead(end)) || ahead(end) == '%' || ahead(end) == '#') ++end;
        tool::wchars unit = text_.sub(int(digits), int(end - digits));
        tool::wchars whole = text_.sub(0, int(end));
        text_ = text_.skip(end);
        token_text_ = whole;
        if (unit.is_empty()) {
            int integer = 0;
            tool::wchars only = whole;
            literal_ = tool::parse_int(only, integer) && only.is_empty() ? value(integer) : value(n);
            return number;
        }
        if (unit == u"s" || unit == u"ms") {
            literal_ = tool::duration::of(n, unit == u"s" ? tool::time_unit::s : tool::time_unit::ms);
            return duration;
        }
        literal_ = parse_length(whole, bare_number::pixels).to_value();
        return length;
    }

    int scan_name() {
        size_t end = 1;
        while (is_letter(ahead(end)) || is_digit(ahead(end)) || ahead(end) == '-') ++end;
        take(end, name);
        constexpr struct {
            std::u16string_view text;
            int kind;
        } words[] = {{u"true", true_},     {u"false", false_}, {u"null", null}, {u"self", self}, {u"cancel", cancel},
                     {u"return", return_}, {u"like", like},    {u"and", and_},  {u"or", or_}};
        for (auto [text, kind] : words) {
            if (token_text_.view() == text) return kind;
        }
        return name;
    }

    int scan_string() {
        size_t end = 1;
        while (end < text_.length() && text_[end] != '"') end += text_[end] == '\\' ? 2 : 1;
        end = std::min(end, text_.length());
        literal_ = unescaped(text_.sub_range(1, int(end)));
        return take(std::min(end + 1, text_.length()), string);
    }

    // The code of a character; '^C' is a control character, which the highest bit marks.
    int scan_character() {
        bool is_control = ahead(1) == '^' && ahead(2) != '\'';
        size_t at = is_control ? 2 : 1;
        if (ahead(at + 1) != '\'') throw syntax_error{tool::format("unknown character with code 0x%x", '\'')};
        literal_ = int(ahead(at) | (is_control ? 0x80000000 : 0));
        return take(at + 2, number);
    }

    static value unescaped(tool::wchars text) {
        tool::array<char16_t> out;
        while (!text.is_empty()) {
            char16_t c = text.pop_front();
            if (c == '\\' && !text.is_empty()) {
                c = text.pop_front();
                c = c == 'n' ? u'\n' : c == 'r' ? u'\r' : c == 't' ? u'\t' : c;
            }
            out.push(c);
        }
        return value(tool::wchars(out));
    }

    tool::wchars printed_token() const { return token_ ? token_text_ : tool::wchars(u"<eof>"); }
    [[noreturn]] void unexpected() const { throw syntax_error{tool::format("unexpected token '%S'", printed_token())}; }
    [[noreturn]] void required(const char* what) const {
        throw syntax_error{tool::format("got '%S' but required %s", printed_token(), what)};
    }
    void close_parentheses() {
        if (token_ != ')') required(")");
        next();
    }

    // ---- Code
    int emit(opcode code, int a = 0, int b = 0) {
        place_ = -1;
        return program_->code.push({code, a, b, line_});
    }
    void emit_access(opcode code, int a, int b = 0) { place_ = emit(code, a, b); }
    void patch(int jump) {
        place_ = -1;
        program_->code[jump].a = program_->code.size();
    }
    void load(value v) { emit(opcode::constant, program_->constants.push(std::move(v))); }

    int intern(tool::wchars text) {
        constexpr struct {
            std::u16string_view text;
            tool::eval::built_in function;
        } functions[] = {{u"length", tool::eval::built_in::length}, {u"int", tool::eval::built_in::int_},
                         {u"float", tool::eval::built_in::float_},  {u"min", tool::eval::built_in::min},
                         {u"max", tool::eval::built_in::max},       {u"limit", tool::eval::built_in::limit},
                         {u"rgb", tool::eval::built_in::rgb},       {u"rgba", tool::eval::built_in::rgba},
                         {u"pixels", tool::eval::built_in::pixels}, {u"var", tool::eval::built_in::var},
                         {u"color", tool::eval::built_in::color}};
        tool::eval::program::name fresh{tool::ustring(text)};
        for (auto [known, function] : functions) {
            if (text.view() == known) fresh.function = function;
        }
        int at = program_->names.index_of(fresh);
        return at >= 0 ? at : program_->names.push(fresh);
    }

    // Where a variable lives: how many functions outwards, and which local there. False when it is none.
    bool find_local(tool::wchars text, int& depth, int& index) const {
        for (depth = 0; depth < locals_.size(); ++depth) {
            index = locals_[locals_.size() - 1 - depth].index_of(tool::ustring(text));
            if (index >= 0) return true;
        }
        return false;
    }

    // ---- Grammar, the weakest operator first
    void statement() {
        nesting inside(*this);
        ternary();
        for (;;) {
            if (token_ == '=') {
                next();
                assign();
            } else if (token_ == arrow) {
                next();
                if (token_ != name && token_ != function) required("name");
                emit(opcode::push);
                primary();
                emit(opcode::for_each);
            } else {
                return;
            }
        }
    }

    void statements() {
        statement();
        while (token_ == ',') {
            next();
            statement();
        }
    }

    // What was read last becomes the target: its instruction is replaced by one that stores.
    void assign() {
        if (place_ < 0) throw syntax_error{"is not an l-value"};
        tool::eval::program::instruction target = program_->code.pop();
        switch (target.code) {
            case opcode::get_attribute: store_member(opcode::set_attribute, target.a); return;
            case opcode::get_state: store_member(opcode::set_state, target.a); return;
            case opcode::get_property: store_member(opcode::set_property, target.a); return;
            case opcode::get_name: {
                // A name that nobody knows yet becomes a local.
                tool::ustring text = program_->names[target.a].text;
                ternary();
                int depth = 0, index = 0;
                if (!find_local(text, depth, index)) depth = 0, index = locals_.back().push(text);
                emit(opcode::set_local, depth, index);
                return;
            }
            default: ternary(); emit(opcode::set_local, target.a, target.b);
        }
    }
    void store_member(opcode store, int member) {
        emit(opcode::push);
        ternary();
        emit(store, member);
    }

    void ternary() {
        logical_or();
        while (token_ == '?') {
            next();
            int otherwise = emit(opcode::jump_if_false);
            statement();
            if (token_ != '#') {
                patch(otherwise);
                continue;
            }
            next();
            int end = emit(opcode::jump);
            patch(otherwise);
            ternary();
            patch(end);
        }
    }

    void logical_or() {
        logical_and();
        while (token_ == or_) {
            next();
            int end = emit(opcode::jump_if_true);
            logical_and();
            patch(end);
        }
    }

    void logical_and() {
        interval();
        while (token_ == and_) {
            next();
            int end = emit(opcode::jump_if_false);
            interval();
            patch(end);
        }
    }

    template <class Operand>
    void binary(Operand operand, std::initializer_list<std::pair<int, opcode>> operators, bool once = false) {
        (this->*operand)();
        for (;;) {
            auto found =
                std::find_if(operators.begin(), operators.end(), [&](const auto& o) { return o.first == token_; });
            if (found == operators.end()) return;
            next();
            emit(opcode::push);
            (this->*operand)();
            emit(found->second);
            if (once) return;
        }
    }
    void interval() { binary(&compiler::bit_or, {{range, opcode::range}}, true); }
    void bit_or() { binary(&compiler::bit_and, {{'|', opcode::bit_or}}); }
    void bit_and() { binary(&compiler::comparison, {{'&', opcode::bit_and}}); }
    void comparison() {
        binary(&compiler::additive, {{'<', opcode::less},
                                     {less_equal, opcode::less_equal},
                                     {'>', opcode::greater},
                                     {greater_equal, opcode::greater_equal},
                                     {equal, opcode::equal},
                                     {not_equal, opcode::not_equal},
                                     {like, opcode::like}});
    }
    void additive() { binary(&compiler::multiplicative, {{'+', opcode::add}, {'-', opcode::subtract}}); }
    void multiplicative() {
        binary(&compiler::unary, {{'*', opcode::multiply}, {'/', opcode::divide}, {'%', opcode::remainder}});
    }

    void unary() {
        nesting inside(*this);
        int sign = token_ == '!' || token_ == '-' || token_ == '+' ? token_ : 0;
        if (sign) next();
        postfix();
        if (sign == '!') emit(opcode::invert);
        if (sign == '-') emit(opcode::negate);
        while (token_ == '^') {
            next();
            emit(opcode::push);
            unary();
            emit(opcode::power);
        }
    }

    void postfix() {
        primary();
        while (token_ == '.' || token_ == ':' || token_ == double_colon) {
            int access = token_;
            next();
            if (token_ != name) unexpected();
            tool::wchars member = token_text_;
            next();
            if (access == '.' && token_ == '(') {
                emit(opcode::push);
                call(member);
            } else {
                emit_access(access == '.'   ? opcode::get_attribute
                            : access == ':' ? opcode::get_state
                                            : opcode::get_property,
                            intern(member));
            }
        }
    }

    void primary() {
        switch (token_) {
            case '(':
                next();
                statements();
                close_parentheses();
                return;
            case number:
            case length:
            case duration:
            case string: load(literal_); break;
            case true_:
            case false_: load(token_ == true_); break;
            case null: load({}); break;
            case cancel: load(value::make_null(value::cancel)); break;
            case self: emit(opcode::self); break;
            case constant: {
                value found = constants_ ? constants_->get_constant(tool::utf8::from_wchars(token_text_)) : value();
                if (found.is_undefined()) throw syntax_error{tool::format("unknown variable '%S'", token_text_)};
                load(found);
                break;
            }
            case function: function_literal(); return;
            case return_:
                next();
                if (token_ == ',' || token_ == ';' || token_ == at_end)
                    load({});
                else
                    statement();
                emit(opcode::finish);
                return;
            case name: {
                tool::wchars text = token_text_;
                if (ahead(0) == '(') {
                    next();
                    if (text == u"calc") return primary();  // only parentheses
                    if (text == u"url") return address();
                    if (text[0] == '$') return text_template(text);
                    load(value::make_null());
                    emit(opcode::push);
                    return call(text);
                }
                int depth, index;
                if (find_local(text, depth, index))
                    emit_access(opcode::get_local, depth, index);
                else
                    emit_access(opcode::get_name, intern(text));
                break;
            }
            default: unexpected();
        }
        next();
    }

    // The text up to the parenthesis that closes the one before it; that is passed.
    tool::wchars take_raw_arguments() {
        size_t end = 0;
        for (int depth = 0; end < text_.length(); ++end) {
            depth += (text_[end] == '(') - (text_[end] == ')');
            if (depth < 0) break;
        }
        tool::wchars inside = text_.sub_range(0, int(end));
        text_ = text_.skip(end + 1);
        return inside;
    }

    void address() {
        value text = unescaped(take_raw_arguments().trim());
        load(value::make_utf8(tool::url::escape(text.get_chars()), value::url));
        next();
    }

    // $name(text with <expressions>): the joined text is the function's argument.
    void text_template(tool::wchars callee) {
        tool::wchars all = take_raw_arguments(), after = text_;
        load(value::make_null());
        emit(opcode::push);
        load(unescaped(all.chop('<')));
        while (!all.is_empty()) {
            text_ = all.chop('>');
            next();
            emit(opcode::push);
            additive();
            if (token_ != at_end) unexpected();
            emit(opcode::add);
            emit(opcode::push);
            load(unescaped(all.chop('<')));
            emit(opcode::add);
        }
        emit(opcode::push);
        emit(opcode::call, intern(callee), 2);
        text_ = after;
        next();
    }

    // From the opening parenthesis; the receiver lies on the stack.
    void call(tool::wchars text) {
        int callee = intern(text), count = 1;
        bool takes_name = text == u"length" || text == u"var" || text == u"color";
        next();
        while (token_ != ')') {
            if (count == 1 && takes_name) {
                if (token_ != name) unexpected();
                load(value(token_text_.starts_with(u"--") ? token_text_.skip(2) : token_text_));
                next();
            } else {
                additive();
            }
            emit(opcode::push);
            ++count;
            if (token_ == ',')
                next();
            else if (token_ != ')')
                unexpected();
        }
        next();
        emit(opcode::call, callee, count);
    }

    void function_literal() {
        next();
        names parameters;
        for (; token_ == name; token_ == ',' ? next() : void()) {
            parameters.push(tool::ustring(token_text_));
            next();
        }
        close_parentheses();
        int over = emit(opcode::jump);
        int entry = emit(opcode::enter);
        locals_.push(parameters);
        statement();
        emit(opcode::finish);
        program_->code[entry].b = locals_.pop().size();
        patch(over);
        emit(opcode::closure, entry);
    }

    // Keeps texts from nesting without end.
    struct nesting {
        explicit nesting(compiler& c) : depth(c.depth_) {
            if (++depth > max_nesting) throw syntax_error{"nested too deeply"};
        }
        ~nesting() { --depth; }
        int& depth;
    };

    tool::wchars text_;
    const style_bag* constants_;
    int line_;
    int token_ = at_end;
    tool::wchars token_text_;
    value literal_;
    tool::handle<tool::eval::program> program_;
    tool::array<names> locals_;  // of the functions around the place that is read
    int place_ = -1;             // the last instruction, when it loads something that can be stored into
    int depth_ = 0;
};

tool::handle<const tool::eval::program> compile(tool::wchars text, const style_bag* constants,
                                                const tool::string& source, int line, bool is_condition) {
    try {
        return compiler(text, constants, source, line).compile(is_condition);
    } catch (const syntax_error& e) {
        debug_printf(debug_subsystem::css_script, debug_severity::rejected, "%s at (%s(%d)\n", e.message, source, line);
        return nullptr;
    }
}

}  // namespace

tool::handle<const tool::eval::program> compile_calc(tool::wchars text, const style_bag* constants,
                                                     const tool::string& source, int line) {
    return compile(text, constants, source, line, false);
}

tool::handle<const tool::eval::program> compile_condition(tool::wchars text, const style_bag* constants,
                                                          const tool::string& source, int line) {
    return compile(text, constants, source, line, true);
}

}  // namespace html
