/*
 * Loads the pictures of images that the page doesn't show, and tells scripts when they have come
 * or failed. load_unseen_image starts the request and, for an element outside the page, stores its
 * script object in loading_images. picture_arrived posts a task that takes the object out again
 * and sends the event.
 */
#include "script/graphics/unseen_images.h"

#include "dom/script_picture.h"
#include "foundation/text_convert.h"
#include "layout/flows/picture_choice.h"
#include "script/context_parts.h"
#include "script/dom/wrapper_cache.h"
#include "script/events/event_delivery.h"
#include "view/view.h"

namespace qjs {

using html::element, html::script_picture;

void expect_image(element& e) {
    // A new object replaces the old one, so notices still under way for the old one no longer
    // match in picture_arrived and are dropped.
    if (e.tag == html::tag::img) e.extras().drawing = new script_picture;
}

void load_unseen_image(const xcontext& c, element& e) {
    const tool::handle<html::view> v = c.view();
    html::document* page = e.get_document() ? e.get_document() : c.document();
    if (e.tag != html::tag::img || !v || !page) return;
    if (!script_picture::of(e)) expect_image(e);
    const tool::handle<script_picture> picture = script_picture::of(e);
    if (e.is_connected() && e.is_visible_up_to(*v)) return;
    tool::string address = e.get_document() ? html::choose_picture(*v, e).url : tool::string();
    // Without a document, or when no choice came out, the src attribute decides.
    if (address.is_empty()) address = tool::utf8::from_wchars(e.get_attribute(html::attr::src));
    if (address.is_empty()) return;
    picture->page = page;
    // Whoever loads it may keep nothing of it until it is there. Pages keep their own.
    if (context* asker = context::existing(*page)) {
        auto& loading = asker->parts().loading_images;
        // Entries whose element has since entered a page are dropped here.
        std::erase_if(loading, [](const auto& known) { return known.first->is_connected(); });
        if (!e.is_connected()) loading.insert_or_assign(&e, hvalue(wrap_node(c, &e)));
    }
    picture->source = page->get_image(page->resolve_url(address), &e);
    // A picture that is no longer awaited will not announce itself, so its arrival is reported
    // from here.
    if (picture->source.record().state != html::image_rec::progress::requested) keeper_of(c).picture_arrived(e);
}

static hvalue take_loading(context& c, const element& e) {
    // Extracting hands the stored object to the caller, which holds it until the event is
    // delivered.
    auto found = c.parts().loading_images.extract(&e);
    return found ? std::move(found.mapped()) : hvalue();
}

// Scripts hear of it later, also when it was there already. If the element is shown by then, it tells itself.
void node_keeper::picture_arrived(element& e) {
    const tool::handle<script_picture> picture = script_picture::of(e);
    const tool::handle<html::document> page = picture ? picture->page.lock() : nullptr;
    if (!page || !page->view()) return;
    page->view()->post([e = tool::handle<element>(&e), picture, page = tool::weak_handle<html::document>(page)] {
        const tool::handle<html::document> asker = page.lock();
        const tool::handle<html::view> v = asker ? asker->view() : nullptr;
        // By now the view may be gone, or the element may have been given another script_picture;
        // either way this notice is void.
        if (!v || script_picture::of(*e) != picture || !picture->tells(picture->source)) return;
        context* c = context::existing(*asker);
        const hvalue object = c ? take_loading(*c, *e) : hvalue();
        using html::behavior_code;
        html::event_behavior notice(e, e,
                                    picture->source.image() ? behavior_code::image_load : behavior_code::image_error);
        if (e->is_connected())
            v->send_event(notice);
        else if (c)
            deliver_outside(*c, *e, notice);
    });
}

}  // namespace qjs
