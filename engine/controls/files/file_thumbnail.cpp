/*
 * Loads small pictures outside of painting. load checks what the page may do, posts the start of a
 * task and answers null; the result comes back through take. loading_ is the one task whose answer
 * still counts: a newer load or detached lets go of it, and take drops the answers of others. A
 * timer stops the task when the element is out of sight, and the next painting asks again.
 */
#include "controls/files/file_thumbnail.h"

#include "foundation/text_convert.h"
#include "foundation/url.h"
#include "net/request.h"
#include "platform/file_thumbnails.h"
#include "view/page_rights.h"
#include "view/request_rights.h"
#include "view/scrolling/scroll_commands.h"
#include "view/view.h"

namespace html::behavior {

// Timers of an element are shared by its behaviors.
constexpr int sight_timer = 7;

class file_thumbnail::loading final : public tool::resource_x<loading, tool::async::task> {
public:
    loading(view& v, file_thumbnail& control, element& e, tool::string path, int size)
        : resource_x(&v.dispatch()), view_(&v), control_(&control), element_(&e), path_(std::move(path)), size_(size) {}

    bool has_run = false;  // otherwise it was stopped before its turn
    tool::handle<gool::image> found;

protected:
    // Uses nothing but the task's own path and size. The view, the control and the element are
    // left to on_done.
    void run() override {
        found = platform::load_thumbnail(path_, size_);
        has_run = true;
    }
    void on_done() override {
        // An element that has moved to another view, or to none, doesn't get the picture.
        if (element_->view() == view_) control_->take(*view_, *element_, *this);
        // The control holds the task and the task holds the control: letting go here breaks the
        // ring.
        control_ = nullptr;
        element_ = nullptr;
    }

private:
    view* const view_;  // outlives its dispatch
    tool::handle<file_thumbnail> control_;
    tool::handle<element> element_;
    const tool::string path_;
    const int size_;
};

tool::handle<gool::image> file_thumbnail::load(view& v, element& e, const tool::ustring& path, int size) {
    if (loading_) loading_->stop();
    // Made to ask for the rights, with the element as its initiator. The picture itself is loaded
    // by the task.
    const tool::handle<request> wanted = new request(tool::url::path_to_file_url(path), request::data_type::image);
    wanted->initiator = &e;
    note_asker(*wanted);
    // Cleared before the checks, so that a refused file leaves no earlier task whose answer would
    // count.
    loading_ = nullptr;
    if (!may_load(*wanted)) return nullptr;
    // A file that the page may show but not read is still loaded, but its pixels are kept from the
    // document.
    if (!may_read(*wanted)) keep_pixels_from(*e.get_document());
    const tool::ustring local = tool::url::file_url_to_path(tool::utf8::from_wchars(path));
    loading_ = new loading(v, *this, e, tool::utf8::from_wchars(local), size);
    // Not now, in the middle of painting.
    v.post([keep = tool::handle<file_thumbnail>(this), task = loading_, &v, e = tool::handle<element>(&e)] {
        // Another load or detached may have come in between. The task is then never started, nor
        // the element made busy for it.
        if (keep->loading_ != task) return;
        constexpr int pause_ms = 100;
        e->set_state(&v, element_state::busy);
        e->set_timer(pause_ms, sight_timer);
        task->start();
    });
    return nullptr;
}

bool file_thumbnail::on_timer(view& v, element& e, int id) {
    if (id != sight_timer || !loading_) return false;
    // loading_ stays set, so that take still accepts the end of the stopped task and clears the
    // busy state.
    if (get_seen_box(v, e).is_empty()) loading_->stop();
    return true;
}

void file_thumbnail::take(view& v, element& e, const loading& done) {
    if (loading_.get() != &done) return;  // it shows another file by now
    loading_ = nullptr;
    e.clear_state(&v, element_state::busy);
    // A task that ran and found nothing makes the element invalid. One stopped before it ran is
    // forgotten instead, and loaded when painted again.
    done.has_run ? show(v, e, done.found) : forget(v, e);
}

void file_thumbnail::detached(view*, element&) {
    if (loading_) loading_->stop();
    loading_ = nullptr;
}

}  // namespace html::behavior
