// new Tokenizer(element, "text/html"): the tokens of the text that an element shows, for those who colour it.
#include "dom/element_walker.h"
#include "dom/markup_tokenizer.h"
#include "dom/text_marks.h"
#include "dom/tree_order.h"
#include "dom/vocabulary.h"
#include "foundation/source_tokenizer.h"
#include "script/dom/wrapper_cache.h"
#include "script/modules/system_modules.h"
#include "script/selection/range_class.h"

namespace qjs {

namespace {

// The texts of an element, one after the other; a line feed stands before each.
class element_text {
public:
    // Joins the texts and notes where each begins. "ab" and "c" become "\nab\nc", with pieces at 0
    // and 3; a piece starts at its line feed, and its characters follow one place later. If there
    // is a view, earlier marks on these texts are removed, so that new colours start from plain
    // text.
    element_text(html::view* v, html::element& e) : element(&e) {
        for (html::node* n = html::next_node(e, e); n; n = html::next_node(*n, e)) {
            if (!n->is_text()) continue;
            if (v) html::replace_marks(*v, n->start_position(), n->end_position(), {});
            pieces_.push_back({all.size(), n});
            all += u'\n';
            all += n->chars().view();
        }
        // The reader of markup makes one character of two.
        for (size_t at = 0; (at = all.find(u"\r\n", at)) != all.npos;) all[at] = u' ';
    }
    ~element_text() {
        for (const piece& p : pieces_) release_later(p.text);
        release_later(element);
    }

    // Turns an index in the joined text into a place in one of the nodes. In "\nab\nc", index 3 is
    // the border: as an end it belongs to "ab", at offset 2, and as a start to "c", at offset 0,
    // since the line feed itself counts as the first character behind it.
    html::bookmark place(size_t at, bool is_end) const {
        const size_t inside = is_end && at ? at - 1 : at;
        const auto behind = std::ranges::upper_bound(pieces_, inside, {}, &piece::start);
        // Happens only if the element has no text, as the first piece starts at 0.
        if (behind == pieces_.begin()) return {};
        const piece& in = *(behind - 1);
        return place_in(in.text.get(), int(std::max(at, in.start + 1) - in.start - 1));
    }

    const tool::handle<html::element> element;
    std::u16string all;

private:
    struct piece {
        size_t start;
        tool::handle<html::node> text;
    };
    // In ascending order of start, which the binary search in place() relies on.
    std::vector<piece> pieces_;
};

// Reads markup from a part of the joined text, while its positions count in the whole. The members
// depend on their order: the stream reads from the bytes and the tokenizer from the stream, so
// each must be made after the one that it uses.
class markup_reader {
public:
    markup_reader(std::u16string_view text, size_t start)
        : start_(start),
          bytes_({reinterpret_cast<const tool::byte*>(text.data()), text.size() * 2}),
          in_(bytes_, {{}, "utf-16le"}),
          tokens(in_) {}

    // The stream counts from where its part begins, so the start is added to get an index in the
    // whole text.
    size_t position() const { return start_ + in_.position(); }
    // Moves forward only: for a place that has already been passed, nothing happens. It skips at
    // most what is buffered, in as many rounds as needed, and stops at the end of the input.
    void go_on_from(size_t at) {
        while (position() < at && in_.peek()) in_.skip(std::min(at - position(), in_.buffered().size()));
    }

private:
    const size_t start_;
    // Its own copy of the characters as bytes, which must live as long as the stream.
    const tool::array<tool::byte> bytes_;
    html::istream in_;

public:
    html::markup_tokenizer tokens;
};

// Switches between markup and source code within one text, as for a script inside a page. A stack
// of levels holds the modes. Each markup level keeps its own reader, while one source tokenizer
// serves whichever level is on top. The range of the latest token, start_ and end_, is common to
// them all, and a new level or a return to an old one goes on at end_.
class script_tokenizer final : public tool::resource_x<script_tokenizer> {
public:
    script_tokenizer(html::view* v, html::element& e, bool is_markup) : text_(v, e) { enter(is_markup, {}); }

