/*
 * Takes apart a text whose letters are placed singly and makes a synthetic TEXT element of each
 * piece, so that ordinary text layout can measure and draw it. text_reader walks the element and
 * gathers pieces with their looks and places; piece_placer then measures them, moves a pen along
 * the line or path and makes the elements. get_text_pieces() keeps the result in the flow state of
 * the text until its content, its style or the drawing's change count differs. For plain text it
 * returns an empty array.
 */
#include "layout/svg/svg_text.h"

#include "foundation/text_convert.h"
#include "foundation/text_format.h"
#include "layout/layout_record.h"
#include "layout/svg/svg_lengths.h"
#include "layout/svg/svg_root.h"
#include "layout/svg/svg_shapes.h"
#include "layout/text/shaped_text.h"
#include "layout/text/text_block.h"
#include "style/computed_style.h"
#include "style/effects/filter_list.h"
#include "style/effects/transform.h"
#include "style/style_codes.h"
#include "view/view.h"

#include <optional>
#include <vector>

namespace html::svg {

namespace {

struct text_pieces final : tool::resource_x<text_pieces> {
    tool::ustring made_of;
    tool::handle<const style> made_with;
    int changes = 0;  // of the drawing, as of the path that the text follows
    tool::array<tool::handle<element>> pieces;
};

struct text_attributes {
    int x = attr::x, y = attr::y, dx = attr::id_of_name("dx"), dy = attr::id_of_name("dy"),
        rotate = attr::id_of_name("rotate"), text_length = attr::id_of_name("textlength"),
        length_adjust = attr::id_of_name("lengthadjust"), start_offset = attr::id_of_name("startoffset"),
        text_path = tag::id_of_name("textpath");
};
const text_attributes& names() {
    static const text_attributes all;
    return all;
}

constexpr std::u16string_view separators = u" ,\t\n\r";

bool is_list(const element& e, int attribute) {
    const tool::ustring text = e.get_attribute(attribute);
    // Trimmed first, so that " 10 " is one value and "10 20" a list.
    const tool::wchars trimmed = text.to_slice().trim();
    return trimmed.view().find_first_of(separators) != std::u16string_view::npos;
}

// Whether letters stand elsewhere than behind each other.
bool places_letters(const element& e, bool is_text) {
    const text_attributes& n = names();
    if (e.tag == n.text_path || e.has_attribute(n.rotate) || e.has_attribute(n.text_length)) return true;
    // On the text itself a single value only says where the whole begins; on an element inside it
    // even one value moves letters away from those before.
    for (int attribute : {n.x, n.y, n.dx, n.dy}) {
        if (is_text ? is_list(e, attribute) : e.has_attribute(attribute)) return true;
    }
    return std::any_of(e.children().begin(), e.children().end(), [](const tool::handle<node>& child) {
        return child->as_element() && places_letters(*child->as_element(), false);
    });
}

// All that the pieces depend on.
void describe(const element& e, tool::ustring& all) {
    for (const attribute_item& item : e.attributes().items()) all.append(item.value), all.append(u" ");
    for (const tool::handle<node>& child : e.children()) {
        if (const element* inner = child->as_element())
            describe(*inner, all);
        else
            all.append(child->chars());
        // The line end keeps "ab" and "c" in two children apart from "a" and "bc".
        all.append(u"\n");
    }
}

// Letters that stand behind each other and look alike.
struct piece {
    tool::ustring text;
    element* look = nullptr;     // whose style it has
    element* on_path = nullptr;  // the TEXTPATH around it
    std::optional<float> x, y;   // where a new part of the text begins
    float dx = 0, dy = 0;
    float turn = 0;  // in degrees
};

// Takes the text apart where an attribute says where a letter stands.
class text_reader {
public:
    text_reader(view& v, gool::sizef view_box) : view_(v), view_box_(view_box) {}

