#include "graphics/skia/film_work.h"

#include "modules/jsonreader/SkJSONReader.h"

#include <algorithm>
#include <limits>
#include <span>
#include <unordered_map>
#include <vector>

namespace xskia {

namespace {

using json = skjson::Value;

constexpr double endless = std::numeric_limits<double>::infinity();

std::span<const json> items(const json& list) {
    const skjson::ArrayValue* all = list;
    return all ? std::span(all->begin(), all->size()) : std::span<const json>();
}
std::string_view text(const json& value) {
    const skjson::StringValue* found = value;
    return found ? found->str() : std::string_view();
}
// What has several dimensions is a list.
double number(const json& value, double otherwise = 0) {
    const std::span<const json> list = items(value);
    const skjson::NumberValue* found = list.empty() ? value : list.front();
    return found ? **found : otherwise;
}

// Counts in small shapes.
class film_work {
public:
    explicit film_work(const json& film) : film_(film) {
        for (const json& asset : items(film["assets"])) compositions_[text(asset["id"])] = {&asset["layers"]};
        for (const json& letter : items(film["chars"])) {
            const double work = of_composition(letter["data"]);
            drawn_letters_ += work;
            most_of_letter_ = std::max(most_of_letter_, work);
        }
    }
    double of_film() { return drawn_letters_ + of_layers(film_["layers"]); }

private:
    // They work on many pixels. Nearly all effects blur or move them, but for those that only change colours, and for
    // controls, by which authors move the rest: a figure may have hundreds of these.
    static constexpr double layer = 10, effect = 500, color_effect = 100;
    static double of_effect(const json& one) {
        const int type = int(number(one["ty"]));
        if (type >= 20 && type <= 24) return color_effect;
        const std::string_view name = text(one["mn"]);
        const bool is_control = name.empty() || name.starts_with("Pseudo/") || name.ends_with(" Control");
        return is_control && type < 20 ? 0 : effect;
    }
    static double of_effects(const json& list) {
        double sum = 0;
        for (const json& each : items(list)) sum += of_effect(each);
        return sum;
    }

    // Whoever reads it needs some of the stack for each level.
    class level {
    public:
        explicit level(int& depth) : depth_(++depth) {}
        ~level() { --depth_; }
        bool is_too_deep() const { return depth_ > 200; }

    private:
        int& depth_;
    };

    struct composition {
        const json* layers = nullptr;
        double work = -1;  // not known yet
    };

    double of_composition(const json& user) {
        const auto found = compositions_.find(text(user["refId"]));
        if (found == compositions_.end()) return 0;
        composition& shown = found->second;
        if (shown.work < 0) {
            shown.work = endless;  // for whoever asks meanwhile: it shows itself
            shown.work = of_layers(*shown.layers);
        }
        return shown.work;
    }

    double of_layers(const json& list) {
        const level here(depth_);
        if (here.is_too_deep()) return endless;
        std::vector<double> all;
        std::unordered_map<int, double> by_number;
        for (const json& each : items(list)) {
            double outlines = 0;
            all.push_back(layer + of_effects(each["ef"]) + double(items(each["sy"]).size()) * effect +
                          of_composition(each) + of_shapes(each["shapes"], outlines) +
                          double(count_letters(each)) * most_of_letter_);
            by_number[int(number(each["ind"], -1))] = all.back();
        }
        double sum = 0;
        for (size_t i = 0; i < all.size(); ++i) {
            sum += all[i];
            // Seen through another layer, which is drawn for it once more.
            const json& each = items(list)[i];
            if (!number(each["tt"])) continue;
            const auto mask = by_number.find(int(number(each["tp"], -1)));
            sum += mask != by_number.end() ? mask->second : i ? all[i - 1] : 0;
        }
        return sum;
    }

    // Each paint fills all outlines before it in its group.
    double of_shapes(const json& list, double& outlines_around) {
        const level here(depth_);
        if (here.is_too_deep()) return endless;
        double work = 0, outlines = 0;
        for (const json& shape : items(list)) {
            const std::string_view type = text(shape["ty"]);
            if (type == "gr")
                work += of_shapes(shape["it"], outlines);
            else if (type == "rp")
                work *= std::max(1.0, count_copies(shape["c"]));
            else if (type == "fl" || type == "st" || type == "gf" || type == "gs")
                work += outlines;
            else if (type != "tr")
                ++outlines;
        }
        outlines_around += outlines;
        return work;
    }

    // What programs may replace stands elsewhere.
    const json& content(const json& property) const {
        const std::string_view slot = text(property["sid"]);
        return slot.empty() ? property["k"] : film_["slots"][std::string(slot).c_str()]["p"]["k"];
    }

    // The most that there are at any time.
    double count_copies(const json& property) const {
        const json& given = content(property);
        double most = number(given);
        for (const json& moment : items(given)) most = std::max({most, number(moment["s"]), number(moment["e"])});
        return most;
    }
    size_t count_letters(const json& layer) const {
        size_t most = 0;
        for (const json& moment : items(content(layer["t"]["d"]))) most = std::max(most, text(moment["s"]["t"]).size());
        return most;
    }

    const json& film_;
    std::unordered_map<std::string_view, composition> compositions_;
    double drawn_letters_ = 0, most_of_letter_ = 0;
    int depth_ = 0;
};

}  // namespace

bool is_film_bearable(std::string_view json) {
    constexpr double most = 100'000;  // some tenths of a second for each picture
    const skjson::DOM film(json.data(), json.size());
    return film_work(film.root()).of_film() <= most;
}

}  // namespace xskia
