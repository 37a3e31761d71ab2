/*
 * Turns the text of selectors into linked style_def parts, for style sheets and for searches by
 * scripts. A selector is read from left to right but kept from right to left: the result is the
 * last compound, and `next` leads to the one before it. read_selector splits the text into
 * compounds, read_compound collects the tests of one, and pseudo-classes with arguments lead back
 * into read_selector. All of them share one lexer, so a token that ends a part is pushed back for
 * the caller. A null handle or false means that the selector is invalid.
 */
#include "css/selector_parser.h"

#include "css/css_parser.h"
#include "dom/field_states.h"
#include "dom/vocabulary.h"
#include "foundation/name_registry.h"
#include "foundation/patience.h"
#include "foundation/scope.h"
#include "foundation/text_convert.h"
#include "style/style_bag.h"

namespace html {

namespace {

using state = element_state;

// Within one compound, the later of two contradicting states counts.
constexpr uint64_t opposites[][2] = {
    {state::checked, state::mixed},
    {state::expanded, state::collapsed},
    {state::rtl, state::ltr},
    {state::content_editable, state::content_non_editable},
};

// What style sheets of the web call them.
constexpr struct {
    std::string_view name;
    // Bits as require_state takes them.
    uint64_t bits;
} web_states[] = {{"focus-within", state::owns_focus}, {"focus-visible", state::tab_focus}, {"scope", state::root}};

// States that nothing gets into here.
constexpr std::string_view never_held[] = {"user-invalid", "user-valid",   "autofill", "-webkit-autofill",
                                           "fullscreen",   "popover-open", "modal",    "picture-in-picture",
                                           "host"};

// Attributes of which the web ignores the case.
bool ignores_case(int attribute) {
    // In read_attribute_test, = becomes # for these, so [type=TEXT] also finds "text". The flag s
    // takes that back.
    return attribute == attr::type || attribute == attr::align || attribute == attr::valign || attribute == attr::dir;
}

// The states are 64 bits, kept in two words of 32: state 1 << 33 ends up as 2 in the second word.
void require_state(style_def& compound, uint64_t bits) {
    uint64_t required = compound.state_masks[0] | uint64_t(compound.state_masks[1]) << 32;
    for (auto [a, b] : opposites) {
        // Compared as a whole, so a contradiction is resolved only when the caller asks for one
        // state alone. For :rtl:ltr, the second call removes rtl and leaves ltr.
        if (bits == a) required &= ~b;
        if (bits == b) required &= ~a;
    }
    required |= bits;
    compound.state_masks[0] = unsigned(required);
    compound.state_masks[1] = unsigned(required >> 32);
}

class selector_reader {
public:
    selector_reader(css_lexer& lexer, bool in_sheet) : lexer_(lexer), in_sheet_(in_sheet) {}