    std::vector<piece> read(element& text) {
        // A wanted length is spread between pieces, so every letter has to be one.
        letters_apart_ = text.has_attribute(names().text_length);
        add(text, nullptr);
        // A space at the end would count in the width by which the text is aligned.
        if (!pieces_.empty() && pieces_.back().text.to_slice().ends_with(u" "))
            pieces_.back().text = pieces_.back().text.to_slice().sub(0, pieces_.back().text.length() - 1);
        return std::move(pieces_);
    }

private:
    // What one element says of its letters, the first one first.
    struct places {
        std::vector<float> x, y, dx, dy, turns;
        // Letters met so far inside the element, those of inner elements included: the index into
        // its lists.
        size_t letters = 0;
    };

    std::vector<float> numbers_of(const element& e, int attribute, float base) const {
        const tool::ustring text = e.get_attribute(attribute);
        const attribute_lengths lengths(view_, e, e.attributes(), view_box_);
        std::vector<float> all;
        for (size_t at = text.view().find_first_not_of(separators); at < text.view().size();) {
            const size_t end = std::min(text.view().find_first_of(separators, at), text.view().size());
            all.push_back(lengths.read(tool::wchars(text.view().substr(at, end - at)), base));
            at = text.view().find_first_not_of(separators, end);
        }
        return all;
    }

    void add(element& e, element* on_path) {
        const text_attributes& n = names();
        // Hidden letters use up no values of the lists around them.
        if (e.is_hidden(view_)) return;
        if (e.tag == n.text_path) on_path = &e;
        around_.push_back({numbers_of(e, n.x, view_box_.width), numbers_of(e, n.y, view_box_.height),
                           numbers_of(e, n.dx, view_box_.width), numbers_of(e, n.dy, view_box_.height),
                           numbers_of(e, n.rotate, 1)});
        const tool::array<tool::handle<node>> children(e.children());
        for (const tool::handle<node>& child : children) {
            if (element* inner = child->as_element())
                add(*inner, on_path);
            else
                add_letters(child->chars(), e, on_path);
        }
        around_.pop_back();
    }

    void add_letters(tool::wchars text, element& look, element* on_path) {
        const bool keeps_spaces = look.used_style(view_).white_space == white_space::pre;
        for (size_t i = 0; i < text.size();) {
            // Both halves of a surrogate pair are one letter and take one value from the lists.
            const bool is_pair = i + 1 < text.size() && (text[i] & 0xFC00) == 0xD800;
            tool::wchars letter = text.sub(int(i), is_pair ? 2 : 1);
            i += letter.size();
            if (tool::uchar::is_space(letter[0])) {
                // Looks at the last piece whichever element it came from, so a run of spaces
                // across elements shrinks to one. A dropped space doesn't reach add_letter() and
                // uses up no value.
                if (!keeps_spaces && (pieces_.empty() || pieces_.back().text.to_slice().ends_with(u" "))) continue;
                letter = u" ";
            }
            add_letter(letter, look, on_path);
        }
    }

    void add_letter(tool::wchars letter, element& look, element* on_path) {
        piece next{letter, &look, on_path};
        bool has_turn = false;
        // The innermost element that speaks of this letter counts.
        for (auto p = around_.rbegin(); p != around_.rend(); ++p) {
            // Each element counts for itself, and outer ones count the letters of inner ones too.
            // With x="0 20 40" on the text and x="7" on the element around the second letter, the
            // letters stand at 0, 7 and 40.
            auto take = [&](const std::vector<float>& list, auto& out, bool is_open) {
                if (is_open && p->letters < list.size()) out = list[p->letters];
            };
            take(p->x, next.x, !next.x), take(p->y, next.y, !next.y);
            take(p->dx, next.dx, !next.dx), take(p->dy, next.dy, !next.dy);
            if (!has_turn && !p->turns.empty()) {
                // The last turn goes on for the remaining letters, unlike the other lists, which
                // just end: with "10 20" the third letter is turned by 20.
                next.turn = p->turns[std::min(p->letters, p->turns.size() - 1)];
                has_turn = true;
            }
            ++p->letters;
        }
        const bool stands_alone = letters_apart_ || on_path || next.turn || next.x || next.y || next.dx || next.dy;
        // A letter with nothing of its own joins the piece before if that looks alike and isn't
        // turned: "abc" with x="0 50" becomes "a" and "bc".
        if (stands_alone || pieces_.empty() || pieces_.back().look != &look || pieces_.back().turn)
            pieces_.push_back(std::move(next));
        else
            pieces_.back().text.append(letter);
    }

