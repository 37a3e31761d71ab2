/*
 * Turns a filter element and its children into a graph of Skia image filters. The constructor of
 * the reader settles the units and the region; reading then goes through the children in order,
 * and each step takes its inputs from the source or from results before it and leaves a result of
 * its own. The last result, cut to the region, is the whole filter. Along with the images goes an
 * estimate of the work, which is handed to the graph builder with them. A null image stands for
 * the unfiltered source throughout.
 */
#include "layout/svg/svg_filters.h"

#include "css/css_parser.h"
#include "dom/element_walker.h"
#include "foundation/text_convert.h"
#include "foundation/unicode_case.h"
#include "graphics/skia/filter_graph.h"
#include "graphics/skia/skia_access.h"
#include "graphics/skia/skia_brushes.h"
#include "layout/svg/svg_lengths.h"
#include "layout/svg/svg_root.h"
#include "style/computed_style.h"
#include "style/rare_style.h"
#include "view/view.h"

#include "include/core/SkBlendMode.h"
#include "include/core/SkShader.h"
#include "include/effects/SkImageFilters.h"

#include <numbers>
#include <vector>

namespace html::svg {

namespace {

using filter = sk_sp<SkImageFilter>;

constexpr float pi = std::numbers::pi_v<float>;

// Numbers between white space and commas.
std::vector<float> numbers_in(tool::wchars text) {
    std::vector<float> all;
    while (true) {
        while (!text.is_empty() && (text.front() == ',' || tool::uchar::is_space(text.front()))) text.pop_front();
        double number = 0;
        // The first thing that isn't a number ends the list, but what came before is kept: "1
        // 2,x,3" gives 1 and 2.
        if (!tool::parse_double(text, number)) return all;
        all.push_back(float(number));
    }
}

// What a step gives.
struct result {
    tool::ustring name;
    filter image;      // null: what is filtered
    double steps = 0;  // with all that led to it: who takes it twice has it made twice
};

// Good for one reading: results pile up in it and are never cleared. It keeps references to the
// view and the filter element, so both must outlive it.
class filter_reader {
public:
    filter_reader(view& v, element& e, const gool::rectf& box, const element& shown)
        : view_(v), element_(e), box_(box), is_box_of_html_(!shown.is_inside_svg()) {
        const bool by_box = !says(e, "filterunits", u"userspaceonuse");
        // A tenth more than the box, or than the whole drawing, on each side.
        const gool::sizef whole = by_box ? gool::sizef{1, 1} : drawing_size(e);
        // With a box 100 wide that begins at 50, and nothing said, the region begins at 50 - 10 =
        // 40 and is 120 wide. area_of needs the box and its kind, which the initializer list has
        // set by now.
        region_ =
            area_of(e, by_box,
                    SkRect::MakeXYWH(-.1f * whole.width, -.1f * whole.height, 1.2f * whole.width, 1.2f * whole.height));
        counts_by_box_ = says(e, "primitiveunits", u"objectboundingbox");
    }

    filter read() {
        element_walker all(element_);
        for (element* e = &element_; e; e = all.next()) e->ensure_layout(view_);  // their changes come to the drawing
        for (const tool::handle<node>& child : element_.children()) {
            if (element* step = child->as_element()) add(*step);
        }
        // Without a step that is known, the null image of last_ would show the source unchanged;
        // an empty image shows nothing instead.
        if (results_.empty()) return SkImageFilters::Empty();
        return SkImageFilters::Crop(region_, last_.image);
    }

    const SkRect& region() const { return region_; }
    // Zero until read() has run.
    double steps() const { return last_.steps; }

private:
    // ---- Attributes

    static tool::wchars get(const element& e, const char* name) { return e.get_attribute(attr::id_of_name(name)); }
    static bool says(const element& e, const char* name, tool::wchars word) {
        return get(e, name).equals_ignore_case(word);
    }
    // What is missing and what can't be read as a number both give the fallback.
    static float number(const element& e, const char* name, float otherwise = 0) {
        const std::vector<float> all = numbers_in(get(e, name));
        return all.empty() ? otherwise : all[0];
    }
    // One or two numbers, for both axes.
    SkPoint pair(const element& e, const char* name) const {
        const std::vector<float> all = numbers_in(get(e, name));
        return all.empty() ? SkPoint{0, 0} : scaled({all[0], all.size() > 1 ? all[1] : all[0]});
    }
    SkPoint scaled(SkPoint p) const {
        // Each axis has its own measure: 0.1 for both on a box of 200 by 100 gives 20 and 10.
        return counts_by_box_ ? SkPoint{p.x() * box_.width(), p.y() * box_.height()} : p;
    }

