/*
 * Works out declared values for one element: variables are looked up, calc() is computed and
 * colour functions are turned into colours. An evaluation walks the value from run, which hands
 * each part to list, call or number by its kind, and these come back to run for what is inside.
 * Depth, item count and failure are kept in that one object, so they hold for the whole value.
 * evaluate_declaration gives up on a failure; otherwise, if variables brought commas or slashes
 * along, it sends the result through regrouping.
 */
#include "css/values/value_evaluation.h"

#include "css/css_script.h"
#include "dom/edited_text.h"
#include "foundation/text_convert.h"
#include "style/style_bag.h"

namespace html {

using tool::value;

namespace {

// How deep variables may refer to others, and how much all of them together may grow to.
constexpr int max_depth = 32, max_items = 4096;

bool is_separated(const value& v) {
    return v.is(value::kind::array) && (v.units() == value::comma_list || v.units() == value::slash_list);
}

// Meant for one value each: the counters and the failure flag are never set back to their
// beginning between calls of run.
class evaluation {
public:
    evaluation(element_context& context, asked_value what) : context_(context), what_(what) {}

    value run(const value& v) {
        if (!needs_evaluation(v)) return v;
        // Depth alone is no bound on size: if each variable names the one before it twice, twelve
        // steps already make 4096 items. A failure here returns before depth_ goes up, so the
        // count stays even.
        if (depth_ == max_depth || items_ > max_items) return fail();
        ++depth_;
        ++items_;
        // What is neither a list, a call nor a map is an expression here, because needs_evaluation
        // lets nothing else through. number relies on that when it uses the pointer unchecked.
        value result = v.is(value::kind::array) ? list(v) : v.is_function_call() || v.is_map() ? call(v) : number(v);
        --depth_;
        return result;
    }
    // Whether something was referred to that isn't there.
    bool has_failed() const { return failed_; }

private:
    // Failing doesn't stop the walk; it leaves a mark and an undefined value. variable may take
    // the mark back when there is a fallback.
    value fail() {
        failed_ = true;
        return {};
    }

    value list(const value& v) {
        value fresh = value::make_array({}, v.units());
        for (const value& item : v.style_items()) {
            value one = run(item);
            // What a variable lists stands among the other values, but for the two sides of a slash.
            bool joins = one.is(value::kind::array) && one.units() == value::appended_list && !is_separated(v);
            // A list with nothing to work out comes back from run uncounted, so its size is added
            // here. Otherwise a long plain list could be copied over and over without reaching
            // max_items.
            items_ += one.size();
            if (joins) {
                for (const value& part : one.style_items()) fresh.append(part);
            } else {
                fresh.append(std::move(one));
            }
        }
        return fresh;
    }

    value number(const value& v) {
        const auto* expression = tool::as<tool::eval::expression>(v.get_resource());
        // Has to come before evaluating, so that a missing variable fails the value and isn't
        // mistaken for a calc() that can't be worked out yet.
        if (misses_variable(*expression)) return fail();
        const auto evaluate = what_ == asked_value::length ? evaluate_length : evaluate_number;
        const value n =
            context_.view() ? evaluate(*expression, *context_.view(), context_.element(), context_.style()) : value();
        // Without a view or a result, the expression itself is passed on for later.
        return n.is_defined() ? n : v;
    }

    // Resolves each variable that the program names, without a fallback. One that exists but whose
    // own value fails counts as missing too. An expression that is no program has none to miss.
    bool misses_variable(const tool::eval::expression& expression) {
        const auto* program = tool::as<tool::eval::program>(&expression);
        for (int i = 0; program && i < program->code.size(); ++i) {
            const value name = needed_variable(*program, i);
            if (name.is_defined() && variable(name.get_string(), {}).is_undefined()) return true;
        }
        return false;
    }

    value call(const value& v) {
        const tool::function_value& original = *v.get_function();
        tool::ustring name;
        value fallback;
        if (v.get_variable_reference(name, fallback)) {
            // Commas in a fallback belong to it: var(--f, a, b) has three parameters, and the last
            // two are put back together as the comma list "a, b".
            if (original.params.size() > 2) {
                fallback = value::make_array({}, value::comma_list);
                for (int i = 1; i < original.params.size(); ++i) fallback.append(original.param(i));
            }
            return variable(name, fallback);
        }
        // A desktop has no notches.
        if (original.name == u"env") {
            if (original.param(0).get_chars().starts_with(u"safe-area-inset-"))
                return value::make_length(int(length_unit::px), 0);
            return original.params.size() > 1 ? run(original.param(1)) : fail();
        }
        tool::handle<tool::function_value> fresh = new tool::function_value;
        fresh->name = original.name;
        for (const auto& param : original.params) {
            value argument = run(param.value);
            // From a variable, every item between commas is an argument: rgba(var(--rgb), 0.5).
            bool is_many = argument.is(value::kind::array) && argument.units() == value::comma_list &&
                           !param.value.is(value::kind::array);
            if (!is_many) {
                fresh->add_param(param.key, std::move(argument));
                continue;
            }
            // With --rgb as "1, 2, 3", rgba(var(--rgb), 0.5) gets four arguments. An item that is
            // a list of one is unwrapped, so the function sees the bare value.
            for (const value& item : argument.style_items())
                fresh->add_param(item.size() == 1 ? item.style_items()[0] : item);
        }
        if (v.is_map()) return value::make_map(fresh.get());
        value made = value::make_function(fresh.get());
        // The arguments are resolved by now, so a colour function can be computed; other functions
        // stay calls.
        return is_color_function_value(made) ? evaluate_color_function(made, context_) : made;
    }