    // Null when it makes no sense, or when there is none.
    tool::handle<style_def> read_selector() {
        // Puts the old count back on return. A selector inside parentheses starts from the count
        // reached outside, and its neighbour in the list starts from the same number.
        const tool::auto_state alone(parts_, parts_);  // alternatives in parentheses don't add up
        int token = lexer_.next_selector_token();
        const char16_t* start = lexer_.token_start();
        int line = lexer_.line();

        tool::handle<style_def> subject;
        // Zero also stands for white space, which means any ancestor, as no token is kept for it.
        int combinator = 0;  // what stands between the subject so far and the next compound
        auto add = [&](tool::handle<style_def> compound) {
            // The relation is stored in the left compound, not in the new one. In "ul > li", ul
            // gets is_parent and becomes `next` of li, which is then the subject.
            if (subject) {
                subject->is_parent = combinator == '>';
                subject->before = combinator == '+'   ? style_def::sibling::adjacent
                                  : combinator == '~' ? style_def::sibling::general
                                                      : style_def::sibling::none;
            }
            compound->next = std::move(subject);
            subject = std::move(compound);
            combinator = 0;
        };
        for (;; token = lexer_.next_selector_token()) {
            // "> p" is read as if the root state stood in front. The switch then finds a subject
            // and takes the combinator as usual.
            if (token == '>' && !subject) {
                // A child of the element that the search or the set starts from.
                tool::handle<style_def> scope = new style_def;
                require_state(*scope, state::root);
                add(std::move(scope));
            }
            switch (token) {
                case ')':
                    // Outside of parentheses it has no partner and makes the selector invalid.
                    // Inside, it ends the selector and is pushed back for the one who opened them.
                    if (!nested_) return nullptr;
                    [[fallthrough]];
                case ',':
                case '{':
                case css_token::end:
                    lexer_.push_back();
                    // Nothing was read, or a combinator such as in "a >" has nothing behind it.
                    if (!subject || combinator) return nullptr;
                    // Only the subject knows where the selector came from; the compounds behind
                    // `next` don't get this.
                    subject->file = lexer_.source;
                    subject->line_no = line;
                    subject->selector_text = lexer_.text_from(start).trim_right();
                    return subject;
                case '>':
                case '+':
                case '~':
                    if (!subject || combinator) return nullptr;
                    combinator = token;
                    break;
                default: {
                    // "p::before span" ends here. What follows the pseudo-element without a space
                    // is still read by read_compound.
                    if (subject && subject->pseudo_element) return nullptr;  // nothing stands in it
                    tool::handle<style_def> compound = new style_def;
                    if (!read_compound(*compound, token)) return nullptr;
                    add(std::move(compound));
                }
            }
        }
    }

private:
    // From its first token.
    bool read_compound(style_def& compound, int token) {
        bool has_parts = token == '*' || token == css_token::identifier;
        if (has_parts) {
            // −1 stands for any tag. A name that gets no positive id makes the whole selector
            // invalid.
            compound.tag = token == '*' ? -1 : tag::id_of_name(lexer_.token_utf8());
            if (!compound.tag || (compound.tag < 0 && token != '*')) return false;
            token = lexer_.next_selector_token(false);
        }
        // The argument false makes the lexer report white space, which ends the compound here: "a
        // .b" is two compounds, "a.b" one.
        for (;; has_parts = true, token = lexer_.next_selector_token(false)) {
            // The token that ends a compound counts as well, so "a.b c" has used up two when c
            // begins.
            if (++parts_ > most_parts) return false;
            switch (token) {
                case css_token::white_space:
                case css_token::end: return has_parts;
                case ')':
                case '+':
                case ',':
                case '>':
                case '{':
                // The token belongs to read_selector, which needs it as a combinator or as the
                // end.
                case '~': lexer_.push_back(); return has_parts;
                case css_token::id_name:
                    if ((compound.id = lexer_.token_text()).is_empty()) return false;
                    break;
                case css_token::class_name:
                    if (lexer_.token_text().is_empty()) return false;
                    // .a is the same test as [class~=a]: one word of the attribute.
                    add_test(compound, attr::class_, '~');
                    break;
                // input(user) is short for input[name=user].
                case '(':
                    if (lexer_.next_selector_token() != css_token::identifier) return false;
                    add_test(compound, attr::name, '=');
                    if (lexer_.next_selector_token() != ')') return false;
                    break;
                // input|text asks for the type text.
                case '|':
                    if (lexer_.next_selector_token(false) != css_token::identifier) return false;
                    add_test(compound, attr::type, '=');
                    break;
                case '[':
                    if (!read_attribute_test(compound)) return false;
                    break;
                case css_token::pseudo_class:
                    if (!read_pseudo_class(compound)) return false;
                    break;
                case css_token::pseudo_element:
                    if (!read_pseudo_element(compound)) return false;
                    break;
                default: return false;
            }
        }
    }

    void add_test(style_def& compound, int attribute, char op) {
        // Takes the value from the token that was read last, so it has to be called before the
        // lexer moves on.
        compound.attribute_tests.push({attribute, lexer_.token_text(), op});
    }

