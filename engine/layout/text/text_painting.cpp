// Paints a paragraph, what stands in it, the outlines of its inline elements, and the caret in it.
#include "dom/selection_ctx.h"
#include "graphics/drawing_interface.h"
#include "graphics/skia/skia_access.h"
#include "layout/layout_flow.h"
#include "layout/paint/borders.h"
#include "layout/paint/paint_box.h"
#include "layout/positioned_elements.h"
#include "layout/text/caret_geometry.h"
#include "layout/text/inline_boxes.h"
#include "layout/text/inline_frames.h"
#include "layout/text/shaped_text.h"
#include "layout/text/text_block.h"
#include "layout/text/text_looks.h"
#include "layout/text/text_places.h"
#include "style/computed_style.h"
#include "style/style_bag.h"
#include "view/view.h"

#include "include/core/SkCanvas.h"

namespace html {

namespace {

void paint_lines(view& v, text_flow& flow, tool::slice<placed_line> lines, SkCanvas& canvas, gool::point at,
                 const gool::rect& visible, bool only_letters) {
    const placed_line* line = std::partition_point(lines.begin(), lines.end(), [&](const placed_line& l) {
        return float(at.y) + l.y + l.height < float(visible.top);
    });
    constexpr uint32_t opaque = 0xFF000000;
    // When only the letters are wanted, opaque black takes the place of any forced colour.
    const uint32_t color = only_letters ? opaque : flow.forced_color;
    // Accents and shadows may reach into the neighbouring lines.
    if (line != lines.begin()) --line;
    // Goes on for one line height below the visible area, the counterpart of the step back above.
    for (; line != lines.end() && float(at.y) + line->y - line->height <= float(visible.bottom); ++line) {
        // The search looks at heights only, so a line of another page is skipped and the loop goes
        // on to those behind it.
        if (!line->is_on_page(v.current_page)) continue;
        // Counted from the first line of the paragraph and not of the slice, because paint_line is
        // given the whole paragraph's numbering.
        const int number = int(line - flow.paragraph->lines().begin());
        flow.paragraph->paint_line(v, number, canvas, float(at.x), float(at.y), color);
    }
}

// Up to the line that the next block takes, with this: what comes behind a block lies above it.
const placed_line* find_end_of_stretch(const shaped_text& text, const inline_object* next) {
    const inline_object* const end = text.objects().end();
    // The search begins at the object handed in, so blocks that were painted with earlier
    // stretches aren't found again.
    next = std::find_if(next, end, [](const inline_object& o) { return o.is_block; });
    if (next == end) return text.lines().end();
    const placed_line* line = std::partition_point(text.lines().begin(), text.lines().end(), [&](const placed_line& l) {
        return l.end_with_break <= next->position;
    });
    return line == text.lines().end() ? line : line + 1;
}

// An object belongs to the first line whose bottom lies below the object's centre, so one that
// juts a little into the line above or below isn't counted there. What lies below all lines, or in
// a paragraph without any, counts as being on every page.
bool is_on_page(text_flow& flow, const inline_object& o, int page) {
    const tool::array<placed_line>& lines = flow.paragraph->lines();
    const placed_line* line = std::partition_point(
        lines.begin(), lines.end(), [&](const placed_line& l) { return l.y + l.height <= o.placed.centerY(); });
    return line == lines.end() || line->is_on_page(page);
}

// Around the parts of the lines that each element takes.
void paint_inline_outlines(view& v, element& block, text_flow& flow, gool::graphics& g, gool::point at) {
    // Runs once after all stretches, since an element's lines may be spread over several of them.
    // A line in which no text of the element is found gets no outline.
    for (const text_flow::inline_element& e : flow.inline_elements) {
        if (!has_outline(e.of->used_style(v))) continue;
        const inline_box box(v, block, flow, e);
        for (const placed_line& line : box.lines(flow.paragraph->lines())) {
            gool::rect text;
            if (box.find_text(line, text))
                paint_outline(v, *e.of, g, box.with(box.padding() + box.border(), line, text).translated(at));
        }
    }
}

// The colours of selected text: those of its element, or what the page says of ::mark(selection).
class selection_colors {
public:
    selection_colors(view& v, int strength) : view_(v), strength_(strength) {}

