/*
 * Runs a compiled program on a small stack machine. An instruction leaves its value in result_;
 * push saves it on stack_, and a binary operator pops its left side and takes the right one from
 * result_, so 1 + 2 runs as constant, push, constant, add. interpret() carries out the program and
 * calls itself, through call() and for_each(), for each closure that runs. Frames hold the
 * variables and closures hold on to the frame they were made in. Any failure on the way ends the
 * whole run as an error with its line.
 */
#include "css/expression_vm.h"

#include "css/expression_operators.h"
#include "style/length.h"

namespace tool::eval {

namespace {

// Each nested call of a closure is also a nested interpret() on the native stack, so this bound
// keeps endless recursion from exhausting that.
constexpr int max_frames = 256;
// Some hundredths of a second. A page from elsewhere may loop over all the integers there are.
constexpr int max_steps = 1'000'000;

struct frame;

struct closure final : resource_x<closure> {
    int entry = 0;
    handle<frame> outer;  // where it was made; its variables stay reachable
};

// Arguments take the first slots of locals, and the other variables follow.
struct frame final : resource {
    handle<const closure> function;  // none for the program itself
    array<value> locals;
};

// What self gives; the environment answers for it.
struct self_object final : resource_x<self_object> {};

class machine {
public:
    machine(const program& p, environment& e) : program_(p), environment_(e), operators_(e) {}
    // Frame and closure would then keep each other alive for good; clearing the variables breaks
    // the circle. frames_ can still hold entries here, since a failure leaves interpret() without
    // calling leave().
    ~machine() {
        // A closure may lie in a variable of the very frame that it holds.
        for (const handle<frame>& f : frames_) f->locals.clear();
        for (const handle<frame>& f : captured_) f->locals.clear();
    }

    value run() {
        try {
            stack_.reserve(16);
            interpret(0, nullptr, {});
        } catch (const failure& f) {
            // line_ still belongs to the instruction that failed, even deep inside a closure,
            // because nothing restores it on the way out.
            throw error(f.message, program_.source, line_ + 1);
        }
        return result_;
    }

private:
    value pop() {
        if (stack_.is_empty()) fail("missing operand");
        return stack_.pop();
    }

    // ---- Functions

    void enter(const closure* function, slice<value> arguments, int local_count) {
        if (frames_.size() >= max_frames) fail("too many nested calls");
        handle<frame> fresh = new frame;
        fresh->function = function;
        fresh->locals = array<value>(arguments);
        // With local_count 3 and one argument, slot 0 holds the argument and slots 1 and 2 are
        // undefined. Surplus arguments keep their slots, so five of them make five slots.
        fresh->locals.resize(std::max(local_count, int(arguments.size())));
        frames_.push(std::move(fresh));
    }
    void leave() {
        handle<frame> left = frames_.pop();
        // The local handle counts as one; more means that something else, such as a closure, still
        // refers to the frame. It is then remembered for the destructor to clear.
        if (left->ref_count() > 1) captured_.push(left);
    }

    // Depth 0 is the running function, 1 the frame in which that function was made, and so on
    // outwards. The chain follows where closures were made, not who called them.
    array<value>& locals(int depth) {
        frame* f = frames_.is_empty() ? nullptr : frames_.back().get();
        for (; f && depth; --depth) f = f->function ? f->function->outer.get() : nullptr;
        if (!f) fail("missing variable");
        return f->locals;
    }

    value make_closure(int entry) const {
        handle<closure> made = new closure;
        made->entry = entry;
        // The frame is shared, not copied, so the closure sees later changes to its variables. It
        // has no outer frame when the program runs without one.
        if (!frames_.is_empty()) made->outer = frames_.back();
        return value::make_object(made.get());
    }

