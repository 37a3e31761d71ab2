#include "dom/tree_builder.h"

#include "css/css_parser.h"
#include "dom/early_files.h"
#include "dom/edited_text.h"
#include "dom/element_extras.h"
#include "dom/fragment.h"
#include "dom/markup_writer.h"
#include "dom/page_changes.h"
#include "foundation/debug_output.h"
#include "foundation/patience.h"
#include "foundation/text_convert.h"
#include "foundation/text_lines.h"
#include "view/saved_pages.h"

namespace html {
namespace {

using tag::kind;

// Real pages stay far below these. They keep a page from exhausting the memory.
constexpr int most_closed_inlines = 64;
constexpr int most_copied = 300'000;  // elements and their attributes, in those that go on behind a block
constexpr int most_attributes = 1000;

constexpr size_t longest_text = 32767;  // a longer one is laid out in pieces

bool is_blank(tool::wchars text) {
    return std::all_of(text.begin(), text.end(), [](char16_t c) { return c == ' ' || (c >= 9 && c <= 13); });
}

// As many whole lines as make a piece. The pieces stand below each other, which is what the break between them did.
bool next_lines(tool::wchars& text, tool::wchars& lines) {
    if (text.is_empty()) return false;
    size_t end = text.length();
    if (end > longest_text) {
        end = text.view().rfind(u'\n', longest_text);
        if (end == text.view().npos) end = std::min(text.view().find(u'\n', longest_text), text.length());
    }
    lines = {text.data(), end};
    text = text.skip(std::min(end + 1, text.length()));
    return true;
}

// Tags that only pages know are neither inline nor block here.
bool is_inline(int t) { return t < tag::built_in_count && tag::get_kind(t) == kind::inline_; }

bool is_table_frame(const element& e) {
    kind k = tag::get_kind(e.tag);
    return k == kind::table || k == kind::table_body || k == kind::table_row;
}

// What begins in there ends nothing around it.
bool is_apart(const element& e) { return e.tag == tag::template_ || is_editor(e); }

bool is_cell(const element& e) { return tag::get_kind(e.tag) == kind::table_cell; }

// Tags that nobody gives a content, though the vocabulary would let them have one.
bool is_always_empty(int t) {
    static const int others[] = {tag::base, tag::param, tag::id_of_name("wbr"), tag::id_of_name("embed"),
                                 tag::id_of_name("track")};
    return tag::get_content(t) == tag::content::void_ ||
           std::find(std::begin(others), std::end(others), t) != std::end(others);
}

// ---- What a tag ends of the elements around it, up to a limit that stays

// What stands outside of a cell or template is out of reach for what is in it. A cell without a table of its own, as
// the markup has it, protects nothing.
using table_list = tool::slice<const element*>;
bool is_wall(const element& e, table_list implied) {
    if (!is_cell(e)) return e.tag == tag::template_;
    const element* around = e.parent();
    while (around && is_table_frame(*around) && around->tag != tag::table) around = around->parent();
    return around && around->tag == tag::table && !implied.contains(around);
}

// The nearest of these tags, unless a holder of such ones stands between.
const element* find_conflicting(const element* at, const element* limit, table_list implied,
                                std::initializer_list<int> conflicting, std::initializer_list<int> holders) {
    const auto is_among = [&](std::initializer_list<int> tags) { return std::ranges::count(tags, at->tag) > 0; };
    for (; at && at != limit && !is_among(holders) && !is_wall(*at, implied) && !is_apart(*at); at = at->parent()) {
        if (is_among(conflicting)) return at;
    }
    return nullptr;
}

const element* find_paragraph(const element* at, const element* limit) {
    const auto is_in_line = [](int t) { return tag::get_kind(t) == kind::inline_ || tag::get_kind(t) == kind::none; };
    while (at && at != limit && at->tag != tag::p && is_in_line(at->tag)) at = at->parent();
    return at && at != limit && at->tag == tag::p ? at : nullptr;
}

// The outermost that ends.
const element* find_ended(int tag, const element& around, const element* limit = nullptr, table_list implied = {}) {
    using namespace tag;
    const element* ended = nullptr;
    if (tag == a) ended = find_conflicting(&around, limit, implied, {a}, {html});
    if (tag == li) ended = find_conflicting(&around, limit, implied, {li}, {ul, ol, menu, dir});
    if (tag == dt || tag == dd) ended = find_conflicting(&around, limit, implied, {dt, dd}, {dl});
    if (get_kind(tag) != kind::block && get_kind(tag) != kind::table) return ended;
    const element* paragraph = find_paragraph(ended ? ended->parent() : &around, limit);
    return paragraph ? paragraph : ended;
}

bool is_table_part(kind k) { return k == kind::table_body || k == kind::table_row || k == kind::table_cell; }

}  // namespace

bool is_moved_by_readers(const element& e) {
    const element* around = e.parent();
    if (!around || (is_inline(e.tag) && e.tag != tag::a)) return false;
    const kind k = tag::get_kind(e.tag);
    if (is_table_part(k)) return tag::get_kind(around->tag) != kind(int(k) - 1);  // which is what holds it
    return find_ended(e.tag, *around);
}

tree_builder::tree_builder(element& target, tool::bytes data, const markup_source& source, html::view* view,
                           marked_selection* selection)
    : target_(target),
      document_(target.get_document()),
      view_(view),
      selection_(selection),
      in_(data, source),
      tokens_(in_, document_),
      is_of_page_(source.is_of_page && (target.is_document() || !is_saved_mail(data))),
      text_(is_of_page_ ? 0 : number_of_text()),
      in_prolog_(target.is_document()),
      outer_depth_(target.nesting()) {
    open_.push(&target);
}

void tree_builder::read(int index) {
    index_ = index;
    if (tag::get_content(target_.tag) == tag::content::raw) return read_raw_text({});
    for (bool more = true; more && !tool::patience::is_over();) {
        switch (tokens_.next()) {
            case markup_token::end: more = false; break;
            case markup_token::start_tag: more = read_start_tag(); break;
            case markup_token::end_tag: end_element(std::max(0, tag::id_of_name(tokens_.tag_name()))); break;
            case markup_token::text: add_text(tokens_.text()); break;
            case markup_token::cdata:
                if (is_xml()) add_text(tokens_.text());
                break;
            case markup_token::comment:
                if (!in_prolog_) add(new comment(tokens_.text()));
                break;
            default: break;
        }
    }
    close_down_to(1, false);
    if (!sheets_.is_empty()) document_->style_elements_changed(sheets_);
}

// Only there, a section is text. Elsewhere it is a comment.
bool tree_builder::is_xml() {
    static const int xmlns = attr::id_of_name("xmlns");
    return target_.has_attribute(xmlns) || current().tag == tag::svg || current().is_inside_svg();
}

// False when the input ends within the tag, which then counts for nothing.
bool tree_builder::read_start_tag() {
    int tag = std::max(0, tag::id_of_name(tokens_.tag_name()));
    attribute_bag attributes;
    bool is_empty;
    if (!read_attributes(&attributes, is_empty)) return false;
    if (tag == tag::include && include(attributes, is_empty)) return true;

    start_element(tag, std::move(attributes));
    if (!is_empty && begins_on_next_line(tag)) {
        if (in_.peek() == '\r') in_.next();
        if (in_.peek() == '\n') in_.next();
    }
    if (is_empty || is_always_empty(tag)) {
        end_element(tag);
    } else if (tag::get_content(tag) == tag::content::raw) {
        read_raw_text(tokens_.tag_name());
        end_element(tag);
    }
    return true;
}

// Classes and the like come again and again: their elements share one text.
tool::ustring tree_builder::attribute_value(tool::wchars text) {
    constexpr size_t longest = 40;
    if (text.length() > longest) return text;
    tool::ustring& known = known_values_[tool::hash_text(text) % known_values_.size()];
    if (known != text) known = text;
    return known;
}

bool tree_builder::read_writer(tool::wchars name, writer& who) {
    if (name.view() == name_of_page) return stays_ = true;
    // Pages that were saved earlier tell strangers from anybody.
    const bool is_text = name.starts_with(name_of_others) || name == u"strangers";
    if (!is_text && name.view() != name_of_record) return false;
    who = writer::anybody;
    if (!is_text) return is_of_record_ = true;
    tool::wchars number = name.skip(name_of_others.size()).trim();
    int saved = 0;
    tool::parse_int(number, saved);
    uint32_t& known = texts_[{std::string(in_.url().view()), saved}];  // included pages have their own
    if (!saved || !known) known = number_of_text();
    given_in_ = known;
    return true;
}

bool tree_builder::read_attributes(attribute_bag* attributes, bool& is_empty) {
    given_in_ = text_;
    stays_ = is_of_record_ = false;
    writer who = text_ ? writer::anybody : writer::page;
    for (int count = 0;;) {
        markup_token token = tokens_.next();
        if (token == markup_token::end) return false;
        is_empty = token == markup_token::empty_tag_end;
        if (is_empty || token == markup_token::tag_end) return true;
        if (token != markup_token::attribute || !attributes || tokens_.attribute_name().is_empty()) continue;
        if (++count > most_attributes) continue;
        int id = attr::id_of_name(tokens_.attribute_name());
        tool::ustring value = attribute_value(tokens_.text());
        if (id == writer_attribute && who == writer::page && read_writer(value, who)) continue;
        // <p.note class=first> has both.
        if (id == attr::class_ && !attributes->get(id).is_empty()) value = attributes->get(id) + u" " + value;
        if (tokens_.attribute_name().starts_with("on") && value.to_slice().index_of(u'(') >= 0)
            report_handler(tokens_.attribute_name());
        attributes->set(id, std::move(value), who);
    }
}

void tree_builder::read_raw_text(tool::chars end_tag) {
    tokens_.read_raw_text(end_tag, has_references(current().tag));
    if (current().tag != tag::plaintext && current().tag != tag::terminal)
        return add(new html::text(tokens_.take_text()));  // a sheet may be the largest part of the page
    tool::wchars text = tokens_.text(), line;
    for (bool first = true; tool::next_line(text, line); first = false) {
        if (!first || text.is_empty() || !is_blank(line)) add_text_element(line);
    }
}

// ---- nodes

void tree_builder::start_element(int tag, attribute_bag attributes) {
    bool starts_page = in_prolog_;
    in_prolog_ = false;
    if (tag == tag::html && (!target_.is_document() || is_in_other_page()))
        return;  // a whole page as a part of this one
    if (tag == tag::head && (!target_.is_document() || target_.first_element())) return;  // it begins a page
    if (target_.is_document() && tag == target_.tag && (starts_page || tag == tag::html)) {
        if (may_describe_page()) add_attributes(target_, std::move(attributes));
        target_.set_flag(element::synthetic, false);
        return;
    }
    if (tag == tag::meta && !apply_meta(attributes)) return;
    if (tag == tag::base && may_describe_page()) apply_base(attributes);
    if (tag == tag::body && add_to_body(attributes)) return;
    // What a script has put there was written with all its ends.
    if (!was_given() && !stays_) make_room(tag);
    element& fresh = open(tag, std::move(attributes), given_in_);
    if (tag == tag::style || tag == tag::link || tag == tag::script) fresh.extras().source_line = in_.line();
    if (selection_ && tokens_.selection_start.is_set) selection_->start = fresh.start_position();
    if (selection_ && tokens_.selection_end.is_set) selection_->end = fresh.start_position();
    tokens_.selection_start = tokens_.selection_end = {};
}

// Where the page is, how it was encoded and what it looks like. A text that somebody puts into it knows nothing of
// that, even if it becomes all of its content.
bool tree_builder::may_describe_page() const {
    const bool is_whole_page = target_.is_document() && index_ < 0;
    return is_whole_page && !was_given();
}

// What the element has already counts.
void tree_builder::add_attributes(element& of_page, attribute_bag attributes) {
    attributes.merge(of_page.attributes());
    of_page.init_attributes(std::move(attributes));
}

// </br> is a break, too, but not the second one of <br></br>.
bool tree_builder::is_stray_break() const {
    const element& around = current();
    if (around.tag == tag::br) return false;
    const element* last = around.has_children() ? around.children().back()->as_element() : nullptr;
    return !last || last->tag != tag::br;
}

// What a frame or an editor showed when its page was saved.
bool tree_builder::is_in_other_page() const {
    return std::any_of(open_.begin(), open_.end(), [](const tool::handle<element>& one) {
        return is_editor(*one) || one->tag == tag::iframe || one->tag == tag::frame;
    });
}

// A page has one body. Others only bring what it doesn't say itself, and nothing when somebody puts a text into it.
bool tree_builder::add_to_body(attribute_bag& attributes) {
    if (target_.is_document() && is_in_other_page()) return false;
    for (const tool::handle<element>& one : open_) {
        if (one->tag != tag::body) continue;
        report_misplaced(tag::body);
        if (one != &target_ && !was_given()) add_attributes(*one, std::move(attributes));
        return true;
    }
    return false;
}

void tree_builder::end_element(int tag) {
    // What comes behind the end of a page still belongs to it.
    if (target_.is_document() && (tag == tag::body || tag == tag::html)) return;
    if (tag == tag::br && is_stray_break()) start_element(tag, {});
    if (selection_ && tokens_.selection_start.is_set) selection_->start = current().position_in_parent(true);
    if (selection_ && tokens_.selection_end.is_set) selection_->end = current().position_in_parent(true);
    tokens_.selection_start = tokens_.selection_end = {};

    bool leaves_cells =
        tag == tag::template_ || (tag::get_kind(tag) >= kind::table && tag::get_kind(tag) <= kind::table_row);
    for (int i = open_.size() - 1; i > 0; --i) {
        const element& e = *open_[i];
        if (e.tag == tag) return close_down_to(i);
        if (is_wall(e, implied_tables_) && !(is_cell(e) && leaves_cells)) break;
    }
    // It isn't open, but may be about to be opened again.
    for (int i = closed_inlines_.size() - 1; i >= 0; --i) {
        if (closed_inlines_[i]->tag == tag) {
            closed_inlines_.remove(i);
            return;
        }
    }
}

void tree_builder::add(tool::handle<node> fresh) {
    last_text_ = nullptr;
    if (open_.size() == 1 && index_ >= 0)
        target_.insert_child(index_++, std::move(fresh));
    else
        current().append_child(std::move(fresh));
}

void tree_builder::add_text(tool::wchars characters) {
    bool blank = is_blank(characters);
    if (in_prolog_ && blank) return;
    in_prolog_ = false;
    if (!blank) {
        leave_head();
        reopen_inlines();
    }
    if (characters.length() > longest_text) {
        auto next_chunk = current().tag == tag::pre ? next_lines : tool::next_text_chunk;
        for (tool::wchars chunk; next_chunk(characters, chunk);)
            add_text_element(chunk).set_stored_state(element_state::synthetic, true);
        return;
    }

    int before = 0;
    if (last_text_ && last_text_->parent() == &current()) {  // only a stray tag stood between them
        before = int(last_text_->chars().length());
        last_text_->append_chars(characters);
    } else {
        tool::handle<text> fresh = new text(characters);
        if (blank || !is_table_frame(current()))
            add(fresh);
        else
            add_before_table(fresh);
        last_text_ = std::move(fresh);
    }

    auto position = [&](int offset) {
        int last = std::max(0, int(last_text_->chars().length()) - 1);
        return bookmark(last_text_.get(), std::min(before + offset, last), before + offset > last);
    };
    for (auto [mark, end] : {std::pair(&tokens_.selection_start, &marked_selection::start),
                             std::pair(&tokens_.selection_end, &marked_selection::end)}) {
        if (!mark->is_set || mark->offset < 0) continue;
        if (selection_) selection_->*end = position(mark->offset);
        *mark = {};
    }
}

// Text has no place between rows and cells. What is open is always the last thing that was added to its parent.
void tree_builder::add_before_table(tool::handle<node> fresh) {
    int holder = open_.size() - 1;
    while (holder >= 0 && is_table_frame(*open_[holder])) --holder;
    if (holder < 0) return add(std::move(fresh));
    element& around = *open_[holder];
    int end = holder == 0 && index_ >= 0 ? index_++ : around.child_count();
    around.insert_child(end - 1, std::move(fresh));
}

element& tree_builder::add_text_element(tool::wchars characters) {
    tool::handle<element> holder = new element(tag::text);
    holder->append_child(new text(characters));
    add(holder);
    return *holder;
}

// ---- what is open

element& tree_builder::open(int tag, attribute_bag attributes, uint32_t given_in) {
    if (open_.size() > 1 && outer_depth_ + open_.size() >= element::greatest_depth) close();
    tool::handle<element> fresh = new element(tag);
    element& opened = *fresh;
    opened.init_attributes(std::move(attributes));
    if (target_.written_by.made_in == authorship::page::apart) opened.written_by.made_in = authorship::page::apart;
    opened.written_by.text = std::max(given_in, text_);
    add(fresh);
    open_.push(std::move(fresh));
    return opened;
}

void tree_builder::close() {
    const tool::handle<element> last = open_.pop();
    if (!implied_tables_.is_empty() && implied_tables_.back() == last) implied_tables_.pop();
    last->written_by.has_text_as_read = last->tag != tag::style || !is_of_record_;
    finish(*last);
}

// What a script puts into a head stays there.
void tree_builder::leave_head() {
    if (open_.size() > 1 && current().tag == tag::head) close();
}

// The outermost of them is the one that was meant to end. Inline elements in it were cut off, and go on behind it;
// but not those of a table cell.
void tree_builder::close_down_to(int count, bool has_end_tag) {
    int before = closed_inlines_.size();
    tool::array<tool::handle<node>> freed;
    auto has_no_end = [&] { return !has_end_tag || open_.size() > count + 1; };
    while (open_.size() > count) {
        element& e = current();
        if (is_cell(e) || e.tag == tag::template_)
            closed_inlines_.resize(before);
        else if (open_.size() > count + 1 && is_inline(e.tag) && closed_inlines_.size() < most_closed_inlines)
            closed_inlines_.push(&e);
        if (e.tag == tag::form && text_ && has_no_end()) forget_action(e);
        const bool frees = has_no_end() && (e.tag == tag::option || e.tag == tag::frame);
        close();
        if (!frees) continue;
        take_neighbours(e, freed);
        // Those that the next one would free again wait for it: each moves once, however deep it was.
        const bool is_next_alike = open_.size() > count && current().tag == e.tag && has_no_end();
        if (is_next_alike) continue;
        for (int at = e.index(); !freed.is_empty();) e.parent()->insert_child(++at, freed.pop());
    }
}

// Somebody's words have begun it, and what follows in the text may be the program's.
void tree_builder::forget_action(element& form) {
    static const int action = attr::id_of_name("action");
    attribute_bag others = form.attributes();
    if (!others.remove(action)) return;
    form.init_attributes(std::move(others));
    debug_printf(debug_subsystem::markup, debug_severity::rejected,
                 "a form without an end tag is sent nowhere, at (%s(%d))\n", in_.url(), in_.line());
}

// Options without end tags aren't groups: those in them stand behind them. So does all that comes after a frame.
// The last one comes first.
void tree_builder::take_neighbours(element& closed, tool::array<tool::handle<node>>& freed) {
    for (int i = closed.child_count(); i-- > 0;) {
        tool::handle<node> inner = closed.children()[size_t(i)];
        const element* e = inner->as_element();
        if (closed.tag == tag::option && (!e || (e->tag != tag::option && e->tag != tag::optgroup))) continue;
        inner->remove(true);
        freed.push(std::move(inner));
    }
}

void tree_builder::finish(element& closed) {
    if (closed.tag == tag::template_) set_template_content(closed);
    if (!view_ || !document_) return;
    if (closed.tag == tag::script && !is_quoted(closed)) document_->request_script(closed);
    if (closed.tag == tag::style || closed.tag == tag::link) {
        // A page asks for them as soon as it can. A text is put into one that people see.
        text_ ? void(sheets_.push(&closed)) : document_->style_element_changed(closed);
    }
    if (closed.has_attribute(attr::styleset) && !is_from_anybody(closed, attr::styleset))
        document_->early().ask(closed, closed.get_url_attribute(attr::styleset).to_slice().chop('#'),
                               request::data_type::style);
}

void tree_builder::reopen_inlines() {
    while (!closed_inlines_.is_empty()) {
        tool::handle<element> original = closed_inlines_.pop();
        if (outer_depth_ + open_.size() >= element::greatest_depth || copied_ > most_copied) continue;
        copied_ += 1 + int(original->attributes().items().size());
        open(original->tag, original->attributes(), original->written_by.text);
    }
}

// ---- the rules of the content

void tree_builder::make_room(int tag) {
    const kind k = tag::get_kind(tag);
    // Links don't stand in each other: one that nobody closed ends before the next, not with the page.
    if (tag == tag::a) closed_inlines_.remove_if([](const tool::handle<element>& e) { return e->tag == tag::a; });
    if (const element* ended = find_ended(tag, current(), &target_, implied_tables_)) {
        report_misplaced(tag);
        int kept = open_.size() - 1;
        while (open_[kept] != ended) --kept;
        close_down_to(kept);
    }
    if (is_inline(tag) || k == kind::inline_block) return reopen_inlines();
    if (is_table_part(k)) return make_room_in_table(k);
    if ((tag == tag::param || tag == tag::area) && current().tag == tag && open_.size() > 1) close();
    // What is displayed ends a head that nobody closed.
    const bool is_displayed = (k == kind::block || k == kind::table) && tag != tag::template_ && tag != tag::include;
    if (is_displayed) leave_head();
}

// A part of a table ends its like and what is smaller in the nearest table. What is missing around it is made.
void tree_builder::make_room_in_table(kind part) {
    auto holds_it = [&](const element& e) { return is_table_frame(e) && tag::get_kind(e.tag) < part; };
    int holder = open_.size() - 1;
    while (holder > 0 && !holds_it(*open_[holder]) && !is_apart(*open_[holder])) --holder;
    if (holds_it(*open_[holder])) close_down_to(holder + 1);
    if (current().tag == tag::template_) return;  // its content may be meant for a table

    kind around = holds_it(current()) ? tag::get_kind(current().tag) : kind::none;
    if (part == kind::table_row && around != kind::table_body) {
        open(tag::tbody).set_stored_state(element_state::synthetic, true);
    } else if (around == kind::none) {
        implied_tables_.push(&open(tag::table));
        if (part == kind::table_cell) open(tag::tr);
    } else if (part == kind::table_cell && around != kind::table_row) {
        open(tag::tr);
    }
}

void tree_builder::report_misplaced(int tag) {
    debug_printf(debug_subsystem::markup, debug_severity::ignored, "<%s> element is not allowed at (%s(%d))\n",
                 tag::name_of_id(tag), in_.url(), in_.line());
}

// In browsers it would be a function, as that of BODY is here. Pages written for them have many: one message is enough.
void tree_builder::report_handler(tool::chars name) {
    if (has_met_handler_ || name == "onload") return;
    has_met_handler_ = true;
    debug_printf(debug_subsystem::markup, debug_severity::ignored,
                 "attributes such as \"%s\" run no scripts: use element.on(\"%s\", function), at (%s(%d))\n", name,
                 name.skip(2), in_.url(), in_.line());
}

}  // namespace html
