#include "view/effect_animator.h"

#include "foundation/scope.h"
#include "graphics/drawing_interface.h"
#include "layout/layout_record.h"
#include "layout/paint/element_painting.h"
#include "layout/paint/paint_box.h"
#include "layout/paint/painted_boxes.h"
#include "platform/application.h"
#include "view/view.h"
#include "view/view_parts.h"

namespace html {

using kind = animated_effect::kind;

namespace {

bool has_effect(const style& s) { return s.transition_effect && s.transition_effect->type != kind::none; }

// The effects of each family come in the order top, bottom, left, right.
constexpr int first_slide = int(kind::slide_top);
enum class family { slide, slide_over, remove, scroll };

}  // namespace

// ---- On its way

void effect_animator::choose_effect(const style& now, const style& before) {
    bool is_own = bool(effect_);
    if (state_ == state::by_style) state_ = is_own || has_effect(now) ? state::showing : state::hiding;
    bool is_forward = is_own || state_ == state::showing;
    if (!is_own) effect_ = is_forward ? now.transition_effect : before.transition_effect;
    if (!effect_) return;
    const transition_item& item = effect_->item;
    timing_ = is_forward || !item.reverse_timing.is_given() ? item.timing : item.reverse_timing;
    int duration = is_forward || item.reverse_duration < 0 ? item.duration : item.reverse_duration;
    end_ = start_ + std::max(0, duration);
}

int effect_animator::start(view& v, element& e, const style& now, const style& before) {
    from_ = &before;
    to_ = &now;
    start_ = now_ = v.frame_time();
    choose_effect(now, before);
    if (effect_) {
        show_before(v, e);
        before_ = take_picture(v, e);
    }
    show_after(v, e);
    if (!effect_) return 0;
    to_ = e.computed_style();
    after_ = take_picture(v, e);
    return step(v, e, now_);
}

int effect_animator::step(view& v, element& e, int64_t now) {
    if (!before_.image || !after_.image) return 0;
    constexpr int frame = 16;
    now_ = now;
    v.refresh_element(e, before_.box.unite(after_.box));
    return now_ < end_ ? frame : 0;
}

bool effect_animator::retarget(view& v, element& e, const style& now) {
    bool was_undone = is_undone();
    const style& wanted = was_undone ? *to_ : *from_;
    if (&now != &wanted && !now.equals(wanted)) return false;
    bool shows = state_ == state::showing || state_ == state::showing_undone;
    state_ = shows ? (was_undone ? state::showing : state::showing_undone)
                   : (was_undone ? state::hiding : state::hiding_undone);
    // The time that has passed is the time that is left.
    start_ = 2 * now_ - std::exchange(end_, 2 * now_ - start_);
    v.refresh_element(e);
    return true;
}

// ---- The two pictures

void effect_animator::show_before(view& v, element& e) {
    e.set_used_style(v, from_);
    v.flush_updates();
}

void effect_animator::show_after(view& v, element& e) {
    e.set_used_style(v, to_);
    v.flush_updates();
}

void effect_animator_worker::show_after(view& v, element& e) {
    if (change_) std::exchange(change_, nullptr)(v, e);
    v.flush_updates();
}

bool effect_animator::replaces_element() const { return int(effect_->type) < first_slide; }

effect_animator::picture effect_animator::take_picture(view& v, element& e) const {
    if (!e.has_box()) return {};
    const layout_record& l = e.layout();
    gool::rect box = replaces_element() ? get_placed_paint_box(v, e).translated({-l.x, -l.y})
                                        : gool::rect{0, 0, l.width, l.height}.inflated(l.outer_insets());
    if (box.is_empty()) return {};
    tool::handle<gool::image> image = v.application().create_drawing_image(box.size());
    tool::handle<gool::graphics> g;
    if (image) g = v.application().create_graphics_for_image(*image, gool::color());
    if (!g) return {};
    g->clip_box = gool::rect::at({}, box.size());
    const gool::point origin{-box.left, -box.top};
    const painted_boxes held;
    if (replaces_element())
        e.draw(v, *g, origin);
    else
        html::paint_content(v, e, *g, origin);
    g->flush();
    return {image, box};
}

bool effect_animator::paint(view&, gool::graphics& g, element& e, gool::point origin) {
    return before_.image && after_.image && replaces_element() && compose(g, e, origin);
}

bool effect_animator::paint_content(view&, gool::graphics& g, element& e, gool::point origin) {
    return before_.image && after_.image && !replaces_element() && compose(g, e, origin);
}

bool effect_animator::compose(gool::graphics& g, const element& e, gool::point origin) const {
    // An element that looks different by now shows it at once.
    const style &shown = *e.computed_style(), &expected = is_undone() ? *from_ : *to_;
    if (now_ >= end_ || (&shown != &expected && !shown.equals(expected))) return false;
    const float passed = float(double(now_ - start_) / double(end_ - start_));
    const float progress = timing_.at(is_undone() ? 1 - passed : passed);
    constexpr int opaque = 255;
    auto draw = [&](const picture& p, gool::pointf offset, int opacity = opaque) {
        const gool::point at = origin + p.box.origin();
        g.draw_image(*p.image, gool::pointf{float(at.x) + offset.x, float(at.y) + offset.y}, opacity);
    };

    const int share = int(opaque * std::clamp(progress, 0.0f, 1.0f));
    if (replaces_element()) {
        draw(before_, {}, effect_->type == kind::blend ? opaque - share : opaque);
        draw(after_, {}, share);
        return true;
    }
    int code = int(effect_->type) - first_slide;
    // What hides leaves the way it came.
    if (state_ == state::hiding || state_ == state::hiding_undone) code ^= 1;
    constexpr gool::pointf directions[] = {{0, -1}, {0, 1}, {-1, 0}, {1, 0}};
    const gool::rect area = before_.box.unite(after_.box);
    const gool::pointf way{directions[code % 4].x * float(area.width()), directions[code % 4].y * float(area.height())};
    const gool::pointf leaving{way.x * progress, way.y * progress};
    const gool::pointf coming{way.x * (progress - 1), way.y * (progress - 1)};

    gool::state_guard clip(g);
    g.clip_rect(area.translated(origin).to_rectf());
    switch (family(code / 4)) {
        case family::slide: draw(before_, {}, opaque - share), draw(after_, coming); break;
        case family::slide_over: draw(before_, {}), draw(after_, coming); break;
        case family::remove: draw(after_, {}), draw(before_, leaving); break;
        case family::scroll: draw(before_, leaving), draw(after_, coming); break;
    }
    return true;
}

// ---- Where effects begin

// The pictures are taken when everything has its place: at the end of the commit.
void view::start_effect(element& e, const style& now, const style& before) {
    for (pending_effect& waiting : parts_->updates.effects) {
        if (waiting.of == &e) return void(waiting.now = &now);
    }
    parts_->updates.effects.push({&e, &now, &before});
}

void view::start_waiting_effects() {
    for (const pending_effect& waiting : std::exchange(parts_->updates.effects, {})) {
        element& e = *waiting.of;
        if (!e.is_connected() || !(e.computed_style() == waiting.now)) continue;
        if (auto* running = tool::as<effect_animator>(e.find_animator(tool::type_of<effect_animator>()))) {
            if (running->retarget(*this, e, *waiting.now)) continue;
            stop_animation(e, running);
        }
        start_animation(e, new effect_animator, *waiting.now, *waiting.before);
    }
}

tool::handle<animation> element::start_effect_transition(html::view& v,
                                                         std::function<bool(html::view&, element&)> change,
                                                         const animated_effect* effect, bool hides) {
    if (!v.animations_enabled() || (!effect && !has_effect(used_style(v)))) {
        change(v, *this);
        v.flush_updates();
        return nullptr;
    }
    using state = effect_animator::state;
    tool::handle<animation> worker =
        new effect_animator_worker(hides ? state::hiding : state::showing, effect, std::move(change));
    return v.start_animation(*this, worker) ? worker : nullptr;
}

}  // namespace html
