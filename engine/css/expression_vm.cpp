#include "css/expression_vm.h"

#include "foundation/text_convert.h"
#include "foundation/text_format.h"
#include "foundation/url.h"
#include "style/color_value.h"
#include "style/length.h"

#include <cmath>

namespace tool::eval {

namespace {

constexpr int max_frames = 256;
constexpr uint32_t ppx = 23;  // the unit of physical pixels

struct closure;

struct frame final : resource {
    handle<const closure> function;
    array<value> locals;
    int return_to = 0;
};

struct closure final : resource_x<closure> {
    int entry = 0;
    handle<frame> outer;
};

bool is_float(const value& v) { return v.is(value::kind::real); }
bool is_integer(const value& v) { return v.is(value::kind::integer) || v.is(value::kind::boolean) || v.is(value::kind::int64); }
bool is_length(const value& v) { return v.is(value::kind::length) || v.is_function_call(u"length"); }

// Of jumps; every text is true, even an empty one.
bool is_true(const value& v) {
    if (v.is_undefined() || v.is(value::kind::null)) return false;
    if (v.is(value::kind::boolean)) return v.get_bool();
    return is_float(v) || is_integer(v) ? v.get_double() != 0 : true;
}

class machine {
public:
    machine(const program& p, environment& e) : program_(p), environment_(e) {}
    ~machine() {
        for (const handle<frame>& f : frames_) f->locals.clear();  // a closure may lie in its own frame
    }

    value run() {
        interpret(0);
        return result_;
    }

private:
    [[noreturn]] void fail(const string& message) const {
        throw error(message, program_.source, line_ + 1);
    }
    [[noreturn]] void fail(const char* format, const ustring& name) const { fail(tool::format(format, name)); }

    value pop() {
        if (stack_.is_empty()) fail("is not a number");
        return stack_.pop();
    }

    double pixels(const value& v) const {
        if (!is_length(v)) return v.is_number() ? v.get_double() : 0;
        double n = 0;
        if (!environment_.to_pixels(v, n)) fail("bad length unit value");
        return n;
    }

    value arithmetic(opcode op, const value& a, const value& b) const {
        if (op == opcode::add && (a.is_string() || b.is_string())) return value(a.to_string() + b.to_string());
        if (is_length(a) || is_length(b)) {
            double x = pixels(a), y = op == opcode::divide || op == opcode::remainder ? b.get_double() : pixels(b);
            if ((op == opcode::divide || op == opcode::remainder) && y == 0) return {};
            double n = op == opcode::add        ? x + y
                       : op == opcode::subtract ? x - y
                       : op == opcode::multiply ? x * y
                       : op == opcode::divide   ? x / y
                       : op == opcode::power    ? std::pow(x, y)
                                                : std::fmod(std::trunc(x), y);
            return value::make_length(ppx, n);
        }
        if (is_float(a) || is_float(b)) {
            double x = a.get_double(), y = b.get_double();
            switch (op) {
            case opcode::add: return x + y;
            case opcode::subtract: return x - y;
            case opcode::multiply: return x * y;
            case opcode::divide: return y == 0 ? value() : value(x / y);
            case opcode::remainder: return y == 0 ? value() : value(std::fmod(x, y));
            default: return std::pow(x, y);
            }
        }
        if (!is_integer(a) && !is_integer(b)) {
            if (op == opcode::add) return value(a.to_string() + b.to_string());
            fail("is not a number");
        }
        // In 64 bits nothing traps; the result wraps.
        int64_t x = a.get_int(), y = b.get_int();
        switch (op) {
        case opcode::add: return int(x + y);
        case opcode::subtract: return int(x - y);
        case opcode::multiply: return int(x * y);
        case opcode::divide: return y == 0 ? value() : value(int(x / y));
        case opcode::remainder: return y == 0 ? value() : value(int(x % y));
        default: return html::mul_div(int64_t(std::pow(double(x), double(y))), 1, 1);
        }
    }

    value negated(const value& v) const {
        if (is_float(v)) return -v.get_double();
        if (is_integer(v)) return int(-int64_t(v.get_int()));
        return is_length(v) ? value::make_length(ppx, -pixels(v)) : value();
    }

    // −1, 0 or 1; lengths are compared in pixels.
    int order(const value& a, const value& b) const {
        if (a.is_string() && b.is_string()) return a.get_chars().view().compare(b.get_chars().view());
        auto number = [&](const value& v) { return is_length(v) ? pixels(v) : v.get_double(); };
        double x = number(a), y = number(b);
        return x < y ? -1 : x > y;
    }

    value compared(opcode op, const value& a, const value& b) const {
        if (a.is_undefined() || b.is_undefined()) return {};
        bool ordered = a.is_number() || b.is_number() || is_length(a) || is_length(b) || a.is_string() || b.is_string();
        if (!ordered && (op == opcode::equal || op == opcode::not_equal)) return a.equals(b) == (op == opcode::equal);
        int n = order(a, b);
        switch (op) {
        case opcode::less: return n < 0;
        case opcode::less_equal: return n <= 0;
        case opcode::greater: return n > 0;
        case opcode::greater_equal: return n >= 0;
        case opcode::equal: return n == 0;
        default: return n != 0;
        }
    }

