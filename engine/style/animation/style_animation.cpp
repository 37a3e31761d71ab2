/*
 * Moves a set of properties, and perhaps a background fade, along one elapsed time and writes them
 * into the element's style. move_to sets the progress of each part, and apply writes the parts at
 * that progress. Where an end depends on layout, ask_for_sizes comes first; then show_end and
 * take_sizes go together for each end, and end_measuring puts the progress back.
 */
#include "style/animation/style_animation.h"

#include "css/property_registry.h"
#include "dom/document.h"
#include "layout/layout_record.h"
#include "style/evaluation_context.h"
#include "style/field_operations.h"

namespace html {

// The first test also covers a duration of 0, which would otherwise be divided by. With a delay of
// −100 and a duration of 400, elapsed 0 is already a quarter of the way.
float style_animation::pace::progress_at(int64_t elapsed) const {
    if (elapsed >= delay + duration) return 1;
    return elapsed <= delay ? 0 : timing.at(float(double(elapsed - delay) / double(duration)));
}

bool style_animation::move_to(view& v, element& e, int64_t elapsed) {
    int64_t end = fade_ ? fade_pace_.delay + fade_pace_.duration : 0;
    for (part& p : parts_) {
        p.progress = p.own_pace.progress_at(elapsed);
        // Pixels are needed only once the part leaves its start, where the length is written as
        // the style has it.
        if (p.progress != 0) p.motion.resolve(v, e);
        if (p.motion.is_moving()) end = std::max(end, p.own_pace.delay + p.own_pace.duration);
    }
    if (fade_) fade_->progress = fade_pace_.progress_at(elapsed);
    return elapsed < end;
}

void style_animation::apply(view& v, element& e, style& s) const {
    document* page = e.get_document();
    if (!page) return;
    element_context context(&v, page, e, &s);
    // Backwards, so that of two parts for one property the earlier in parts_ is written last and
    // wins.
    for (auto p = parts_.rbegin(); p != parts_.rend(); ++p) p->motion.write(context, s, p->progress);
}

bool style_animation::ask_for_sizes(view& v, element& e) {
    waits_for_sizes_ = std::any_of(parts_.begin(), parts_.end(),
                                   [](const part& p) { return p.motion.needs_size(0) || p.motion.needs_size(1); });
    // show_end overwrites the progress of every part; end_measuring takes it back from here.
    for (part& p : parts_) p.progress_before = p.progress;
    if (waits_for_sizes_) measure_transition(v, e);
    return waits_for_sizes_;
}

void style_animation::show_end(view& v, element& e, int end) {
    for (part& p : parts_) p.progress = float(end);
    e.update_animated_style(v);
}

// The layout must be the one made after show_end for the same end, or the size of the other end is
// stored.
void style_animation::take_sizes(const element& e, int end) {
    for (part& p : parts_) {
        if (p.motion.needs_size(end)) p.motion.set_size(end, {e.layout().width, e.layout().height});
    }
}

void style_animation::end_measuring(view& v, element& e) {
    for (part& p : parts_) p.progress = p.progress_before;
    waits_for_sizes_ = false;
    e.update_animated_style(v);
}

// Those that are paused or over take a step, too.
void style_animation::view_resized() {
    for (part& p : parts_) p.motion.forget_pixels();
    due_time = 0;
}

void style_animation::start_fade(const style& from, const style& to, const pace& p) {
    // An earlier fade ends even where the layers are equal and no new one begins.
    fade_.reset();
    if (fields::equal(from.background_layers, to.background_layers)) return;
    fade_ = background_fade{from.background_layers, to.background_layers, 0};
    fade_pace_ = p;
}

void style_animation::set_fade_progress(float progress) {
    if (fade_) fade_->progress = progress;
}

tool::string style_animation::names_of_parts() const {
    tool::string names;
    for (auto p = parts_.rbegin(); p != parts_.rend(); ++p) {
        if (!names.is_empty()) names += ",";
        names += css_property::name_of_id(p->motion.property());
    }
    return names;
}

}  // namespace html