    // Neighbouring pieces of text often share element and marks, so the last result is kept under
    // these two. View and strength can't change during the object's life and needn't be compared.
    void find(const text_look& look) {
        if (look.of == of_ && look.marks == marks_) return;
        of_ = look.of, marks_ = look.marks;
        static const uint8_t selected = mark_registry::id_of("selection");
        // The mark goes into a copy. The look itself stays as it was, and so does the key that the
        // next call is compared with.
        mark_set marks = look.marks;
        marks.add(selected);
        of_->used_style(view_);
        const tool::handle<const style> s = of_->mark_style(view_, marks);
        background = SkColor(s->background_color.to_color().with_opacity(strength_).to_argb());
        // 0 says that the style names no colour for the letters. An opaque black differs from it
        // through its alpha.
        letters = s->color.is_defined() ? uint32_t(s->color.to_color().to_argb()) : 0;
    }

    SkColor background = 0;
    uint32_t letters = 0;

private:
    view& view_;
    const int strength_;
    element* of_ = nullptr;
    mark_set marks_;
};

// What is selected is painted once more, cut out of its lines, so that nothing moves when it becomes selected.
void paint_selection(view& v, element& block, text_flow& flow, tool::slice<placed_line> lines, SkCanvas& canvas,
                     gool::point at, const gool::rect& visible) {
    const selection_ctx* selection = v.current_selection;
    const int strength = selection ? selection->highlight() : 0;
    // Both ends must be valid, and a highlight of strength 0 paints nothing at all.
    if (!strength || !selection->caret.is_valid() || !selection->anchor.is_valid()) return;
    const text_places places(v, block);
    if (places.is_none()) return;
    // The caret may stand before the anchor when somebody selects backwards. The form of minmax
    // that takes a list returns copies, so the two temporaries may go.
    const auto [start, end] = std::minmax({places.of(selection->anchor), places.of(selection->caret)});
    selection_colors colors(v, strength);
    // Both conditions hold for lines at the beginning and stop holding further down, so one binary
    // search serves for them together. There is no step back as in paint_lines, because a band
    // never leaves its own line.
    const placed_line* line = std::partition_point(lines.begin(), lines.end(), [&](const placed_line& l) {
        return l.end_with_break <= start || float(at.y) + l.y + l.height < float(visible.top);
    });
    for (; line != lines.end() && line->start < end && float(at.y) + line->y <= float(visible.bottom); ++line) {
        // Each line gets its share of the range. A selection from 5 to 25 over lines of ten units
        // becomes 5 to 10, 10 to 20 and 20 to 25.
        each_look(flow, block, std::max(start, line->start), std::min(end, line->end_with_break),
                  [&](const text_look& look) {
                      colors.find(look);
                      for (SkRect box : flow.paragraph->range_boxes(v, look.start, look.end)) {
                          // One band, whatever fonts the line has.
                          box.fTop = line->y, box.fBottom = line->y + line->height;
                          // The clip has to be undone after each box, or the next one would be cut
                          // down to what both have in common.
                          SkAutoCanvasRestore restore(&canvas, true);
                          // Boxes that meet at 10.4 both round that edge to 10, so there is
                          // neither a gap nor a strip that is tinted twice.
                          const SkRect area = SkRect::Make(box.makeOffset(float(at.x), float(at.y)).round());
                          canvas.clipRect(area);
                          canvas.drawColor(colors.background);
                          const int number = int(line - flow.paragraph->lines().begin());
                          // The whole line is painted again, and the clip lets through only the
                          // selected part. An object gets just the background here, and its box is
                          // drawn above that later in draw_text.
                          if (!look.object)
                              flow.paragraph->paint_line(v, number, canvas, float(at.x), float(at.y), colors.letters);
                      }
                  });
    }
}

void paint_caret(view& v, element& block, gool::graphics& g, gool::point at) {
    selection_ctx* selection = v.current_selection;
    caret_info caret;
    // Only the block that holds the text around the caret paints it, so nested paragraphs don't
    // draw it a second time.
    if (!selection || !selection->shown_caret().is_valid() || find_text_around(v, selection->shown_caret()) != &block ||
        !get_text_caret(v, block, selection->shown_caret(), caret))
        return;
    // The caret is computed relative to the block and moved to where the block is painted.
    caret.move(at);
    selection->draw_caret(v, g, caret);
}

}  // namespace

bool is_shown_in_line(const inline_object& o, const element& block) {
    // Goes up from the element around the object and stops before the block, whose own visibility
    // isn't asked here. An object with nothing around it is shown.
    for (const element* e = o.around; e && e != &block; e = e->style_parent()) {
        if (e->used_style().visibility.or_default() != visibility::visible) return false;
    }
    return true;
}

void draw_text(view& v, element& block, gool::graphics& g, gool::point at) {
    text_flow* flow = ensure_lines(v, block);
    if (!flow || !flow->paragraph || !xskia::canvas_of(g)) return;
    const tool::array<inline_object>& objects = flow->paragraph->objects();
    const tool::array<placed_line>& lines = flow->paragraph->lines();
    const inline_object* o = objects.begin();
    const placed_line* from = lines.begin();
    // A script that paints a box in the text may have it laid out anew. It is painted again then.
    auto is_as_before = [&, paragraph = flow->paragraph.get(), first = from, count = lines.size()] {
        // The order matters: flow may be gone, so it is compared as an address with what the block
        // has now before anything in it is read.
        return block.has_box() && block.layout().text.get() == flow && flow->paragraph.get() == paragraph &&
               lines.begin() == first && lines.size() == count;
    };
    // Each stretch paints frames, then letters, then the selection, then the objects, so a later
    // stretch covers the blocks of an earlier one. The body runs once even without lines, so that
    // objects are still painted.
    do {
        const placed_line* to = find_end_of_stretch(*flow->paragraph, o);
        const tool::slice<placed_line> stretch(from, size_t(to - from));
        if (flow->has_frames && !g.draws_only_letters) paint_inline_frames(v, block, *flow, stretch, g, at);
        SkCanvas* canvas = xskia::canvas_of(g);
        paint_lines(v, *flow, stretch, *canvas, at, g.clip_box, g.draws_only_letters);
        paint_selection(v, block, *flow, stretch, *canvas, at, g.clip_box);
        // The cursor passes every object that lies before the next stretch, also those that aren't
        // drawn. The block that ended this stretch is among them, so the next search finds a later
        // one.
        for (; o != objects.end() && (to == lines.end() || o->position < to->start); ++o) {
            // Stacked boxes are left out of the text's own painting, as are those without a box or
            // on another page.
            if (!o->has_box() || layout::is_stacked(v, *o->box) || !is_on_page(*flow, *o, v.current_page)) continue;
            if (o->is_cut_off || !is_shown_in_line(*o, block)) continue;
            const gool::point place{o->box->layout().x, o->box->layout().y};
            SkAutoCanvasRestore restore(canvas, o->is_seamless);
            // Moves the canvas by what rounding drops: a left edge of 10.4 gives 0.4, and one of
            // 10.6 gives -0.4.
            if (o->is_seamless) canvas->translate(o->placed.left() - std::round(o->placed.left()), 0);
            get_paint_box(v, *o->box);  // says where it has been, once a transform moves it
            o->box->draw(v, g, at + place);
            // The references to lines and objects and the cursor may point to freed memory after
            // such a change, so nothing more may be touched, not even for outlines and caret.
            if (!is_as_before()) return;
        }
        from = to;
    } while (from != lines.end());
    if (flow->has_outlines) paint_inline_outlines(v, block, *flow, g, at);
    paint_caret(v, block, g, at);
}

}  // namespace html