    void push(bool is_markup, std::u16string terminator) {
        // Levels alternate between markup and source, so asking for the present kind is an error.
        if (is_markup == bool(levels_.back().markup))
            throw om::type_error(is_markup ? "already is a markup tokenizer" : "already is a code tokenizer");
        enter(is_markup, std::move(terminator));
    }
    void pop() {
        // The level that the constructor made stays, as the other methods take levels_.back() for
        // granted.
        if (levels_.size() == 1) return;
        levels_.pop_back();
        // The markup reader stood still while the source was read, and has to catch up. The
        // terminator hasn't been consumed, so after a script the markup goes on with its
        // "</script>".
        if (levels_.back().markup) levels_.back().markup->go_on_from(end_);
        begin_source();
    }

    JSValue next(const xcontext&);

    const element_text& text() const { return text_; }
    // The two flags matter where a token touches the border of two texts: its end stays in the
    // earlier one, its start moves to the later.
    tool::handle<range> token_range() const { return new range(text_.place(start_, false), text_.place(end_, true)); }
    tool::wchars value() const { return markup() ? markup()->tokens.text() : source_->token_text(); }
    markup_reader* markup() const { return levels_.back().markup.get(); }

private:
    struct level {
        std::unique_ptr<markup_reader> markup;  // none for source texts
        std::u16string terminator;
    };
    // The new level begins behind the latest token. Markup gets its terminator applied here, by
    // cutting the text off before it; for source code, read() watches for it.
    void enter(bool is_markup, std::u16string terminator) {
        level entered{nullptr, std::move(terminator)};
        if (is_markup) {
            const size_t island =
                entered.terminator.empty() ? text_.all.npos : text_.all.find(entered.terminator, end_);
            // Without a terminator, or if it isn't found, npos goes through as the length and the
            // part reaches to the end of the text. It must not have end_ subtracted.
            entered.markup = std::make_unique<markup_reader>(
                std::u16string_view(text_.all).substr(end_, island == text_.all.npos ? island : island - end_), end_);
        }
        levels_.push_back(std::move(entered));
        begin_source();
    }
    // It reads one character ahead, so that nobody else may take its place.
    void begin_source();
    char16_t read();

