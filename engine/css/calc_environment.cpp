// What a calc() can ask of its element: attributes, states, variables and sizes.
#include "css/css_script.h"
#include "css/css_script_lexer.h"
#include "dom/behavior_questions.h"
#include "dom/document.h"
#include "foundation/debug_output.h"
#include "foundation/text_convert.h"
#include "layout/layout_record.h"
#include "style/evaluation_context.h"
#include "style/length_resolution.h"
#include "style/measured_lengths.h"
#include "style/style_bag.h"

namespace html {

namespace {

using tool::value;

// Answers what a running program asks about one element. It is made anew for each evaluation,
// because the stack of variable names, their count and the note of what was asked are never reset.
class calc_environment final : public tool::eval::environment {
public:
    calc_environment(view& v, element& e, bool horizontal, const pixels* converter, const style* being_computed)
        : view_(v),
          element_(e),
          horizontal_(horizontal),
          converter_(converter),
          context_(&v, e.get_document(), e, being_computed) {}

    // Whether the answer comes from variables alone, and stays the same when the element gets a box.
    bool knows_variables_only() const { return !has_asked_more_; }

    // Constants of the element's style bag come before media variables of the same name. An
    // element outside a document knows neither.
    bool get_name(const tool::ustring& name, value& out) override {
        has_asked_more_ = true;
        const document* page = element_.get_document();
        if (!page) return false;
        out = element_.get_style_bag()->get_constant(tool::utf8::from_wchars(name));
        return out.is_defined() || page->get_media_variable(name, out);
    }
    bool get_variable(const tool::ustring& name, value& out) override {
        // A variable may name another one, or hold a calc() that does. One that leads back to itself is none.
        constexpr int most = 256;
        int id = attr::id_of_name(name);
        // The names being read form a stack, and one that is already on it counts as absent: if a
        // names b and b names a, the second reading of a fails and b takes its fallback. The count
        // is of all readings in this evaluation, not of depth, so variables that each name several
        // others cannot multiply without limit.
        bool is_there = !names_.contains(id) && ++variables_read_ <= most &&
                        element_.get_variable(context_, id, out, context_.style());
        if (!is_there) return false;
        names_.push(id);
        tool::ustring next;
        value fallback;
        // A failed reading may have left something in out, so the fallback replaces it. Without a
        // fallback out becomes undefined, and the variable counts as not there.
        if (out.get_variable_reference(next, fallback) && !get_variable(next, out)) out = fallback;
        // The nested program runs in this same environment, so its variables share the stack and
        // the count. Were it given a new one, a circle through a calc() would go unnoticed.
        if (const auto* program = tool::as<tool::eval::program>(out.get_resource()))
            out = tool::eval::run(*program, *this);
        names_.pop();
        return out.is_defined();
    }
    bool has_element() const override { return true; }
    bool get_attribute(const tool::ustring& name, value& out) override {
        has_asked_more_ = true;
        element_.set_flag(sized_by_others, true);
        tool::ustring text;
        // An attribute that is not there is no error: the answer is true and out stays as it was.
        if (!element_.resolve_attribute(attr::id_of_name(name), text)) return true;
        // The text is tried as a plain number first, and only if that gives nothing as any other
        // kind of value.
        out = value::parse_number(text);
        if (out.is_undefined()) out = value::parse(text);
        return true;
    }
    bool get_state(const tool::ustring& name, value& out) override {
        has_asked_more_ = true;
        if (name == u"value") return element_.get_value(&view_, out);
        // Counts from 1, so the first element answers 1 where get_element_index() says 0.
        if (name == u"index") return out = element_.get_element_index() + 1, true;
        uint64_t states = element_state::named(tool::utf8::from_wchars(name));
        if (states) out = element_.has_state(states);
        // An unknown name yields no state bits and so false. A known state that is off still
        // answers true, with false in out.
        return states;
    }
    bool call(const tool::ustring& name, tool::slice<value> arguments, value& out) override {
        has_asked_more_ = true;
        std::u16string_view called = name.view();
        const layout_record& box = element_.layout();
        if (called == u"text-width") return true;  // known, but nothing measures a text for it
        if (called == u"width" || called == u"height") {
            // The optional argument is a share of the box: `width(0.5)` of a box 200 wide gives
            // 100 physical pixels. Without one, the whole extent is meant.
            double factor = arguments.is_empty() ? 1 : arguments[0].get_double(1);
            out = physical((called == u"width" ? box.width : box.height) * factor);
            return true;
        }
        constexpr struct {
            std::u16string_view name;
            int layout_record::* extent;
        } extents[] = {{u"min-content-width", &layout_record::min_content_width},
                       {u"max-content-width", &layout_record::max_content_width},
                       {u"min-content-height", &layout_record::min_content_height},
                       {u"intrinsic-height", &layout_record::min_content_height},
                       {u"max-content-height", &layout_record::max_content_height}};
        for (auto [known, extent] : extents) {
            // These extents come out as bare numbers, unlike width and height above, which are
            // lengths with a unit.
            if (called == known) return out = gool::or_zero(box.*extent), true;
        }
        constexpr struct {
            std::u16string_view name;
            image_layers style::* layers;
            int gool::size::* extent;
        } images[] = {{u"background-image-width", &style::background_layers, &gool::size::width},
                      {u"background-image-height", &style::background_layers, &gool::size::height},
                      {u"foreground-image-width", &style::foreground_layers, &gool::size::width},
                      {u"foreground-image-height", &style::foreground_layers, &gool::size::height}};
        for (auto [known, layers, extent] : images) {
            if (called != known) continue;
            // Only the first layer is looked at. If it has no image, the call still counts as
            // known and out is left alone.
            const gool::image* image = (element_.used_style(view_).*layers).at(0).image.image();
            if (image) out = physical(image->get_size().*extent);
            return true;
        }
        // Names that none of the tables hold are passed on to the behaviors of the element, so a
        // name added above hides a behavior's function of the same name.
        return call_behavior(view_, element_, name, arguments, out);
    }
    bool to_pixels(const value& v, double& out) override {
        // Turning a length into pixels can depend on the element's font or box, so a result that
        // needed it is no longer one of variables alone.
        has_asked_more_ = true;
        size_v length;
        if (!length.set_from_value(v, bare_number::pixels)) return false;
        pixels own(view_, element_, length);
        // The converter of the caller goes first, as it may know sizes that the element itself
        // does not have yet. Bare numbers have been taken as pixels by then.
        const pixels& converter = converter_ ? *converter_ : own;
        out = double(converter.convert(length, horizontal_));
        return true;
    }

private:
    static value physical(double n) { return value::make_length(int(length_unit::ppx), n); }

