/*
 * Numbers list items and fills in counters and quotes on one walk through the page.
 * counting::visit takes an element's resets and increments first, then writes its text, then goes
 * through marker, before, children and after, so that each text sees just what precedes it. The
 * open counters lie on one stack, counters_, where first_own_ parts those made among the current
 * siblings from those further up. fill_counted_content walks through the page, then starts a new
 * walk for each popup that the first one doesn't reach.
 */
#include "style/counters.h"

#include "dom/document.h"
#include "dom/edited_text.h"
#include "dom/element_extras.h"
#include "foundation/patience.h"
#include "style/generated_text.h"
#include "style/numerals.h"
#include "style/rare_style.h"
#include "style/style_codes.h"

namespace html {

namespace {

using tool::value;

// The outer pair, then the one within.
std::u16string_view quotation_marks(const tool::ustring& language) {
    constexpr struct {
        std::u16string_view languages, marks;
    } rows[] = {{u"de cs sk sl bg lt ka is hr sr", u"\u201E\u201C\u201A\u2018"},
                {u"fr hy", u"«»«»"},
                {u"es it ca el gl eu no nb nn", u"«»\u201C\u201D"},
                {u"ru uk be", u"«»\u201E\u201C"},
                {u"pl ro hu", u"\u201E\u201D«»"},
                {u"sv fi", u"\u201D\u201D\u2019\u2019"},
                {u"nl", u"\u2018\u2019\u201C\u201D"},
                {u"ja", u"\u300C\u300D\u300E\u300F"}};
    // Two letters decide: "de-AT" is looked up as "de". The size is checked below because an empty
    // name would be found in any row.
    const std::u16string_view name = language.view().substr(0, 2);
    for (const auto& row : rows) {
        if (name.size() == 2 && row.languages.find(name) != std::u16string_view::npos) return row.marks;
    }
    return u"\u201C\u201D\u2018\u2019";
}

const tool::ustring list_items = u"list-item";

bool is_list(const element& e) {
    return e.tag == tag::ol || e.tag == tag::ul || e.tag == tag::menu || e.tag == tag::dir;
}

bool is_word(const value& v, std::u16string_view word) { return v.is_symbol() && v.get_chars().view() == word; }
bool is_quote(const value& v) {
    return is_word(v, u"open-quote") || is_word(v, u"close-quote") || is_word(v, u"no-open-quote") ||
           is_word(v, u"no-close-quote");
}

// In a way of the page's own.
bool counts_list_items(const document& page) { return page.extras_if_any() && page.extras_if_any()->counts_list_items; }

// A counter holds for the element that made it, for its siblings behind it, and for all that is in them.
class counting final : public counted_text {
public:
    counting(view& v, bool counts_list_items) : view_(v), counts_list_items_(counts_list_items) {}

    // Of a popup, one knows that it shows, whatever its style says.
    void visit(element& e, bool is_shown = false) {
        const style& s = e.used_style(view_);
        // Nothing inside a hidden element counts either, as the walk doesn't go on to its
        // children. is_shown lets only the popup itself through, not the hidden elements within
        // it.
        if (s.is_hidden() && !is_shown) return;
        count(e, s);
        // quote reads it, so it has to be set before a text is generated.
        current_ = &e;
        if (counts_list_items_ && s.display == display::list_item) e.extras().list_number = known(list_items).number;
        if (is_counted(s.content))
            set_generated_text(view_, e, generated_text(e, s.content, this));
        else if (e.tag == tag::pseudo_marker && !s.content.is_defined())
            set_generated_text(view_, e, marker_text(s));
        const css_content* made = e.generated();
        // Counters that e itself has made stay below this mark, as its siblings go on with them.
        // Those made from here on, by its content, are cut off again below.
        const size_t outer = std::exchange(first_own_, counters_.size());
        if (made && made->marker) visit(*tool::handle<element>(made->marker));
        if (made && made->before) visit(*tool::handle<element>(made->before));
        // What an editor's text counts is its own affair.
        std::optional<counting> apart;
        // It starts without counters or open quotes. Marker, before and after of the editor itself
        // still belong to the walk outside.
        if (is_editor(e)) apart.emplace(view_, counts_list_items_);
        for (int i = 0; i < e.child_count(); ++i) {
            const tool::handle<node> child = e.children()[size_t(i)];
            if (element* inner = child->as_element()) (apart ? *apart : *this).visit(*inner);
        }
        if (made && made->after) visit(*tool::handle<element>(made->after));
        counters_.resize(first_own_);
        // end_nested needs the mark of e's own level back, to look at the counters that e has
        // made.
        first_own_ = outer;
        end_nested();
    }

