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

}  // namespace

void bind_image(document& page, tool::chars url, tool::handle<gool::image> image) {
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

bool unbind_image(document& page, tool::chars url) {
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

}  // namespace html
