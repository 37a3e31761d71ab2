#include "style/counters.h"

#include "dom/document.h"
#include "dom/element_extras.h"
#include "style/generated_text.h"
#include "style/numerals.h"
#include "style/rare_style.h"
#include "style/style_codes.h"
#include "view/view.h"

namespace html {

namespace {

using tool::value;

bool is_word(const value& v, std::u16string_view word) { return v.is_symbol() && v.get_chars().view() == word; }
bool is_quote(const value& v) {
    return is_word(v, u"open-quote") || is_word(v, u"close-quote") || is_word(v, u"no-open-quote") ||
           is_word(v, u"no-close-quote");
}

// A counter holds for the element that made it, for its siblings behind it, and for all that is in them.
class counting final : public counted_text {
public:
    explicit counting(view& v) : view_(v) {}

    void visit(element& e) {
        const style& s = e.used_style(view_);
        if (s.is_hidden()) return;
        count(s);
        current_ = &e;
        if (is_counted(s.content)) set_generated_text(view_, e, generated_text(e, s.content, this));
        const css_content* made = e.generated();
        const size_t outer = std::exchange(first_own_, counters_.size());
        if (made && made->before) visit(*tool::handle<element>(made->before));
        for (int i = 0; i < e.child_count(); ++i) {
            const tool::handle<node> child = e.children()[size_t(i)];
            if (element* inner = child->as_element()) visit(*inner);
        }
        if (made && made->after) visit(*tool::handle<element>(made->after));
        counters_.resize(first_own_);
        first_own_ = outer;
    }

    // The text of a counter() or counters(), or of a quote.
    tool::ustring text_of(const value& item) override {
        if (is_quote(item)) return quote(item);
        const tool::function_value& call = *item.get_function();
        const tool::ustring name = call.param(0).to_string();
        const bool is_list = call.name == u"counters";
        const int type = numeral_type(call.param(is_list ? 2 : 1));
        tool::ustring text;
        for (size_t i = counters_.size(); i-- > 0;) {
            if (counters_[i].name != name) continue;
            const tool::ustring number = to_numeral(type, counters_[i].number);
            text = text.is_empty() ? number : number + call.param(1).to_string() + text;
            if (!is_list) break;
        }
        return text.is_empty() ? to_numeral(type, 0) : text;
    }

private:
    struct counter {
        tool::ustring name;
        int number;
    };

    static int numeral_type(const value& name) {
        enum_v<css_keywords::list_style_type> type;
        if (name.is_null(value::none)) return list_style_type::none;
        return name.is_string() && type.set_from_value(name) ? type.or_default() : int(list_style_type::decimal);
    }

    // "chapter section 2": names, each with a number that may follow it.
    template <class Visit>
    static void each_count(const value& list, int otherwise, Visit&& visit) {
        const tool::slice<value> items = list.items();
        for (size_t i = 0; i < items.size(); ++i) {
            if (!items[i].is_string()) continue;
            const bool has_number = i + 1 < items.size() && items[i + 1].is_number();
            visit(items[i].get_string(), has_number ? items[i + 1].get_int() : otherwise);
        }
    }

    counter* find(const tool::ustring& name) {
        for (size_t i = counters_.size(); i-- > 0;) {
            if (counters_[i].name == name) return &counters_[i];
        }
        return nullptr;
    }

    void start(const tool::ustring& name, int number) {
        for (size_t i = first_own_; i < counters_.size(); ++i) {
            if (counters_[i].name == name) return void(counters_[i].number = number);
        }
        counters_.push_back({name, number});
    }

    void count(const style& s) {
        if (!s.rare.is_set()) return;
        each_count(s.rare->counter_reset, 0, [&](const tool::ustring& name, int n) { start(name, n); });
        each_count(s.rare->counter_increment, 1, [&](const tool::ustring& name, int n) {
            if (!find(name)) start(name, 0);
            find(name)->number += n;
        });
        each_count(s.rare->counter_set, 0, [&](const tool::ustring& name, int n) {
            if (!find(name)) start(name, 0);
            find(name)->number = n;
        });
    }

    // The pair for the depth; deeper ones use the last.
    tool::ustring quote(const value& word) {
        constexpr std::u16string_view usual[] = {u"\u201C", u"\u201D", u"\u2018", u"\u2019"};
        const bool opens = is_word(word, u"open-quote") || is_word(word, u"no-open-quote");
        if (!opens && quotes_ == 0) return {};
        const int depth = opens ? quotes_++ : --quotes_;
        if (is_word(word, u"no-open-quote") || is_word(word, u"no-close-quote")) return {};
        const value& declared = current_->used_style().rare_text->quotes;
        if (declared.is_null(value::none)) return {};
        const tool::slice<value> own = declared.items();
        const int pairs = own.size() >= 2 && !declared.is_null(value::automatic) ? int(own.size()) / 2 : 0;
        const size_t at = size_t(std::min(depth, pairs ? pairs - 1 : 1) * 2 + !opens);
        return pairs ? own[at].to_string() : tool::ustring(usual[at]);
    }

    view& view_;
    element* current_ = nullptr;
    std::vector<counter> counters_;
    size_t first_own_ = 0;  // those before it belong to elements further up
    int quotes_ = 0;        // that are open
};

}  // namespace

bool is_counted(const value& content) {
    if (is_quote(content) || content.is_function_call(u"counter") || content.is_function_call(u"counters")) return true;
    return content.is_array() && std::any_of(content.items().begin(), content.items().end(), is_counted);
}

void fill_counted_content(view& v, document& page) { counting(v).visit(page); }

}  // namespace html