    // The receiver and the arguments lie on the stack. Null is the receiver of a plain call, as in width().
    void call(const program::name& name, int count) {
        // count includes the receiver: for f(a, b) it is 3, the receiver lies at size - 3 and two
        // arguments follow it.
        int first = stack_.size() - count;
        if (count < 1 || first < 0) fail("wrong number of arguments");
        value receiver = stack_[first], result = value::make_null();
        slice<value> arguments(stack_.data() + first + 1, size_t(count - 1));
        if (handle<const closure> function = as<closure>(receiver.get_resource())) {
            // The arguments are copied because the slice points into stack_, whose storage may
            // move when the closure pushes operands.
            interpret(function->entry, function.get(), array<value>(arguments));
            result = result_;
        } else if (receiver.is_string()) {
            if (!call_text_function(name.text, receiver.get_chars(), arguments, result)) unknown_function(name);
        } else if (receiver.is(value::kind::null) || is_self(receiver)) {
            // Built-in functions go before those of the environment. Between them, clamp(least,
            // value, most) is reordered for limit: clamp(0, 15, 10) becomes limit(15, 0, 10) and
            // gives 10. With another number of arguments, clamp is left to the environment.
            if (name.function != built_in::none)
                result = operators_.call(name.function, arguments);
            else if (name.text == u"clamp" && arguments.size() == 3)
                result = operators_.call(built_in::limit, array<value>{arguments[1], arguments[0], arguments[2]});
            else if (!environment_.call(name.text, arguments, result))
                unknown_function(name);
        }
        stack_.resize(first);
        result_ = result;
    }
    [[noreturn]] static void unknown_function(const program::name& name) { fail("function '%S' not found", name.text); }

    void for_each(const value& collection) {
        // Held in a handle of its own, because each round overwrites result_, where the function
        // came from.
        handle<const closure> body = as<closure>(result_.get_resource());
        if (!body) fail("is not a function");
        auto visit = [&](const value& item) {
            interpret(body->entry, body.get(), {&item, 1});
            return !result_.is_null(value::cancel);
        };
        if (collection.is(value::kind::range)) {
            // The 64-bit counter can step past the largest int, so a range that ends there ends
            // too.
            for (int64_t i = collection.range_first(); i <= collection.range_last() && visit(int(i)); ++i) {
            }
        } else if (collection.is_string()) {
            // A character reaches the body as its integer code: "A" is passed as 65.
            for (char16_t c : collection.get_chars()) {
                if (!visit(int(c))) break;
            }
        } else if (collection.is_array()) {
            collection.for_each([&](const value&, const value& item) { return visit(item); });
            result_ = true;
        } else {
            fail("left side is not enumerable");
        }
    }

    // ---- Members

    static bool is_self(const value& v) { return as<self_object>(v.get_resource()); }
    value self() const {
        // One object serves all machines, since it carries no data and only marks a value as self.
        static const handle<self_object> object = new self_object;
        return environment_.has_element() ? value::make_object(object.get()) : value::make_null();
    }

    // Only attributes and states of self, and the length of a text, can be read. A plain property
    // has no branch here and ends in the failure at the bottom.
    value member(opcode op, const value& of, const ustring& name) const {
        bool is_attribute = op == opcode::get_attribute, is_state = op == opcode::get_state;
        if (of.is_undefined() || of.is(value::kind::null)) access_on_null(is_attribute, is_state, name);
        if (is_attribute && of.is_string() && name == u"length") return int(of.get_chars().length());
        value found;
        if (is_self(of)) {
            if (is_attribute && environment_.get_attribute(name, found)) return found;
            if (is_state && environment_.get_state(name, found)) return found;
        }
        fail(is_state ? "state flag '%S' not found" : "attribute '%S' not found", name);
    }

    // An expression only looks at its element.
    [[noreturn]] void set_member(opcode op, const value& of, const ustring& name) const {
        bool is_state = op == opcode::set_state;
        if (of.is_undefined() || of.is(value::kind::null)) access_on_null(op == opcode::set_attribute, is_state, name);
        fail(is_state ? "state flag '%S' not found or is read only" : "attribute '%S' not found or is read only", name);
    }

    [[noreturn]] static void access_on_null(bool is_attribute, bool is_state, const ustring& name) {
        fail("attempt to get/set %s '%S' on null", is_attribute ? "attribute" : is_state ? "state" : "property", name);
    }

    // ---- The loop