    // The text of a counter() or counters(), or of a quote.
    tool::ustring text_of(const value& item) override {
        if (is_quote(item)) return quote(item);
        const tool::function_value& call = *item.get_function();
        const tool::ustring name = call.param(0).to_string();
        const bool is_list = call.name == u"counters";
        enum_v<css_keywords::list_style_type> type;
        type.set_from_value(call.param(is_list ? 2 : 1));
        auto write = [&](int n) { return to_numeral(type.or_default(list_style_type::decimal), n); };
        // Unlike known, find makes no counter: one that nobody has started reads as 0.
        const counter* innermost = find(name);
        if (!is_list || !innermost) return write(innermost ? innermost->number : 0);
        const tool::ustring between = call.param(1).to_string();
        std::u16string text;
        // Goes from the outermost one inwards: with "." between, the third item of a list in the
        // second item of another reads "2.3".
        for (const counter& c : counters_) {
            if (c.name != name) continue;
            text += write(c.number).view();
            if (&c == innermost || is_too_long(text)) break;
            text += between.view();
        }
        return tool::ustring(text);
    }

private:
    // Of one in another one, and so on, they take the longer the deeper they lie.
    static bool is_too_long(const std::u16string& text) {
        // This much is written in any case. Beyond it, the text ends as soon as patience is over.
        constexpr size_t usual = 1000;
        return text.size() > usual && tool::patience::is_over_by_now();
    }

    struct counter {
        tool::ustring name;
        int number;
        int step = 1;  // from one list item to the next
    };

    // "chapter section 2": names, each with a number that may follow it.
    template <class Visit>
    static void each_count(const value& list, int otherwise, Visit&& visit) {
        const tool::slice<value> items = list.style_items();
        for (size_t i = 0; i < items.size(); ++i) {
            // Numbers are taken along with the name before them: "chapter section 2" gives chapter
            // the default and section the 2.
            if (!items[i].is_string()) continue;
            const bool has_number = i + 1 < items.size() && items[i + 1].is_number();
            visit(items[i].get_string(), has_number ? items[i + 1].get_int() : otherwise);
        }
    }

    // Behind an element, its siblings go on with a counter that was there before it.
    void end_nested() {
        // A list within an item makes a second list-item counter. Behind that inner list its
        // counter goes, and the next outer item counts on from the first one. Going backwards, an
        // erased counter doesn't move those that are still to be looked at.
        for (size_t i = counters_.size(); i-- > first_own_;) {
            const auto outer_end = counters_.begin() + std::ptrdiff_t(first_own_);
            const auto is_same = [&](const counter& c) { return c.name == counters_[i].name; };
            if (std::any_of(counters_.begin(), outer_end, is_same))
                counters_.erase(counters_.begin() + std::ptrdiff_t(i));
        }
    }

    counter* find(const tool::ustring& name) {
        // From the back, as the innermost of several with the same name is wanted.
        for (size_t i = counters_.size(); i-- > 0;) {
            if (counters_[i].name == name) return &counters_[i];
        }
        return nullptr;
    }

    // Looks only among the counters of the current siblings: a reset there sets the number anew,
    // while one of the same name from further up is left alone and covered by a new one.
    void start(const tool::ustring& name, int number) {
        for (size_t i = first_own_; i < counters_.size(); ++i) {
            if (counters_[i].name == name) return void(counters_[i].number = number);
        }
        counters_.push_back({name, number});
    }

    // The reference holds only until counters_ grows, so it must not be kept across another start.
    counter& known(const tool::ustring& name) {
        if (!find(name)) start(name, 0);
        return *find(name);
    }

    void count(element& e, const style& s) {
        const bool is_item = s.display == display::list_item;
        // Comes before counter-reset, so that a page can put its own number for list-item in place
        // of this one.
        if (is_list(e)) start_list(e);
        if (!s.rare.is_set()) {
            if (is_item) count_item(e);
            return;
        }
        each_count(s.rare->counter_reset, 0, [&](const tool::ustring& name, int n) { start(name, n); });
        bool counts_items = false;
        each_count(s.rare->counter_increment, 1, [&](const tool::ustring& name, int n) {
            known(name).number += n;
            counts_items |= name == list_items;
        });
        // An increment of list-item by the page replaces the automatic step; with both, the item
        // would count twice.
        if (is_item && !counts_items) count_item(e);
    }

    // ---- Lists number their items with a counter, too

    void start_list(const element& list) {
        int step = 1;
        // One step back, since count_item adds the step before the first item shows: a reversed
        // list of three starts at 4 and shows 3, 2, 1.
        const int first = first_list_number(list, step);
        start(list_items, first - step);
        known(list_items).step = step;
    }

    void count_item(const element& e) {
        counter& c = known(list_items);
        // A value attribute sets the number, and the items behind go on from there: with a step of
        // 1, 11 follows 10.
        c.number = e.has_attribute(attr::value) ? e.attributes().get_int(attr::value, 0) : c.number + c.step;
    }

