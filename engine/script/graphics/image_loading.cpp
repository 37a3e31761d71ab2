/*
 * Makes pictures from bytes, addresses, requests, elements, existing images and records of raw
 * pixels. load_image() issues a request and either waits for it or returns a promise; both ways
 * leave it to loaded_image to judge the finished request, so rights, status and format are checked
 * alike. create_image_bitmap() has picture_of() sort out what kind of source it got, turns the
 * result into a bitmap and cuts out the part asked for. Sizes that come from scripts or canvases
 * are checked before memory is taken for them.
 */
#include "script/graphics/image_loading.h"

#include "foundation/text_format.h"
#include "graphics/decoded_image.h"
#include "graphics/drawing_interface.h"
#include "platform/application.h"
#include "script/dom/wrapper_cache.h"
#include "script/graphics/element_snapshot.h"
#include "script/graphics/image_class.h"
#include "script/web/request_class.h"
#include "script/web/waiting_function.h"
#include "style/style_codes.h"
#include "view/page_rights.h"
#include "view/request_rights.h"
#include "view/view.h"

namespace qjs {

namespace {

using gool::bitmap, gool::image, html::request;

tool::handle<image> decode(tool::bytes file, const tool::string& url) {
    return gool::decode_image_with_file(tool::array<tool::byte>(file), url);
}

// An empty buffer still counts as bytes and gives an empty value, not nullopt, so picture_of()
// sends it to the decoder and doesn't take it for a record.
std::optional<tool::bytes> bytes_in(JSValueConst value) {
    ScriptBytes found;
    return script_bytes_of(value, &found) ? std::optional(tool::bytes(found.data, found.length)) : std::nullopt;
}

// Ends with either a picture or a text in failure. The right to read comes first, so a page
// without it learns nothing about the format; a status such as 404 gives "load failure 404", and a
// status of 0 gives the caller's own words.
struct loaded_image {
    tool::handle<image> picture;
    tool::string failure;  // why there is none

