#include "view/bound_images.h"

#include "dom/element_extras.h"
#include "dom/element_walker.h"
#include "view/view.h"

namespace html {

namespace {

void tell_all(document& page, const gool::image_ref& changed) {
    view* v = page.view();
    if (!v) return;
    v->refresh_element(page);
    element_walker below(page);
    for (element* e = &page; e; e = below.next()) {
        if (e->has_style()) e->image_changed(*v, changed);
    }
}

// Where its pictures are seen: an editor may have a page of its own.
tool::array<tool::handle<document>> with_edited_pages(document& page) {
    tool::array<tool::handle<document>> all = {&page};
    element_walker below(page);
    while (element* e = below.next()) {
        if (!e->is_document()) continue;
        if (is_edited_page(*e)) all.push(static_cast<document*>(e));
        below.skip_content();
    }
    return all;
}

void bind_in_page(document& page, const tool::string& url, const tool::handle<gool::image>& image) {
    for (const bool is_in_editor : {false, true}) {
        const gool::image_ref bound = page.image_record(url, is_in_editor);
        image_rec& record = bound.record();
        if (!bound.is_set() || record.is_in_editor != is_in_editor) return;
        record.image = image;
        record.state = image_rec::progress::arrived;
        // The page forgets pictures that nobody shows.
        auto& kept = page.extras().resources;
        if (!kept.contains(&record)) kept.push(&record);
        tell_all(page, bound);
    }
}

bool unbind_in_page(document& page, const tool::string& url) {
    bool any = false;
    for (const bool is_in_editor : {false, true}) {
        const gool::image_ref bound = page.image_record(url, is_in_editor);
        image_rec& record = bound.record();
        if (!bound.is_set() || !record.image || record.is_in_editor != is_in_editor) continue;
        any = true;
        page.extras().resources.remove_if([&](const auto& one) { return one == &record; });
        record.image = nullptr;
        record.state = image_rec::progress::fresh;
        constexpr int this_and_the_page = 2;
        if (record.ref_count() > this_and_the_page) page.request_image(record, nullptr);
        tell_all(page, bound);
    }
    return any;
}

}  // namespace

void bind_image(document& page, tool::chars url, tool::handle<gool::image> image) {
    if (url.is_empty()) return;
    const tool::string whole = page.resolve_url(url);
    for (const tool::handle<document>& one : with_edited_pages(page)) bind_in_page(*one, whole, image);
}

bool unbind_image(document& page, tool::chars url) {
    const tool::string whole = page.resolve_url(url);
    bool any = false;
    for (const tool::handle<document>& one : with_edited_pages(page)) any |= unbind_in_page(*one, whole);
    return any;
}

void take_bound_images(document& edited, const document& around) {
    if (!around.extras_if_any()) return;
    for (const tool::handle<tool::resource>& one : around.extras_if_any()->resources) {
        if (const auto* bound = tool::as<image_rec>(one.get())) bind_in_page(edited, bound->url, bound->image);
    }
}

}  // namespace html
