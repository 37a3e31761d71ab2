/*
 * Grows a random page from a seed, changes it at random, and checks that its styles and boxes are
 * those of a page loaded from the resulting markup. A series draws its page and its changes from
 * one random generator; after a handful of changes it lets the page settle, loads the markup anew
 * and compares the two element by element. States such as hover aren't in the markup, so they are
 * carried over to the new page before the comparison. The first difference ends the run and is
 * returned with the markup and the changes that led to it, and an empty string means that none was
 * found.
 */
#include "tests/view/changing_page.h"

#include "dom/markup.h"
#include "foundation/text_convert.h"
#include "style/computed_style.h"
#include "tests/layout/laid_out_page.h"

#include <random>

namespace tests {

namespace {

using namespace html;

// make_rules() joins these to selectors such as "ul:has(li) > .x". Many of them depend on things
// that change() alters: classes, the attribute t, states, language, direction, and the place of an
// element among its siblings.
constexpr const char* compounds[] = {"b",
                                     "i",
                                     "div",
                                     "li",
                                     "img",
                                     ".x",
                                     ".y",
                                     "*",
                                     "b.x",
                                     "[t]",
                                     "[t=a]",
                                     ":first-child",
                                     ":last-child",
                                     ":nth-child(2)",
                                     ":nth-last-child(2)",
                                     ":only-child",
                                     ":last-of-type",
                                     ":empty",
                                     ":has-child",
                                     ":has-children",
                                     "ul:has(li)",
                                     ":has(b)",
                                     ":disabled",
                                     ":read-only",
                                     ":checked",
                                     ":hover",
                                     ":lang(fr)",
                                     ":rtl",
                                     ":not(.x)",
                                     ":not(:empty)",
                                     ":not(:disabled)"};
// The blank stands here twice, so two of five picks join an element with one anywhere above it.
constexpr const char* combinators[] = {" ", " ", " > ", " + ", " ~ "};
// These are format strings that get a number from 1 to 9, so "font-size:1%dpx" gives 11 to 19
// pixels. Those without a place for the number ignore it. Some set the variable --v and others use
// it, so a change in one rule can reach an element through another.
constexpr const char* bodies[] = {
    "width:%dpx",     "font-size:1%dpx",      "padding:%dpx", "margin-left:%dpx",
    "display:none",   "display:inline",       "--v:%dpx",     "height:var(--v)",
    "border:inherit", "border:%dpx solid",    "color:#%d00",  "letter-spacing:0.%dem",
    "display:block",  "content-isolate:none", "columns:%d",   "height:calc(var(--v) * 2)"};
// add_elements() cuts the name for the end tag out of these, so an entry must have its name right
// behind the bracket, followed by a blank or the closing bracket.
constexpr const char* starts[] = {
    "<b>",      "<b class=x>",   "<i>",         "<i class='x y'>",           "<div t=a>",
    "<div>",    "<div lang=fr>", "<b dir=rtl>", "<div style='padding:3px'>", "<fieldset disabled>",
    "<button>", "<li class=y>"};
// The two drawings differ in width and height, so an image that goes from one to the other has to
// be laid out again.
constexpr const char16_t* pictures[] = {u"data:image/svg+xml,<svg width='30' height='20'/>",
                                        u"data:image/svg+xml,<svg width='9' height='50'/>", u"missing.png"};

class series {
public:
    explicit series(unsigned seed) : random_(seed), page_(std::make_unique<laid_out_page>(make_page())) {
        // Pages are compared at rest, and a style on its way to another value would differ from
        // that of the new page. compare() switches animations off there as well.
        page_->view->set_animations_enabled(false);
    }

    std::string run() {
        constexpr int steps = 6;
        for (int step = 0; step < steps; ++step) {
            // Taken before the changes, as the report needs the markup they started from.
            std::string before = markup();
            history_.clear();
            // One to four changes are made before the page may update, so they can also get in
            // each other's way, such as an element that is moved and then removed.
            for (size_t changes = 1 + pick(4); changes--;) change();
            settle(*page_);
            if (std::string found = compare(); !found.empty())
                return "step " + std::to_string(step) + "\n" + before + "\n" + history_ + "gives\n" + markup() + "\n" +
                       found;
        }
        return {};
    }

private:
    // Gives a number from 0 to count - 1. The count can't be 0, as that would divide by zero.
    size_t pick(size_t count) { return random_() % count; }
    template <class T, size_t n>
    T pick(T (&list)[n]) {
        return list[pick(n)];
    }

    // One update can make another necessary, so this goes on until update() reports nothing more.
    // Both pages pass through here before they are compared.
    static void settle(laid_out_page& page) {
        while (page.view->update()) {
        }
        page.view->flush_updates();
    }

