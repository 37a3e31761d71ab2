// The sheets, images and cursors that a page names.
#include "css/css_parser.h"
#include "css/values/gradient_syntax.h"
#include "dom/document_tables.h"
#include "dom/element_extras.h"
#include "foundation/encodings.h"
#include "foundation/text_convert.h"
#include "foundation/text_format.h"
#include "graphics/decoded_image.h"
#include "graphics/image_filter.h"
#include "graphics/path_image.h"
#include "net/request.h"
#include "platform/application.h"
#include "style/effects/gradient_image.h"
#include "style/style_bag.h"
#include "view/view.h"

namespace html {

namespace {

// Sheets apply in the order of their keys: A to x, then yA to yx, yyA … None begins with another one, and all come
// before those that are loaded by address.
constexpr const char* loaded_by_address = "z";
tool::string order_key(int n) {
    constexpr int letters = 'x' - 'A' + 1;
    tool::string key;
    for (; n >= letters; n -= letters) key.append("y");
    char last = char('A' + n);
    key.append(tool::chars(&last, 1));
    return key;
}

}  // namespace

style_bag* document::find_style_set(const tool::string& name) const {
    if (name == "none") return nullptr;
    tool::handle<style_bag> set = styles_->get_style_set(name);
    if (!set) set = styles_->master().get_style_set(name);
    return set.get();
}

void document::process_style_element(element& e) {
    if (!styles_enabled || e.has_attribute(attr::disabled)) return;
    static const int forlang = attr::forlang;
    if (tool::ustring languages = e.get_attribute(forlang); !languages.is_empty()) {
        tool::ustring own = e.lang();
        bool any = false;
        for (tool::wchars rest = languages; !rest.is_empty();) any |= rest.chop(';').trim().equals_ignore_case(own);
        if (!any) return;
    }
    tool::string& key = tables_->sheet_keys[e.uid()];
    if (key.is_empty())
        key = order_key(tables_->sheet_count++);
    else
        styles_->forget_sheets(key);

    tool::string address = e.get_url_attribute(e.tag == tag::link ? int(attr::href) : int(attr::src));
    if (address.is_empty()) {
        sheet_source source;
        source.url = resolution_url().source;
        source.origin_key = key;
        source.media = e.get_attribute(attr::media);
        parse_style_sheet(*styles_, *this, source, e.get_text_content());
        return;
    }
    tool::handle<request> load = new request(address, request::data_type::style);
    load->initiator = this;
    load->origin_key = key;
    load->media = e.get_attribute(attr::media);
    if (html::view* v = view()) v->issue_request(load);
}

void document::forget_style_element(element& e) {
    if (const tool::string* key = tables_->sheet_keys.find(e.uid())) styles_->forget_sheets(*key);
}

bool document::load_style_sheet(tool::chars address, tool::wchars media, element*) {
    html::view* v = view();
    if (!v || !styles_enabled || styles_->has_sheet(address)) return false;
    tool::handle<request> load = new request(address, request::data_type::style);
    load->initiator = this;
    load->origin_key = loaded_by_address;
    load->media = tool::ustring(media);
    return v->issue_request(load, true) && load->get_progress() == request::progress::succeeded;
}

void document::restyle_all() {
    html::view* v = view();
    if (!v) return;
    reset_subtree_style(v, false);
    v->request_restyle(*this);
    v->request_full_relayout(*this);
}

// ---- Images

gool::image_ref document::image_record(tool::chars address) {
    if (address.is_empty()) return {};
    tool::string key = resolve_url(address);
    tool::handle<image_rec>& record = tables_->images[key];
    if (!record) {
        record = new image_rec;
        record->url = key;
    }
    return gool::image_ref(record);
}

gool::image_ref document::get_image(tool::chars address, element* initiator) {
    gool::image_ref image = image_record(address);
    if (!image.is_set() || image.record().state != image_rec::progress::fresh) return image;
    image.record().state = image_rec::progress::requested;
    tool::handle<request> load = new request(image.record().url, request::data_type::image);
    load->initiator = initiator ? initiator : this;
    if (html::view* v = view()) v->issue_request(load);
    return image;
}

namespace {

// Made here and now, and shared under its own text.
template <class Make>
gool::image_ref shared_image(tool::dictionary<tool::string, tool::handle<image_rec>>& images, const tool::string& key, Make&& make) {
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

gool::image_ref document::get_path_image(tool::wchars path_data) {
    return shared_image(tables_->images, tool::string("path:") + tool::utf8::from_wchars(path_data).to_slice(),
                        [&] { return gool::make_path_image(path_data); });
}

gool::image_ref document::get_icon_image(tool::wchars name) {
    return shared_image(tables_->images, tool::string("icon:") + tool::utf8::from_wchars(name).to_slice(),
                        [&] { return gool::make_icon_image(name); });
}

gool::image_ref document::get_gradient_image(const tool::value& v) {
    return shared_image(tables_->images, tool::utf8::from_wchars(v.to_css_string()), [&]() -> tool::handle<gool::image> {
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
    std::sort(map->sources.begin(), map->sources.end(), [](const auto& a, const auto& b) { return a.resolution < b.resolution; });
    tables_->image_maps.set(name, map);
    return true;
}

gool::image_ref document::get_image_map_cell(const tool::ustring& map, const tool::ustring& cell) {
    const auto* found = tables_->image_maps.find(map);
    if (!found) return {};
    return shared_image(tables_->images, tool::format("%S(%S)", map, cell), [&] { return new image_map_fragment(*found, cell); });
}

gool::image_ref document::get_image_map_cell_at(const tool::ustring& map, int column, int row) {
    const auto* found = tables_->image_maps.find(map);
    if (!found) return {};
    return shared_image(tables_->images, tool::format("%S(%d,%d)", map, column, row), [&] { return new image_map_fragment(*found, column, row); });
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
    tool::handle<gool::cursor> cursor = image && image->is_valid() ? gool::cursor::create_custom(image, hot_spot) : nullptr;
    tables_->cursors.set(key, cursor);
    return cursor;
}

void document::purge_images() {
    for (const auto& item : tables_->images) {
        if (item.value->image) item.value->image->drop_caches();
    }
    styles_->release_fonts();
}

// ---- What arrives

bool document::data_arrived(html::view& v, request& r) {
    bool ok = r.get_progress() == request::progress::succeeded;
    switch (r.type) {
    case request::data_type::style:
        if (ok && !r.is_consumed()) {
            parse_arrived_sheet(*styles_, *this, r);
            restyle_all();
        }
        return true;
    case request::data_type::image: {
        tool::handle<image_rec>& record = tables_->images[r.url];
        if (!record) record = new image_rec;
        record->url = r.url;
        record->image = ok ? gool::decode_image(r.data, r.url) : nullptr;
        record->state = record->image ? image_rec::progress::arrived : image_rec::progress::failed;
        image_arrived(v, gool::image_ref(record));
        return true;
    }
    default: return element::data_arrived(v, r);
    }
}

// Every element that shows the image learns that it is there.
void document::image_arrived(html::view& v, const gool::image_ref& image) {
    auto tell = [&](element& e, auto&& again) -> void {
        if (e.has_style()) e.image_changed(v, image);
        for (const tool::handle<node>& child : tool::array<tool::handle<node>>(e.children())) {
            if (element* below = child->as_element()) again(*below, again);
        }
    };
    tell(*this, tell);
}

void document::request_issued(const request& r) {
    if (r.type == request::data_type::image || r.type == request::data_type::style || r.type == request::data_type::cursor) ++pending_requests_;
}

void document::request_finished(const request& r) {
    bool counted = r.type == request::data_type::image || r.type == request::data_type::style || r.type == request::data_type::cursor;
    if (counted && pending_requests_ > 0) --pending_requests_;
    report_load_if_complete();
}

void document::report_load_if_complete() {
    html::view* v = view();
    if (!v || load_reported_ || pending_requests_ || load_state != progress::loaded) return;
    load_reported_ = true;
    event_behavior complete(this, this, behavior_code::document_complete, 1);
    complete.data = tool::value::make_utf8(url_.source);
    v->post_event(complete);
    event_behavior load(this, this, behavior_code::image_load, 1);
    load.data = complete.data;
    v->post_event(load);
}

}  // namespace html
