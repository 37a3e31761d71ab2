/*
 * Compiles the text of a media condition once and runs the program against a document whenever an
 * answer is needed. The program asks media_environment for names and lengths, which takes them
 * from the document's media variables, its features and its view. Answers are stored in the
 * document under the number of the condition, together with the generation of the media variables,
 * and an answer of another generation is computed anew.
 */
#include "css/media_condition.h"

#include "css/css_parser.h"
#include "css/css_script.h"
#include "css/media_features.h"
#include "dom/document.h"
#include "foundation/debug_output.h"
#include "style/length_resolution.h"

#include <atomic>

namespace html {

namespace {

// Each condition takes the next number as its key in the documents' caches. The increment is
// atomic, so conditions built on different threads can't get the same one.
std::atomic<int> condition_count{0};

class media_environment final : public tool::eval::environment {
public:
    explicit media_environment(const document& page) : page_(page) {}
    bool get_name(const tool::ustring& name, tool::value& out) override {
        if (name.to_slice().equals_ignore_case(u"all")) return out = true, true;
        // ":width" asks for the feature itself, past any variable of that name. An unknown feature
        // still counts as found, with an undefined value.
        if (name.to_slice().starts_with(u":"))
            return out = media_feature::value_in(page_, name.to_slice().skip(1)), true;
        if (page_.get_media_variable(name, out)) return true;
        const tool::ustring lower = tool::ustring(name).to_lower();  // "SCREEN"
        if (page_.get_media_variable(lower, out)) return true;
        out = media_feature::value_in(page_, lower);  // (aspect-ratio > 1/2)
        return out.is_defined();
    }
    bool to_pixels(const tool::value& v, double& out) override {
        view* shown_in = page_.view();
        size_v length;
        // Without a view there is nothing to resolve a length against, and the conversion fails.
        if (!shown_in || !length.set_from_value(v, bare_number::pixels)) return false;
        out = double(pixels(*shown_in, page_, length).x());
        return true;
    }

private:
    const document& page_;
};

}  // namespace

// Blank text is compiled as "all", which get_name() answers with true.
media_condition::media_condition(tool::wchars text, tool::handle<media_query> enclosing, const style_bag* constants,
                                 const tool::string& source, int line, const char* complaint)
    : program_(compile_condition(text.trim().is_empty() ? tool::wchars(u"all") : text, constants, source, line)),
      enclosing_(std::move(enclosing)),
      number_(condition_count++) {
    if (!program_) debug_printf(debug_subsystem::css, debug_severity::ignored, complaint, source, line);
}

bool media_condition::evaluate_alone(document& page) const {
    if (!program_) return false;
    try {
        media_environment environment(page);
        return tool::eval::run(*program_, environment).get_bool();
    } catch (const tool::eval::error& e) {
        debug_printf(debug_subsystem::css, debug_severity::rejected,
                     "%s while media expression evaluation at (%s(%d))\n", e.what(), e.source, e.line);
        return false;
    }
}

bool media_condition::evaluate(document& page) const {
    if (!program_) return false;
    const media_answer* known = page.condition_answers.find(number_);
    // Read before the evaluation: if the variables change meanwhile, the stored answer is already
    // old and the next call drops it.
    int generation = page.media_vars_generation_total();
    if (known && known->generation == generation) return known->holds;
    // The enclosing condition is asked only if this one holds, and keeps an answer of its own in
    // the cache.
    bool holds = evaluate_alone(page) && (!enclosing_ || enclosing_->evaluate(page));
    page.condition_answers.set(number_, {generation, holds});
    return holds;
}

bool media_condition::has_changed(document& page) const {
    const media_answer* before = page.condition_answers.find(number_);
    // Copied first, because evaluate() overwrites the entry. A condition that this document was
    // never asked about counts as unchanged.
    bool held = before && before->holds;
    return before && evaluate(page) != held;
}

bool media_matches(document& page, tool::wchars text, const tool::string& url, int line) {
    return text.trim().is_empty() || media_condition(text, nullptr, nullptr, url, line).evaluate_alone(page);
}

}  // namespace html