    std::string make_rules() {
        std::string rules;
        // Makes one to four rules of one to three compounds each. The counter has already gone
        // down when the body runs, so it is 0 at the last compound, which gets the opening brace
        // in place of a combinator.
        for (size_t count = 1 + pick(4); count--;) {
            for (size_t parts = pick(3) + 1; parts--;)
                rules += std::string(pick(compounds)) + (parts ? pick(combinators) : "{");
            rules += std::string(tool::format(pick(bodies), int(pick(9)) + 1).view()) + "}";
        }
        return rules;
    }

    void add_elements(std::string& out, int depth) {
        // The outermost call, with depth 2, makes one to four elements, and deeper ones make none
        // to three. The page thus has at least one random element and at most three levels of
        // them.
        for (size_t count = pick(4) + (depth == 2); count--;) {
            std::string start = pick(starts);
            out += start;
            if (depth) add_elements(out, depth - 1);
            if (pick(3) == 0) out += "word ";
            // The name ends at the first blank or bracket: in the start tag of a b with a class
            // that is position 2, so one letter is taken from position 1 and the end tag closes a
            // b.
            out += "</" + start.substr(1, start.find_first_of(" >") - 1) + ">";
        }
    }

    // One random sheet stands before the elements and one behind them. The fixed list and image
    // make sure that selectors and changes for them find something at the start.
    std::string make_page() {
        std::string page =
            "<style>b, i { display: block }</style><style>" + make_rules() + "</style><ul><li>one<li>two</ul><img/>";
        add_elements(page, 2);
        return page + "<style>" + make_rules() + "</style>";
    }

    document& root() const { return *page_->view->root(); }
    static std::string markup_of(const laid_out_page& page) {
        return tool::utf8::from_wchars(inner_markup(page.view->root()->get_body())).c_str();
    }
    std::string markup() const { return markup_of(*page_); }

    // Falls back to the body when nothing matches, for instance after the last image was removed.
    // Callers that can't do with the body have to look at the tag.
    element& any(tool::wchars selector) {
        auto all = root().select_all(selector);
        if (all.is_empty()) return root().get_body();
        return *all[int(pick(size_t(all.size())))];
    }

    void note(const element& e, const std::string& what) {
        // The uid tells apart elements with the same name, and the report on a wrong style gives
        // it too.
        history_ += std::string(e.debug_name().view()) + " " + std::to_string(e.uid()) + ": " + what + "\n";
    }

    void set(element& e, int attribute, const char16_t* value) {
        if (e.tag == tag::body) return;  // the markup that is loaded anew doesn't tell of it
        note(e, std::string(attr::name_of_id(attribute).view()) + "=" +
                    (value ? tool::utf8::from_wchars(value).c_str() : "(none)"));
        // A null value takes the attribute away, while an empty string sets it without a value,
        // which is a different thing for disabled and readonly.
        if (value)
            e.set_attribute(attribute, value, page_->view.get());
        else
            e.remove_attribute(attribute, page_->view.get());
    }

    void change() {
        view* v = page_->view.get();
        static const int t = attr::id_of_name("t");
        // A null stands for removing the attribute. Classes are listed twice, so they come up in
        // two of nine picks.
        const struct {
            int attribute;
            const char16_t* values[4];
        } attributes[] = {{attr::class_, {u"x", u"y", u"x y", nullptr}},
                          {attr::class_, {u"x", u"y", u"x y", nullptr}},
                          {t, {u"a", u"b", nullptr, nullptr}},
                          {attr::disabled, {u"", u"", nullptr, u"no"}},
                          {attr::readonly, {u"", u"", nullptr, u"no"}},
                          {attr::lang, {u"fr", u"de", nullptr, u"fr"}},
                          {attr::dir, {u"rtl", u"ltr", nullptr, u"rtl"}},
                          {attr::style, {u"font-size:20px", u"padding:9px", nullptr, u""}},
                          {attr::type, {u"a", u"1", nullptr, u"text"}}};
        constexpr uint64_t states[] = {element_state::hover, element_state::checked, element_state::disabled,
                                       element_state::read_only};
        element& e = any(u"body *:not(style)");
        constexpr size_t new_child = 5;
        // Numbers 0 to 9 have cases of their own and 10 to 15 go to the default, so an attribute
        // changes in 6 of 16 picks. If the page has run out of elements, e is the body, and a new
        // child is the one change made, which lets the page grow again.
        switch (e.tag == tag::body ? new_child : pick(16)) {
            default: {
                const auto& row = attributes[pick(std::size(attributes))];
                return set(e, row.attribute, row.values[pick(4)]);
            }
            case 0: return set(any(u"img"), attr::src, pick(pictures));
            case 1: note(e, "state"); return void(e.set_state(v, pick(states)));
            case 2: note(e, "state taken"); return void(e.clear_state(v, pick(states)));
            case 3: note(e, "removed"); return void(e.remove(true, v));
            case 4: {
                element& place = any(u"div, ul, b");
                // An element can't be moved into itself or into something that lies within it, as
                // that would cut the branch off from the page and close it into a ring.
                if (place.is_descendant_of(e, true)) return;
                note(e, "moved into " + std::string(place.debug_name().view()) + std::to_string(place.uid()));
                return place.insert_child(int(pick(3)), &e, v);
            }
            case new_child: {
                element& place = any(u"div, ul, b, i");
                note(place, "new child");
                // The child is put together before it goes in, with or without text, so that rules
                // about empty elements see both kinds arrive.
                tool::handle<element> fresh = new element(pick(2) ? int(tag::li) : int(tag::b));
                if (pick(2)) fresh->append_child(new text(u"new"));
                return place.insert_child(int(pick(3)), fresh, v);
            }
            case 6: {
                element& sheet = any(u"style");
                // Without a sheet left, any() gives the body, and setting its text would replace
                // the whole page.
                if (sheet.tag != tag::style) return;
                std::string rules = make_rules();
                note(sheet, "rules " + rules);
                return void(sheet.set_text(tool::utf8::to_wide_string(tool::chars(rules)), v));
            }
            case 7: return set(any(u"style"), attr::disabled, pick(2) ? u"" : nullptr);
            case 8: {
                tool::handle<element> sheet = new element(tag::style);
                std::string rules = make_rules();
                sheet->append_child(new text(tool::utf8::to_wide_string(tool::chars(rules))));
                note(e, "new sheet beside " + rules);
                // e can't be the body here, as the switch sends that to the new child, so it has a
                // parent. The sheet takes the place of e and moves it one further, which also
                // matters to rules that count children.
                return e.parent()->insert_child(e.index(), sheet, v);
            }
            case 9: {
                element& sheet = any(u"style");
                if (sheet.tag != tag::style) return;
                note(sheet, "removed");
                return void(sheet.remove(true, v));
            }
        }
    }