    bool read_attribute_test(style_def& compound) {
        if (lexer_.peek() == '*' || lexer_.peek() == '|') {  // of any namespace, or of none
            // For "*|" it passes the star and stops behind the bar; for "|" alone it stops after
            // one token.
            while (lexer_.next_selector_token() == '*') {
            }
        }
        if (!lexer_.scan_attribute_name()) return false;
        attribute_test test;
        test.attribute_id = std::max(attr::id_of_name(lexer_.token_text()), 0);
        switch (lexer_.next_selector_token()) {
            // Without an operator, it is enough that the attribute is there.
            case ']': compound.attribute_tests.push(std::move(test)); return true;
            case '=': test.op = '='; break;
            case css_token::includes_match: test.op = '~'; break;
            case css_token::percent_match: test.op = '%'; break;
            case css_token::dash_match: test.op = '|'; break;
            case css_token::prefix_match: test.op = '^'; break;
            case css_token::suffix_match: test.op = '$'; break;
            case css_token::substring_match: test.op = '*'; break;
            case css_token::equals_match: test.op = '#'; break;
            default: return false;
        }
        int token = lexer_.next_selector_token();
        // Numbers may stand without quotes, as in [tabindex=0]; only whole ones are taken.
        if (token != css_token::identifier && token != css_token::string && token != css_token::integer) return false;
        test.value = lexer_.token_text();
        // # is equality that ignores case. It must be set before the flag is read, since the flag
        // s turns it back into =.
        if (test.op == '=' && ignores_case(test.attribute_id)) test.op = '#';
        token = lexer_.next_selector_token();
        if (token == css_token::identifier) {
            test.ignores_case = lexer_.token_text().equals_ignore_case(u"i");
            if (test.op == '#' && lexer_.token_text().equals_ignore_case(u"s")) test.op = '=';
            // Behind the flag the bracket has to follow. The last line checks this for both forms.
            token = lexer_.next_selector_token();
        }
        compound.attribute_tests.push(std::move(test));
        return token == ']';
    }

    bool read_pseudo_class(style_def& compound) {
        // Owns the lowered name, which `name` then only points to, so it has to live as long as
        // the function runs.
        tool::string lowered;
        tool::chars name = lexer_.token_utf8();
        if (std::any_of(name.begin(), name.end(), [](char c) { return c >= 'A' && c <= 'Z'; }))
            name = lowered = tool::string(name).to_lower();
        auto is = [name](std::string_view known) { return name.view() == known; };
        auto set = [](bool& test) { return test = true; };

        // The old spelling with one colon.
        if (is("before") || is("after") || is("first-letter") || is("first-line")) return read_pseudo_element(compound);
        // The operator 0 asks only that the attribute is there.
        if (is("link") || is("any-link")) return compound.attribute_tests.push({attr::href, {}, 0}), true;
        if (is("root")) return require_state(compound, state::root), true;
        // Stands before the comparisons below, so a name known as an element state gets that
        // meaning.
        if (uint64_t bits = state::named(name)) return require_state(compound, bits), true;
        if (is("not")) return read_negation(compound);
        // Offset 1 and step 0, as read_place would make of "1". Counted from the end, it is the
        // last child.
        if (is("first-child")) return compound.nth_child = {1, 0}, true;
        if (is("last-child")) return compound.nth_last_child = {1, 0}, true;
        if (is("is") || is("-webkit-any")) return read_selector_test(compound, selector_test::kind::any, true);
        // Differs from :is only in `counts`: by the CSS standard, :where adds nothing to the
        // weight of its selector.
        if (is("where")) return read_selector_test(compound, selector_test::kind::any, false);
        if (is("nth-child")) return read_nth(compound, false);
        if (is("nth-last-child")) return read_nth(compound, true);
        if (is("nth-of-type")) return read_nth_of_type(compound, selector_test::kind::place);
        if (is("nth-last-of-type")) return read_nth_of_type(compound, selector_test::kind::place_from_end);
        if (is("only-child")) return set(compound.only_child);
        if (is("first-of-type")) return set(compound.first_of_type);
        if (is("last-of-type")) return set(compound.last_of_type);
        if (is("only-of-type")) return set(compound.only_of_type);
        if (is("has-child-of-type")) return read_tag(compound.has_child_of_type);
        if (is("has-children-of-type")) return read_tag(compound.has_children_of_type);
        if (is("has")) return read_has(compound);
        if (is("lang")) return read_languages(compound);
        if (is("dir")) return read_direction(compound);
        if (is("theme")) return read_name(compound.theme);
        // The argument is read and checked like that of :is before the test that matches nothing
        // is added. Without parentheses, the name is found in never_held.
        if (is("host") && lexer_.is_before_parenthesis())  // nothing here has one, which is no mistake
            return read_selector_test(compound, selector_test::kind::any, true) && match_nothing(compound);
        return read_web_state(compound, name);
    }

