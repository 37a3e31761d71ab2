// The images and cursors that a page names, and when all it has asked for is there.
#include "css/css_parser.h"
#include "css/values/gradient_syntax.h"
#include "dom/document_tables.h"
#include "foundation/text_convert.h"
#include "foundation/text_format.h"
#include "graphics/decoded_image.h"
#include "graphics/image_filter.h"
#include "graphics/path_image.h"
#include "graphics/stock_image.h"
#include "layout/layout_flow.h"
#include "net/request.h"
#include "style/effects/gradient_image.h"
#include "style/style_bag.h"
#include "view/view.h"

#include <unordered_set>

namespace html {

// ---- Images

namespace {

// Made here and now, and shared under its own text.
template <class Make>
gool::image_ref shared_image(tool::dictionary<tool::string, tool::handle<image_rec>>& images, const tool::string& key,
                             Make&& make) {
    if (const auto* known = images.find(key)) return gool::image_ref(*known);
    tool::handle<gool::image> image = make();
    if (!image) return {};
    tool::handle<image_rec> record = new image_rec;
    record->image = image;
    record->state = image_rec::progress::arrived;
    images.set(key, record);
    return gool::image_ref(record);
}

}  // namespace

gool::image_ref document::image_record(tool::chars address) {
    if (address.is_empty()) return {};
    // Vector images that are described by their very address.
    if (address.starts_with("stock:"))
        return shared_image(tables_->images, address, [&] { return gool::stock_image::by_name(address.skip(6)); });
    if (address.starts_with("path:")) return get_path_image(tool::utf8::to_wide_string(address.skip(5)));
    if (address.starts_with("icon:")) return get_icon_image(tool::utf8::to_wide_string(address.skip(5)));

    tool::string key = resolve_url(address);
    tool::handle<image_rec>& record = tables_->images[key];
    if (!record) {
        record = new image_rec;
        record->url = key;
    }
    return gool::image_ref(record);
}

namespace {

// What stands before the "#" that names a part of the picture.
tool::chars whole_image(const tool::string& url) {
    return url.to_slice().starts_with("data:") ? url.to_slice() : url.to_slice().chop('#');
}

void fill(image_rec& record, const tool::handle<gool::image>& whole) {
    tool::chars part = record.url.to_slice().skip(whole_image(record.url).length() + 1);
    record.image = whole && !part.is_empty() ? whole->get_fragment(tool::utf8::to_wide_string(part)) : whole;
    record.state = record.image ? image_rec::progress::arrived : image_rec::progress::failed;
}

}  // namespace

gool::image_ref document::get_image(tool::chars address, element* initiator) {
    gool::image_ref image = image_record(address);
    if (!image.is_set() || image.record().state != image_rec::progress::fresh) return image;
    image.record().state = image_rec::progress::requested;

    tool::string whole = whole_image(image.record().url);
    if (whole != image.record().url) {
        image_rec& all = get_image(whole, initiator).record();
        if (all.state == image_rec::progress::requested)
            tables_->image_parts.push(&image.record());
        else
            fill(image.record(), all.image);
        return image;
    }
    tool::handle<request> load = new request(whole, request::data_type::image);
    load->initiator = initiator ? initiator : this;
    if (html::view* v = view()) v->issue_request(load);
    return image;
}

gool::image_ref document::get_path_image(tool::wchars path_data) {
    const tool::string text = tool::utf8::from_wchars(path_data);
    return shared_image(tables_->images, tool::string("path:") + text, [&] { return new gool::path_image(text); });
}

gool::image_ref document::get_icon_image(tool::wchars name) {
    return shared_image(tables_->images, tool::string("icon:") + tool::utf8::from_wchars(name).to_slice(),
                        [&] { return gool::boxed_path_image::from_text(name); });
}

gool::image_ref document::get_gradient_image(const tool::value& v) {
    return shared_image(tables_->images, tool::utf8::from_wchars(v.to_css_string()),
                        [&]() -> tool::handle<gool::image> {
                            tool::handle<const gradient> g = parse_gradient(v);
                            return g ? new gradient_image(g) : nullptr;
                        });
}

bool document::define_image_map(const tool::ustring& name, const image_map_rule& rule) {
    tool::handle<image_map> map = new image_map;
    map->columns = std::max(rule.columns, 1);
    map->rows = std::max(rule.rows, 1);
    if (rule.cells.size() > map->columns * map->rows) return false;
    for (int i = 0; i < rule.cells.size(); ++i) {
        int column = i % map->columns, row = i / map->columns;
        map->cells.set(rule.cells[i], {column, row, column + 1, row + 1});
    }
    map->cells.set({}, {0, 0, map->columns, map->rows});
    for (const image_map_rule::source& source : rule.sources)
        map->sources.push({source.resolution, get_image(source.url)});
    std::sort(map->sources.begin(), map->sources.end(),
              [](const auto& a, const auto& b) { return a.resolution < b.resolution; });
    tables_->image_maps.set(name, map);
    return true;
}

gool::image_ref document::get_image_map_cell(const tool::ustring& map, const tool::ustring& cell) {
    const auto* found = tables_->image_maps.find(map);
    if (!found) return {};
    return shared_image(tables_->images, tool::format("%S(%S)", map, cell),
                        [&] { return new image_map_fragment(*found, cell); });
}

gool::image_ref document::get_image_map_cell_at(const tool::ustring& map, int column, int row) {
    const auto* found = tables_->image_maps.find(map);
    if (!found) return {};
    return shared_image(tables_->images, tool::format("%S(%d,%d)", map, column, row),
                        [&] { return new image_map_fragment(*found, column, row); });
}

tool::handle<gool::cursor> document::get_cursor(tool::chars address, gool::point hot_spot) {
    html::view* v = view();
    if (!v || address.is_empty()) return nullptr;
    tool::string key = resolve_url(address);
    if (const auto* known = tables_->cursors.find(key)) return *known;
    tool::handle<request> load = new request(key, request::data_type::image);
    load->initiator = this;
    load->set_consumed();
    if (!v->issue_request(load, true)) return nullptr;
    tool::handle<gool::image> image = gool::decode_image(load->data, key);
    tool::handle<gool::cursor> cursor =
        image && image->is_valid() ? gool::cursor::create_custom(image, hot_spot) : nullptr;
    tables_->cursors.set(key, cursor);
    return cursor;
}

void document::purge_images() {
    for (const auto& item : tables_->images) {
        if (item.value->image) item.value->image->drop_caches();
    }
    styles().release_fonts();
}

// ---- What arrives

namespace {

// Looks at each element once, however many images have come.
class image_news {
public:
    explicit image_news(const tool::array<tool::handle<image_rec>>& images) : all_(images) {
        for (const tool::handle<image_rec>& record : images) {
            records_.insert(record.get());
            if (record->image)
                pictures_.emplace(record->image.get(), record);
            else
                failed_.push(record);
        }
    }