    gool::sizef drawing_size(const element& e) const {
        element* root = find_svg_root(e);
        return root ? svg_root_of(view_, *root).view_box.size() : gool::sizef();
    }

    // The x, y, width and height of an element; what isn't said is taken from the other one, which has the same units.
    SkRect area_of(const element& e, bool by_box, const SkRect& otherwise) const {
        // Against a unit of one, a percentage comes out as a share of the box, to be multiplied by
        // its size below.
        const gool::sizef unit = by_box ? gool::sizef{1, 1} : drawing_size(e);
        const attribute_lengths lengths(view_, e, e.attributes(), unit);
        const float x = e.has_attribute(attr::x) ? lengths.x(attr::x) : otherwise.left();
        const float y = e.has_attribute(attr::y) ? lengths.y(attr::y) : otherwise.top();
        const float width = e.has_attribute(attr::width) ? lengths.x(attr::width) : otherwise.width();
        const float height = e.has_attribute(attr::height) ? lengths.y(attr::height) : otherwise.height();
        if (by_box)
            return SkRect::MakeXYWH(box_.left + x * box_.width(), box_.top + y * box_.height(), width * box_.width(),
                                    height * box_.height());
        // User units of an HTML box are counted from its corner, so the corner is added. Inside
        // SVG the numbers already are in the plane of the box.
        return SkRect::MakeXYWH(x, y, width, height)
            .makeOffset(is_box_of_html_ ? box_.left : 0, is_box_of_html_ ? box_.top : 0);
    }

    SkRect area_of_step(const element& step) const {
        const bool is_said = step.has_attribute(attr::x) || step.has_attribute(attr::y) ||
                             step.has_attribute(attr::width) || step.has_attribute(attr::height);
        if (!is_said) return region_;
        // The region is in final coordinates, but area_of wants its fallback in the units of the
        // attributes and converts it again. So it is turned back first: a region from 40, 120
        // wide, on a box from 50, 100 wide, becomes -0.1 and 1.2. Without this, a step that only
        // names its x would have the box applied twice to its width.
        SkRect whole = region_;
        // Both sizes are divisors, so neither may be zero.
        if (counts_by_box_ && box_.width() > 0 && box_.height() > 0)
            whole = SkRect::MakeXYWH((region_.left() - box_.left) / box_.width(),
                                     (region_.top() - box_.top) / box_.height(), region_.width() / box_.width(),
                                     region_.height() / box_.height());
        else if (is_box_of_html_)
            whole.offset(-box_.left, -box_.top);
        return area_of(step, counts_by_box_, whole);
    }

    // ---- Colours. Most steps reckon with linear light.

    SkColor flood_of(element& step) const {
        const style& s = step.used_style(view_);
        // A colour from the style goes before the attribute, and black is used when neither gives
        // one. The current colour is resolved last, so that it works from both sources.
        color_v declared = s.rare.is_set() ? s.rare->flood_color : color_v();
        if (!declared.is_defined()) declared = parse_color_text(get(step, "flood-color"));
        if (declared.is_current()) declared = s.color;
        const SkColor color = declared.is_defined() ? xskia::to_sk(declared.to_color()) : SK_ColorBLACK;
        const opacity_v own = s.rare.is_set() ? s.rare->flood_opacity : opacity_v();
        const float opacity = own.is_set() ? float(own.or_opaque()) / 255 : number(step, "flood-opacity", 1);
        // The opacity multiplies the alpha that the colour already has: 128 at an opacity of 0.5
        // gives 64. The clamp keeps the product within a byte.
        return SkColorSetA(color, U8CPU(std::lround(float(SkColorGetA(color)) * std::clamp(opacity, 0.0f, 1.0f))));
    }

