// What a script draws on, the object behind Graphics2D: for a while, a painting function or a canvas lends it a
// surface.
//
//     const tool::handle<drawing_context> context = new drawing_context(v, &e);
//     {
//         drawing_turn turn(*context, g, v.dips_to_pixels_f(1, 1));
//         c.call(paint, self, {hvalue(wrap(c, context))});
//     }  // the surface is as before, and whatever the script draws later does nothing
//
// Before the turn, move the surface to where the script's (0, 0) is to be.
#pragma once

#include "dom/element.h"
#include "graphics/drawing_interface.h"
#include "script/binding/native_objects.h"
#include "script/graphics/current_path.h"
#include "style/style_codes.h"

#include <vector>

namespace qjs {

class drawing_context : public tool::resource_x<drawing_context> {
public:
    drawing_context(html::view&, html::element*);
    ~drawing_context() override;

    // Scripts draw here from now on, in the colours, lines and font of the element's style. One of their units is that
    // many pixels. `ground` is what resetTransform() leaves: for a canvas the scale, else nothing at all.
    void begin(gool::graphics&, gool::pointf pixels_per_unit, const gool::affine_t& ground = {});
    // Undoes whatever states, clips and layers they have left open.
    void end();
    bool is_open() const { return surface_ != nullptr; }

    // Null while there is nothing to draw on.
    gool::graphics* surface();
    tool::handle<html::view> view() const;
    tool::handle<html::element> element() const;  // whose painting this is

    // ---- What scripts have set, and the surface doesn't tell again. The codes are those of the words.
    struct state {
        int line_cap = 0, line_join = 0, composite = 0;
        float opacity = 1;
        int layers = 0;  // open ones
    };
    state now;
    // Of the whole context: save() and restore() leave them.
    int text_align = html::text_align::left, text_baseline = html::vertical_align::baseline;
    current_path path;

    void save();
    void restore();  // never more than has been saved in this turn
    void pop_layer();
    // Above the ground.
    void set_transform(const gool::affine_t&);

protected:
    // A canvas makes its surface when a script needs it, and wants to know who draws on it once it has been painted.
    virtual void open_surface() {}
    void rest() { is_resting_ = true; }  // until the next call for the surface
    void go_on() { is_resting_ = false; }
    bool is_resting() const { return is_resting_; }

private:
    void take_style(const html::style&);

    const tool::weak_handle<html::view> view_;
    const tool::weak_handle<html::element> element_;
    gool::graphics* surface_ = nullptr;  // during a turn
    bool is_resting_ = false;
    int depth_ = 0;  // of the surface's states before the turn
    gool::pointf outer_scale_;
    gool::rect outer_clip_;
    gool::affine_t ground_;
    std::vector<state> saved_;
};

// Adds to the current path, under the transform in force.
path_builder path_of(drawing_context&);

class drawing_turn {
public:
    template <class... Place>
    explicit drawing_turn(drawing_context& c, Place&&... place) : context_(c) {
        c.begin(place...);
    }
    ~drawing_turn() { context_.end(); }
    drawing_turn(const drawing_turn&) = delete;

private:
    drawing_context& context_;
};

}  // namespace qjs
