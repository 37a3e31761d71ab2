#include "css/values/value_evaluation.h"

#include "dom/element.h"

namespace html {

using tool::value;

namespace {

// What a chain of variables may name before it counts as a cycle, and how much it may grow to.
constexpr int max_depth = 32, max_items = 4096;

class evaluation {
public:
    explicit evaluation(element_context& context) : context_(context) {}

    value run(value v) {
        if (!needs_evaluation(v)) return v;
        if (++depth_ > max_depth || items_ > max_items) return --depth_, value();
        value result = resolved(std::move(v));
        --depth_;
        return result;
    }

private:
    value resolved(value v) {
        if (v.is(value::kind::array)) {
            value list = value::make_array();
            for (const value& item : v.items()) append(list, run(item));
            list.set_units(v.units());
            return list;
        }
        tool::ustring name;
        value fallback;
        if (v.get_variable_reference(name, fallback)) return variable(name, fallback);

        const tool::function_value& call = *v.get_function();
        tool::handle<tool::function_value> fresh = new tool::function_value;
        fresh->name = call.name;
        for (const auto& param : call.params) {
            value argument = run(param.value);
            // A list from a variable gives one argument for each item: rgba(var(--rgb), 0.5).
            if (argument.is(value::kind::array) && argument.units() == value::comma_list && param.value.is_function_call()) {
                for (const value& item : argument.items()) fresh->add_param(item.size() == 1 ? item.get_element(0) : item);
            } else {
                fresh->add_param(param.key, std::move(argument));
            }
        }
        if (v.is_map()) return value::make_map(fresh.get());
        value made = value::make_function(fresh.get());
        return is_color_function_value(made) ? evaluate_color_function(made, context_) : made;
    }

    void append(value& list, value item) {
        items_ += 1;
        if (item.is(value::kind::array) && item.units() == value::appended_list) {
            for (const value& one : item.items()) list.append(one);
            items_ += item.size();
        } else if (item.is_defined()) {
            list.append(std::move(item));
        }
    }

    value variable(const tool::ustring& name, const value& fallback) {
        int id = attr::id_of_name(name);
        value found;
        if (!names_.contains(id) && context_.element().get_variable(context_, id, found, context_.style())) {
            names_.push(id);
            value result = run(found);
            names_.pop();
            if (result.is_defined()) return result;
        }
        return run(fallback);
    }

    element_context& context_;
    tool::array<int> names_;  // of the variables that are being resolved
    int depth_ = 0, items_ = 0;
};

}  // namespace

bool needs_evaluation(const value& v) {
    if (v.is_function_call() || v.is_map()) return true;
    return v.is(value::kind::array) && std::any_of(v.items().begin(), v.items().end(), needs_evaluation);
}

value evaluate_value(const value& v, element_context& context) { return evaluation(context).run(v); }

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

float number_or_share(const value& v, float whole, float otherwise) {
    if (v.is(value::kind::length)) return v.units() == uint32_t(length_unit::percent) ? float(v.length_thousandths()) / 100000 * whole : otherwise;
    return v.is_number() ? float(v.get_double()) : otherwise;
}

}  // namespace html