    // A test of the default kind takes its selectors as alternatives, as in read_languages. With
    // none, no element can pass.
    static bool match_nothing(style_def& compound) { return compound.selector_tests.push({}), true; }

    static bool read_web_state(style_def& compound, tool::chars name) {
        for (auto [known, bits] : web_states) {
            if (name.view() == known) return require_state(compound, bits), true;
        }
        if (const field_state* known = field_state::named(name))
            return compound.selector_tests.push({.what = selector_test::kind::state, .state = known}), true;
        // The ids are looked up once, at the first call.
        static const int required = attr::id_of_name("required"), placeholder = attr::id_of_name("placeholder");
        if (name == "required") return compound.attribute_tests.push({required, {}, 0}), true;
        if (name == "placeholder-shown") {
            compound.attribute_tests.push({placeholder, {}, 0});
            return require_state(compound, state::empty), true;
        }
        const bool is_known =
            std::find(std::begin(never_held), std::end(never_held), name.view()) != std::end(never_held);
        // The difference matters for the list around it: in "a:autofill, b" the first selector is
        // valid and matches nothing, so b still counts, whereas an unknown name makes
        // read_selectors drop both.
        return is_known && match_nothing(compound);
    }

    // Several are alternatives.
    bool read_languages(style_def& compound) {
        if (lexer_.next_selector_token(false) != '(') return false;
        selector_test test;
        int token;
        do {
            token = lexer_.next_selector_token();
            if (token != css_token::identifier && token != css_token::string) return false;
            // Each language gets a compound of its own that tests nothing else. :lang(de, fr)
            // becomes two alternatives, while a single language goes into the compound itself.
            test.selectors.push(new style_def);
            test.selectors.back()->lang = lexer_.token_text();
            token = lexer_.next_selector_token();
        } while (token == ',');
        if (test.selectors.size() == 1)
            compound.lang = test.selectors[0]->lang;
        else
            compound.selector_tests.push(std::move(test));
        return token == ')';
    }

    bool read_direction(style_def& compound) {
        tool::ustring direction;
        if (!read_name(direction)) return false;
        if (direction == u"rtl") return require_state(compound, state::rtl), true;
        // Another word is no mistake; it only matches nothing.
        if (direction != u"ltr") return match_nothing(compound);
        // ltr is tested as "not rtl", so an element that has neither state counts as ltr.
        tool::handle<style_def> negated = new style_def;
        require_state(*negated, state::rtl);
        add_negation(compound, std::move(negated));
        return true;
    }

    static void add_negation(style_def& compound, tool::handle<style_def> negated) {
        // Here `next` links one negation to another and doesn't lead to an ancestor:
        // :not(.a):not(.b) gives .b, then .a. That is why only selectors of a single compound may
        // be added.
        negated->next = std::move(compound.negations);
        compound.negations = std::move(negated);
    }