    view& view_;
    const gool::sizef view_box_;
    std::vector<places> around_;  // the innermost element last
    std::vector<piece> pieces_;
    bool letters_apart_ = false;
};

// Makes a text of its own of each piece.
class piece_placer {
public:
    piece_placer(view& v, element& text, gool::sizef view_box) : view_(v), text_(text), view_box_(view_box) {}

    tool::array<tool::handle<element>> place(std::vector<piece> pieces) {
        // Widths are measured first, as alignment and the wanted length depend on pieces that come
        // later.
        for (const piece& p : pieces) widths_.push_back(width_of(*make(p, {}, nullptr)));
        const float extra = stretch(pieces);
        tool::array<tool::handle<element>> made;
        for (size_t i = 0; i < pieces.size(); ++i) {
            const piece& p = pieces[i];
            if (!i || p.x || p.y || p.on_path != pieces[i - 1].on_path) begin_part(pieces, i);
            // begin_part() moved the old pen back, but a new x replaces that, so the shift is
            // taken off again: an x of 100 for a centred part 40 wide puts the pen at 80.
            if (p.x) pen_.x = *p.x - anchored_;
            if (p.y) pen_.y = *p.y;
            pen_.x += p.dx, pen_.y += p.dy;
            if (p.on_path) {
                if (const auto shown = make_on_path(p, widths_[i])) made.push(shown);
            } else {
                gool::affine_t turned = gool::affine_t::translation(-pen_.x, -pen_.y);
                turned.multiply(gool::affine_t::rotation(p.turn * 3.14159265f / 180))
                    .multiply(gool::affine_t::scaling(scale_, 1))
                    .multiply(gool::affine_t::translation(pen_.x, pen_.y));
                made.push(make(p, pen_, turned.is_identity() ? nullptr : &turned));
            }
            // Pieces that found no room on a path move the pen too, which keeps the later ones in
            // place.
            pen_.x += widths_[i] * scale_ + extra;
        }
        return made;
    }

private:
    // What "textLength" adds behind each letter, or else how much it widens them.
    float stretch(const std::vector<piece>& pieces) {
        const attribute_lengths lengths(view_, text_, text_.attributes(), view_box_);
        const float wanted = lengths.x(names().text_length);
        float own = 0;
        for (float width : widths_) own += width;
        if (wanted <= 0 || own <= 0) return 0;
        // Five pieces of 80 in all and a wanted 100 leave 20 for four gaps, 5 each; a shorter
        // length makes this negative. A single piece has no gap.
        if (text_.get_attribute(names().length_adjust).to_lower() != u"spacingandglyphs")
            return pieces.size() > 1 ? (wanted - own) / float(pieces.size() - 1) : 0;
        scale_ = wanted / own;
        return 0;
    }

    // A part that has a place of its own is aligned by itself.
    void begin_part(const std::vector<piece>& pieces, size_t first) {
        // The sum ends before the next piece with an x or y. Widths of 30 and 20 with a dx of 5
        // make 55, so a centred part goes back by 27.5.
        float width = widths_[first];
        for (size_t i = first + 1; i < pieces.size() && !pieces[i].x && !pieces[i].y; ++i)
            width += widths_[i] + pieces[i].dx;
        const int side = pieces[first].look->used_style().svg->text_anchor.or_default();
        anchored_ = side == text_anchor::middle ? width / 2 : side == text_anchor::end ? width : 0;
        pen_.x -= anchored_;
        const element* around = pieces[first].on_path;
        if (!around) return;
        element* const drawn = find_referenced(*around);
        if (drawn) drawn->ensure_layout(view_);  // its changes come to the drawing
        // Without an element or an outline the path is null, and make_on_path() shows nothing.
        path_ = drawn ? make_outline(view_, *drawn, view_box_) : nullptr;
        const attribute_lengths lengths(view_, *around, around->attributes(), view_box_);
        // From here on the pen's x is a distance along the path and its y one away from it.
        // Percentages of the offset measure the path: 50% of 200 is 100.
        if (path_) pen_ = {lengths.read(around->get_attribute(names().start_offset), path_->length()) - anchored_, 0};
    }