    bool is_linear(element& step) const {
        // The nearest attribute, on the step or above it, decides before the style is asked.
        // Anything but sRGB counts as linear, and so does silence.
        for (const element* e = &step; e; e = e->parent()) {
            if (const tool::wchars said = get(*e, "color-interpolation-filters"); !said.is_empty())
                return !said.equals_ignore_case(u"srgb");
        }
        const style& s = step.used_style(view_);
        return !s.rare_text.is_set() ||
               !s.rare_text->color_interpolation_filters.get_chars().equals_ignore_case(u"srgb");
    }

    // ---- Steps

    filter input(const element& step, const char* attribute) {
        const auto take = [this](const result& r) {
            steps_ += r.steps;
            return r.image;
        };
        const tool::wchars name = get(step, attribute);
        if (name.is_empty()) return results_.empty() ? nullptr : take(last_);
        if (name == u"SourceGraphic") return nullptr;
        if (name == u"SourceAlpha") {
            // Row four keeps the alpha, and the empty rows above make every colour black. The null
            // input is the source.
            constexpr float only_alpha[20] = {0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 1, 0};
            return SkImageFilters::ColorFilter(SkColorFilters::Matrix(only_alpha), nullptr);
        }
        // From the end, so that of several results with one name the latest is taken.
        for (size_t i = results_.size(); i-- > 0;) {
            if (results_[i].name.to_slice() == name) return take(results_[i]);
        }
        // A name nobody has given counts as no name: the result before is used, or the source at
        // the first step.
        return results_.empty() ? nullptr : take(last_);
    }

    // Reads one child and makes its result the default input of the next. In linear light, in()
    // converts what comes in and out() converts it back, so results are always stored in sRGB and
    // steps of both kinds can follow each other.
    void add(element& step) {
        const SkRect area = area_of_step(step);
        const bool linear = is_linear(step);
        steps_ = 1;
        auto in = [&](const char* attribute = "in") {
            filter image = input(step, attribute);
            return linear ? SkImageFilters::ColorFilter(SkColorFilters::SRGBToLinearGamma(), image) : image;
        };
        auto out = [&](filter image) {
            if (linear) image = SkImageFilters::ColorFilter(SkColorFilters::LinearToSRGBGamma(), image);
            // Cut last, so that whatever a blur spreads beyond the area of the step is lost.
            return SkImageFilters::Crop(area, image);
        };
        filter image;
        const tool::string name = tag::name_of_id(step.tag);
        if (name == "feflood") {
            // Takes no input, and its colour is used as it is, without conversion.
            image = SkImageFilters::Shader(SkShaders::Color(flood_of(step)), area);
        } else if (name == "feoffset") {
            // Moving pixels doesn't alter their colours, so the conversion to linear light and
            // back is spared.
            const SkPoint by = scaled({number(step, "dx"), number(step, "dy")});
            image = SkImageFilters::Crop(area, SkImageFilters::Offset(by.x(), by.y(), input(step, "in")));
        } else if (name == "fegaussianblur") {
            const SkPoint sigma = pair(step, "stddeviation");
            // Set before in() is called, which adds the steps of the input to it.
            steps_ = xskia::filter_graph_builder::steps_of_blur;
            image = out(SkImageFilters::Blur(std::max(0.0f, sigma.x()), std::max(0.0f, sigma.y()), in()));
        } else if (name == "fecolormatrix") {
            image = out(SkImageFilters::ColorFilter(color_matrix(step), in()));
        } else if (name == "fecomponenttransfer") {
            image = out(SkImageFilters::ColorFilter(transfer(step), in()));
        } else if (name == "femerge") {
            // Each child names an input of its own. last_ doesn't change until the end of this
            // step, so all children without a name get the result before it. The first one lies at
            // the bottom.
            std::vector<filter> inputs;
            for (const tool::handle<node>& child : step.children()) {
                if (const element* one = child->as_element()) inputs.push_back(input(*one, "in"));
            }
            if (linear) {
                for (filter& f : inputs) f = SkImageFilters::ColorFilter(SkColorFilters::SRGBToLinearGamma(), f);
            }
            image = inputs.empty() ? SkImageFilters::Empty()
                                   : out(SkImageFilters::Merge(inputs.data(), int(inputs.size())));
        } else if (name == "feblend") {
            int mode = 0;
            parse_keyword(get(step, "mode"), css_keywords::blend_mode, mode);
            // Skia wants the backdrop first, which is the second input here.
            image = out(SkImageFilters::Blend(xskia::blend_mode(gool::composite(mode)), in("in2"), in()));
        } else if (name == "fecomposite") {
            image = out(composite(step, in("in2"), in()));
        } else if (name == "femorphology") {
            const SkPoint radius = pair(step, "radius");
            constexpr float pixels_in_step = 3;
            // The cost grows with the larger radius: 6 pixels count as 1 + 6 / 3 = 3 steps.
            steps_ = 1 + std::max(0.0f, std::max(radius.x(), radius.y())) / pixels_in_step;
            // A negative radius, or none on both axes, hands the input on as it is. Zero on just
            // one axis still works along the other.
            if (radius.x() < 0 || radius.y() < 0 || (radius.x() == 0 && radius.y() == 0))
                image = input(step, "in");
            else
                image =
                    SkImageFilters::Crop(area, says(step, "operator", u"dilate")
                                                   ? SkImageFilters::Dilate(radius.x(), radius.y(), input(step, "in"))
                                                   : SkImageFilters::Erode(radius.x(), radius.y(), input(step, "in")));
        } else if (name == "fedropshadow") {
            const SkPoint by = scaled({number(step, "dx", 2), number(step, "dy", 2)});
            steps_ = xskia::filter_graph_builder::steps_of_blur;
            const SkPoint sigma =
                step.has_attribute(attr::id_of_name("stddeviation")) ? pair(step, "stddeviation") : SkPoint{2, 2};
            image = SkImageFilters::Crop(area, SkImageFilters::DropShadow(by.x(), by.y(), sigma.x(), sigma.y(),
                                                                          flood_of(step), input(step, "in")));
        } else {
            // What isn't a known step leaves no result, so the next one takes what came before it.
            return;
        }
        // A step without a name is stored with an empty one. It can't be found by it, as input()
        // deals with empty names before it searches.
        last_ = {get(step, "result"), std::move(image), steps_};
        results_.push_back(last_);
    }