    value call_built_in(built_in function, slice<value> arguments) {
        auto argument = [&](size_t i) { return i < arguments.size() ? arguments[i] : value(); };
        auto channel = [&](size_t i) { return std::clamp(argument(i).get_int(), 0, 255); };
        switch (function) {
        case built_in::length:
        case built_in::var:
        case built_in::color: {
            if (arguments.is_empty()) fail("wrong number of arguments");
            value found;
            if (environment_.get_variable(argument(0).get_string(), found)) return found;
            return arguments.size() > 1 ? argument(1) : value::make_null();
        }
        case built_in::int_: return is_length(argument(0)) ? value(pixels(argument(0))) : value(argument(0).get_int());
        case built_in::float_: return argument(0).get_double();
        case built_in::pixels: return pixels(argument(0));
        case built_in::min:
        case built_in::max: {
            value best = argument(0);
            for (const value& v : arguments) {
                int n = order(v, best);
                if (function == built_in::min ? n < 0 : n > 0) best = v;
            }
            return best;
        }
        case built_in::limit: {
            if (arguments.size() < 2 || arguments.size() > 3) fail("wrong number of arguments");
            value v = argument(0);
            if (arguments.size() == 3 && order(argument(2), v) < 0) v = argument(2);
            return order(v, argument(1)) < 0 ? argument(1) : v;
        }
        case built_in::rgb:
        case built_in::rgba: {
            bool has_alpha = function == built_in::rgba;
            if (arguments.size() != size_t(3 + has_alpha)) fail("wrong number of arguments");
            int alpha = has_alpha ? int(std::lround(std::clamp(argument(3).get_double(), 0.0, 1.0) * 255)) : 255;
            return html::color_v(gool::color(channel(0), channel(1), channel(2), alpha)).to_value();
        }
        case built_in::none: break;
        }
        return {};
    }

    bool call_method(const ustring& name, const value& text, slice<value> arguments, value& out) const {
        wchars chars = text.get_chars();
        if (name == u"toUpper" || name == u"toLower") {
            array<char16_t> changed(chars);
            for (char16_t& c : changed) c = char16_t(name == u"toUpper" ? uchar::to_upper(c) : uchar::to_lower(c));
            out = value(wchars(changed.to_slice()));
        } else if (name == u"substr") {
            int start = arguments.size() > 0 ? arguments[0].get_int() : 0;
            out = value(chars.sub(start, arguments.size() > 1 ? arguments[1].get_int() : -1));
        } else if (name == u"toUrl") {
            out = value::make_utf8(url::escape(chars), value::url);
        } else {
            return false;
        }
        return true;
    }

    // The native functions; a closure is entered by the loop.
    void call(const program::name& name, int count) {
        int first = stack_.size() - count;
        if (count < 1 || first < 0) fail("wrong number of arguments");
        value receiver = stack_[first];
        array<value> arguments(slice<value>(stack_.data() + first + 1, size_t(count - 1)));
        stack_.resize(first);
        result_ = value::make_null();
        if (receiver.is_string()) {
            if (!call_method(name.text, receiver, arguments, result_)) fail("function '%S' not found", name.text);
        } else if (name.function != built_in::none) {
            result_ = call_built_in(name.function, arguments);
        } else if (!environment_.call(name.text, arguments, result_)) {
            fail("function '%S' not found", name.text);
        }
    }

    array<value>& locals(int depth) {
        frame* f = frames_.is_empty() ? nullptr : frames_.back().get();
        for (; f && depth; --depth) f = f->function ? f->function->outer.get() : nullptr;
        if (!f) fail("is not a function");
        return f->locals;
    }

    void enter(handle<const closure> function, int return_to, slice<value> arguments, int local_count) {
        if (frames_.size() >= max_frames) fail("is not a function");
        handle<frame> fresh = new frame;
        fresh->function = std::move(function);
        fresh->return_to = return_to;
        fresh->locals = array<value>(arguments);
        fresh->locals.resize(std::max(local_count, int(arguments.size())));
        frames_.push(fresh);
    }

    value call_closure(const value& function, const value& argument) {
        const closure* c = as<closure>(function.get_resource());
        if (!c) fail("is not a function");
        pending_function_ = c;
        pending_arguments_ = {argument};
        int depth = frames_.size();
        interpret(c->entry);
        while (frames_.size() > depth) frames_.pop();
        return result_;
    }

