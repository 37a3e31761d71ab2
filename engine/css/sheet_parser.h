// Reads the statements of a style sheet into a bag. Whatever fails costs its own statement or declaration.
#pragma once

#include "css/css_parser.h"
#include "css/declaration_reader.h"
#include "css/media_query.h"

namespace html {

class sheet_parser {
public:
    // Without a document, no condition holds and nothing is loaded.
    sheet_parser(style_bag&, document* owner, const sheet_source&, tool::wchars text);

    // The bag's rules are to be sorted afterwards.
    void read_sheet();
    // The whole text is the body of a set. False when its braces don't match.
    bool read_set_body();
    // The whole text is the condition of an @supports block.
    bool read_supports_condition();

private:
    enum class place { sheet, set };
    // A statement after its at-name, with where it may stand.
    struct at_rule {
        std::u16string_view name;
        void (sheet_parser::*read)();
        bool in_sets, in_parts;
    };
    static const at_rule at_rules[];

    // Both answer whether a "}" has ended them.
    bool read_statements(bool in_block);
    bool read_block() { return read_statements(true); }
    void read_rule();
    // css/nested_rules.cpp
    void read_rule_body(tool::array<tool::handle<style_def>>& selectors);
    bool read_inner_rule();
    void read_layer();
    void read_at_rule();

    void read_set();
    void read_constants();
    void read_mixin();
    void read_keyframes();
    bool read_positions(tool::array<float>&);

    // css/conditional_rules.cpp
    void read_media();
    void read_if();
    void read_supports();
    bool read_support_terms(const char*& error);
    bool read_support_test(const char*& error);
    bool accepts(int property);
    bool holds() const;
    tool::handle<media_query> make_condition(tool::wchars text, int line);

    // css/resource_rules.cpp
    void read_import();
    void import(const tool::string& url, tool::wchars media);
    void read_include();
    tool::string read_font_sources();
    void read_font_face();
    void read_image_map();

    // Reports what is wrong with the statement that began there, and passes it.
    template <class... Arguments>
    void skip(const char16_t* start, debug_severity severity, const char* message, const Arguments&... arguments) {
        lexer_.go_back_to(start);
        report(severity, message, arguments...);
        lexer_.skip_statement();
    }
    template <class... Arguments>
    void report(debug_severity severity, const char* message, const Arguments&... arguments) const {
        debug_printf(debug_subsystem::css, severity, message, arguments..., lexer_.source, lexer_.line());
    }
    value_reader& values() { return declarations_.values(); }

    style_bag* bag_;  // of the sheet, or of the set that is read
    document* const owner_;
    sheet_source source_;
    css_lexer lexer_;
    declaration_reader declarations_;
    place place_ = place::sheet;
    const int within_;                     // where the sheet counts, if not everywhere: its names are none for the rest
    tool::handle<media_query> condition_;  // of the blocks around the place that is read
    tool::dictionary<tool::ustring, tool::handle<media_query>> conditions_;  // by their text
    tool::array<tool::handle<style_def>> selectors_;  // of the rule that is read; kept for its memory
    // Rules within rules come after those around them.
    struct waiting_rule {
        tool::array<tool::handle<style_def>> selectors;
        tool::handle<style_prop_list> declarations;
        tool::handle<media_query> condition;
    };
    tool::array<waiting_rule> waiting_;
    const tool::array<tool::handle<style_def>>* around_ = nullptr;  // the selectors of the rule that is read
    // Each inner rule repeats the selectors around it, so that a few lines could fill the memory.
    int64_t inner_text_left_;
    tool::ustring layer_;                  // of the blocks around the place that is read
    const char16_t* statement_ = nullptr;  // where the at-rule that is read begins
    int depth_ = 0;
};

}  // namespace html