    static sk_sp<SkColorFilter> color_matrix(const element& step) {
        const std::vector<float> values = numbers_in(get(step, "values"));
        // Four rows of five, for red, green, blue and alpha, with a constant at the end of each.
        // This one changes nothing, and stays when the values can't be used.
        float m[20] = {1, 0, 0, 0, 0, 0, 1, 0, 0, 0, 0, 0, 1, 0, 0, 0, 0, 0, 1, 0};
        if (says(step, "type", u"luminancetoalpha")) {
            constexpr float luminance[20] = {0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, .2125f, .7154f, .0721f, 0, 0};
            std::copy(std::begin(luminance), std::end(luminance), m);
        } else if (says(step, "type", u"saturate") || says(step, "type", u"huerotate")) {
            const bool turns = says(step, "type", u"huerotate");
            // The defaults, 1 for saturation and 0 for a turn, both leave the colours alone.
            const float n = values.empty() ? float(!turns) : values[0], angle = n * pi / 180;
            const float c = turns ? std::cos(angle) : n, s = turns ? std::sin(angle) : 0;
            constexpr float grey[3] = {.213f, .715f, .072f};
            constexpr float turned[3][3] = {{-.213f, -.715f, .928f}, {.143f, .140f, -.283f}, {-.787f, .715f, .072f}};
            for (int row = 0; row < 3; ++row) {
                for (int column = 0; column < 3; ++column)
                    m[row * 5 + column] =
                        grey[column] + c * (float(row == column) - grey[column]) + s * turned[row][column];
            }
        } else if (values.size() == 20) {
            std::copy(values.begin(), values.end(), m);
        }
        return SkColorFilters::Matrix(m);
    }

