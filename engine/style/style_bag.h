// A collection of rules with what they name: constants, mixins, keyframes, child sets, and the pool of styles.
#pragma once

#include "foundation/dictionary.h"
#include "foundation/weak_list.h"
#include "foundation/weak_handle.h"
#include "style/computed_style.h"
#include "style/style_rule.h"

#include <functional>
#include <optional>

namespace html {

class cascade_cache;
class document;
class element;
class keyframes;
class matched_rules;
class mixin;
class restyle_scope;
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

    // The first definition of a constant or mixin wins, in the order of the sheets.
    void define_constant(const tool::string& name, tool::value, const tool::string& origin);
    // Undefined when neither this bag nor one of its parents has it.
    tool::value get_constant(const tool::string& name) const;
    void define_mixin(const tool::string& name, tool::handle<mixin>);
    tool::handle<mixin> find_mixin(const tool::string& name) const;
    // Keyframes and sets may have been defined under a condition: the last definition counts whose condition holds for
    // the document. Without a document, all do.
    void define_keyframes(const tool::string& name, tool::handle<keyframes>, const tool::string& origin = {},
                          tool::handle<media_query> = nullptr);
    tool::handle<keyframes> find_keyframes(const tool::string& name, document* = nullptr,
                                           const element* moved = nullptr) const;
    void define_style_set(const tool::string& name, tool::handle<style_bag>, const tool::string& origin = {},
                          tool::handle<media_query> = nullptr);
    // Of any sheet, or of the one at that address.
    tool::handle<style_bag> get_style_set(const tool::string& name, document* = nullptr, tool::chars sheet = {}) const;

    // A font is known to the application once its condition holds; update_conditions() asks again.
    void add_font(tool::ustring family, tool::string url, tool::handle<media_query>);
    void register_fonts(document*);

    bool has_sheet(tool::chars url) const;
    // A sheet for other media brings nothing, not even its constants. update_conditions() reads it once it is wanted.
    using sheet_reader = std::function<void(style_bag&, document&, const tool::string& origin)>;
    void put_off_sheet(const tool::string& origin, tool::handle<media_query>, sheet_reader);
    // Removes what sheets have brought, by their origin.
    void forget_sheets(const std::function<bool(tool::chars origin)>& is_theirs);
    // What begins with an old key begins with its new one from now on. The order of the sheets stays.
    void rename_sheets(const tool::dictionary<tool::string, tool::string>& keys);

    tool::handle<const style> intern_style(const style&);
    void release_fonts();

    // style/rule_collection.cpp. The index is made when the rules are first matched, or before other threads read them.
    void make_index(bool by_names = true) const;
    // Answers how many rules were found; the scope is what ":root" means to them.
    int collect_matching_rules(document&, element&, matched_rules&, const element* scope = nullptr,
                               bool important_only = false) const;
    // The rules of the named set, and of those that the element's ancestors name.
    bool collect_style_set_rules(document&, element&, matched_rules&, const tool::string& name) const;
    // For parts that widgets draw without an element: by the class and the states alone.
    tool::handle<const style> style_for_class(tool::wchars class_name, uint64_t states, view&, element&);
    // Evaluates the media conditions again; whether one has changed.
    bool update_conditions(document&);

    int level() const { return level_; }
    // The number of a layer of rules; those that are named first come first.
    int number_of_layer(const tool::ustring& name);
    // Whether a rule is about them.
    bool has_first_letters() const { return has_first_letters_; }
    bool has_first_lines() const { return has_first_lines_; }


protected:
    using rule_list = tool::array<tool::handle<style_def>>;
    // What was derived from the rules is out of date. A set tells the bag that holds it.
    virtual void rules_changed(const rule_list& came, const rule_list& went);
    virtual void names_changed();
    // A constant or mixin of this sheet came or went. Rules have taken over its value when they were read.
    virtual void definitions_changed(const tool::string& /*origin*/) {}
    void purge_styles();

private:
    template <class T>
    struct conditional {
        tool::handle<T> definition;
        tool::string origin;
        tool::handle<media_query> condition;
    };
    template <class T>
    using conditional_table = tool::dictionary<tool::string, tool::array<conditional<T>>>;

    template <class T>
    static void define(conditional_table<T>&, const tool::string& name, conditional<T>);
    template <class T>
    static tool::handle<T> find(const conditional_table<T>&, const tool::string& name, document*, const auto& is_meant);
    template <class T>
    bool define_first(tool::dictionary<tool::string, tool::handle<T>>&, const tool::string& name, tool::handle<T>);

    struct waiting_font {
        tool::ustring family;
        tool::string url;
        tool::handle<media_query> condition;
    };
    struct waiting_sheet {
        tool::string origin;
        tool::handle<media_query> condition;
        sheet_reader read;
    };
    friend class doc_style_bag;

    bool read_wanted_sheets(document&);

    tool::handle_pool<style> pool_;
    rule_list rules_;
    int sorted_ = 0;  // how many of them; what has come since stands behind
    int rule_counter_ = 0;
    int forgotten_ = 0;  // rules, since the index was made
    int level_ = 0;
    tool::array<tool::ustring> layers_;
    bool has_first_letters_ = false, has_first_lines_ = false;
    tool::weak_handle<style_bag> parent_;
    conditional_table<style_bag> style_sets_;
    tool::dictionary<tool::string, tool::handle<const_def>> constants_;
    tool::dictionary<tool::string, tool::handle<mixin>> mixins_;
    conditional_table<keyframes> keyframes_;
    tool::array<waiting_font> fonts_;
    tool::array<waiting_sheet> sheets_;
    mutable std::unique_ptr<rule_index> index_;
};

// The sheets of one document, with the built-in one that they come after.
class doc_style_bag final : public style_bag {
public:
    explicit doc_style_bag(tool::handle<const style_bag> master);
    ~doc_style_bag() override;
    const style_bag& master() const { return *master_; }
    cascade_cache& cascades() { return *cascades_; }
    void drop_unused_styles();
    tool::handle<const restyle_scope> restyles();
    // A set that a script has written: no sheet holds it.
    void note_set(style_bag&);
    // Those that elements name in other sheets, by who has asked for them there; null while a server still has one.
    tool::dictionary<tool::string, tool::handle<style_bag>> sets_by_address;
    // What sheets have brought or taken along since the last call.
    struct changes {
        rule_list rules;
        bool names = false;                      // constants, sets or keyframes
        std::optional<tool::string> defined_in;  // the first sheet whose constants or mixins are other ones

        bool is_empty() const { return rules.is_empty() && !names && !defined_in; }
    };
    changes take_changes() { return std::exchange(changes_, {}); }

protected:
    void rules_changed(const rule_list& came, const rule_list& went) override;
    void names_changed() override;
    void definitions_changed(const tool::string& origin) override;

private:
    tool::handle<const style_bag> master_;
    std::unique_ptr<cascade_cache> cascades_;
    tool::handle<restyle_scope> restyles_;  // made when the first change asks
    tool::weak_list<style_bag> sets_of_scripts_;
    changes changes_;
    int forgotten_ = 0;  // rules that the scope still knows
};

// Names of text marks; "selection" is 1. A name beyond the 254th gets 0, which no set accepts.
namespace mark_registry {
uint8_t first_letter();
uint8_t first_line();
uint8_t small_capital();  // a capital in place of a small letter
uint8_t unseen();         // a character that takes no room, however far letters stand apart
uint8_t id_of(tool::chars name);
tool::array<tool::string> names_of(mark_set);
bool set_has_name(mark_set, tool::chars name);
}  // namespace mark_registry

}  // namespace html