    tool::ustring marker_text(const style& s) {
        const int type = s.list_style_type.or_default(list_style_type::decimal);
        if (type == list_style_type::text) return s.rare_text->list_style_text.get_string();
        if (type == list_style_type::none) return {};
        // Shapes have only a space behind them, numbers a dot as well: "3. ".
        const bool is_shape = type >= list_style_type::disc && type <= list_style_type::square;
        return to_numeral(type, known(list_items).number) + (is_shape ? u" " : u". ");
    }

    // The pair for the depth; deeper ones use the last.
    tool::ustring quote(const value& word) {
        const bool opens = is_word(word, u"open-quote") || is_word(word, u"no-open-quote");
        // A closing quote without an open one writes nothing, and must not take the depth below
        // zero.
        if (!opens && quotes_ == 0) return {};
        // Both marks of a pair get the same depth: opening from 0 uses 0 and leaves 1, closing
        // goes back to 0 before it is used.
        const int depth = opens ? quotes_++ : --quotes_;
        // These two change the depth and write nothing, so they are sorted out only after it has
        // been counted.
        if (is_word(word, u"no-open-quote") || is_word(word, u"no-close-quote")) return {};
        const value& declared = current_->used_style().rare_text->quotes;
        if (declared.is_null(value::none)) return {};
        const tool::slice<value> own = declared.style_items();
        const int pairs = own.size() >= 2 && !declared.is_null(value::automatic) ? int(own.size()) / 2 : 0;
        // Each pair takes two places, the opening mark first. With two pairs, a closing quote at
        // depth 3 gives min(3, 1) * 2 + 1 = 3, the closing mark of the inner pair. Without
        // declared pairs, it picks from the two of quotation_marks.
        const size_t at = size_t(std::min(depth, pairs ? pairs - 1 : 1) * 2 + !opens);
        if (pairs) return own[at].to_string();
        // Of the language around the quoted words.
        const element* speaker = current_->pseudo_kind() && current_->owner() ? current_->owner() : current_;
        const char16_t usual =
            quotation_marks(speaker->style_parent() ? speaker->style_parent()->lang() : tool::ustring())[at];
        return tool::ustring(&usual, 1);
    }

    view& view_;
    const bool counts_list_items_;
    element* current_ = nullptr;
    std::vector<counter> counters_;
    size_t first_own_ = 0;  // those before it belong to elements further up
    int quotes_ = 0;        // that are open
};

}  // namespace

// Counts only the list's own li children, not those of lists within. It writes step just for
// reversed lists, so callers set it to 1 before. A start attribute wins over the count but keeps
// the direction: reversed from 10 gives 10, 9, 8.
int first_list_number(const element& list, int& step) {
    static const int reversed = attr::id_of_name("reversed");
    int first = 1;
    if (list.tag == tag::ol && list.has_attribute(reversed)) {
        step = -1, first = 0;
        for (const element* e = list.first_element(); e; e = e->next_element()) first += e->tag == tag::li;
    }
    return list.attributes().get_int(attr::start, first);
}

bool counts_list_items(const rare_box_style& s) {
    auto names_them = [](const value& counts) {
        const tool::slice<value> items = counts.style_items();
        return std::any_of(items.begin(), items.end(),
                           [](const value& v) { return v.is_string() && v.get_string() == list_items; });
    };
    return names_them(s.counter_reset) || names_them(s.counter_increment);
}

bool is_counted(const value& content) {
    if (is_quote(content) || content.is_function_call(u"counter") || content.is_function_call(u"counters")) return true;
    // One part that counts is enough, and a part may be a list again.
    return content.is_array() && std::any_of(content.style_items().begin(), content.style_items().end(), is_counted);
}

void note_counted_content(document& page) {
    for (document* around = &page; around;) {
        around->extras().has_counted_content = true;
        around = around->parent() ? around->parent()->get_document() : nullptr;
    }
}

// Whether `counting`, which goes through the page, doesn't come to the popup.
static bool is_left_out(view& v, element& popup) {
    // The page's walk stops at hidden elements, so a single one, from the popup upwards, keeps it
    // away. It also doesn't come to a popup whose topmost ancestor isn't a document.
    const element* top = nullptr;
    for (element* e = &popup; e; top = e, e = e->parent()) {
        if (e->used_style(v).is_hidden()) return true;
    }
    return !top->is_document();
}

void fill_counted_content(view& v, document& page, tool::slice<tool::handle<element>> popups) {
    counting(v, counts_list_items(page)).visit(page);
    // What a popup counts is its own affair: the numbers of the page stay as they are while it shows.
    for (const tool::handle<element>& popup : popups) {
        const document* of = popup->get_document();
        // Only those left out are visited, as a second walk would write over the numbers that the
        // page's own has given.
        if (of && is_left_out(v, *popup)) counting(v, counts_list_items(*of)).visit(*popup, true);
    }
}

}  // namespace html
