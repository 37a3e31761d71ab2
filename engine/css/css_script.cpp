/*
 * Turns an expression of style text into a program for a machine with one current value and a
 * stack. The compiler emits instructions while it descends from the weakest operator to the
 * strongest, without building a tree; jumps and frame sizes are filled in once their ends are
 * known. Errors in the text are thrown as css_script_error and end here: compile_calc() reports
 * them and gives null, compile_condition() drops the failing parts of a comma list and tries the
 * rest. The other functions look into a finished program, and needed_variable() relies on the
 * order in which call() emits its instructions.
 */
#include "css/css_script.h"

#include "css/css_script_lexer.h"
#include "css/media_features.h"
#include "foundation/debug_output.h"
#include "foundation/scope.h"
#include "foundation/text_convert.h"
#include "foundation/text_format.h"
#include "foundation/url.h"
#include "style/length.h"
#include "style/style_bag.h"

namespace html {

namespace {

using namespace script_token;
using tool::value;
using tool::eval::opcode;

// The grammar methods leave their result as the current value, and whoever needs it later emits a
// push before reading on: 1 + 2 becomes constant, push, constant, add. They start at their first
// token and return at the first one behind what they read. An object serves one text; after a
// throw its program is half done and must be dropped.
class compiler {
public:
    compiler(tool::wchars text, const style_bag* constants, const tool::string& source, int line)
        : in_(text, line), constants_(constants), program_(new tool::eval::program) {
        program_->source = source;
        // The first set of locals belongs to the text itself, outside of any function.
        // locals_.back() and locals_[0] need it before anything is read.
        locals_.push({});
    }

    // Expressions separated by commas: of conditions the first true one counts, of statements the last.
    tool::handle<const tool::eval::program> compile(bool is_condition) {
        is_condition_ = is_condition;
        // Instruction 0. Its b is the number of outermost locals, filled in below because an
        // assignment anywhere in the text may add one.
        emit(opcode::enter);
        tool::array<int> ends;
        if (is_condition) {
            for (media_query(); token() == ','; in_.next(), media_query()) ends.push(emit(opcode::jump_if_true));
        } else {
            statements();
        }
        // All these jumps land on the finish that is emitted below. "screen, print" gives enter,
        // get_name, jump_if_true, get_name, finish at 0 to 4, so the jump at 2 gets 4 and skips
        // the second name when the first is true.
        for (int jump : ends) program_->code[jump].a = program_->code.size();
        if (token() != end && token() != ';') unexpected();
        program_->code[0].b = locals_[0].size();
        emit(opcode::finish);
        return program_;
    }

private:
    using names = tool::array<tool::ustring>;

    int token() const { return in_.token(); }
    bool take(int wanted) {
        if (token() != wanted) return false;
        in_.next();
        return true;
    }
    // The end of the text is token 0 and has no characters that a message could show.
    tool::wchars printed_token() const { return token() ? in_.text() : tool::wchars(u"<eof>"); }
    [[noreturn]] void unexpected() const {
        throw css_script_error{tool::format("unexpected token '%S'", printed_token())};
    }
    [[noreturn]] void required(const char* what) const {
        throw css_script_error{tool::format("got '%S' but required %s", printed_token(), what)};
    }
    void close_parentheses() {
        if (!take(')')) required(")");
    }

    // ---- Code
    int emit(opcode code, int a = 0, int b = 0) {
        // Whatever is emitted next covers up the load before it, so that can't be stored into any
        // more. Only emit_access() sets a new place, and it must do so after this.
        place_ = -1;
        return program_->code.push({code, a, b, in_.line()});
    }
    void emit_access(opcode code, int a, int b = 0) { place_ = emit(code, a, b); }
    void patch(int jump) {
        // Code before this point may now be jumped over, so the last instruction isn't the only
        // source of the current value. Clearing the place makes assign() refuse "(a ? b # c) = 1"
        // instead of popping just the c.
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
        // A name that is already there keeps its index, so instructions that use the same name
        // share one entry. The function is settled by the exact text, and names_no_element() and
        // needed_variable() go by it later.
        int at = program_->names.index_of(fresh);
        return at >= 0 ? at : program_->names.push(fresh);
    }

