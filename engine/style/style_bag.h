// A collection of rules with what they name: constants, mixins, keyframes, child sets, and the pool of styles.
#pragma once

#include "foundation/dictionary.h"
#include "foundation/owned_ptr.h"
#include "foundation/weak_handle.h"
#include "style/computed_style.h"
#include "style/style_rule.h"

namespace html {

class document;
class element;
class keyframes;
class matched_rules;
class mixin;
class rule_index;
class view;

struct const_def final : tool::resource {
    tool::string name;
    tool::value value;
    tool::string origin;
};

// For one thread, that of its document; the master sheet's bag isn't changed once it is built.
class style_bag : public tool::resource_x<style_bag>, public tool::weakable {
public:
    explicit style_bag(style_bag* parent = nullptr);
    ~style_bag() override;
    std::string_view class_name() const override { return "StyleSet"; }

    void clear();
    void add_rule(const tool::string& origin, tool::handle<style_def> chain, tool::handle<style_prop_list>);
    // To be called once after each sheet or set.
    void sort_rules();
    tool::slice<tool::handle<style_def>> rules() const { return rules_; }
    // Begins with the rules, sets and constants of another bag, one level above it.
    void derive_from(const style_bag&);

    // The first definition of a constant wins.
    void define_constant(const tool::string& name, tool::value, const tool::string& origin);
    // Undefined when neither this bag nor one of its parents has it.
    tool::value get_constant(const tool::string& name) const;
    void define_mixin(const tool::string& name, tool::handle<mixin>);
    tool::handle<mixin> find_mixin(const tool::string& name) const;
    // Keyframes and sets may have been defined under a condition: the last definition counts whose condition holds for
    // the document. Without a document, all do.
    void define_keyframes(const tool::string& name, tool::handle<keyframes>, tool::handle<media_query> = nullptr);
    tool::handle<keyframes> find_keyframes(const tool::string& name, document* = nullptr) const;
    void define_style_set(const tool::string& name, tool::handle<style_bag>, tool::handle<media_query> = nullptr);
    tool::handle<style_bag> get_style_set(const tool::string& name, document* = nullptr) const;

    // A font is known to the application once its condition holds; update_conditions() asks again.
    void add_font(tool::ustring family, tool::string url, tool::handle<media_query>);
    void register_fonts(document*);

    bool has_sheet(tool::chars url) const;
    // Removes what the sheets whose origin begins with the key have brought.
    void forget_sheets(const tool::string& origin_key);
    void forget_element_sheets(const element&);

    tool::handle<const style> intern_style(const style&);
    void release_fonts();
    // Whether a selector tests the attribute, or a value reads it.
    bool tests_attribute(int id) const { return tested_attributes_.get_index(id) >= 0; }
    void note_tested_attribute(int id);

    // style/rule_collection.cpp
    void collect_matching_rules(view*, document&, element&, matched_rules&) const;
    // Evaluates the media conditions again; whether one has changed.
    bool update_conditions(document&);

    int level() const { return level_; }

private:
    template <class T>
    struct conditional {
        tool::handle<T> definition;
        tool::handle<media_query> condition;
    };
    template <class T>
    using conditional_table = tool::dictionary<tool::string, tool::array<conditional<T>>>;

    template <class T>
    static void define(conditional_table<T>&, const tool::string& name, conditional<T>);
    template <class T>
    static tool::handle<T> find(const conditional_table<T>&, const tool::string& name, document*);

    struct waiting_font {
        tool::ustring family;
        tool::string url;
        tool::handle<media_query> condition;
    };

    tool::handle_pool<style> pool_;
    tool::array<tool::handle<style_def>> rules_;
    int rule_counter_ = 0;
    int level_ = 0;
    tool::weak_handle<style_bag> parent_;
    conditional_table<style_bag> style_sets_;
    tool::dictionary<tool::string, tool::handle<const_def>> constants_;
    tool::dictionary<tool::string, tool::handle<mixin>> mixins_;
    conditional_table<keyframes> keyframes_;
    tool::array<waiting_font> fonts_;
    tool::dictionary<int, bool> tested_attributes_;
    mutable tool::owned_ptr<rule_index> index_;  // made from the sorted rules when they are first matched
};

class doc_style_bag final : public style_bag {
public:
    using style_bag::style_bag;
};

// Names of text marks; "selection" is 1. A name beyond the 254th gets 0, which no set accepts.
namespace mark_registry {
uint8_t id_of(tool::chars name);
tool::array<tool::string> names_of(mark_set);
bool set_has_name(mark_set, tool::chars name);
}  // namespace mark_registry

}  // namespace html
