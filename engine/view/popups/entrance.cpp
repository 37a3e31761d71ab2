// How popups come into sight: "popup-animation: slide 200ms".
#include "foundation/scope.h"
#include "graphics/drawing_interface.h"
#include "layout/paint/paint_box.h"
#include "platform/system_services.h"
#include "style/animation/animation.h"
#include "style/computed_style.h"
#include "view/popups/popups.h"
#include "view/view.h"

namespace html {

namespace {

// Only none keeps start_entrance() from animating; the other four choose a branch in paint().
enum class entrance_type { none, blend, inflate, slide, roll };

// The defaults hold for whatever the style leaves out: "slide" alone runs for 200 ms, vertically,
// from the start. A style that names no type starts nothing.
struct entrance {
    entrance_type type = entrance_type::none;
    bool from_end = false, is_horizontal = false;
    int duration_ms = 200;
};

// Each word tells what it is, in a list as in a map.
void take_word(entrance& e, const tool::value& word) {
    constexpr struct {
        std::u16string_view name;
        entrance_type type;
    } types[] = {{u"blend", entrance_type::blend},
                 {u"inflate", entrance_type::inflate},
                 {u"slide", entrance_type::slide},
                 {u"roll", entrance_type::roll}};
    // The number counts seconds here: 0.25 becomes 250 ms.
    if (word.is(tool::value::kind::duration)) {
        e.duration_ms = tool::value(word.get_double() * 1000).get_int();
        return;
    }
    // What is neither a duration nor a string becomes an empty text, which matches no word below
    // and so changes nothing.
    const tool::wchars text = word.is_string() ? word.get_chars() : tool::wchars();
    for (const auto& row : types) {
        if (text.view() == row.name) e.type = row.type;
    }
    // Other words must leave the direction alone, or "end-to-start slide" would lose it at its
    // second word. Of two words that contradict each other, the later one counts.
    if (text == u"end-to-start" || text == u"start-to-end") e.from_end = text == u"end-to-start";
    if (text == u"horizontal" || text == u"vertical") e.is_horizontal = text == u"horizontal";
}

// A value without items is taken as a single word itself, so that "blend" works as well as a list.
// An undefined one leaves the defaults, whose type is none.
entrance entrance_of(const tool::value& style) {
    entrance e;
    const bool has_items = style.for_each([&](const tool::value&, const tool::value& word) {
        take_word(e, word);
        return true;
    });
    if (!has_items) take_word(e, style);
    return e;
}

// step() turns time into progress and asks for a repaint; paint() then draws the element in the
// state that belongs to this progress. Only progress_ passes from one to the other.
class entrance_animation final : public tool::resource_x<entrance_animation, animation> {
public:
    explicit entrance_animation(const entrance& e) : wanted_(e) {}
    std::string_view name() const override { return "popup"; }
    int event_code() const override { return 0; }
    // The first step is taken at the start time itself, so progress is 0 and the popup doesn't
    // flash up whole before it enters.
    int start(view& v, element& e, const style&, const style&) override { return step(v, e, start_time); }
    int step(view& v, element& e, int64_t now) override {
        // 50 ms into 200 ms give 0.25; a late step stops at 1. The duration must be above 0, which
        // start_entrance() sees to.
        progress_ = std::min(1.0f, float(now - start_time) / float(wanted_.duration_ms));
        v.refresh_element(e);
        constexpr int frame = 16;
        return progress_ < 1 ? frame : 0;
    }
    bool paint(view& v, gool::graphics& g, element& e, gool::point at) override;

private:
    const entrance wanted_;
    float progress_ = 0;
    bool is_painting_ = false;
};

bool entrance_animation::paint(view& v, gool::graphics& g, element& e, gool::point at) {
    // The drawing below may come back here for the same element: the flag then answers false, and
    // the element draws itself instead of recursing without end. The same answer leaves a finished
    // entrance to ordinary painting.
    if (is_painting_ || progress_ >= 1) return false;
    const tool::auto_state itself(is_painting_, true);
    const gool::rect box = get_paint_box(v, e).translated(at);
    const gool::state_guard state(g);
    const int extent = wanted_.is_horizontal ? box.width() : box.height();
    // The part still to come, in pixels: at a height of 100 and progress 0.25 it is -75, or 75
    // from the end.
    const int hidden = int(float(extent) * (1 - progress_)) * (wanted_.from_end ? 1 : -1);
    const gool::point off = wanted_.is_horizontal ? gool::point{hidden, 0} : gool::point{0, hidden};
    switch (wanted_.type) {
        case entrance_type::none: break;
        // It draws and returns inside this block, because the layer must still be open while the
        // element is drawn. Progress 0.25 gives an opacity of 63.
        case entrance_type::blend: {
            constexpr int opaque = 255;
            const gool::layer faint(g, box.to_rectf(), int(opaque * progress_));
            e.draw(v, g, at);
            return true;
        }
        // Scaling works from the origin, so the middle of the box is moved there first and back
        // afterwards; otherwise the popup would grow out of a corner of the drawing surface.
        case entrance_type::inflate: {
            const gool::pointf middle{float(box.left + box.right) / 2, float(box.top + box.bottom) / 2};
            g.translate(middle.x, middle.y);
            g.multiply_transform(gool::affine_t::scaling(progress_, progress_));
            g.translate(-middle.x, -middle.y);
            break;
        }
        // The content itself moves while the clip stays: at -75 of 100 its lowest 25 rows show at
        // the top of the box.
        case entrance_type::slide:
            g.clip_rect(box.to_rectf());
            at = at + off;
            break;
        // The content stays and the clip grows: at -75 of 100 its topmost 25 rows show, in their
        // final place.
        case entrance_type::roll: g.clip_rect(box.intersect(box.translated(off)).to_rectf()); break;
    }
    e.draw(v, g, at);
    return true;
}

}  // namespace

// The popup's own style counts before its owner's, and without an owner it is the only one. A
// duration of 0 or less shows the popup at once, and also keeps step() from dividing by 0.
void view_popups::start_entrance(const popup& p) {
    element& e = *p.root;
    const element* owner = p.owner.get();
    const tool::value *own = &e.used_style(view_).interaction->popup_animation,
                      *others = owner ? &owner->used_style().interaction->popup_animation : own;
    const entrance wanted = entrance_of(own->is_defined() ? *own : *others);
    if (wanted.type == entrance_type::none || wanted.duration_ms <= 0 || !view_.animations_enabled()) return;
    if (!platform::get_desktop_look().moves) return;
    view_.start_animation(e, new entrance_animation(wanted));
}

}  // namespace html
