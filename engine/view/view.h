// html::view: the host of one document. It gathers what has to be restyled, laid out and painted, and does it when
// its thread comes to its update step.
#pragma once

#include "dom/document.h"
#include "dom/page_changes.h"
#include "foundation/debug_output.h"
#include "foundation/functor.h"
#include "graphics/geometry.h"
#include "view/events/behavior.h"
#include "view/window_base.h"

namespace gool {
class graphics;
}

namespace html {

class application;
class gesture_input;
class keyboard_input;
struct marked_selection;  // dom/markup.h
enum class markup_place;  // dom/markup.h; 0 is the element's content
class mouse_input;
class posted_work;
class popup;
class selection_ctx;
class shadow_cache;
class view_focus;
class view_popups;
struct window_params;  // view/window_params.h

// What the user is to choose a file for.
struct file_question {
    enum : int { open_one = 0, open_several = 1, save = 2 };
    int mode = open_one;
    tool::ustring caption, path, extension, filter;  // "Pictures|*.png;*.jpg|All|*"
};

// All of it lives on one thread, but for what says that any thread may call it.
class view : public tool::resource_x<view>,
             public tool::weakable,
             public gool::resolution_provider,
             public event_handler,
             public iwindow {
public:
    explicit view(html::application* = nullptr);  // without one, that of the process
    ~view() override;
    std::string_view class_name() const override { return "html.view"; }

    html::application& application() const;
    html::document* root() const;
    gool::size client_size() const;
    void on_size(gool::size);
    void on_resolution_changed(gool::size pixels_per_inch);
    // Answers whether there is a document now.
    bool setup(const window_params&);
    bool load_initial_content(const window_params&);
    virtual tool::value close_value() { return {}; }  // with which its page closes the window
    void close();
    bool is_closing() const;

    // ---- Among the windows of the program
    bool is_main_window = false;  // the program's loop ends with it
    bool outlives_parent = false;

    // ---- view/update_cycle.cpp: what has changed
    void request_restyle(element&);
    void request_restyle_below(element&);  // of those that have lost their styles already
    void request_relayout(element&);
    void request_full_relayout(element&);
    void request_repaint(element&);
    void request_text_repaint(element& block);             // whose letters keep their places
    void mark_content_changed(element&, int reason);       // 1: something came, 2: something went
    void refresh_element(element&, gool::rect area = {});  // in its own coordinates; empty means all of it
    void repaint_element(element&, gool::rect area = {});  // the same when nothing of its page has changed
    virtual void invalidate(gool::rect area = {});
    gool::rect dirty_area() const;
    // Restyles and lays out what is pending, for those who need true geometry now.
    void flush_updates();
    // The same before people see it: lists stand where they were read, and listeners have heard of that.
    void settle();
    // Also paints it, for those who are busy and don't come back to their loop.
    virtual void update_now() { settle(); }
    // True while boxes are laid out. What their styles ask for meanwhile waits for the next round of an update.
    bool& laying_out();
    // One step: posted work, timers, animations, updates. Answers whether there is more to do at once.
    bool update();
    int next_due_ms() const;
    // Timers of the view itself. Starting one again gives it its new period.
    void start_timer(int milliseconds, int id);
    void stop_timer(int id);
    virtual bool on_timer(int id);  // whether it goes on

    // ---- view/posted_work.cpp. From any thread.
    void post_event(const event_behavior&, bool unique = false);
    bool post_function(tool::handle<tool::functor>, bool unique = false);
    void post(std::function<void()>);
    // Waits until it has run. False when the view has closed before, or is busy for 20 seconds; then it may run later.
    bool exec_on_window_thread(std::function<void()>);
    void wake();
    posted_work& posted() const;

    // ---- view/events/delivery.cpp
    bool send_event(event&);
    bool dispatch_event(event&);  // sinks from the root to the target, and bubbles back
    element* get_enabled_event_target(element*) const;
    // The scripts of an element hear of an event before its behaviors do, and may take it. They are asked only for
    // groups that somebody listens to.
    virtual bool offer_to_script(element&, event&) { return false; }
    unsigned script_groups = 0;      // bits of event_group
    virtual void title_changed() {}  // the text of a TITLE
    // What becomes of the window itself, as its listeners call it: "statechange". They hear of it now, or with the next
    // update.
    virtual void announce(tool::wchars /*event*/, int /*reason*/ = 0, bool /*at_once*/ = false) {}

    // ---- view/input/, view/focus/. What windows, hosts and popups report; each answers whether somebody has handled
    // it.
    virtual bool on_mouse(int mouse_code, unsigned buttons, unsigned modifiers, gool::point);
    virtual bool on_key(int command, int key, unsigned modifiers, int platform_key = -1, char32_t character = 0);
    virtual bool on_activate(bool active);  // false without a document
    // A click or double click (mouse_code) on the icon that the window has in a panel of the desktop.
    bool on_tray_icon_click(gool::point on_screen, unsigned buttons, int mouse_code);
    // While the user drags this edge of a window with a frame of its own. Answers whether the rectangle has changed.
    virtual bool adjust_sizing_rectangle(gool::anchor, gool::rect&) { return false; }
    mouse_input& mouse() const;
    keyboard_input& keyboard() const;
    gesture_input& gestures() const;
    view_focus& focus() const;
    element* hit_test(gool::point, int mode = 0) const;  // with mode 1 none that is disabled
    // The nearest element around it that takes the focus, for a focus_cause. Null takes the focus away.
    // The window takes the keyboard along, unless forced: who gives the focus back leaves that to its user.
    virtual void set_focus(element*, int cause = 0, bool forced = false);
    element* focus_element() const;
    element* hover_element() const;
    // Until a button is released, it gets the mouse events outside of it as well; with strict, also those of its
    // content.
    virtual void set_capture(element*, bool strict = false);
    void release_capture(const element&);  // if it has the mouse
    element* capture_element() const;
    void set_modal_root(element*);  // keeps all input to this element; null ends it
    element* modal_root() const;
    // A view that isn't enabled gets neither mouse nor keys.
    virtual void set_enabled(bool);
    virtual bool is_enabled() const;
    virtual void set_cursor(tool::handle<gool::cursor>);
    tool::handle<gool::cursor> cursor() const;
    void recheck_mouse();  // with the next update: what lies below it may be, or look, another
    // By the desktop's dialog, above the window. Answers the paths; none when the user cancels.
    virtual tool::array<tool::ustring> file_dialog(const file_question&) { return {}; }
    // For windows and hosts: whether the focused element takes text, and whether it wants an input method.
    virtual void text_input_changed(element* /*focus*/, bool /*takes_text*/) {}
    virtual void use_input_method(bool /*on*/) {}

    // ---- view/document_loading.cpp. False, with the old document in place, when there is nothing to show, or the
    // old one refuses to go. What comes from the network, or waits for its sheets and scripts, shows later.
    bool load_url(tool::chars url, document* on_behalf_of = nullptr);
    bool load_markup(tool::bytes, tool::chars base_url);
    bool load_document(request&);
    bool unload_document(bool force);
    // Takes a page that was made for the request, in the place of its own.
    bool show_document(tool::handle<document>, request&);
    // For frames: the pages in this one hear the same of their lives.
    bool may_close(document&, int reason = 2);  // asks its handlers; 2: another page takes its place
    // False when it has gone meanwhile.
    bool read_document(document&, request&, bool is_next, marked_selection* = nullptr);
    void end_document(document&);            // before it leaves for good
    bool is_waiting(const document&) const;  // for its sheets and scripts; nobody sees it before

    // ---- view/requests.cpp
    // The scripts of the element, or without one those of the window, may answer a request or lead it elsewhere, and
    // see what has come.
    virtual void offer_request_to_script(element*, request&) {}
    virtual void offer_response_to_script(element*, request&) {}
    // Offers the request to behaviors, then to the loader; answers whether it is complete. A synchronous one is, and
    // its data is delivered; that of others comes with an update.
    bool issue_request(tool::handle<request>, bool synchronous = false);
    void request_completed(request&);
    // From archives first, then as the parent view does it, or from wherever the address says.
    virtual void load_resource(request&);
    // Addresses below this one are answered by the archive, here and in the views that have this one as parent.
    void mount_archive(tool::chars address, tool::handle<tool::cabinet>);
    bool find_in_archives(tool::chars url, tool::bytes& data) const;
    // A page or a sheet may come as a zip archive: it is mounted, and the item that is meant becomes the response.
    void mount_archive_response(request&);
    // Into the element, around it or in its place; without an address, the markup belongs to the element's page.
    bool set_element_html(element&, tool::bytes, tool::chars base_url, markup_place = {}, tool::chars encoding = {});

    // ---- view/element_relations.cpp: the view forgets an element that leaves it
    void clear_current_in(element& parent);  // before another of its children becomes the current one
    void forget_element(element&);
    void element_leaving(element&, bool force);
    bool scroll_to(element&, gool::point, bool smooth);
    void bring_into_view(element&);
    void bring_into_view(element&, gool::rect area);  // at once, only an area of the view that lies inside it
    void go_to_anchor(element&);                      // its start comes to the top, at once
    void request_into_view(element&);                 // with the next update

    // ---- view/popups/popups.h
    view_popups& popups() const;
    // By platforms that show popups in windows of their own. False when there should be one, and can't.
    virtual bool open_popup_window(popup&) { return true; }

    // ---- view/styles_and_media.cpp
    tool::handle<const style> root_style();          // the parent of styles without one
    void set_root_style(tool::handle<const style>);  // null for that of every view
    gool::font& get_font(const style&);
    void fonts_changed();  // all text is measured anew
    const tool::dictionary<tool::ustring, tool::value>& media_vars() const;
    void set_media_var(const tool::ustring& name, tool::value);
    void init_media_vars();          // again, in a frame: there, sheets may ask about less
    void reevaluate_media();         // restyles when the answer to a condition is another one
    virtual void refresh_media();    // the settings of the desktop have changed
    void mark_viewport_dependent();  // a length in vw or vh has been resolved
    bool is_debug() const;
    void set_debug(bool);
    // Receives the messages of the view, and first the last 200 that nobody has received. Null when it goes away.
    void set_debug_output(debug_output*);
    void set_debugger(debug_output*);  // hears of the messages first, and may pass them on
    debug_output* debugger() const;
    void tell_host(debug_subsystem, debug_severity, const tool::ustring&);  // past the debugger
    tool::async::dispatch& dispatch() const;

    // ---- view/animations.cpp; times in milliseconds of the frame clock, which tests move by hand
    bool start_animation(element&, tool::handle<animation>, const style& now, const style& before);
    bool start_animation(element&, tool::handle<animation>);  // with the style as it is
    void stop_animation(element&, animation*);
    void stop_animations_if(element&, const std::function<bool(animation&)>&);
    int64_t frame_time() const;
    void set_frame_time(int64_t);  // from here on the clock stands until it is set again
    void heartbeat();              // the platform grants the frame that was asked for, and then calls update
    void advance_animations();
    void cancel_cancellable_animations();  // when nobody sees the view any more
    void finish_all_animations();
    void measure_transition(element&);  // when the styles are committed
    bool animations_enabled() const;
    void set_animations_enabled(bool);  // those that follow from changes of style

    // ---- view/effect_animator.cpp: the element's new look comes in as the effect of its style says, after the commit
    void start_effect(element&, const style& now, const style& before);

    // ---- view/behaviors.cpp. A parent view is asked for what this one doesn't know.
    virtual tool::handle<ctl> create_behavior(element&, tool::chars name);
    virtual void behaviors_changed(element&, tool::chars /*before*/, tool::chars /*after*/) {}
    virtual void style_changed(element&, const style& /*before*/) {}  // for those who observe styles
    // Those of the window itself belong to no element. They hear of every event before the elements do, and after them.
    bool attach_window_behavior(tool::handle<ctl>);  // false without a document, or when it refuses
    void detach_window_behavior(ctl&);
    ctl* window_behaviors() const;
    bool on_element_timer(element&, int id);  // whether it goes on
    void on_element_layout(element&, bool is_width, int size);
    // Scripts may change whatever they like: they hear of it once the boxes stand, and before anybody sees them.
    void note_size_before(element&);
    void tell_changing_sizes();
    virtual void on_size_changing(element&, bool /*is_width*/, int /*size*/) {}
    void post_size_notification(element&);  // when somebody wants it, and the size is another one
    bool has_new_sizes() const;             // that nobody was told of yet
    void tell_new_sizes();
    void on_element_size(tool::handle<element>);
    bool call_window_behaviors(method_call&);
    view* parent_view() const;
    void set_parent_view(view*);

    // ---- view/painting.cpp
    // Not without a document that is ready to be seen, nor from within its own layout and painting.
    bool can_render() const;
    void render(gool::graphics&, gool::rect area);
    // It alone, at its place in the view; or with its content at this point.
    void render(gool::graphics&, element&, std::optional<gool::point> at = {});
    gool::graphics* current_graphics() const;
    // Gives the view the image's size, and paints over the image. False without a document.
    bool render_to_image(gool::image&);
    html::shadow_cache& shadow_cache();

    // Whose float context receives floats during a layout pass; each pass of a formatting root installs itself.
    element* float_container = nullptr;

    // It shows a file as a picture: without scripts and behaviors, and without asking anybody for anything.
    bool is_picture = false;
    bool is_strangers_picture = false;  // whose page shows it

    // Of the control that draws its content at the moment.
    selection_ctx* current_selection = nullptr;

    virtual bool is_print_view() const { return false; }
    virtual bool is_off_page(const element&) const { return false; }  // not drawn on the current page
    int current_page = 0;                                             // of a print view, while it is drawn

    // ---- view/framed_view.h: a page in a frame may have a view of its own, in the plane of the window
    virtual element* shown_for() const { return nullptr; }  // in another view: its frame, or who has it print
    element* frame() const;                                 // null for all but these
    view* view_around() const;                              // of its frame; null also while that stands nowhere
    view& window() const;                                   // the one around all of them
    gool::rect area() const;                                // its own, in that plane
    tool::array<tool::handle<view>> framed_views() const;
    void hold_framed(view&);

    // gool::resolution_provider
    void set_pixels_per_inch(gool::size) override;
    gool::size pixels_per_inch() const override;
    void refresh_resolution() override;
    bool scales_values() const override;
    int system_metric(int length_keyword) const override;
    gool::size viewport_size() const override;

    // The view on whose behalf the calling thread works.
    static view* current();

protected:
    void finalize() override;
    // iwindow
    void register_window(void* handle) override;
    void unregister_window(void* handle) override;
    void schedule_attributes() override;
    bool has_opaque_background() const override;
    void apply_attributes() override {}
    void show_window_state() override;

private:
    friend class current_view_scope;
    friend class view_update_guard;

    void hear_of_system();
    bool has_ready_work() const;
    void run_step();
    void run_posted_work();
    void report_content_changes();
    void deliver_arrived();
    void mend_changes();
    void mend_styles_and_boxes();
    void resolve_waiting_styles();
    void settle_framed();
    void let_mouse_follow();      // what has been changed below it
    bool is_page_in_use() const;  // laid out or painted now
    void page_is_free();
    void tear_down();
    bool start_request(tool::handle<request>);
    void lay_out(document&);
    bool is_put_off(element&, void (view::*request)(element&));
    void step_animations(element&, int64_t now);
    void measure_waiting_transitions();
    void start_waiting_effects();
    void send_document_event(document&, int code, int reason = 0);
    bool read_markup(document&, request&, bool is_next, marked_selection* = nullptr);
    void wait_with(document&, bool is_next, tool::handle<request> markup = {});
    bool awaits_files(const document&) const;
    void forget_waiting(const document&);
    void abort_scripts(const document& of);
    void finish_waiting_documents();
    bool finish_document(document&, bool is_next);
    void abort_requests(const document* of = nullptr);

    struct parts;  // updates, posted work, requests, relations, media, animations: a file for each
    std::unique_ptr<parts> parts_;
};

// The view of its own that the page in a frame has; null for none. dom/page_changes.h has `page_in`.
view* view_in(const element& frame);

// For the data of the request, which nobody has read yet: SVG has documents of its own.
tool::handle<document> make_document(request&);

class current_view_scope {
public:
    explicit current_view_scope(view&);
    ~current_view_scope();
    current_view_scope(const current_view_scope&) = delete;

private:
    tool::handle<view> previous_;
    debug_output* previous_output_;
};

// Around a batch of work on a view: it is current meanwhile, and what the batch has changed is mended at the end. Of
// nested ones, the outermost does it, so that a page is laid out once however many handlers have changed it.
class view_update_guard {
public:
    enum class commit { if_outermost, always, never };

    explicit view_update_guard(view&, commit = commit::if_outermost);
    ~view_update_guard();
    view_update_guard(const view_update_guard&) = delete;

private:
    const tool::handle<view> view_;
    const current_view_scope scope_;
    const commit commit_;
};

}  // namespace html