    // Maps one channel value from 0 to 1 to a byte. An unknown type, or a table without values,
    // gives the value back.
    static uint8_t transferred(const element& function, float c) {
        const std::vector<float> table = numbers_in(get(function, "tablevalues"));
        float out = c;
        if (says(function, "type", u"linear")) {
            out = number(function, "slope", 1) * c + number(function, "intercept");
        } else if (says(function, "type", u"gamma")) {
            out = number(function, "amplitude", 1) * std::pow(c, number(function, "exponent", 1)) +
                  number(function, "offset");
        } else if (!table.empty() && says(function, "type", u"discrete")) {
            // Equal ranges, one for each entry: with two of them, 0.5 already takes the second.
            // The limit is for c = 1, which would land just behind the end.
            out = table[std::min(table.size() - 1, size_t(c * float(table.size())))];
        } else if (!table.empty() && says(function, "type", u"table")) {
            // Between neighbours: in a table of 0, 0.2 and 1, a value of 0.25 lies at 0.5, halfway
            // between the first two, and gives 0.1. At c = 1 both neighbours are the last entry.
            const float at = c * float(table.size() - 1);
            const size_t below = size_t(at), above = std::min(below + 1, table.size() - 1);
            out = table[below] + (at - float(below)) * (table[above] - table[below]);
        }
        return uint8_t(std::lround(std::clamp(out, 0.0f, 1.0f) * 255));
    }
    static sk_sp<SkColorFilter> transfer(const element& step) {
        // In the order in which TableARGB takes its tables.
        constexpr std::string_view functions[] = {"fefunca", "fefuncr", "fefuncg", "fefuncb"};
        uint8_t tables[4][256];
        // Channels without a function keep their values.
        for (auto& table : tables) {
            for (int i = 0; i < 256; ++i) table[i] = uint8_t(i);
        }
        for (const tool::handle<node>& child : step.children()) {
            const element* function = child->as_element();
            if (!function) continue;
            const tool::string name = tag::name_of_id(function->tag);
            for (int i = 0; i < 4; ++i) {
                if (name.to_slice().view() != functions[i]) continue;
                // A later function for the same channel overwrites the whole table. With the
                // values "1 0" of type table, entry 0 becomes 255 and entry 255 becomes 0.
                for (int c = 0; c < 256; ++c) tables[i][c] = transferred(*function, float(c) / 255);
            }
        }
        return SkColorFilters::TableARGB(tables[0], tables[1], tables[2], tables[3]);
    }

    static filter composite(const element& step, const filter& below, const filter& above) {
        // k1 weighs the product of both, k2 the upper image, k3 the lower one, and k4 is added.
        // The flag keeps colours from exceeding their alpha, as premultiplied pixels require.
        if (says(step, "operator", u"arithmetic"))
            return SkImageFilters::Arithmetic(number(step, "k1"), number(step, "k2"), number(step, "k3"),
                                              number(step, "k4"), true, below, above);
        constexpr struct {
            const char16_t* word;
            SkBlendMode mode;
        } modes[] = {{u"in", SkBlendMode::kSrcIn},
                     {u"out", SkBlendMode::kSrcOut},
                     {u"atop", SkBlendMode::kSrcATop},
                     {u"xor", SkBlendMode::kXor},
                     {u"lighter", SkBlendMode::kPlus}};
        // Stays for "over", and for words that aren't in the list.
        SkBlendMode mode = SkBlendMode::kSrcOver;
        for (const auto& known : modes) {
            if (says(step, "operator", known.word)) mode = known.mode;
        }
        return SkImageFilters::Blend(mode, below, above);
    }

    view& view_;
    element& element_;
    const gool::rectf box_;
    const bool is_box_of_html_;
    bool counts_by_box_ = false;
    // In the plane of box_, whatever units the filter uses.
    SkRect region_;
    std::vector<result> results_;
    // The same as the end of results_; before the first step its null image is the source.
    result last_;
    double steps_ = 0;  // of the one that is read
};

}  // namespace

// The cast isn't checked, so the builder must be the one for Skia. Reading has to come before
// steps() is asked, hence the statement of its own.
void add_filter(view& v, element& filter, gool::filter_graph_builder& to, const gool::rectf& box,
                const element& shown) {
    filter.ensure_layout(v);
    filter_reader reader(v, filter, box, shown);
    const sk_sp<SkImageFilter> all = reader.read();
    static_cast<xskia::filter_graph_builder&>(to).append(all, reader.steps());
}

// The constructor alone finds the region, so no step is read for it.
gool::rectf get_filter_region(view& v, element& filter, const gool::rectf& box, const element& shown) {
    const SkRect r = filter_reader(v, filter, box, shown).region();
    return {r.left(), r.top(), r.right(), r.bottom()};
}

}  // namespace html::svg
