#include "css/css_script.h"

#include "foundation/debug_output.h"
#include "foundation/text_convert.h"
#include "foundation/text_format.h"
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

enum token : int {
    at_end = 0,
    number = 256, length, duration, angle, string, constant, name, true_, false_, null, self, cancel, return_, like,
    arrow, less_equal, greater_equal, equal, not_equal, function, and_, or_, double_colon, range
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
            for (statement(); token_ == ','; next()) statement();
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
        if (c == '"' || c == '\'') return scan_string(c);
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
        } doubles[] = {{u"!=", not_equal},     {u"&&", and_}, {u"..", range}, {u"::", double_colon}, {u"==", equal},
                       {u">=", greater_equal}, {u"<=", less_equal}, {u"->", arrow}, {u"||", or_}};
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
        size_t digits = text_.length() - rest.length(), end = digits;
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
        } words[] = {{u"true", true_}, {u"false", false_}, {u"null", null},    {u"self", self}, {u"cancel", cancel},
                     {u"return", return_}, {u"like", like}, {u"and", and_}, {u"or", or_}};
        for (auto [text, kind] : words) {
            if (token_text_.view() == text) return kind;
        }
        return name;
    }

    int scan_string(char16_t quote) {
        tool::array<char16_t> text;
        size_t at = 1;
        for (; at < text_.length() && text_[at] != quote; ++at) {
            char16_t c = text_[at];
            if (c == '\\' && at + 1 < text_.length()) {
                c = text_[++at];
                c = c == 'n' ? u'\n' : c == 'r' ? u'\r' : c == 't' ? u'\t' : c;
            }
            text.push(c);
        }
        take(std::min(at + 1, text_.length()), string);
        literal_ = value(tool::wchars(text.to_slice()));
        return string;
    }

    [[noreturn]] void unexpected() const {
        throw syntax_error{tool::format("unexpected token '%S'", token_ ? token_text_ : tool::wchars(u"<eof>"))};
    }
    void expect(int kind) {
        if (token_ != kind) unexpected();
        next();
    }

    // ---- Code
    int emit(opcode code, int a = 0, int b = 0) { return program_->code.push({code, a, b, line_}); }
    void patch(int jump) { program_->code[jump].a = program_->code.size(); }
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
        if (++depth_ > max_nesting) throw syntax_error{"nested too deeply"};
        // name = value
        if (token_ == name) {
            tool::wchars target = token_text_, rest = text_.trim_left();
            if (rest.starts_with(u"=") && !rest.starts_with(u"==")) {
                next();
                next();
                ternary();
                int depth, index;
                if (!find_local(target, depth, index)) depth = 0, index = locals_.back().push(tool::ustring(target));
                emit(opcode::set_local, depth, index);
                --depth_;
                return;
            }
        }
        ternary();
        while (token_ == arrow) {
            next();
            if (token_ != name && token_ != function) unexpected();
            emit(opcode::push);
            primary();
            emit(opcode::for_each);
        }
        --depth_;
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
            auto found = std::find_if(operators.begin(), operators.end(), [&](const auto& o) { return o.first == token_; });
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
        binary(&compiler::additive, {{'<', opcode::less}, {less_equal, opcode::less_equal}, {'>', opcode::greater},
                                     {greater_equal, opcode::greater_equal}, {equal, opcode::equal},
                                     {not_equal, opcode::not_equal}, {like, opcode::like}});
    }
    void additive() { binary(&compiler::multiplicative, {{'+', opcode::add}, {'-', opcode::subtract}}); }
    void multiplicative() {
        binary(&compiler::unary, {{'*', opcode::multiply}, {'/', opcode::divide}, {'%', opcode::remainder}});
    }

    void unary() {
        if (++depth_ > max_nesting) throw syntax_error{"nested too deeply"};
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
        --depth_;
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
                emit(access == '.' ? opcode::get_attribute : access == ':' ? opcode::get_state : opcode::get_property, intern(member));
            }
        }
    }

    void primary() {
        switch (token_) {
        case '(':
            next();
            for (statement(); token_ == ','; next()) statement();
            expect(')');
            return;
        case number: case length: case duration: case string: load(literal_); break;
        case true_: case false_: load(token_ == true_); break;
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
            if (token_ == ',' || token_ == ';' || token_ == at_end) load({}); else statement();
            emit(opcode::finish);
            return;
        case name: {
            tool::wchars text = token_text_;
            if (ahead(0) == '(') {
                next();
                if (text == u"calc") return primary();  // only parentheses
                if (text == u"url") return address();
                load(value::make_null());
                emit(opcode::push);
                return call(text);
            }
            int depth, index;
            if (find_local(text, depth, index))
                emit(opcode::get_local, depth, index);
            else
                emit(opcode::get_name, intern(text));
            break;
        }
        default: unexpected();
        }
        next();
    }

    void address() {
        int end = text_.index_of(u')');
        tool::wchars inside = end < 0 ? text_ : text_.sub(0, end);
        load(value(inside.trim(), value::url));
        text_ = text_.skip(inside.length() + 1);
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
            if (token_ == ',') next();
            else if (token_ != ')') unexpected();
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
        expect(')');
        int over = emit(opcode::jump);
        int entry = emit(opcode::enter);
        locals_.push(parameters);
        statement();
        emit(opcode::finish);
        program_->code[entry].b = locals_.pop().size();
        patch(over);
        emit(opcode::closure, entry);
    }

    tool::wchars text_;
    const style_bag* constants_;
    int line_;
    int token_ = at_end;
    tool::wchars token_text_;
    value literal_;
    tool::handle<tool::eval::program> program_;
    tool::array<names> locals_;  // of the functions around the place that is read
    int depth_ = 0;
};

tool::handle<const tool::eval::program> compile(tool::wchars text, const style_bag* constants, const tool::string& source,
                                                int line, bool is_condition) {
    try {
        return compiler(text, constants, source, line).compile(is_condition);
    } catch (const syntax_error& e) {
        debug_printf(debug_subsystem::css_script, debug_severity::rejected, "%s at (%s(%d)\n", e.message, source, line);
        return nullptr;
    }
}

}  // namespace

tool::handle<const tool::eval::program> compile_calc(tool::wchars text, const style_bag* constants, const tool::string& source,
                                                     int line) {
    return compile(text, constants, source, line, false);
}

tool::handle<const tool::eval::program> compile_condition(tool::wchars text, const style_bag* constants,
                                                          const tool::string& source, int line) {
    return compile(text, constants, source, line, true);
}

}  // namespace html