    // Where a variable lives: how many functions outwards, and which local there. False when it is none.
    bool find_local(tool::wchars text, int& depth, int& index) const {
        // Depth 0 is the innermost function, so a parameter hides an outer local of the same name.
        // When nothing is found, depth and index hold no usable place, and the caller has to set
        // both.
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
            if (token() == '=') {
                in_.next();
                assign();
            } else if (token() == arrow) {
                in_.next();
                // In "list -> f" the list waits on the stack while f is loaded. primary() reads no
                // operator behind it, so a further "->" is taken by this loop and applies to the
                // result of the first.
                if (token() != name && token() != function) required("name");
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
        while (token() == ',') {
            in_.next();
            statement();
        }
    }

    // What was read last becomes the target: its instruction is replaced by one that stores.
    void assign() {
        // The place is set only while the very last instruction loads a variable or a member, so
        // "a + b = 1" ends here. So does "a = b = 1": the value is a ternary that stops at the
        // second "=", and after the first store there is no target left.
        if (place_ < 0) throw css_script_error{"is not an l-value"};
        tool::eval::program::instruction target = program_->code.pop();
        switch (target.code) {
            case opcode::get_attribute: store_member(opcode::set_attribute, target.a); return;
            case opcode::get_state: store_member(opcode::set_state, target.a); return;
            case opcode::get_property: store_member(opcode::set_property, target.a); return;
            case opcode::get_name: {
                // A name that nobody knows yet becomes a local.
                tool::ustring text = program_->names[target.a].text;
                // The value is read before the name is looked up. In "x = x + 1" with an unknown
                // x, the x on the right is still asked for by name; in "x = (x = 2)" the inner
                // assignment has already made the local, and looking again keeps it from getting a
                // second slot.
                ternary();
                int depth = 0, index = 0;
                if (!find_local(text, depth, index)) depth = 0, index = locals_.back().push(text);
                emit(opcode::set_local, depth, index);
                return;
            }
            // This is a local that was found when it was read; its depth and index pass unchanged
            // from the load to the store.
            default: ternary(); emit(opcode::set_local, target.a, target.b);
        }
    }
    void store_member(opcode store, int member) {
        // With the load popped, the current value is the object that the member belongs to. "a.b =
        // 1" becomes get_name a, push, constant 1, set_attribute b.
        emit(opcode::push);
        ternary();
        emit(store, member);
    }

    void ternary() {
        logical_or();
        while (token() == '?') {
            in_.next();
            // "a ? b # c" becomes a, jump_if_false to c, b, jump to the end, c. Without a "#" the
            // first jump lands right behind b, and nothing else is loaded when the test fails.
            int otherwise = emit(opcode::jump_if_false);
            statement();
            if (token() != '#') {
                patch(otherwise);
                continue;
            }
            in_.next();
            int end = emit(opcode::jump);
            patch(otherwise);
            ternary();
            patch(end);
        }
    }

    // "and" and "or" stand between conditions, and never beside each other without parentheses.
    void take_joint(int& joint) {
        // The joint is the word used so far on this level, 0 before the first. In a condition "a
        // and b or c" is refused at the "or", while "(a and b) or c" passes because the
        // parentheses start a level with a joint of their own. The signs && and || are free to mix
        // and leave the joint alone.
        const bool is_word = in_.text()[0] != '&' && in_.text()[0] != '|';
        if (is_condition_ && is_word && ((joint && joint != token()) || in_.is_before_parenthesis())) unexpected();
        if (is_word) joint = token();
        in_.next();
    }

    void logical_or() {
        int joint = 0;
        logical_and(joint);
        while (token() == or_) {
            take_joint(joint);
            // When the left side is true the jump skips the right one, so that isn't evaluated and
            // the left value stays the result. logical_and() does the same with false.
            int end = emit(opcode::jump_if_true);
            logical_and(joint);
            patch(end);
        }
    }

    void logical_and(int& joint) {
        interval();
        while (token() == and_) {
            take_joint(joint);
            int end = emit(opcode::jump_if_false);
            interval();
            patch(end);
        }
    }

    template <class Operand>
    void binary(Operand operand, std::initializer_list<std::pair<int, opcode>> operators, bool once = false) {
        (this->*operand)();
        // Reading the next operand inside the loop makes operators of one level group from the
        // left: "10 - 4 - 3" subtracts 4 before the 3 is read and gives 3. The operand is the next
        // stronger level, which is what gives "*" its precedence over "+".
        for (;;) {
            auto found =
                std::find_if(operators.begin(), operators.end(), [&](const auto& o) { return o.first == token(); });
            if (found == operators.end()) return;
            in_.next();
            emit(opcode::push);
            (this->*operand)();
            emit(found->second);
            if (once) return;
        }
    }
    // A range has two ends only, so this stops after one; the second ".." of "1..2..3" is left
    // over and refused by the caller.
    void interval() { binary(&compiler::bit_or, {{range, opcode::range}}, true); }
    void bit_or() { binary(&compiler::bit_and, {{'|', opcode::bit_or}}); }
    // This is weaker than comparison, as in C: "a & b == c" reads as "a & (b == c)".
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
        if (is_condition_ && is_word(u"not")) {
            in_.next();
            return turned([this] { postfix(); });
        }
        int sign = token() == '!' || token() == '-' || token() == '+' ? token() : 0;
        if (sign) in_.next();
        postfix();
        if (sign == '!') emit(opcode::invert);
        if (sign == '-') emit(opcode::negate);
        // The sign has been applied by now, so "-2 ^ 2" is the square of -2, which is 4. The right
        // side is a unary() that takes further "^" itself, so "2 ^ 3 ^ 2" is 2 ^ 9.
        while (token() == '^') {
            in_.next();
            emit(opcode::push);
            unary();
            emit(opcode::power);
        }
    }