    void tell(element& top, view& v) const {
        if (top.has_style()) tell_one(top, v);
        for (int i = 0; i < top.child_count(); ++i) {
            if (tool::handle<element> below = top.children()[size_t(i)]->as_element()) tell(*below, v);
        }
    }

private:
    void tell_one(element& e, view& v) const {
        if (e.behaviors()) return tell_all(e, v, all_);
        if (e.flow().code() == flow_code::image && e.has_layout()) {
            const gool::image* picture = e.flow().get_picture(e);
            if (!picture)
                tell_all(e, v, failed_);
            else if (auto found = pictures_.find(picture); found != pictures_.end())
                return e.image_changed(v, gool::image_ref(found->second));
        }
        const style& s = e.used_style();
        tell_if_new(e, v, s.list_style_image);
        for (const auto* layers : {&s.background_layers, &s.foreground_layers}) {
            for (const image_layer& layer : *layers) tell_if_new(e, v, layer.image);
        }
    }
    void tell_if_new(element& e, view& v, const gool::image_ref& image) const {
        if (image.is_set() && records_.contains(&image.record())) e.image_changed(v, image);
    }
    static void tell_all(element& e, view& v, const tool::array<tool::handle<image_rec>>& images) {
        for (const tool::handle<image_rec>& record : images) e.image_changed(v, gool::image_ref(record));
    }

    const tool::array<tool::handle<image_rec>>& all_;
    tool::array<tool::handle<image_rec>> failed_;
    std::unordered_set<const image_rec*> records_;
    std::unordered_map<const gool::image*, tool::handle<image_rec>> pictures_;
};

}  // namespace

void document::tables::tell_of_images(document& page, html::view& v) {
    const tool::array<tool::handle<image_rec>> images = std::exchange(new_images, {});
    if (!images.is_empty()) image_news(images).tell(page, v);
}

bool document::data_arrived(html::view& v, request& r) {
    switch (r.type) {
        case request::data_type::style: sheet_arrived(r); return true;
        case request::data_type::image: image_arrived(v, r); return true;
        default: return element::data_arrived(v, r);
    }
}

void document::image_arrived(html::view& v, request& r) {
    tool::handle<gool::image> whole;
    if (r.get_progress() == request::progress::succeeded) whole = gool::decode_image(r.data, r.url);
    tool::array<tool::handle<image_rec>> filled = {&image_record(r.url).record()};
    for (const auto& part : tables_->image_parts) {
        if (whole_image(part->url) == r.url) filled.push(part);
    }
    tables_->image_parts.remove_if([&](const auto& part) { return filled.contains(part); });
    for (const tool::handle<image_rec>& record : filled) fill(*record, whole);
    if (tables_->new_images.is_empty())
        v.post([page = tool::handle<document>(this), &v] { page->tables_->tell_of_images(*page, v); });
    tables_->new_images.push_range(filled);
}

// ---- when all is there

namespace {

bool delays_load(const request& r) {
    using enum request::data_type;
    return r.type == image || r.type == style || r.type == cursor;
}

}  // namespace

void document::request_issued(const request& r) {
    auto* issued = const_cast<request*>(&r);
    if (delays_load(r) && !tables_->outstanding.contains(issued)) tables_->outstanding.push(issued);
}

void document::request_finished(const request& r) {
    if (tables_->outstanding.remove_if([&](const auto& one) { return !one.get() || one == &r; }))
        report_load_if_complete();
}

bool document::is_loading() const {
    return std::any_of(tables_->outstanding.begin(), tables_->outstanding.end(),
                       [](const auto& one) { return one.get(); });
}

// Once for each page: images that come later change nothing.
void document::report_load_if_complete() {
    html::view* v = view();
    if (!v || load_reported_ || load_state != progress::loaded || is_loading()) return;
    load_reported_ = true;
    tables_->tell_of_images(*this, *v);
    for (int code : {int(behavior_code::document_complete), int(behavior_code::image_load)}) {
        event_behavior notice(this, this, code, 1);
        notice.data = tool::value::make_utf8(url_.source);
        v->post_event(notice);
    }
}

}  // namespace html
