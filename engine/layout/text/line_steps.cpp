/*
 * Keeps what the paragraph library draws for a line and draws it again without the library while
 * the line stays in its place. On the first paint, a recorder stands between the library and the
 * real painter, hands each call on and notes letters and bars. If anything else was drawn, the
 * notes don't count and the next paint records anew.
 */
#include "layout/text/line_steps.h"

#include "modules/skparagraph/src/TextLine.h"

namespace html {

// Lines with anything else, as shadows, are painted by the library each time.
class line_steps::recorder final : public painter {
public:
    recorder(steps& to, painter& with) : steps_(to), with_(with) { steps_.clear(); }

    void drawTextBlob(const sk_sp<SkTextBlob>& text, SkScalar x, SkScalar y, const SkPaintOrID& ink) override {
        steps_.push_back(letters{text, {x, y}, ink});
        with_.drawTextBlob(text, x, y, ink);
    }
    void drawFilledRect(const SkRect& area, const DecorationStyle& style) override {
        // The translation is kept with the bar, as its area is relative to it.
        steps_.push_back(bar{from_, area, style});
        with_.drawFilledRect(area, style);
    }
    void save() override { with_.save(); }
    void translate(SkScalar x, SkScalar y) override {
        from_ += {x, y};
        with_.translate(x, y);
    }
    void restore() override {
        // save() keeps no stack here, so this fits pairs of save and restore that don't lie within
        // each other.
        from_ = {};
        with_.restore();
    }

    void drawTextShadow(const sk_sp<SkTextBlob>& text, SkScalar x, SkScalar y, SkColor ink,
                        SkScalar blur) override {
        other().drawTextShadow(text, x, y, ink, blur);
    }
    void drawRect(const SkRect& area, const SkPaintOrID& ink) override { other().drawRect(area, ink); }
    void drawPath(const SkPath& path, const DecorationStyle& style) override { other().drawPath(path, style); }
    void drawLine(SkScalar x, SkScalar y, SkScalar to_x, SkScalar to_y, const DecorationStyle& style) override {
        other().drawLine(x, y, to_x, to_y, style);
    }
    void clipRect(const SkRect& area) override { other().clipRect(area); }

    bool has_only_steps = true;

private:
    // Calls that can't be repeated come through here: they are still painted, but the recording
    // becomes useless.
    painter& other() {
        has_only_steps = false;
        return with_;
    }

    steps& steps_;
    painter& with_;
    SkPoint from_ = {};  // of the coordinates, since save()
};

// The place alone decides whether the steps still hold. A line whose content changes needs a new
// line_steps.
void line_steps::paint(skia::textlayout::TextLine& line, painter& with, SkPoint at) {
    if (is_known_ && at == at_) return repeat(with);
    recorder all(steps_, with);
    line.paint(&all, at.x(), at.y());
    at_ = at, is_known_ = all.has_only_steps;
}

void line_steps::repeat(painter& with) const {
    for (const auto& step : steps_) {
        if (const letters* l = std::get_if<letters>(&step)) {
            with.drawTextBlob(l->text, l->at.x(), l->at.y(), l->ink);
            continue;
        }
        const bar& b = std::get<bar>(step);
        with.save();
        with.translate(b.from.x(), b.from.y());
        with.drawFilledRect(b.area, b.style);
        with.restore();
    }
}

}  // namespace html