    value variable(const tool::ustring& name, const value& fallback) {
        const int id = attr::id_of_name(name);
        value found;
        // names_ breaks circles: if --a names --b and --b names --a, the second request for --a is
        // treated as if it weren't set, and its fallback is used or it fails. For programs no
        // variable is looked up at all.
        if (what_ != asked_value::program && !names_.contains(id) && find_variable(id, found)) {
            // The mark is set aside so that a failure inside this variable can be told from one
            // elsewhere. The exchange after run reads the inner mark and puts the outer one back,
            // and a fallback can then save the value.
            bool failed_before = std::exchange(failed_, false);
            names_.push(id);
            value result = run(found);
            names_.pop();
            if (!std::exchange(failed_, failed_before)) return result;
        }
        return fallback.is_defined() ? run(fallback) : fail();
    }

    bool find_variable(int id, value& found) const {
        element* e = &context_.element();
        if (!e->get_variable(context_, id, found, context_.style())) return false;
        // "inherit" means whoever above says something else.
        while (found.is_null(value::inherit) || found.is_null(value::unset)) {
            e = variables_above(*e);
            if (!e || !e->get_variable(context_, id, found)) return false;
        }
        // "initial" makes a variable count as not set, so that the caller's fallback applies.
        return !found.is_null(value::initial);
    }

    element_context& context_;
    const asked_value what_;
    tool::array<int> names_;  // of the variables that are being resolved
    int depth_ = 0, items_ = 0;
    bool failed_ = false;
};

// Puts values with the commas and slashes that variables brought along into groups, as if they had been written so.
class regrouping {
public:
    // Flattens nested lists while keeping their separators. For a, then the comma list "b, c",
    // then d, the comma closes the group "a b", and "c d" stays open until take.
    void add(const value& v) {
        if (!v.is(value::kind::array)) return group_.push(v), void();
        for (int i = 0; i < v.size(); ++i) {
            if (i && v.units() == value::comma_list) close_group();
            // Slashes stay in the group as symbols, since commas split more strongly and may still
            // follow.
            if (i && v.units() == value::slash_list) group_.push(value::make_symbol("/")), has_slashes_ = true;
            add(v.style_items()[size_t(i)]);
        }
    }

    // With commas, the open group is the last one and slashes remain items inside the groups. With
    // slashes alone, the row is split at them: "a / b c" gives "a" and "b c". To be called once,
    // as it moves the contents out.
    declared_list take() {
        if (!groups_.is_empty()) return close_group(), declared_list{std::move(groups_), value::comma_list};
        if (!has_slashes_) return {std::move(group_), value::space_list};
        tool::array<value> all = std::move(group_);
        group_.clear();
        for (const value& item : all) {
            if (is_slash(item))
                close_group();
            else
                group_.push(item);
        }
        close_group();
        return {std::move(groups_), value::slash_list};
    }

private:
    void close_group() {
        groups_.push(value::make_array(group_));
        group_.clear();
    }
    tool::array<value> groups_, group_;
    bool has_slashes_ = false;
};

}  // namespace

static bool needs_variable(const tool::eval::expression& expression) {
    const auto* program = tool::as<tool::eval::program>(&expression);
    for (int i = 0; program && i < program->code.size(); ++i) {
        if (needed_variable(*program, i).is_defined()) return true;
    }
    return false;
}

bool is_slash(const value& v) { return v.is_symbol() && v.get_chars() == u"/"; }

// Calls and maps count even when their arguments are plain, because colour functions are computed
// by the same walk. Lists are searched to any depth.
bool needs_evaluation(const value& v) {
    if (v.is_function_call() || v.is_map()) return true;
    if (v.is(value::kind::object)) {
        const auto* expression = tool::as<tool::eval::expression>(v.get_resource());
        return expression && (may_be_number(*expression) || needs_variable(*expression));
    }
    return v.is(value::kind::array) && std::any_of(v.style_items().begin(), v.style_items().end(), needs_evaluation);
}

value evaluate_value(const value& v, element_context& context) {
    return evaluation(context, asked_value::number).run(v);
}

bool evaluate_declaration(tool::slice<value> items, uint32_t list_kind, asked_value what, element_context& context,
                          declared_list& out) {
    evaluation all(context, what);
    value evaluated = all.run(value::make_array(items, list_kind));
    if (all.has_failed() || !evaluated.size()) return false;
    // In a comma or slash list each item is a list of its own, so separators from variables may
    // sit one level further down. A lone var(--f) that holds "a, b" has one separated item, and
    // becomes a comma list of two groups.
    bool regroups = std::any_of(evaluated.style_items().begin(), evaluated.style_items().end(), [&](const value& item) {
        return is_separated(item) || (is_separated(evaluated) &&
                                      std::any_of(item.style_items().begin(), item.style_items().end(), is_separated));
    });
    if (!regroups) {
        out = {tool::array<value>(evaluated.style_items()), list_kind};
        return true;
    }
    regrouping groups;
    groups.add(evaluated);
    out = groups.take();
    return true;
}

gool::color resolve_color_value(const value& v, element_context& context) {
    color_v color;
    color.from_value(evaluate_value(v, context));
    return color.to_color();
}

size_v resolve_length_value(const value& v, element_context& context) {
    size_v length;
    length.set_from_value(evaluate_value(v, context), bare_number::plain);
    return length;
}

// 50% of a whole of 200 is 50000 / 100000 * 200 = 100. A length in another unit gives the
// substitute, as does what is no number.
float number_or_share(const value& v, float whole, float otherwise) {
    if (v.is(value::kind::length))
        return v.units() == uint32_t(length_unit::percent) ? float(v.length_thousandths()) / 100000 * whole : otherwise;
    return v.is_number() ? float(v.get_double()) : otherwise;
}

}  // namespace html
