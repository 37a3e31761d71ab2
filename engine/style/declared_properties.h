// Declarations before they are resolved: the body of a rule, a tag's defaults, an element's own style.
#pragma once

#include "css/enum_value.h"
#include "css/property_registry.h"
#include "foundation/weak_handle.h"
#include "style/named_value_list.h"
#include "style/style_prop_bag.h"

namespace html {

class document;
class style_bag;

struct declaration {
    int property = 0;
    tool::value value;
    friend bool operator==(const declaration&, const declaration&) = default;
};

class style_prop_list : public tool::resource_x<style_prop_list, style_prop_bag> {
public:
    style_prop_list();
    ~style_prop_list() override;

    void apply(element_context&, style&, int parts, bool important) const override;
    void apply_variables(element_context&, style&, bool important) const override;
    void get_style_set(tool::string&) const override;
    void get_style_set_base(tool::string&) const override;
    void get_content_isolate(int&) const override;
    void get_appearance(int&) const override;
    bool has_important() const override {
        return !important_declarations.is_empty() || !important_variables.is_empty();
    }
    int references() const override;
    // Whether the values follow what the element itself says.
    bool refers_to_element() const { return references() & (to_variables | to_element); }
    // Whether a ::before or ::after with these declarations may have a box: one in a line needs a content.
    bool makes_generated_box() const { return makes_generated_box_; }
    tool::value definition() const override;

    // Answers whether the list changed.
    virtual bool add_declaration(int property, tool::value, bool important = false);
    bool add_declaration(css_property_id property, tool::value v) {
        return add_declaration(int(property), std::move(v));
    }
    // An undefined value removes the variable.
    bool set_variable(int name, tool::value, bool important = false);
    // Several values become one list of that kind.
    bool add_parsed(int property, tool::slice<tool::value>, uint32_t list_kind, bool important);

    // Rules know their values only.
    virtual void keep_text(int, tool::wchars, bool = false) {}

    bool says_the_same(const style_prop_list&) const;
    tool::value properties_to_value() const;

    tool::array<declaration> declarations;  // in the order added
    tool::array<declaration> important_declarations;
    // By the ids of their names, so that no element looks them up.
    named_value_list custom_properties;               // -name and attr(name)
    named_value_list variables, important_variables;  // --name and var(name)
    tool::weak_handle<style_bag> owner_bag;           // whose constants the values may name

private:
    tool::string style_set_, style_set_base_;
    int content_isolate_ = -1;
    int appearance_ = unset_code;
    bool makes_generated_box_ = false;
    mutable int8_t references_ = -1;  // −1 until they are asked for
};

// An element's runtime style: one declaration for each property, replaced when it is set again. What somebody has
// written stays as it was written.
class style_prop_map final : public tool::resource_x<style_prop_map, style_prop_list> {
public:
    // An undefined value removes the property.
    bool add_declaration(int property, tool::value, bool important = false) override;
    tool::value definition() const override;

    // All that it says, for an empty map.
    void read(document*, const tool::string& base_url, tool::ustring text);
    void keep_text(int property, tool::wchars, bool important = false) override;
    bool set_variable(int name, tool::value, tool::wchars text, bool important = false);
    tool::ustring text_of(const declaration&, bool important = false) const;
    tool::ustring to_css_text() const;
    void leave_out_foreign_programs();  // css/program_declarations.h

    bool is_edited = false;  // piece by piece: no other element will have the same

private:
    struct written_value {
        int property;  // −1 for variables and the like, which are written with their names
        bool is_important;
        tool::ustring text;
    };
    void part_text() const;
    void forget_text(int property, bool important);
    int find_text(int property, bool important) const;

    tool::ustring whole_text_;                  // until a part of it is another one
    mutable tool::array<written_value> texts_;  // its parts, once somebody wants them
};

}  // namespace html
