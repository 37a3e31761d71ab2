// An element's new look takes the place of the old one: it fades in, slides over it, or pushes it away.
#pragma once

#include "graphics/image.h"
#include "style/animation/animation.h"
#include "style/computed_style.h"
#include "style/transition.h"

namespace html {

// Meanwhile two pictures are drawn in place of the element, or of its content.
class effect_animator : public tool::resource_x<effect_animator, animation> {
public:
    enum class state { by_style, showing, showing_undone, hiding, hiding_undone };

    explicit effect_animator(state s = state::by_style, tool::handle<const animated_effect> effect = nullptr)
        : effect_(std::move(effect)), state_(s) {}
    std::string_view class_name() const override { return "html.effect_animator"; }

    std::string_view name() const override { return "effectAnimation"; }
    int start(view&, element&, const style& now, const style& before) override;
    int step(view&, element&, int64_t now) override;
    bool paint(view&, gool::graphics&, element&, gool::point origin) override;
    bool paint_content(view&, gool::graphics&, element&, gool::point origin) override;

    // Plays back from where it is when the element gets its former style again, or the later one after that.
    virtual bool retarget(view&, element&, const style& now);

protected:
    // Each brings the element to how it looked, or will look.
    virtual void show_before(view&, element&);
    virtual void show_after(view&, element&);

private:
    struct picture {
        tool::handle<gool::image> image;
        gool::rect box;  // in the element's coordinates
    };

    void choose_effect(const style& now, const style& before);
    bool replaces_element() const;  // not just its content
    bool is_undone() const { return state_ == state::showing_undone || state_ == state::hiding_undone; }
    picture take_picture(view&, element&) const;
    bool compose(gool::graphics&, const element&, gool::point origin) const;

    tool::handle<const animated_effect> effect_;
    state state_;
    easing timing_;
    int64_t start_ = 0, now_ = 0, end_ = 0;
    picture before_, after_;
    tool::handle<const style> from_, to_;
};

// Around any change of the element, which it makes between the two pictures.
class effect_animator_worker final : public tool::resource_x<effect_animator_worker, effect_animator> {
public:
    using change_function = std::function<bool(view&, element&)>;

    effect_animator_worker(state s, tool::handle<const animated_effect> effect, change_function change)
        : resource_x(s, std::move(effect)), change_(std::move(change)) {}

    // Its own change is what the style follows.
    bool retarget(view&, element&, const style&) override { return true; }

protected:
    void show_before(view&, element&) override {}
    void show_after(view& v, element& e) override;

private:
    change_function change_;
};

}  // namespace html
