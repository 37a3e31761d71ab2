/*
 * Draws an image over one element per view and remembers which one it is. The record is a behavior
 * attached to the view's window, made with the first highlight and reused from then on. It holds
 * the drawing behavior, which highlight_element moves from the former element to the new one.
 */
#include "controls/basic/element_highlighter.h"

#include "graphics/decoded_image.h"
#include "graphics/drawing_interface.h"
#include "platform/application.h"
#include "view/view.h"

namespace html::behavior {

namespace {

// Styles have no say in it: its name begins with a space.
constexpr tool::chars highlighter_name(" highlighter");

// Lies over the element.
class highlighted_ctl final : public ctl {
public:
    highlighted_ctl() : ctl(draw) {}
    tool::string name() const override { return highlighter_name; }
    bool is_atomic() const override { return false; }

    bool draw_foreground(view& v, element& e, gool::graphics& g, gool::point origin) override {
        // Decoded once for all views; if that fails, the handle stays null and nothing is drawn
        // later either.
        static const tool::handle<gool::image> overlay =
            gool::decode_image(v.application().get_builtin_resource(u"highlight.png"), "highlight.png");
        if (overlay) g.draw_image(*overlay, e.get_border_box(v).translated(origin).to_rectf());
        return false;
    }
};

// Remembers the element for its view.
class highlight final : public ctl {
public:
    highlight() : ctl(0) {}
    tool::string name() const override { return highlighter_name; }
    tool::weak_handle<element> of;
    const tool::handle<ctl> overlay = new highlighted_ctl;
};

highlight* find_highlight(const view& v) {
    ctl* c = v.window_behaviors();
    while (c && c->name() != highlighter_name) c = c->next.get();
    // The cast relies on the name: a window behavior called this has to be a highlight.
    return static_cast<highlight*>(c);
}

}  // namespace

bool highlight_element(view& v, element* e) {
    const tool::handle<element> fresh(e && e->view() == &v ? e : nullptr);
    if (!find_highlight(v)) {
        if (!fresh) return false;
        v.attach_window_behavior(new highlight);
    }
    highlight& now = *find_highlight(v);
    // The record changes even when there is no new element, so that null ends the old highlight. A
    // former element that is gone locks to null and is skipped.
    if (const tool::handle<element> before = std::exchange(now.of, fresh.get()).lock()) {
        before->detach_behavior(&v, *now.overlay);
        v.refresh_element(*before);
    }
    if (!fresh) return false;
    fresh->attach_behavior(v, now.overlay);
    v.refresh_element(*fresh);
    return true;
}

element* get_highlighted_element(const view& v) {
    const highlight* now = find_highlight(v);
    return now ? now->of.get() : nullptr;
}

}  // namespace html::behavior
