/*
 * Lets scripts load sounds and play them, with promises for both. load() requests the data and
 * resolves with a sound object made from it. play() starts the player, then links the object into
 * its page's list and adds a reference to it, so a playing sound survives without any script
 * holding it. end() and page_ends() both undo this through silence(), but only end() resolves the
 * promise.
 */
#include "script/audio_class.h"

#include "controls/media/audio_player.h"
#include "foundation/file_names.h"
#include "script/context_parts.h"
#include "script/web/waiting_function.h"
#include "view/view.h"

namespace qjs {

// While it plays, its page holds it.
class script_audio final : public tool::resource_x<script_audio>, public tool::l2elem<script_audio> {
public:
    script_audio(const xcontext& c, tool::array<tool::byte> encoded) : context_(c), player(std::move(encoded)) {}

    JSValue play();
    void end();  // resolves the promise of play()
    void page_ends();

private:
    void silence();

    const xcontext context_;
    // Number of the latest play(), by which a late notice from an earlier one is told apart.
    int plays_ = 0;
    hvalue resolve_;

public:
    tool::audio player;
};

// Ends, because page_ends() unlinks the sound it is called on.
page_sounds::~page_sounds() {
    while (!is_alone()) next()->page_ends();
}

namespace {

struct promise {
    hvalue object, resolve, reject;
};
// Throws before the two functions are read, as they are not set on failure.
promise make_promise(JSContext* c) {
    JSValue functions[2];
    hvalue made(JS_NewPromiseCapability(c, functions));
    if (JS_IsException(made.get())) throw exec_exception();
    return {std::move(made), hvalue(functions[0]), hvalue(functions[1])};
}

JSValue load(call& c, tool::string address) {
    html::document* page = c.context.document();
    const tool::handle<html::view> v = c.context.view();
    if (!page || !v) throw om::type_error("the page is closed");
    const tool::string whole = page->resolve_url(address);
    const tool::handle<html::request> r = new html::request(whole, html::request::data_type::media);
    r->initiator = page;
    r->quiet = true;
    promise loaded = make_promise(c.context);
    r->add_callback([resolve = waiting_function(c.context, loaded.resolve.get()),
                     reject = waiting_function(c.context, loaded.reject.get())](html::request& done) {
        constexpr int not_found = 404;
        if (done.get_progress() == html::request::progress::succeeded)
            resolve.call([&](const xcontext& c) {
                return std::vector{hvalue(wrap(c, tool::handle<script_audio>(new script_audio(c, done.data))))};
            });
        else
            reject.call([&](const xcontext& c) {
                // A file that fails to load rejects with 404, whatever status the request has;
                // other addresses reject with their own status.
                const bool is_file = tool::names_file(done.url);
                return std::vector{hvalue(JS_NewInt32(c, is_file ? not_found : done.status))};
            });
        return true;
    });
    v->issue_request(r);
    return loaded.object.release();
}

JSValue play(script_audio& a) { return a.play(); }
// Also resolves the promise of play(), just as reaching the end does; true even when nothing was
// playing.
bool stop(script_audio& a) {
    a.end();
    return true;
}
bool pause(script_audio& a) {
    a.player.set_paused(true);
    return true;
}
bool resume(script_audio& a) {
    a.player.set_paused(false);
    return true;
}
JSValue progress(script_audio& a) {
    const std::optional<double> now = a.player.progress();
    return now ? make_number(*now) : JS_UNDEFINED;
}
void set_progress(script_audio&, double) {}
double volume(script_audio& a) { return a.player.volume(); }
void set_volume(script_audio& a, double volume) { a.player.set_volume(float(volume)); }

constinit const auto audio_members = members<self_or<"Audio was deleted">>(
    tag("Audio"), method<play>("play", 1), method<stop>("stop", 0), method<pause>("pause", 0),
    method<resume>("resume", 0), accessor<progress, set_progress>("progress"), accessor<volume, set_volume>("volume"));
constinit const auto audio_statics = functions(method<load>("load", 1));

}  // namespace

constinit const script_class audio_class{
    .name = "Audio", .holds = holds<script_audio>, .members = audio_members, .statics = audio_statics};

JSValue script_audio::play() {
    const tool::handle<script_audio> alive = this;
    // A second play() first resolves the promise of the one still running.
    end();
    promise ended = make_promise(context_);
    const tool::handle<tool::async::dispatch> loop = context_.dispatch();
    if (!loop) throw om::type_error("the page is closed");
    // The player holds this until it is stopped.
    const tool::audio::problem problem = player.play([self = alive, number = ++plays_, loop] {
        // Ending is left to the page's loop. If play 1 finishes but play 2 starts before the
        // posted call runs, 1 no longer equals plays_ and the new sound goes on.
        loop->post([self, number] {
            if (self->plays_ == number) self->end();
        });
    });
    // Nothing has been linked or referenced yet, so a failure only rejects the promise with the
    // player's code.
    if (problem) {
        const hvalue code(JS_NewInt32(context_, problem));
        context_.call(ended.reject.get(), JS_UNDEFINED, {code});
        return ended.object.release();
    }
    resolve_ = std::move(ended.resolve);
    // Balanced by the release() in silence().
    add_ref();
    link_after(context_.page().parts().sounds);
    return ended.object.release();
}

void script_audio::end() {
    if (!player.is_playing()) return;
    const tool::handle<script_audio> alive = this;
    // Taken out and silenced before the call, since the script may start this sound again and set
    // a new resolve_.
    const hvalue resolve = std::exchange(resolve_, hvalue());
    silence();
    reported(context_, [&] { context_.call(resolve.get(), JS_UNDEFINED, {hvalue(wrap(context_, alive))}); });
}

void script_audio::page_ends() {
    const tool::handle<script_audio> alive = this;
    resolve_.clear();
    silence();
}

// Callers keep a handle of their own, as release() may drop the last other reference. Call it once
// for each successful play().
void script_audio::silence() {
    player.stop();
    unlink();
    release();
}

}  // namespace qjs