    view& view_;
    element& element_;
    bool horizontal_;
    const pixels* converter_;
    element_context context_;
    tool::array<int> names_;  // of the variables that are being read
    int variables_read_ = 0;
    bool has_asked_more_ = false;
};

}  // namespace

// An error in the program is reported and becomes an undefined value, so callers test the result
// and need not catch evaluation errors themselves.
static value run_for(const tool::eval::program& program, calc_environment& environment) {
    try {
        return tool::eval::run(program, environment);
    } catch (const tool::eval::error& error) {
        debug_printf(debug_subsystem::css_script, debug_severity::rejected, "%s at (%s(%d))\n", error.what(),
                     error.source, error.line);
        return {};
    }
}

value evaluate_calc(const tool::eval::expression& expression, view& v, element& e, bool horizontal,
                    const pixels* converter, const style* being_computed) {
    const auto* program = tool::as<tool::eval::program>(&expression);
    document* page = e.get_document();
    // Has to stay the last test: once begin_evaluation() has agreed, end_evaluation() must follow,
    // and a return between them would leave the evaluation open.
    if (!program || !page || !page->begin_evaluation(e)) return {};
    calc_environment environment(v, e, horizontal, converter, being_computed);
    value result = run_for(*program, environment);
    double n = 0;
    // Lengths of every unit, percentages included, leave here as physical pixels. Other kinds pass
    // unchanged, and so does a length that cannot be converted. It happens before
    // end_evaluation(), as converting still asks about the element.
    if (result.is(value::kind::length) && environment.to_pixels(result, n))
        result = value::make_length(int(length_unit::ppx), n);
    page->end_evaluation(e);
    return result;
}

// Looks at the program without running it. `calc(2 * 50%)` passes, while `calc(10px * 2)` does
// not, because a constant with a unit other than percent makes it a length.
bool may_be_number(const tool::eval::expression& expression) {
    const auto* program = tool::as<tool::eval::program>(&expression);
    auto is_length = [](const value& v) {
        return v.is(value::kind::length) && v.units() != uint32_t(length_unit::percent);
    };
    return program && names_no_element(*program, true) &&
           std::none_of(program->constants.begin(), program->constants.end(), is_length);
}

value evaluate_number(const tool::eval::expression& expression, view& v, element& e, const style* being_computed) {
    if (!may_be_number(expression)) return {};
    calc_environment environment(v, e, true, nullptr, being_computed);
    // The cast relies on may_be_number(), which is false for anything that is not a program.
    const value result = run_for(static_cast<const tool::eval::program&>(expression), environment);
    // The constants were checked beforehand, but a variable can still bring in a length. A result
    // of 10px is therefore dropped here, while 50% is kept as a share.
    const bool is_share = result.is(value::kind::length) && result.units() == uint32_t(length_unit::percent);
    return is_share || result.is_number() || result.is(value::kind::angle) || result.is(value::kind::duration)
               ? result
               : value();
}

value evaluate_length(const tool::eval::expression& expression, view& v, element& e, const style* being_computed) {
    if (!may_be_number(expression)) return {};
    calc_environment environment(v, e, true, nullptr, being_computed);
    const value result = run_for(static_cast<const tool::eval::program&>(expression), environment);
    // The opposite choice to evaluate_number: a variable that holds 10px gives 10px, unit and all.
    // If the program had to ask for anything else on the way, even a conversion to pixels, the
    // result is withheld, since it could change once the element has a box.
    return result.is(value::kind::length) && environment.knows_variables_only() ? result : value();
}

}  // namespace html