    bool read_pseudo_element(style_def& compound) {
        // Searches can't find pseudo-elements, and no argument in parentheses can name one. Inside
        // :is, this costs just the one selector.
        if (!in_sheet_ || nested_) return false;
        tool::wchars name = lexer_.token_text();
        if (name == u"mark" || name == u"highlight") return read_marks(compound.marks);
        if (name == u"first-letter") return compound.marks.add(mark_registry::first_letter());
        if (name == u"first-line") return compound.marks.add(mark_registry::first_line());
        if (name == u"selection") return compound.marks.add(mark_registry::id_of("selection"));
        if (name == u"placeholder" || name == u"-webkit-input-placeholder") return read_placeholder(compound);
        // There are none, but it is no mistake.
        if (name.starts_with(u"-webkit-") || name == u"file-selector-button") return match_nothing(compound);
        unsigned kind = name == u"before"   ? pseudo_element::before
                        : name == u"after"  ? pseudo_element::after
                        : name == u"marker" ? pseudo_element::marker
                        : name == u"shade"  ? pseudo_element::shade
                                            : pseudo_element::none;
        // A second one of the kinds above is refused, as in p::before::after.
        if (!kind || compound.pseudo_element) return false;
        compound.pseudo_element = kind;
        return true;
    }

    // An empty field shows it in front of its text.
    static bool read_placeholder(style_def& compound) {
        // Reads ::placeholder as [placeholder] together with the empty state and ::before, so it
        // is styled through the same box as generated text.
        compound.attribute_tests.push({attr::placeholder, {}, 0});
        require_state(compound, state::empty);
        compound.pseudo_element = pseudo_element::before;
        return true;
    }

    // Most hold one compound, which may hold negations itself.
    bool read_negation(style_def& compound) {
        // This list forgives nothing, so after success it holds at least one selector and
        // selectors[0] exists.
        if (!read_selector_test(compound, selector_test::kind::none, true)) return false;
        tool::array<tool::handle<style_def>>& selectors = compound.selector_tests.back().selectors;
        // :not(.a, .b) and :not(ul li) stay tests of the kind none. Only :not(.a) moves into the
        // negations, whose links need `next` for themselves.
        if (selectors.size() > 1 || selectors[0]->next) return true;
        // The handle is copied first because pop destroys the test that `selectors` refers to.
        tool::handle<style_def> negated = selectors[0];
        compound.selector_tests.pop();
        add_negation(compound, std::move(negated));
        return true;
    }

    bool read_selector_test(style_def& compound, selector_test::kind what, bool counts) {
        selector_test test{.what = what, .counts = counts};
        // In :is and :where a bad selector is dropped alone. If none is left, the test has no
        // alternatives and matches nothing.
        const bool is_forgiving = what == selector_test::kind::any;
        if (lexer_.next_selector_token(false) != '(' || !read_selectors_inside(test.selectors, is_forgiving))
            return false;
        compound.selector_tests.push(std::move(test));
        return true;
    }

    // Each selector may begin with a combinator of its own, and is a test of its own.
    bool read_has(style_def& compound) {
        if (lexer_.next_selector_token(false) != '(' || nested_ == deepest) return false;
        tool::array<selector_test> tests;
        ++nested_;
        int token;
        do {
            selector_test test{.what = selector_test::kind::has};
            token = lexer_.next_selector_token();
            // Kept in the test, since read_selector refuses a leading + or ~ and would put a root
            // compound before a leading >. For :has(> img), `from` is > and the selector is img.
            if (token == '>' || token == '+' || token == '~')
                test.from = char(token);
            else
                lexer_.push_back();
            test.selectors.push(read_selector());
            // The count is restored on failure too: a forgiving list further out goes on reading
            // with this same reader.
            if (!test.selectors[0]) return --nested_, false;
            tests.push(std::move(test));
            token = lexer_.next_selector_token();
        } while (token == ',');
        --nested_;
        if (token != ')') return false;
        // Tests in one compound must all hold, but these are alternatives. For :has(a, > b), each
        // test is wrapped in a compound of its own, and the two go into one test that any of them
        // can meet.
        if (tests.size() > 1) {
            selector_test any;
            for (selector_test& test : tests) {
                any.selectors.push(new style_def);
                any.selectors.back()->selector_tests.push(std::move(test));
            }
            compound.selector_tests.push(std::move(any));
        } else {
            compound.selector_tests.push(std::move(tests[0]));
        }
        return true;
    }

