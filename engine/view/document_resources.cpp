// The images and cursors that a page names, and when all it has asked for is there.
#include "css/css_parser.h"
#include "css/values/gradient_syntax.h"
#include "dom/document_tables.h"
#include "dom/edited_text.h"
#include "dom/element_extras.h"
#include "dom/page_changes.h"
#include "dom/script_picture.h"
#include "dom/writers.h"
#include "foundation/text_convert.h"
#include "foundation/text_format.h"
#include "graphics/decoded_image.h"
#include "graphics/image_filter.h"
#include "graphics/path_image.h"
#include "graphics/photo.h"
#include "graphics/stock_image.h"
#include "net/request.h"
#include "style/effects/gradient_image.h"
#include "style/style_bag.h"
#include "view/page_rights.h"
#include "view/request_rights.h"
#include "view/view.h"

namespace html {

// ---- Images

namespace {

int64_t memory_of(const image_rec& record) { return record.image ? record.image->memory_size() : 1000; }

}  // namespace

// Made here and now, and shared under its own text.
template <class Make>
gool::image_ref document::shared_image(const tool::string& key, Make&& make) {
    if (const auto* known = tables_->images.find(key)) return gool::image_ref(*known);
    tool::handle<gool::image> image = make();
    if (!image) return {};
    tool::handle<image_rec> record = new image_rec;
    record->image = image;
    record->state = image_rec::progress::arrived;
    tables_->images.set(key, record);
    image_added();
    return gool::image_ref(record);
}

// What only the table holds is kept for the next time, but no more than this. A look at all of them comes when their
// number has grown by a quarter.
void document::image_added() {
    constexpr int64_t most_unused_bytes = 32 << 20;
    if (--tables_->images_to_come) return;
    auto is_unused = [](const tool::handle<image_rec>& record) {
        return record->ref_count() == 1 && record->state != image_rec::progress::requested;
    };
    auto& images = tables_->images;
    int64_t all = 0, unused = 0;
    for (const auto& item : images) all += memory_of(*item.value);
    if (all > most_unused_bytes) styles().drop_unused_styles();  // they hold pictures, too
    for (const auto& item : images) unused += is_unused(item.value) ? memory_of(*item.value) : 0;
    images.remove_if([&](const auto& item) {
        if (unused <= most_unused_bytes || !is_unused(item.value)) return false;
        unused -= memory_of(*item.value);
        return true;
    });
    tables_->images_to_come = std::max(16, images.size() / 4);
}

// Texts that people edit ask servers in nobody's name: what comes for them isn't what the page gets itself.
static tool::string key_of_picture(const tool::string& address, bool is_in_editor) {
    return is_in_editor && tool::url(address).is_remote() ? tool::string("edited:") + address : address;
}

gool::image_ref document::image_record(tool::chars address, bool is_in_editor) {
    if (address.is_empty()) return {};
    // Vector images that are described by their very address.
    if (address.starts_with("stock:"))
        return shared_image(address, [&] { return gool::stock_image::by_name(address.skip(6)); });
    if (address.starts_with("path:")) return get_path_image(tool::utf8::to_wide_string(address.skip(5)));
    if (address.starts_with("icon:")) return get_icon_image(tool::utf8::to_wide_string(address.skip(5)));

    const tool::string whole = resolve_url(address), key = key_of_picture(whole, is_in_editor);
    tool::handle<image_rec>& record = tables_->images[key];
    if (!record) {
        record = new image_rec;
        record->url = whole;
        record->is_in_editor = key != whole;
        const gool::image_ref added(record);
        image_added();
        return added;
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

gool::image_ref document::get_image(tool::chars address, element* shown_by) {
    gool::image_ref image = image_record(address, shown_by && is_in_editor(*shown_by));
    if (image.is_set()) request_image(image.record(), shown_by);
    return image;
}

void document::request_image(image_rec& record, element* shown_by) {
    using enum image_rec::progress;
    if (record.state == fresh) {
        record.state = requested;
        tool::string whole = whole_image(record.url);
        if (whole != record.url) {
            image_rec& all = image_record(whole, record.is_in_editor).record();
            request_image(all, shown_by);
            if (all.state == requested)
                tables_->image_parts.push(&record);
            else
                fill(record, all.image);
        } else {
            tool::handle<request> load = new request(whole, request::data_type::image);
            load->initiator = shown_by && shown_by->get_document() == this ? shown_by : this;
            load->is_in_editor = record.is_in_editor;
            if (html::view* v = view()) v->issue_request(load);
        }
    }
    if (record.state == requested && shown_by) tables_->image_waiters[&record].push_back(shown_by);
}

gool::image_ref document::get_path_image(tool::wchars path_data) {
    const tool::string text = tool::utf8::from_wchars(path_data);
    return shared_image(tool::string("path:") + text, [&] { return new gool::path_image(text); });
}

gool::image_ref document::get_icon_image(tool::wchars name) {
    return shared_image(tool::string("icon:") + tool::utf8::from_wchars(name).to_slice(),
                        [&] { return gool::boxed_path_image::from_text(name); });
}

gool::image_ref document::get_gradient_image(const tool::value& v) {
    return shared_image(tool::utf8::from_wchars(v.to_css_string()), [&]() -> tool::handle<gool::image> {
        tool::handle<const gradient> g = parse_gradient(v);
        return g ? new gradient_image(g) : nullptr;
    });
}

namespace {

// Empty where the numbers make no sense. The next cell without any follows this one.
gool::rect find_cell(const tool::value& item, const image_map& map, int& next) {
    const tool::slice<tool::value> parts = item.style_items();
    if (parts.is_empty() || parts[0].is_number()) return {};
    int n[4]{};
    const size_t count = parts.size() - 1;
    for (size_t i = 0; i < count; ++i) {
        if (count > 4 || !parts[i + 1].is_number()) return {};
        n[i] = parts[i + 1].get_int();
    }
    if (count == 1) next = n[0] - 1;
    if (count == 2) next = n[0] - 1 + (n[1] - 1) * map.columns;
    if (count == 4) return gool::rect::at({n[0] - 1, n[1] - 1}, {n[2], n[3]});
    if (count == 3 || next < 0) return {};
    const gool::point at{next % map.columns, next / map.columns};
    ++next;
    return gool::rect::at(at, {1, 1});
}

}  // namespace

bool document::define_image_map(const tool::ustring& name, const image_map_rule& rule) {
    tool::handle<image_map> map = new image_map;
    map->columns = std::max(rule.columns, 1);
    map->rows = std::max(rule.rows, 1);
    const gool::rect all{0, 0, map->columns, map->rows};
    int next = 0;
    for (const tool::value& item : rule.cells) {
        const gool::rect cell = find_cell(item, *map, next);
        if (cell.is_empty() || all.unite(cell) != all) return false;
        map->cells.set(item.get_element(0).to_string(), cell);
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
    return shared_image(tool::format("%S(%S)", map, cell), [&] { return new image_map_fragment(*found, cell); });
}

gool::image_ref document::get_image_map_cell_at(const tool::ustring& map, int column, int row) {
    const auto* found = tables_->image_maps.find(map);
    if (!found) return {};
    return shared_image(tool::format("%S(%d,%d)", map, column, row),
                        [&] { return new image_map_fragment(*found, column, row); });
}

tool::handle<gool::cursor> document::get_cursor(tool::chars address, gool::point hot_spot, element& shown_by) {
    html::view* v = view();
    if (!v || address.is_empty() || !has_asker(shown_by)) return nullptr;
    const tool::string whole = resolve_url(address), key = key_of_picture(whole, is_in_editor(shown_by));
    if (const auto* known = tables_->cursors.find(key)) return *known;
    tool::handle<request> load = new request(whole, request::data_type::image);
    load->initiator = &shown_by;
    load->set_consumed();
    const auto make = [whole, hot_spot](const request& r) -> tool::handle<gool::cursor> {
        const tool::handle<gool::image> image = gool::decode_image(r.data, whole);
        return image && image->is_valid() ? gool::cursor::create_custom(image, hot_spot) : nullptr;
    };
    tool::handle<gool::cursor> cursor;
    if (tool::url(whole).is_remote()) {  // the elements get it when it is there
        load->add_callback([self = tool::weak_handle<document>(this), key, make](request& r) {
            const tool::handle<document> page = self.lock();
            if (!page || page->load_state == progress::unloaded) return true;
            page->tables_->cursors.set(key, make(r));
            page->restyle_all();
            return true;
        });
        tables_->cursors.set(key, nullptr);
        v->issue_request(load);
    } else if (v->issue_request(load, true)) {
        tables_->cursors.set(key, cursor = make(*load));
    }
    return cursor;
}

// ---- What arrives

bool document::data_arrived(html::view& v, request& r) {
    switch (r.type) {
        case request::data_type::style: sheet_arrived(r); return true;
        case request::data_type::image: image_arrived(v, r); return true;
        default: return element::data_arrived(v, r);
    }
}

namespace {

// An element that was styled several times meanwhile has asked as often.
void tell_once(const std::vector<tool::weak_handle<element>>& waiting, view& v, const gool::image_ref& image) {
    static thread_local unsigned round = 0;
    ++round;
    for (const auto& one : waiting) {
        tool::handle<element> e = one.lock();
        if (!e || std::exchange(e->visit_mark, round) == round) continue;
        if (e->had_style() || script_picture::of(*e)) e->image_changed(v, image);
    }
}

}  // namespace

void document::image_arrived(html::view& v, request& r) {
    tool::handle<gool::image> whole;
    if (r.get_progress() == request::progress::succeeded) {
        tool::array<tool::byte> file = r.take_data();
        whole = gool::photo::read(std::move(file), r.url);
        if (!whole) whole = gool::decode_image(file, r.url);
    }
    tool::array<tool::handle<image_rec>> filled = {&image_record(r.url, r.is_in_editor).record()};
    if (!r.asked_by) filled.push(&image_record(r.url, true).record());  // the host has it for everybody
    for (const auto& part : tables_->image_parts) {
        if (whole_image(part->url) == r.url && part->is_in_editor == r.is_in_editor) filled.push(part);
    }
    tables_->image_parts.remove_if([&](const auto& part) { return filled.contains(part); });
    for (const tool::handle<image_rec>& record : filled) {
        if (record->state == image_rec::progress::requested) fill(*record, whole);  // else it is bound by now
        auto waiting = tables_->image_waiters.extract(record.get());
        if (waiting)
            tell_once(waiting.mapped(), v, gool::image_ref(record));
        else
            v.refresh_element(*this);  // others are cut from it
    }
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

static void tell_of_load(const document& page, element& whom, int code) {
    event_behavior notice(&whom, &whom, code, 1);
    if (may_direct(whom.get_document(), page)) notice.data = tool::value::make_utf8(page.url().source);
    if (view* v = whom.view()) v->post_event(notice);
}

// Once for each page: images that come later change nothing.
void document::report_load_if_complete() {
    html::view* v = view();
    if (!v || load_reported_ || load_state != progress::loaded || is_loading()) return;
    load_reported_ = true;
    tell_of_load(*this, *this, behavior_code::document_complete);
    tell_of_load(*this, *this, behavior_code::image_load);
    // It goes no further, but whoever holds the page waits for it as well, and hears it after the page.
    v->post_function(new tool::function_functor([self = tool::handle<document>(this)] {
        element* holder = frame_of(*self);
        if (holder && page_in(*holder) == self) tell_of_load(*self, *holder, behavior_code::image_load);
    }));
}

// ---- archives

void document::mount_archive(tool::chars address, tool::handle<tool::cabinet> archive) {
    tables_->archives.mount(address, std::move(archive));
}

const document* document::find_in_archives(tool::chars url, tool::bytes& data) const {
    if (tables_->archives.find(url, data)) return this;
    const element* frame = frame_of(*this);
    const document* around = frame ? frame->get_document() : nullptr;
    // A stranger's archives are none for the pages of others that it frames. What a program keeps at the address of a
    // server isn't published there: only pages of that address find it, and all others ask the server itself.
    if (!around || !may_see(*around, *this)) return nullptr;
    const tool::url wanted(url);
    const bool is_open = is_trusted(this) || !wanted.is_remote() || wanted.compose_origin() == origin_name(*this);
    return is_open ? around->find_in_archives(url, data) : nullptr;
}

}  // namespace html