    std::string compare() const {
        laid_out_page anew(markup());
        anew.view->set_animations_enabled(false);
        settle(anew);
        // The lists are walked side by side by index from here on, which works only while both
        // pages have the same elements; hence the check of markup and length right below.
        auto ours = root().select_all(u"*"), theirs = anew.view->root()->select_all(u"*");
        // No markup says that: a list item in a piece of text.
        if (markup_of(anew) != markup_of(*page_) || ours.size() != theirs.size()) return {};
        // Elements below hidden ones take their states from their attributes when somebody asks for their styles.
        for (int i = 0; i < ours.size(); ++i) ours[i]->used_style(*page_->view), theirs[i]->used_style(*anew.view);
        // Markup doesn't tell them.
        bool has_states = false;
        // The same four states that change() sets and clears. Others are left out of the
        // comparison.
        constexpr uint64_t told =
            element_state::hover | element_state::checked | element_state::disabled | element_state::read_only;
        for (int i = 0; i < ours.size(); ++i) {
            const uint64_t wanted = ours[i]->stored_state().all() & told;
            if (wanted == (theirs[i]->stored_state().all() & told)) continue;
            // All four are cleared before the wanted ones are set, or a state that just the new
            // page has would stay. If ours is checked and theirs disabled, theirs ends up checked
            // alone.
            theirs[i]->set_stored_state(told, false);
            theirs[i]->set_stored_state(wanted, true);
            has_states = true;
        }
        if (has_states) {
            // The new page was styled and laid out with its earlier states, so its styles and
            // layouts have to be made once more before they can serve as the measure.
            anew.view->root()->restyle_all();
            for (const auto& e : theirs) e->drop_layout(anew.view.get());
            settle(anew);
        }
        for (int i = 0; i < ours.size(); ++i) {
            // Styles come before boxes, as a wrong style often explains a wrong box. The walk
            // stops at the first element that differs, so a parent is named rather than the
            // children that inherit from it.
            const style &is = ours[i]->used_style(*page_->view), &should_be = theirs[i]->used_style(*anew.view);
            if (!is.equals(should_be))
                return std::string(ours[i]->debug_name().view()) + " " + std::to_string(ours[i]->uid()) +
                       " has the style\n" + text_of(is) + "\nin place of\n" + text_of(should_be);
        }
        // Boxes can differ although the styles agree, when a layout was kept that should have been
        // made anew. Both are compared as text, which can go into the report as it is.
        const std::string boxes = page_->boxes(u"*", true), expected = anew.boxes(u"*", true);
        return boxes == expected ? "" : "has the boxes\n" + boxes + "\nin place of\n" + expected;
    }

    static std::string text_of(const style& s) { return tool::utf8::from_wchars(s.definition().to_string()).c_str(); }

    // This has to stand before page_: members are initialised in the order of their declaration,
    // and make_page() already draws from it.
    std::mt19937 random_;
    std::unique_ptr<laid_out_page> page_;
    std::string history_;
};

}  // namespace

std::string difference_after_changes(unsigned seed) { return series(seed).run(); }

}  // namespace tests