    element_text text_;
    std::vector<level> levels_;
    std::optional<tool::source_tokenizer> source_;
    size_t start_ = 0, end_ = 0;  // of the token
    size_t read_ = 0;             // by the source tokenizer
    // Whether the latest read() moved read_ on. At the end of the text or of an island it did not,
    // and there is no character to give back.
    bool has_read_character_ = false;
};

// Gives the source tokenizer its next character. Before a terminator it gives island_end, and
// behind the last character a zero; neither moves read_, so asking again gives the same answer.
char16_t script_tokenizer::read() {
    const std::u16string_view rest = std::u16string_view(text_.all).substr(read_);
    const std::u16string& terminator = levels_.back().terminator;
    const bool is_island_end = !terminator.empty() && rest.starts_with(terminator);
    has_read_character_ = !is_island_end && !rest.empty();
    if (is_island_end) return tool::source_tokenizer::island_end;
    return rest.empty() ? u'\0' : text_.all[read_++];
}

// A new tokenizer replaces the old one, because that one may hold a character that it read ahead.
// Starting again at end_ reads this character anew. The callbacks keep `this`, so the object must
// not move in memory.
void script_tokenizer::begin_source() {
    read_ = end_;
    source_.emplace([this] { return read(); }, true);
    // With a character read ahead, the border lies one before read_. For "ab+" the name is known
    // to end once "+" is read: read_ is 3 and end_ becomes 2. If the text ends after "ab", the
    // zero didn't advance read_, which is 2 already, so nothing is subtracted.
    source_->on_start = [this](int ahead) { start_ = read_ - (ahead && has_read_character_); };
    source_->on_end = [this](int ahead) { end_ = read_ - (ahead && has_read_character_); };
}

const char* name_of(html::markup_token token) {
    using enum html::markup_token;
    switch (token) {
        case start_tag: return "tag-start";
        case end_tag: return "tag-end";
        case tag_end: return "tag-head-end";
        case empty_tag_end: return "tag-empty-end";
        case attribute: return "tag-attr";
        case text: return "text";
        case comment: return "comment";
        case cdata: return "cdata";
        case instruction: return "pi";
        case doctype: return "doc-type";
        case entity: return "entity";
        case error: return "error";
        case end: break;
    }
    // Null marks the end of the markup, which scripts see as null from nextToken().
    return nullptr;
}

const char* name_of(int token) {
    using t = tool::source_tokenizer;
    switch (token) {
        case t::end: return nullptr;
        case t::number: return "number";
        case t::number_with_unit: return "number-unit";
        case t::text: return "string";
        case t::name: return "name";
        case t::comment: return "comment";
        case t::operators: return "operator";
        case t::open_parenthesis: return "opening-paren";
        case t::close_parenthesis: return "closing-paren";
        case t::broken_text: return "error";
        // Not null, so that a script can tell the end of an island, where it may pop(), from the
        // end of the text.
        case t::end_of_island: return "island-end";
        // A kind without a name still gives a text, since null would end the script's loop too
        // early.
        default: return "unknown";
    }
}

// Advances by one token and gives its name, or null at the end. For markup, the range is measured
// around the call; for source code, the callbacks set it while the tokenizer runs.
JSValue script_tokenizer::next(const xcontext& c) {
    const char* name = nullptr;
    if (markup_reader* m = markup()) {
        start_ = m->position();
        const html::markup_token token = m->tokens.next();
        name = name_of(token);
        end_ = m->position();
        // Of an attribute, not the blanks before it.
        while (token == html::markup_token::attribute && start_ < end_ && text_.all[start_] <= u' ') ++start_;
    } else {
        name = name_of(source_->next_token());
    }
    return name ? make_string_utf8(c, name) : JS_NULL;
}

// ---- Members

bool is_markup_type(const tool::string& mime_type) {
    if (mime_type.like("text/htm*") || mime_type == "text/svg" || mime_type.like("text/xml*")) return true;
    for (const char* source : {"text/*", "*/json", "*script", "application/*"}) {
        if (mime_type.like(source)) return false;
    }
    throw om::type_error("not supported mime type");
}

tool::handle<script_tokenizer> make_tokenizer(const xcontext& c, JSValueConst element, tool::string mime_type) {
    if (is_undefined(element) || JS_IsNull(element)) throw om::type_error("not a DOM element");
    // The view may be null, in which case no marks are cleared.
    return new script_tokenizer(c.view(), unwrap<html::element>(element), is_markup_type(mime_type));
}

html::element* element(script_tokenizer& t) { return t.text().element.get(); }
same_object push(script_tokenizer& t, tool::string mime_type, tool::ustring terminator) {
    // Only these three exact names mean markup here; any other type opens a level for source code,
    // without an error.
    const bool is_markup = mime_type == "text/html" || mime_type == "text/svg" || mime_type == "text/xml";
    t.push(is_markup, std::u16string(terminator.view()));
    return {};
}
same_object pop(script_tokenizer& t) { return t.pop(), same_object(); }
JSValue next_token(const xcontext& c, script_tokenizer& t) { return t.next(c); }
tool::handle<range> token_range(script_tokenizer& t) { return t.token_range(); }
tool::ustring value(script_tokenizer& t) { return t.value(); }
// Empty while source code is being read, as there is no markup reader to ask.
tool::string tag_name(script_tokenizer& t) { return t.markup() ? t.markup()->tokens.tag_name() : tool::chars(); }
tool::string attribute_name(script_tokenizer& t) {
    return t.markup() ? t.markup()->tokens.attribute_name() : tool::chars();
}

// Describes a tag by three numbers: its kind, its content model and its content. Case doesn't
// matter. Names that aren't built in give three zeros, and the check must come first, because the
// tables are asked by id.
std::vector<int> element_type(tool::string name) {
    const int id = html::tag::id_of_name(name.to_lower(), false);
    if (id < 0 || id >= html::tag::built_in_count) return {0, 0, 0};
    return {int(html::tag::get_kind(id)), int(html::tag::get_content_model(id)), int(html::tag::get_content(id))};
}

// tokenValue and markupAttributeValue are the same getter: for an attribute, the token's text is
// its value.
constinit const auto tokenizer_members =
    members(tag("Tokenizer"), getter<element>("element"), method<push>("push", 2), method<pop>("pop", 0),
            method<next_token>("nextToken", 0), getter<token_range>("tokenRange"), getter<value>("tokenValue"),
            getter<tag_name>("markupTag"), getter<attribute_name>("markupAttributeName"),
            getter<value>("markupAttributeValue"));
constinit const auto tokenizer_statics = functions(method<element_type>("elementType", 1));

}  // namespace

constinit const script_class tokenizer_class{.name = "Tokenizer",
                                             .holds = holds<script_tokenizer>,
                                             .constructor = made_by<make_tokenizer>,
                                             .members = tokenizer_members,
                                             .statics = tokenizer_statics};

}  // namespace qjs
