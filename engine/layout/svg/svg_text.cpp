#include "layout/svg/svg_text.h"

#include "foundation/text_convert.h"
#include "layout/layout_record.h"
#include "layout/svg/svg_lengths.h"
#include "layout/text/shaped_text.h"
#include "layout/text/text_block.h"
#include "style/computed_style.h"
#include "style/effects/filter_list.h"
#include "style/effects/transform.h"
#include "view/view.h"

namespace html::svg {

namespace {

struct text_pieces final : tool::resource_x<text_pieces> {
    tool::ustring made_of;
    tool::handle<const style> made_with;
    tool::array<tool::handle<element>> pieces;
};

struct place_attributes {
    int x = attr::x, y = attr::y, dx = attr::id_of_name("dx"), dy = attr::id_of_name("dy");
    bool any_in(const element& e) const {
        return e.has_attribute(x) || e.has_attribute(y) || e.has_attribute(dx) || e.has_attribute(dy);
    }
};
const place_attributes& places() {
    static const place_attributes all;
    return all;
}

// All that the pieces depend on.
tool::ustring describe(const element& text) {
    tool::ustring all;
    auto add = [&](const element& e) {
        for (int attribute : {places().x, places().y, places().dx, places().dy}) {
            all.append(e.get_attribute(attribute));
            all.append(u" ");
        }
    };
    add(text);
    for (const tool::handle<node>& child : text.children()) {
        if (const element* e = child->as_element()) add(*e), all.append(e->get_text_content());
        all.append(child->chars());
        all.append(u"\n");
    }
    return all;
}

class piece_maker {
public:
    piece_maker(view& v, element& text, gool::sizef view_box) : view_(v), text_(text), view_box_(view_box) {}

    tool::array<tool::handle<element>> make() {
        look_ = new style(text_.used_style());
        look_->transform = nullptr;
        look_->opacity = {};
        look_->filter = nullptr;
        move_to(text_);
        for (const tool::handle<node>& child : text_.children()) {
            const element* part = child->as_element();
            if (part && places().any_in(*part)) {
                if (current_) pen_.x += width_of(*current_);
                current_ = nullptr;
                move_to(*part);
            }
            if (!current_ && !part && tool::wchars(child->chars()).trim().is_empty()) continue;
            if (!current_) begin();
            tool::handle<node> copy = child->clone();
            if (element* e = copy->as_element()) {
                for (int attribute : {places().x, places().y, places().dx, places().dy}) e->remove_attribute(attribute);
            }
            current_->append_child(copy);
        }
        return std::move(pieces_);
    }

private:
    void move_to(const element& e) {
        const attribute_lengths lengths(view_, e, e.attributes(), view_box_);
        if (e.has_attribute(places().x)) pen_.x = lengths.x(places().x);
        if (e.has_attribute(places().y)) pen_.y = lengths.y(places().y);
        pen_.x += lengths.x(places().dx), pen_.y += lengths.y(places().dy);
    }

    void begin() {
        current_ = element::create_synthetic(tag::text);
        current_->set_owner(&text_);
        current_->fix_style(look_);
        auto text_of = [](float n) { return tool::utf8::to_wide_string(std::to_string(n)); };
        current_->set_attribute(places().x, text_of(pen_.x));
        current_->set_attribute(places().y, text_of(pen_.y));
        pieces_.push(current_);
    }

    float width_of(element& piece) {
        piece.ensure_layout(view_);
        const text_flow* flow = ensure_text(view_, piece);
        return flow && flow->paragraph ? view_.pixels_to_dips(flow->paragraph->max_content_width(), 0).x : 0;
    }

    view& view_;
    element& text_;
    const gool::sizef view_box_;
    tool::handle<style> look_;
    gool::pointf pen_;
    tool::handle<element> current_;
    tool::array<tool::handle<element>> pieces_;
};

}  // namespace

tool::array<tool::handle<element>> get_text_pieces(view& v, element& text, gool::sizef view_box) {
    const bool has_pieces =
        !text.is_synthetic() && std::any_of(text.children().begin(), text.children().end(), [](const auto& n) {
            const element* e = n->as_element();
            return e && places().any_in(*e);
        });
    if (!has_pieces) return {};
    text.ensure_layout(v);
    const tool::ustring source = describe(text);
    tool::handle<tool::resource>& state = text.layout().flow_state;
    const text_pieces* known = tool::as<text_pieces>(state.get());
    if (known && known->made_of == source && known->made_with == text.used_style_handle()) return known->pieces;
    tool::handle<text_pieces> made = new text_pieces;
    made->made_of = source;
    made->made_with = text.used_style_handle();
    made->pieces = piece_maker(v, text, view_box).make();
    text.layout().flow_state = made;
    return made->pieces;
}

}  // namespace html::svg