    void postfix() {
        const tool::wchars first = in_.text();
        primary();
        const bool is_name = place_ >= 0 && program_->code[place_].code == opcode::get_name;
        // The name must be all that the parentheses hold: it begins where the last one opened, and
        // the closing one follows. In "(a and b)" neither name passes, as a is followed by "and"
        // and b isn't the first. A name that is no feature, or has a bound as min-width does,
        // stays the plain name that primary() loaded.
        if (is_condition_ && is_name && token() == ')' && first.begin() == opened_at_) {
            // "(hover)": whether there is any.
            const media_feature asked = media_feature::named(first);
            if (asked.name.empty() || asked.limit != media_feature::bound::none) return;
            load_feature(asked.name);
            load(value(u"none"));
            emit(opcode::not_equal);
        }
        while (token() == '.' || token() == ':' || token() == double_colon) {
            int access = token();
            in_.next();
            if (is_condition_ && access == ':') return feature_test(first);
            if (token() != name) unexpected();
            tool::wchars member = in_.text();
            in_.next();
            // What was read so far becomes the receiver of the call. Any other access turns it
            // into a member, which assign() may still change into a store.
            if (access == '.' && token() == '(') {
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

    // (name: value), as the web writes it; there is no element here whose states could be meant.
    void feature_test(tool::wchars text) {
        const media_feature asked = media_feature::named(text);
        // "(min-width: 600px)" has the feature width with the bound "least", and becomes get_name
        // :width, push, 600px, greater_equal. The plain name that primary() loaded before is
        // simply replaced as the current value.
        load_feature(asked.name);
        if (asked.name.ends_with(u"width") || asked.name.ends_with(u"height") || asked.name.ends_with(u"-size")) {
            additive();
        } else {
            // Values such as "landscape" aren't expressions, so their raw text is taken. What is
            // no number is compared as a lower-case text.
            const tool::wchars wanted = rest_of_feature();
            const value number = read_media_number(wanted);
            load(number.is_defined() ? number : value(tool::ustring(wanted.trim()).to_lower()));
        }
        emit(asked.limit == media_feature::bound::least  ? opcode::greater_equal
             : asked.limit == media_feature::bound::most ? opcode::less_equal
                                                         : opcode::equal);
        if (!asked.name.empty()) return;
        debug_printf(debug_subsystem::css, debug_severity::ignored, "unknown media feature '%S' at (%s(%d))\n", text,
                     program_->source, in_.line());
        // The value had to be read and compared all the same, to get past its tokens and to give
        // the push of load_feature() its operator. The answer is then false whatever came out, and
        // the flag tells turned() not to make it true.
        knows_all_ = false;
        load(false);
    }

    void load_feature(std::u16string_view feature) {
        // The colon keeps a feature apart from a plain name of the same spelling: "width" and
        // ":width" are two entries.
        emit(opcode::get_name, intern(u":" + tool::ustring(feature)));
        emit(opcode::push);
    }

    tool::wchars rest_of_feature() {
        const char16_t* start = in_.text().begin();
        // Runs over the tokens up to the parenthesis that closes the test, and leaves that one for
        // close_parentheses(). Inner pairs are counted, so "calc(1 + 1)" is taken whole. The
        // result is a piece of the source, with any spaces before the end.
        for (int depth = 0; token() != end && (depth || token() != ')'); in_.next())
            depth += (token() == '(') - (token() == ')');
        return {start, size_t(in_.text().begin() - start)};
    }

    // Nobody knows either whether an unknown feature isn't there.
    template <class Operand>
    void turned(Operand&& operand) {
        // The flag starts afresh, so that an unknown feature earlier in the text doesn't spoil
        // this answer. In "(foo: 1), not print" the "not" still counts.
        const bool knew_all = std::exchange(knows_all_, true);
        operand();
        emit(opcode::invert);
        if (!knows_all_) load(false);
        // An unknown feature in here also counts for a "not" further out, so "not (not (foo: 1))"
        // is false as well.
        knows_all_ &= knew_all;
    }

    bool is_word(std::u16string_view word) const { return token() == name && in_.text().equals_ignore_case(word); }

    // What stands between commas. "only" says nothing; "not" turns the answer of all that follows.
    void media_query() {
        const bool is_turned = is_word(u"not");
        const bool is_only = is_word(u"only");
        if (is_turned || is_only) in_.next();
        if (is_only && token() != name) required("a medium");
        // Before a parenthesis "not" covers only what stands in it, and "not (a) and (b)" is
        // refused because nobody takes the "and". Before a medium it covers all up to the comma:
        // "not screen and (hover)" turns both together.
        if (is_turned && token() == '(') {
            turned([this] { postfix(); });
        } else if (is_turned)
            turned([this] { ternary(); });
        else
            ternary();
    }

    void primary() {
        switch (token()) {
            case '(':
                in_.next();
                // Remembered for postfix(), which compares addresses in the source. It must be set
                // after next(), when the first token inside is current.
                opened_at_ = in_.text().begin();
                statements();
                close_parentheses();
                return;
            case number:
            case length:
            case duration:
            case string: load(in_.literal()); break;
            case true_:
            case false_: load(token() == true_); break;
            case null: load({}); break;
            case cancel: load(value::make_null(value::cancel)); break;
            case self: emit(opcode::self); break;
            case constant: {
                // Without a bag every @name is unknown. A value that is found goes into the
                // program, so later changes of the constant don't reach it.
                value found = constants_ ? constants_->get_constant(tool::utf8::from_wchars(in_.text())) : value();
                if (found.is_undefined()) throw css_script_error{tool::format("unknown variable '%S'", in_.text())};
                load(found);
                break;
            }
            case function: function_literal(); return;
            case return_:
                in_.next();
                if (token() == ',' || token() == ';' || token() == end)
                    load({});
                else
                    statement();
                // The program or function ends here even in the middle of an expression, as in "a
                // ? return 1".
                emit(opcode::finish);
                return;
            case name: {
                tool::wchars text = in_.text();
                if (in_.is_call()) {
                    if (text == u"url") return address();
                    if (text[0] == '$') return text_template();
                    in_.next();
                    if (text == u"calc") return primary();  // only parentheses
                    // A plain call has no receiver. A null takes its place, so call() finds one
                    // value on the stack in either case and starts counting at 1.
                    load(value::make_null());
                    emit(opcode::push);
                    return call(text);
                }
                int depth, index;
                // "calc(infinity * 1px)" makes corners as round as they can be.
                if (text == u"infinity")
                    load(std::numeric_limits<double>::infinity());
                else if (find_local(text, depth, index))
                    emit_access(opcode::get_local, depth, index);
                else
                    emit_access(opcode::get_name, intern(text));
                break;
            }
            default: unexpected();
        }
        in_.next();
    }

    void address() {
        // The address is taken unread, because the lexer would see the "//" in it as the start of
        // a comment.
        value text = css_script_lexer::unescape(in_.take_raw_arguments().trim());
        load(value::make_utf8(tool::url::escape(text.get_chars()), value::url));
    }

    // $name(text with <expressions>): the joined text is the function's argument.
    void text_template() {
        // The name must be interned first, since taking the arguments moves the lexer past it.
        // "$f(a<1 + 1>b)" then loads "a", adds the result of 1 + 1, adds "b", and calls with 2:
        // the null receiver and the joined text.
        int callee = intern(in_.text());
        tool::wchars rest = in_.take_raw_arguments();
        auto load_text = [&] { load(css_script_lexer::unescape(rest.chop('<'))); };
        load(value::make_null());
        emit(opcode::push);
        load_text();
        while (!rest.is_empty()) {
            emit(opcode::push);
            expression(rest.chop('>'));
            emit(opcode::add);
            emit(opcode::push);
            load_text();
            emit(opcode::add);
        }
        emit(opcode::push);
        emit(opcode::call, callee, 2);
    }

    // A text within the text.
    void expression(tool::wchars text) {
        // The lexer is exchanged for one over the inner text and comes back at the end of the
        // scope. Only sums and what binds stronger may stand here unless in parentheses, and
        // nothing may be left over.
        tool::auto_state inside(in_, css_script_lexer(text, in_.line()));
        additive();
        if (token() != end) unexpected();
    }

    // From the opening parenthesis; the receiver lies on the stack.
    void call(tool::wchars text) {
        // What the surroundings say, as "safe-area-inset-top", is nothing that a desktop has.
        int callee = intern(text == u"env" ? tool::wchars(u"var") : text), count = 1;
        bool takes_name = text == u"length" || text == u"var" || text == u"color" || text == u"env";
        in_.next();
        while (token() != ')') {
            // These functions want the name itself, not what it stands for, so it is loaded as a
            // text. In "var(--gap, 5px)" that is "gap" without its dashes; the 5px is read as an
            // expression.
            if (count == 1 && takes_name) {
                if (token() != name) unexpected();
                load(value(in_.text().starts_with(u"--") ? in_.text().skip(2) : in_.text()));
                in_.next();
            } else {
                additive();
            }
            emit(opcode::push);
            // The receiver is counted too, so var(--gap) is a call with 2 and var(--gap, 5px) one
            // with 3.
            ++count;
            if (token() == ',')
                in_.next();
            else if (token() != ')')
                unexpected();
        }
        in_.next();
        emit(opcode::call, callee, count);
    }

    void function_literal() {
        in_.next();
        names parameters;
        for (; token() == name; token() == ',' ? in_.next() : void()) {
            parameters.push(tool::ustring(in_.text()));
            in_.next();
        }
        close_parentheses();
        // The body lies in the middle of the surrounding code, which has to jump over it. "@(a) a
        // + 1" becomes jump, enter, the body, finish, closure; the closure names the place of the
        // enter.
        int over = emit(opcode::jump);
        int entry = emit(opcode::enter);
        locals_.push(parameters);
        statement();
        emit(opcode::finish);
        // Parameters come first, then the locals that the body added. Those are known only now,
        // and leaving the set makes the outer names current again.
        program_->code[entry].b = locals_.pop().size();
        patch(over);
        emit(opcode::closure, entry);
    }

    // Keeps texts from nesting without end.
    struct nesting {
        explicit nesting(compiler& c) : depth(c.depth_) {
            constexpr int deepest = 64;
            // A pair of parentheses passes through statement() and unary() and so counts twice: in
            // a calc() 31 pairs around a number reach 64 and pass, 32 are refused. When this
            // throws, the destructor doesn't run and the count stays too high, which is no matter
            // as the compiler goes with it.
            if (++depth > deepest) throw css_script_error{"nested too deeply"};
        }
        ~nesting() { --depth; }
        int& depth;
    };

    css_script_lexer in_;
    // May be null. It isn't owned and is only asked while the text is read.
    const style_bag* constants_;
    tool::handle<tool::eval::program> program_;
    tool::array<names> locals_;  // of the functions around the place that is read
    bool is_condition_ = false;
    const char16_t* opened_at_ = nullptr;  // behind the last parenthesis
    bool knows_all_ = true;                // the media features so far
    int place_ = -1;                       // the last instruction, when it loads something that can be stored into
    int depth_ = 0;
};

}  // namespace

tool::handle<const tool::eval::program> compile_calc(tool::wchars text, const style_bag* constants,
                                                     const tool::string& source, int line) {
    try {
        return compiler(text, constants, source, line).compile(false);
    } catch (const css_script_error& e) {
        debug_printf(debug_subsystem::css_script, debug_severity::rejected, "%s at (%s(%d)\n", e.message, source, line);
        return nullptr;
    }
}

bool names_no_element(const tool::eval::program& program, bool may_name_variables) {
    // A single other name makes it false, be it another function or a plain one; a program without
    // names passes.
    return std::all_of(program.names.begin(), program.names.end(), [=](const auto& n) {
        // The name of a variable is a constant; only the call is one of these.
        return (may_name_variables && n.function == tool::eval::built_in::var) ||
               n.function == tool::eval::built_in::min || n.function == tool::eval::built_in::max;
    });
}

value needed_variable(const tool::eval::program& program, int instruction) {
    using tool::eval::opcode;
    // Its name is loaded and pushed right before the call, as the only argument.
    constexpr int receiver_and_name = 2;
    const auto& call = program.code[instruction];
    // A call with a second argument has something to fall back on, so it can do without the
    // variable. For var(--lines) the three instructions are constant "lines", push, call with 2,
    // which puts the name two before the call.
    if (instruction < 2 || call.code != opcode::call || call.b != receiver_and_name) return {};
    const auto& load = program.code[instruction - 2];
    if (program.names[call.a].function != tool::eval::built_in::var || load.code != opcode::constant) return {};
    const value& name = program.constants[load.a];
    return name.get_chars().starts_with(u"safe-area-inset-") ? value() : name;  // a desktop has no notches
}

value constant_value(const tool::eval::program& program) {
    // Lengths rule a program out, as do texts. In calc(360deg / 5) the constants are an angle and
    // a number, so it runs at once and gives 72deg.
    const bool has_others = std::any_of(program.constants.begin(), program.constants.end(), [](const value& v) {
        return !v.is_number() && !v.is(value::kind::angle) && !v.is(value::kind::duration);
    });
    if (has_others || !names_no_element(program, false)) return {};
    try {
        // An empty environment will do, since only min and max have passed as names.
        tool::eval::environment nowhere;
        return tool::eval::run(program, nowhere);
    } catch (const tool::eval::error&) {
        return {};
    }
}

tool::handle<const tool::eval::program> compile_condition(tool::wchars text, const style_bag* constants,
                                                          const tool::string& source, int line) {
    try {
        return compiler(text, constants, source, line).compile(true);
    } catch (const css_script_error&) {
    }
    // Of several, those that make no sense cost no other.
    tool::ustring sound;
    int depth = 0, count = 0, parts = 0;
    // Goes one step past the last character, so that the end closes the last part as a comma
    // would; it is tested first and never read. Commas in parentheses, as in rgb(1, 2, 3), split
    // nothing.
    for (const char16_t *start = text.begin(), *at = start; at <= text.end(); ++at) {
        const bool is_end = at == text.end() || (*at == ',' && !depth);
        if (!is_end) {
            depth += (*at == '(') - (*at == ')');
            continue;
        }
        const tool::wchars one(start, size_t(at - start));
        start = at + 1;
        // Without a comma outside of parentheses the only part is the text that has just failed.
        // Stopping here is what ends the recursion.
        if (one.length() == text.length()) return nullptr;
        ++parts;
        if (!compile_condition(one, constants, source, line)) continue;
        // Of "screen, (a and b or c), print" the first and last are kept, 2 of 3 parts, and
        // compiled together. If all parts passed alone, joining them would give the same failing
        // list again and never end, so the result is null then.
        if (count++) sound += u", ";
        sound += one;
    }
    // Some only make sense one by one.
    return count && count < parts ? compile_condition(sound, constants, source, line) : nullptr;
}

}  // namespace html