    // The middle of a letter stands on the path; what has no room on it isn't shown.
    tool::handle<element> make_on_path(const piece& p, float width) const {
        const float middle = pen_.x + width / 2;
        if (!path_ || middle < 0 || middle > path_->length()) return nullptr;
        const gool::path::place on = path_->place_after(middle);
        gool::affine_t turned = gool::affine_t::translation(-on.at.x, -on.at.y);
        turned.multiply(gool::affine_t::rotation(on.direction)).multiply(gool::affine_t::translation(on.at.x, on.at.y));
        // The letter is set level with its middle over the point and then turned round that point,
        // so the pen's y stays square to the path.
        return make(p, {on.at.x - width / 2, on.at.y + pen_.y}, &turned);
    }

    tool::handle<element> make(const piece& p, gool::pointf at, const gool::affine_t* turned) const {
        tool::handle<style> look = new style(text_.used_style());
        // The letters take the looks of the element they came from; the rest stays that of the
        // text.
        static_cast<char_style&>(*look) = p.look->used_style();
        look->white_space = white_space::pre;
        look->transform = nullptr;
        look->opacity = {};
        look->filter = nullptr;
        // begin_part() has already aligned the pieces; another anchor would shift them again.
        look->svg.edit().text_anchor = text_anchor::start;
        if (turned) {
            tool::handle<x_matrix> matrix = new x_matrix;
            matrix->matrix = *turned;
            tool::handle<transforms> list = new transforms;
            list->items.push(matrix);
            look->transform = list;
        }
        // get_text_pieces() returns nothing for synthetic elements, so a piece isn't taken apart
        // itself.
        tool::handle<element> made = element::create_synthetic(tag::text);
        made->set_owner(&text_);
        made->fix_style(look);
        auto text_of = [](float n) { return tool::wformat("%f", double(n)); };
        made->set_attribute(names().x, text_of(at.x));
        made->set_attribute(names().y, text_of(at.y));
        made->append_child(new text(p.text));
        return made;
    }

    float width_of(element& piece) const {
        piece.ensure_layout(view_);
        const text_flow* flow = ensure_text(view_, piece);
        // Pixels become dips, the units of the pen; a piece without a paragraph counts as 0 wide.
        return flow && flow->paragraph ? view_.pixels_to_dips(flow->paragraph->max_content_width(), 0).x : 0;
    }

    view& view_;
    element& text_;
    const gool::sizef view_box_;
    std::vector<float> widths_;
    gool::pointf pen_;
    float anchored_ = 0, scale_ = 1;
    tool::handle<gool::path> path_;
};

}  // namespace

tool::array<tool::handle<element>> get_text_pieces(view& v, element& text, gool::sizef view_box) {
    if (text.is_synthetic() || !places_letters(text, true)) return {};
    text.ensure_layout(v);
    tool::ustring source;
    describe(text, source);
    tool::handle<tool::resource>& state = text.layout().flow_state;
    const text_pieces* known = tool::as<text_pieces>(state.get());
    element* const root = find_svg_root(text);
    // Read before the pieces are made: if laying out the path raises the count, the next call sees
    // a difference and makes them again.
    const int changes = root ? svg_root_of(v, *root).changes : 0;
    if (known && known->made_of == source && known->made_with == text.used_style_handle() && known->changes == changes)
        return known->pieces;
    tool::handle<text_pieces> made = new text_pieces;
    made->made_of = source;
    made->made_with = text.used_style_handle();
    made->changes = changes;
    made->pieces = piece_placer(v, text, view_box).place(text_reader(v, view_box).read(text));
    text.layout().flow_state = made;
    return made->pieces;
}

}  // namespace html::svg