    // Up to the closing parenthesis, which is passed. Where mistakes are forgiven, they cost one selector of the list.
    bool read_selectors_inside(tool::array<tool::handle<style_def>>& out, bool is_forgiving = false) {
        if (nested_ == deepest) return false;
        ++nested_;
        int token;
        do {
            // Read and pushed back only to learn where the selector starts, which pass_selector
            // needs after a failure.
            lexer_.next_selector_token();
            const char16_t* start = lexer_.token_start();
            lexer_.push_back();
            tool::handle<style_def> selector = read_selector();
            if (!selector && is_forgiving) pass_selector(start);
            // Where nothing is forgiven, the error token ends the loop and makes the result false.
            // In :is(.a, :nonsense, .b), reading goes on at the second comma.
            token = selector || is_forgiving ? lexer_.next_selector_token() : int(css_token::error);
            if (selector) out.push(std::move(selector));
        } while (token == ',');
        --nested_;
        return token == ')';
    }

    // To the comma or the parenthesis that ends it.
    void pass_selector(const char16_t* start) {
        lexer_.go_back_to(start);
        // Commas inside inner parentheses don't end the selector: for ":x(a, b), .c" it stops
        // before .c. The end of the text and an opening brace stop it at any depth, so that it
        // can't run into the declarations.
        for (int depth = 0;;) {
            const int token = lexer_.next_selector_token();
            const bool is_end = token == css_token::end || token == '{' || (!depth && (token == ',' || token == ')'));
            if (is_end) return lexer_.push_back();
            depth += (token == '(') - (token == ')');
        }
    }

    bool read_name_argument() {
        // The parenthesis has to follow the name directly; inside, white space is passed over.
        return lexer_.next_selector_token(false) == '(' && lexer_.next_selector_token() == css_token::identifier;
    }
    bool read_name(tool::ustring& name) {
        if (!read_name_argument()) return false;
        // Copied before the next token is read.
        name = lexer_.token_text();
        return lexer_.next_selector_token() == ')';
    }
    bool read_tag(int& tag_id) {
        if (!read_name_argument()) return false;
        tag_id = tag::id_of_name(lexer_.token_utf8());
        return tag_id > 0 && lexer_.next_selector_token() == ')';
    }

    bool read_marks(mark_set& marks) {
        if (lexer_.next_selector_token(false) != '(') return false;
        for (;;) {
            int token = lexer_.next_selector_token();
            if (token == ')') return true;
            // Commas are passed over wherever they stand, so names may also be separated by white
            // space alone.
            if (token == ',') continue;
            if (token != css_token::identifier) return false;
            marks.add(mark_registry::id_of(lexer_.token_utf8()));
        }
    }

    bool read_nth(style_def& compound, bool from_end) {
        tool::wchars text;
        // This ends at the first closing parenthesis, which may belong to a selector behind " of
        // ". That does no harm, as only the part before " of " is used from it.
        if (lexer_.next_selector_token(false) != '(' || !lexer_.read_until(')', text)) return false;
        const int of = text.index_of(u" of ");
        nth_test& own = from_end ? compound.nth_last_child : compound.nth_child;
        // The compound has room for one such test in each direction. The first goes there, further
        // ones into the list of tests.
        if (of < 0 && !own.is_set()) return read_place(text, own);
        selector_test test{.what = from_end ? selector_test::kind::place_from_end : selector_test::kind::place};
        if (of < 0) {  // a second one: among all
            // The empty compound matches any sibling. Without it, the test would look like the one
            // read_nth_of_type makes, which has no selectors.
            test.selectors.push(new style_def);
            if (!read_place(text, test.place)) return false;
            compound.selector_tests.push(std::move(test));
            return true;
        }
        // Back to just behind " of ", which is 4 characters long, to read the selectors properly
        // up to their own closing parenthesis.
        lexer_.go_back_to(text.begin() + of + 4);
        if (!read_place(text.sub(0, of), test.place) || !read_selectors_inside(test.selectors)) return false;
        compound.selector_tests.push(std::move(test));
        return true;
    }