    explicit loaded_image(const request& r, const char* without_status) {
        const bool has_come = r.get_progress() == request::progress::succeeded;
        const bool is_file = !tool::url(r.get_final_url()).is_remote();  // strangers don't hear whether it is there
        if ((has_come || is_file) && !html::may_read(r))
            failure = "the page may only show the image";
        else if (!has_come)
            failure = r.status ? tool::format("load failure %d", r.status) : tool::string(without_status);
        else if (picture = decode(r.data_bytes(), r.get_final_url()); !picture)
            failure = "unknown image format";
    }
};

// A canvas goes on changing, and may have more pixels than it says.
tool::handle<image> image_of(html::element& e) {
    // A still picture is handed on as it is. One that goes on changing is drawn into a new bitmap
    // of the size it shows, so later drawing on the canvas doesn't reach the result.
    const shown_picture shown = picture_of(e);
    if (!shown.goes_on) return shown.image;
    const gool::size size{int(shown.size.width), int(shown.size.height)};
    if (!has_room_for_picture(size.width, size.height)) throw om::range_error("dimensions are too large");
    tool::handle<bitmap> copy = new bitmap(size, true);
    const gool::rectf all = gool::rectf::at({}, shown.size);
    const auto g = html::application::instance().create_graphics_for_image(*copy, gool::application::keep_pixels);
    g->set_image_rendering(html::image_rendering::smooth);
    shown.draw(*g, all, all, 255);
    return copy;
}

// {width, height, data}, as getImageData of the web makes them.
tool::handle<bitmap> from_image_data(call& c, JSValueConst record) {
    const int width = option(c, record, "width", 0), height = option(c, record, "height", 0);
    if (width < 1 || height < 1) return nullptr;
    if (!has_room_for_picture(width, height)) throw om::range_error("dimensions are too large");
    const hvalue data = c.context.get(record, "data");
    gool::image_data pixels;
    pixels.width = width, pixels.height = height;
    pixels.pixels = tool::array<tool::byte>(bytes_in(data.get()).value_or(tool::bytes()));
    // Makes the array fit the size, whatever the script gave: 2 by 2 needs 16 bytes, so 10 are
    // followed by 6 zeros, which are transparent, and a longer array is cut.
    pixels.pixels.resize_fill(width * height * 4, 0);
    return new bitmap(pixels);
}

// The order matters: buffers, elements and images are objects too, so the record, which fits any
// object, has to come last.
tool::handle<image> picture_of(call& c, JSValueConst source) {
    const html::document* page = c.context.document();
    if (const auto file = bytes_in(source)) return decode(*file, page ? page->url().source : tool::string());
    if (auto* e = find_native<html::element>(native_in(source))) return image_of(*e);
    if (auto* known = find_native<image>(native_in(source))) return known;
    return JS_IsObject(source) ? from_image_data(c, source) : nullptr;
}

}  // namespace

tool::handle<image> image_from_bytes(JSValueConst value) { return decode(bytes_in(value).value_or(tool::bytes()), {}); }

hvalue load_image(call& c, JSValueConst source, bool waits) {
    const xcontext& context = c.context;
    tool::handle<request> r = find_native<request>(native_in(source));
    if (!r && !JS_IsString(source)) throw om::type_error("url or request expected");
    const tool::handle<html::view> v = context.view();
    if (!v) throw om::type_error("the page is closed");
    if (!r) r = new request(context.document()->resolve_url(to_string(context, source)), request::data_type::image);
    r->initiator = context.document();
    r->quiet = true;
    if (waits) {
        r->set_consumed();
        v->issue_request(r, true);
        loaded_image loaded(*r, "load rejected");
        if (!loaded.picture) throw om::type_error(loaded.failure);
        return hvalue(wrap(context, std::move(loaded.picture)));
    }

    JSValue functions[2];
    hvalue promise(JS_NewPromiseCapability(context, functions));
    // Must come before the two functions are wrapped: they are set only if the promise was made.
    // From then on the hvalues own them.
    if (JS_IsException(promise.get())) throw exec_exception();
    const hvalue resolve(functions[0]), reject(functions[1]);
    // Added before the request is issued, so that even an answer that comes at once is heard. A
    // failure rejects with a plain text here, while the waiting way throws a type error.
    r->add_callback([resolve = waiting_function(context, resolve.get()),
                     reject = waiting_function(context, reject.get())](request& done) {
        const loaded_image loaded(done, "load aborted");
        const waiting_function& answer = loaded.picture ? resolve : reject;
        answer.call([&](const xcontext& c) {
            return std::vector{hvalue(loaded.picture ? wrap(c, loaded.picture) : make_string_utf8(c, loaded.failure))};
        });
        return true;
    });
    v->issue_request(r);
    return promise;
}

tool::handle<image> create_image_bitmap(call& c, JSValueConst source) {
    const tool::handle<image> picture = picture_of(c, source);
    if (!picture) throw om::type_error("createImageBitmap: cannot get an image from source");
    const tool::handle<bitmap> pixels = picture->get_bitmap(nullptr, picture->get_size());
    if (!pixels) throw om::type_error("createImageBitmap: cannot convert image to bitmap");
    auto number = [&](int argument) { return to_coordinate(c.context, c.argument(argument)); };
    const gool::rect all = gool::rect::at({}, pixels->get_size());
    gool::rect part = all;
    // Without a numeric y and a width and height above 0 the whole picture is taken. A part that
    // sticks out is cut, not padded: 50 by 50 at (80, 80) of a picture 100 by 100 gives 20 by 20.
    if (JS_IsNumber(c.argument(2)) && number(3) > 0 && number(4) > 0)
        part = gool::rect::at({number(1), number(2)}, {number(3), number(4)}).intersect(all);
    if (part == all) return pixels;
    tool::handle<bitmap> copy = new bitmap(part.size(), pixels->has_alpha());
    copy->copy_from({}, *pixels, part);
    return copy;
}

}  // namespace qjs