    void for_each(const value& collection) {
        value body = result_;
        auto visit = [&](const value& item) { return !call_closure(body, item).is_null(value::cancel); };
        if (collection.is(value::kind::range)) {
            for (int64_t i = collection.range_first(); i <= collection.range_last() && visit(int(i)); ++i) {}
        } else if (collection.is_string()) {
            for (char16_t c : ustring(collection.get_chars())) {
                if (!visit(int(c))) break;
            }
        } else if (collection.is_array()) {
            for (const value& item : array<value>(collection.items())) {
                if (!visit(item)) break;
            }
            result_ = true;
        } else {
            fail("left side is not enumerable");
        }
    }

    void interpret(int at) {
        while (at < program_.code.size()) {
            const program::instruction& i = program_.code[at++];
            line_ = i.line;
            auto name = [&]() -> const ustring& { return program_.names.at(i.a).text; };
            switch (i.code) {
            case opcode::push: stack_.push(result_); break;
            case opcode::add: case opcode::subtract: case opcode::multiply: case opcode::divide: case opcode::remainder:
            case opcode::power: result_ = arithmetic(i.code, pop(), result_); break;
            case opcode::negate: result_ = negated(result_); break;
            case opcode::invert: result_ = result_.is_string() ? result_.get_chars().is_empty() : !is_true(result_); break;
            case opcode::constant: result_ = program_.constants.at(i.a); break;
            case opcode::self: result_ = value::make_null(); break;
            case opcode::get_name:
                if (!environment_.get_name(name(), result_ = value())) result_ = value();
                break;
            case opcode::get_attribute:
                if (result_.is_string() && name() == u"length")
                    result_ = int(result_.get_chars().length());
                else if (!environment_.get_attribute(name(), result_ = value()))
                    fail("attribute '%S' not found", name());
                break;
            case opcode::get_state:
                if (!environment_.get_state(name(), result_ = value())) fail("state flag '%S' not found", name());
                break;
            case opcode::get_property: fail("attribute '%S' not found", name());
            case opcode::set_attribute: case opcode::set_property: fail("attribute '%S' not found or is read only", name());
            case opcode::set_state: fail("state flag '%S' not found or is read only", name());
            case opcode::get_local: result_ = locals(i.a).at(i.b); break;
            case opcode::set_local: {
                array<value>& all = locals(i.a);
                if (i.b >= all.size()) all.resize(i.b + 1);
                all[i.b] = result_;
                break;
            }
            case opcode::call: {
                const closure* function = as<closure>(stack_.at(stack_.size() - i.b).get_resource());
                if (!function) {
                    call(program_.names.at(i.a), i.b);
                    break;
                }
                int first = stack_.size() - i.b;
                pending_function_ = function;
                pending_arguments_ = array<value>(slice<value>(stack_.data() + first + 1, size_t(i.b - 1)));
                stack_.resize(first);
                interpret(function->entry);
                frames_.pop();
                break;
            }
            case opcode::finish: return;
            case opcode::for_each: for_each(pop()); break;
            case opcode::jump_if_false:
                if (!is_true(result_)) at = i.a;
                break;
            case opcode::jump_if_true:
                if (is_true(result_)) at = i.a;
                break;
            case opcode::jump: at = i.a; break;
            case opcode::less: case opcode::less_equal: case opcode::greater: case opcode::greater_equal:
            case opcode::equal: case opcode::not_equal: result_ = compared(i.code, pop(), result_); break;
            case opcode::like: {
                ustring pattern = result_.to_string();
                result_ = pop().to_string().like(pattern.c_str());
                break;
            }
            case opcode::bit_or: result_ = pop().get_int() | result_.get_int(); break;
            case opcode::bit_and: result_ = pop().get_int() & result_.get_int(); break;
            case opcode::range: {
                int first = pop().get_int();
                result_ = value::make_range(first, result_.get_int());
                break;
            }
            case opcode::enter: enter(std::exchange(pending_function_, nullptr), at, std::exchange(pending_arguments_, {}), i.b); break;
            case opcode::closure: {
                handle<closure> made = new closure;
                made->entry = i.a;
                if (!frames_.is_empty()) made->outer = frames_.back();
                result_ = value::make_object(made.get());
                break;
            }
            }
        }
    }

    const program& program_;
    environment& environment_;
    array<value> stack_;
    value result_;
    array<handle<frame>> frames_;
    handle<const closure> pending_function_;  // between a call and the prologue of the function
    array<value> pending_arguments_;
    int line_ = 0;
};

}  // namespace

bool program::equals(const expression& other) const {
    const program* p = as<program>(&other);
    return p && (p == this || (p->code == code && p->constants == constants && p->names == names));
}

uint32_t program::hash() const {
    uint32_t h = uint32_t(code.size());
    for (const instruction& i : code) h = hash_combine(h, uint32_t(i.code) ^ uint32_t(i.a) << 8 ^ uint32_t(i.b) << 20);
    for (const value& v : constants) h = hash_combine(h, v.hash());
    return h;
}

value run(const program& p, environment& e) { return machine(p, e).run(); }

}  // namespace tool::eval