    bool read_nth_of_type(style_def& compound, selector_test::kind what) {
        tool::wchars text;
        // The list of selectors stays empty, which sets this test apart from those of read_nth.
        selector_test test{.what = what};
        if (lexer_.next_selector_token(false) != '(' || !lexer_.read_until(')', text) || !read_place(text, test.place))
            return false;
        compound.selector_tests.push(std::move(test));
        return true;
    }

    // "odd", "even", "3", "2n+1", "-n + 3".
    static bool read_place(tool::wchars text, nth_test& test) {
        text = text.trim();
        // The pairs are offset and step: odd is 1, 3, 5 and so on, even starts at 2.
        if (text.equals_ignore_case(u"odd")) return test = {1, 2}, true;
        if (text.equals_ignore_case(u"even")) return test = {2, 2}, true;

        // Takes the number off the front of `text`. When there are only a sign or nothing, it
        // returns false but still applies the sign to the number passed in.
        auto read_number = [&text](int& number, bool may_stand_apart) {
            int sign = text.starts_with(u"-") ? -1 : 1;
            if (sign < 0 || text.starts_with(u"+")) text = text.skip(1);
            if (may_stand_apart) text = text.trim_left();
            // The test for a digit refuses a second sign, as in "+-3".
            bool found = !text.is_empty() && tool::uchar::is_digit(text[0]) && tool::parse_int(text, number);
            number *= sign;
            return found;
        };
        // Starts at 1 because "n" means 1n. For "-n + 3" the sign makes it −1, the offset becomes
        // 3, and the result {3, −1} stands for the children 3, 2 and 1.
        int number = 1;
        bool has_number = read_number(number, false);
        if (!text.starts_with(u"n") && !text.starts_with(u"N")) {
            // A plain "3" gives {3, 0}: that child and no other. "0" becomes {−1, 0}, which is set
            // but fits no child.
            test = {number ? number : -1, 0};  // there is no 0th child, and two zeros would test nothing
            return has_number && text.is_empty();
        }
        text = text.skip(1).trim();
        int offset = 0;
        // Behind n there must be a sign or nothing. "2n 1" fails in the last line, as its text
        // isn't used up.
        if (!text.is_empty() && (text[0] == '+' || text[0] == '-') && !read_number(offset, true)) return false;
        test = {offset, number};
        return text.is_empty();
    }

    // Each pair of parentheses calls read_selector again, so this also limits how deep the calls
    // go.
    static constexpr int deepest = 32;
    // Whoever matches or frees a selector goes down from part to part.
    static constexpr int most_parts = 4000;

    css_lexer& lexer_;
    // False for searches, where pseudo-elements are refused.
    const bool in_sheet_;
    // Each method that raises it lowers it again on all its ways out.
    int nested_ = 0;  // parentheses around the place that is read
    int parts_ = 0;   // on the way to the place that is read
};

}  // namespace

// On success the lexer stands before the opening brace or at the end of the text. The lexer and
// the list belong to the caller, and what the list held before is lost.
bool read_selectors(css_lexer& lexer, bool in_sheet, tool::array<tool::handle<style_def>>& out) {
    selector_reader reader(lexer, in_sheet);
    out.clear();
    int token;
    do {
        tool::handle<style_def> selector = reader.read_selector();
        // One invalid selector costs the whole list, as the CSS standard wants it: "a, b:nonsense"
        // gives nothing at all.
        if (!selector) return out.clear(), false;
        out.push(std::move(selector));
        token = lexer.next_selector_token();
    } while (token == ',' && !tool::patience::is_over());
    // Given back so that the caller finds the start of the declarations.
    if (token == '{') lexer.push_back();
    return true;
}

tool::array<tool::handle<style_def>> parse_selector_list(tool::wchars text) {
    css_lexer lexer(text, {});
    tool::array<tool::handle<style_def>> selectors;
    // The result isn't looked at because a failure leaves the list empty, which is what the caller
    // gets for text that is no selector.
    read_selectors(lexer, false, selectors);
    return selectors;
}

}  // namespace html
