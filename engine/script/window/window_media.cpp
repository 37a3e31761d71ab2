// Members of Window that tell what style sheets can ask about it, how it is drawn, and the time.
#include "foundation/dispatch.h"
#include "platform/desktop/window_host.h"
#include "script/window/window_members.h"
#include "view/events/behavior.h"

namespace qjs {

namespace {

// Reads when the second argument is undefined, and sets otherwise. Hence undefined can't be
// stored, and it is also the answer for an unknown name and after setting.
tool::value media_var(xview& v, tool::ustring name, tool::value fresh) {
    if (fresh.is_undefined()) {
        const tool::value* known = v.media_vars().find(name);
        return known ? *known : tool::value();
    }
    v.set_media_var(name, fresh);
    return {};
}

// Others stay as they are.
tool::value media_vars(xview& v, tool::value fresh) {
    if (fresh.is_undefined()) {
        // The script gets a map made for this call; changing it doesn't touch the view's
        // variables.
        tool::value all = tool::value::make_map();
        for (const auto& var : v.media_vars()) all.set_item(tool::value(var.key), var.value);
        return all;
    }
    fresh.for_each([&](const tool::value& name, const tool::value& value) {
        // One by one through the same setter as media_var, so names that the script leaves out
        // keep their values.
        v.set_media_var(name.to_string(), value);
        return true;
    });
    return {};
}

// As web pages' developers write them into their reports.
tool::string back_end(xview& v) {
    using xskia::backend_kind;
    const xwing::window_host* host = xwing::window_host::of(v);
    // A view without a host counts as unknown and falls to the default branch.
    switch (host ? host->back_end() : backend_kind::unknown) {
        case backend_kind::raster: return "x11-raster-skia";
        case backend_kind::open_gl:
        case backend_kind::gpu: return "x11-opengl-skia";
        default: return "x11-unknown";
    }
}
bool supports_webgl(xview&) { return bool(html::find_ctl_factory("webgl")); }

int64_t ticks() {
    // Set by the first call, so time counts from there: the first answer is about 0, and later
    // ones are milliseconds since then.
    static const int64_t start = tool::async::clock_ms();
    return tool::async::clock_ms() - start;
}

constexpr uint8_t shown = JS_PROP_CONFIGURABLE | JS_PROP_ENUMERABLE;

constinit const auto rows =
    members(method<media_var>("mediaVar", 2), method<media_vars>("mediaVars", 1),
            getter<back_end>("graphicsBackend", shown), getter<supports_webgl>("supportsWebGL", shown));
constinit const auto statics = functions(method<ticks>("ticks", 0));

}  // namespace

constinit const member_rows window_media_members = rows;
constinit const member_rows window_media_statics = statics;

}  // namespace qjs
