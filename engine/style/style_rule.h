// One selector with its declarations. A selector is a chain of compounds, linked from the subject to the left.
#pragma once

#include "css/media_query.h"
#include "foundation/text.h"
#include "style/declared_properties.h"

namespace html {

struct attribute_test {
    int attribute_id = 0;
    tool::ustring value;
    // '\0' present, '=' equal, '#' equal ignoring case, '^' prefix, '$' suffix, '*' substring, '~' word,
    // '%' word ignoring case, '|' first dash-separated part
    char op = 0;
    bool ignores_case = false;  // for the others: [name^="text" i]
};

// The positions a·n + b, counted from 1, as :nth-child() has them; both 0 test nothing.
struct nth_test {
    int b = 0, a = 0;
    bool is_set() const { return a || b; }
};

class style_def;
struct field_state;

// What stands in parentheses: :is(), :where(), :not() with more than one compound, and the places among the siblings
// that match a selector or, without one, that have the element's tag. :has() looks for such an element below it or,
// with a ">", "+" or "~", only there. States that have to be worked out come without parentheses.
struct selector_test {
    enum class kind : uint8_t { any, none, place, place_from_end, has, state } what = kind::any;
    bool counts = true;  // :where() is worth nothing
    char from = 0;       // of :has(): the combinator before the first compound
    nth_test place;
    const field_state* state = nullptr;
    tool::array<tool::handle<style_def>> selectors;
};

struct pseudo_element {
    enum : unsigned {
        none = 0,
        before = 0x1000000,
        after = 0x2000000,
        marker = 0x4000000,
        shade = 0x8000000,
        generated = before | after | marker | shade
    };
};

class style_def final : public tool::resource_x<style_def, style_prop_bag> {
public:
    enum class sibling : uint8_t { none, adjacent, general };

    void apply(element_context&, style&, int parts, bool important) const override;
    void apply_variables(element_context&, style&, bool important) const override;
    void apply_if_marked(element_context&, style&, int parts, mark_set) const override;
    void get_style_set(tool::string&) const override;
    void get_style_set_base(tool::string&) const override;
    void get_content_isolate(int&) const override;
    void get_appearance(int&) const override;
    bool has_important() const override;
    int references() const override { return declarations->references(); }
    tool::value definition() const override;

    // Rules for all "::before" make none where nobody has said what it contains.
    bool makes_pseudo_element() const {
        return pseudo_element & (pseudo_element::marker | pseudo_element::shade) || declarations->makes_generated_box();
    }
    // By ids, classes and elements; then by the bag's level, the sheet and the place in it.
    static bool less(const style_def& a, const style_def& b);
    // Ids, classes and elements of the whole chain, in 16 bits each.
    uint64_t specificity() const { return specificity_ ? specificity_ : count_specificity(); }

    // The compound.
    int tag = 0;  // 0 any, −1 "*", else a tag id
    tool::ustring id;
    tool::array<attribute_test> attribute_tests;
    nth_test nth_child, nth_last_child;
    int has_child_of_type = 0, has_children_of_type = 0;  // tag ids
    bool only_child = false, first_of_type = false, last_of_type = false, only_of_type = false;
    unsigned state_masks[2] = {0, 0};
    unsigned pseudo_element = pseudo_element::none;
    mark_set marks;
    tool::ustring lang, theme;
    tool::handle<style_def> negations;  // linked through next
    tool::array<selector_test> selector_tests;

    bool tests_place() const {  // among its siblings
        return nth_child.is_set() || nth_last_child.is_set() || only_child || first_of_type || last_of_type ||
               only_of_type;
    }

    // Its place in the chain.
    bool is_parent = false;  // of the compound to its right: the child combinator
    sibling before = sibling::none;
    tool::handle<style_def> next;

    // The rule, in the subject's record.
    tool::string file;
    int line_no = 0;
    tool::ustring selector_text;
    tool::string origin;  // sorts sheets in the order that they apply
    int sequence = 0;
    int level = 0;
    int layer = 0;   // from 1; rules without one come after all of them
    int within = 0;  // the text in which they count alone, with all that they name (dom/writers.h)
    tool::handle<const media_query> condition;
    tool::handle<style_prop_list> declarations;

private:
    uint64_t count_specificity() const;

    mutable uint64_t specificity_ = 0;  // kept after the first call
};

}  // namespace html