    // From the given instruction up to the end of its function or program.
    void interpret(int at, const closure* function, slice<value> arguments) {
        // Both are remembered so that the end of this run can remove its own frame and leftover
        // operands, without touching those of the caller.
        int depth = frames_.size(), height = stack_.size();
        while (at >= 0 && at < program_.code.size()) {
            // The index moves on before the instruction runs, so a jump simply overwrites it with
            // its target.
            const program::instruction& i = program_.code[at++];
            line_ = i.line;
            // Counted over the whole run, closures included, so nested loops share one allowance.
            if (++steps_ > max_steps) fail("runs too long");
            auto name = [&]() -> const ustring& { return program_.names.at(i.a).text; };
            switch (i.code) {
                // A function gets a frame even without variables, because locals() finds the outer
                // ones through it.
                case opcode::enter:
                    // A program without variables needs no frame.
                    if (function || i.b) enter(function, arguments, i.b);
                    break;
                case opcode::finish: at = program_.code.size(); break;

                case opcode::push: stack_.push(result_); break;
                case opcode::constant: result_ = program_.constants.at(i.a); break;
                case opcode::self: result_ = self(); break;
                case opcode::closure: result_ = make_closure(i.a); break;
                case opcode::range: result_ = value::make_range(pop().get_int(), result_.get_int()); break;

                case opcode::add:
                case opcode::subtract:
                case opcode::multiply:
                case opcode::divide:
                case opcode::remainder:
                case opcode::power: result_ = operators_.arithmetic(i.code, pop(), result_); break;
                case opcode::negate: result_ = operators_.negated(result_); break;
                case opcode::invert: result_ = is_empty(result_); break;
                case opcode::bit_or: result_ = pop().get_int() | result_.get_int(); break;
                case opcode::bit_and: result_ = pop().get_int() & result_.get_int(); break;

                case opcode::less:
                case opcode::less_equal:
                case opcode::greater:
                case opcode::greater_equal:
                case opcode::equal:
                case opcode::not_equal: result_ = operators_.compared(i.code, pop(), result_); break;
                case opcode::like: result_ = pop().to_string().like(result_.to_string().c_str()); break;

                case opcode::get_name: {
                    value found;
                    // An unknown name is undefined rather than a failure. A comparison with it is
                    // undefined as well, and jump_if_false takes that for false.
                    result_ = environment_.get_name(name(), found) ? found : value();
                    break;
                }
                case opcode::get_attribute:
                case opcode::get_state:
                case opcode::get_property: result_ = member(i.code, result_, name()); break;
                case opcode::set_attribute:
                case opcode::set_state:
                // Needs no break: set_member never returns.
                case opcode::set_property: set_member(i.code, pop(), name());
                case opcode::get_local: result_ = locals(i.a).at(i.b); break;
                case opcode::set_local: {
                    array<value>& all = locals(i.a);
                    if (i.b >= all.size()) all.resize(i.b + 1);
                    all[i.b] = result_;
                    break;
                }

                case opcode::jump_if_false:
                    // The jump tests result_ but leaves it in place, so the value that decided is
                    // still there at the target.
                    if (!is_true(result_)) at = i.a;
                    break;
                case opcode::jump_if_true:
                    if (is_true(result_)) at = i.a;
                    break;
                case opcode::jump: at = i.a; break;

                case opcode::call: call(program_.names.at(i.a), i.b); break;
                case opcode::for_each: for_each(pop()); break;
            }
        }
        while (frames_.size() > depth) leave();
        stack_.resize(std::min(height, stack_.size()));  // a return may have left operands behind
    }

    const program& program_;
    environment& environment_;
    operators operators_;
    value result_;  // of the last instruction
    array<value> stack_;
    array<handle<frame>> frames_;    // of the functions that are running
    array<handle<frame>> captured_;  // of those that are not, but left closures behind
    int line_ = 0;
    int steps_ = 0;
};

}  // namespace

// The source is not compared, so programs from different places can be equal.
bool program::equals(const expression& other) const {
    const program* p = as<program>(&other);
    return p && (p == this || (p->code == code && p->constants == constants && p->names == names));
}

// Looks only at constants in the program; a percentage that a variable brings in at run time is
// not seen.
bool program::has_percentage() const {
    return std::any_of(constants.begin(), constants.end(), [](const value& v) {
        return v.is(value::kind::length) && v.units() == uint32_t(html::length_unit::percent);
    });
}

uint32_t program::hash() const {
    uint32_t h = uint32_t(code.size());
    // Names are left out of the hash, so programs that differ only in them collide, and equals()
    // has to tell them apart.
    for (const instruction& i : code) h = hash_combine(h, uint32_t(i.code) ^ uint32_t(i.a) << 8 ^ uint32_t(i.b) << 20);
    for (const value& v : constants) h = hash_combine(h, v.hash());
    return h;
}

value run(const program& p, environment& e) { return machine(p, e).run(); }

}  // namespace tool::eval
