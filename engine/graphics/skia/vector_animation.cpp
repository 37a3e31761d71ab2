/*
 * Turns the JSON of a Lottie film into an animation that Skia's skottie draws.
 * vector_animation::read checks the text, then lets the builder parse it; meanwhile picture_finder
 * is asked for images and marker_list collects the markers. The result is wrapped in a
 * lottie_file, which remembers the frame last sought: show_frame sets it, draw paints it.
 */
#include "graphics/vector_animation.h"

#include "graphics/skia/film_work.h"
#include "graphics/skia/skia_access.h"
#include "graphics/skia/system_fonts.h"

#include "modules/skottie/include/Skottie.h"
#include "modules/skshaper/utils/FactoryHelpers.h"

#include <charconv>

namespace xskia {

namespace {

class picture final : public skresources::ImageAsset {
public:
    explicit picture(sk_sp<SkImage> image) : image_(std::move(image)) {}
    bool isMultiFrame() override { return false; }
    sk_sp<SkImage> getFrame(float) override { return image_; }

private:
    const sk_sp<SkImage> image_;
};

class picture_finder final : public skresources::ResourceProvider {
public:
    explicit picture_finder(const gool::vector_animation::image_finder& find) : find_(find) {}
    sk_sp<skresources::ImageAsset> loadImageAsset(const char path[], const char name[], const char[]) const override {
        // The address is path and name with nothing put between them, so "images/" and "a.png" ask
        // for "images/a.png".
        const tool::handle<gool::image> found = find_(tool::string(path) + name);
        const tool::handle<gool::bitmap> pixels =
            found ? found->get_bitmap(nullptr, found->get_natural_size()) : nullptr;
        return pixels ? sk_make_sp<picture>(image_of(*pixels)) : nullptr;
    }

private:
    const gool::vector_animation::image_finder& find_;
};

class marker_list final : public skottie::MarkerObserver {
public:
    void onMarker(const char name[], float start, float end) override { found.push_back({name, start, end}); }
    std::vector<gool::vector_animation::marker> found;
};

// What is no number to JSON, or beyond what anybody draws, would keep the reader busy for ever.
bool has_usable_numbers(std::string_view json) {
    constexpr double largest = 1e12;
    constexpr std::string_view between = ",:[]{}\" \t\r\n";
    for (size_t i = 0; i < json.size(); ++i) {
        // Text in quotes is passed over whole. After a backslash one more character is skipped, so
        // the inner quote of "a\"b" doesn't end it; i stops on the closing quote.
        if (json[i] == '"') {
            while (++i < json.size() && json[i] != '"') i += json[i] == '\\';
        } else if (between.find(json[i]) == between.npos) {
            // Without a separator behind the word, npos - i is longer than what is left, and
            // substr goes up to the end.
            const std::string_view word = json.substr(i, json.find_first_of(between, i) - i);
            const char* end = word.data() + word.size();
            double number = 0;
            // The whole word has to be read: "12px" stops at the p and is refused. "nan" is read
            // as a number, but no comparison with largest holds for it.
            const bool is_number = std::from_chars(word.data(), end, number).ptr == end && std::abs(number) < largest;
            if (!is_number && word != "true" && word != "false" && word != "null") return false;
            // One less than the word, as the loop itself steps on by one.
            i += word.size() - 1;
        }
    }
    return true;
}

class lottie_file final : public gool::vector_animation {
public:
    explicit lottie_file(sk_sp<skottie::Animation> animation) : animation_(std::move(animation)) {
        size = {animation_->size().width(), animation_->size().height()};
        duration = animation_->duration();
        frames_per_second = animation_->fps();
        // Seeks the first frame, so that draw has something to show before anyone calls
        // show_frame.
        show_frame(0);
    }
    void show_frame(double n) override { animation_->seekFrame(n); }
    void draw(gool::graphics& g, const gool::rectf& box) override {
        const SkRect place = to_sk(box);
        if (SkCanvas* canvas = canvas_of(g)) animation_->render(canvas, &place);
    }

private:
    const sk_sp<skottie::Animation> animation_;
};

}  // namespace
}  // namespace xskia

namespace gool {

tool::handle<vector_animation> vector_animation::read(tool::bytes json, const image_finder& find) {
    const std::string_view text(reinterpret_cast<const char*>(json.data()), json.size());
    if (!xskia::has_usable_numbers(text) || !xskia::is_film_bearable(text)) return nullptr;
    // Held here as well as by the builder: make fills the list, and it is read afterwards.
    const sk_sp<xskia::marker_list> markers = sk_make_sp<xskia::marker_list>();
    const sk_sp<skottie::Animation> animation = skottie::Animation::Builder()
                                                    .setFontManager(xskia::system_fonts())
                                                    .setTextShapingFactory(SkShapers::BestAvailable())
                                                    .setResourceProvider(sk_make_sp<xskia::picture_finder>(find))
                                                    .setMarkerObserver(markers)
                                                    .make(text.data(), text.size());
    if (!animation) return nullptr;
    const tool::handle<vector_animation> made = new xskia::lottie_file(animation);
    made->markers = std::move(markers->found);
    return made;
}

}  // namespace gool
