#include "controls/files/file_thumbnail.h"

#include "foundation/text_convert.h"
#include "foundation/url.h"
#include "platform/file_thumbnails.h"
#include "view/view.h"

namespace html::behavior {

namespace {

class thumbnail_task final : public tool::resource_x<thumbnail_task, tool::async::task> {
public:
    thumbnail_task(view& v, file_thumbnail& control, element& e, tool::string path, int size)
        : resource_x(&v.dispatch()), view_(&v), control_(&control), element_(&e), path_(std::move(path)), size_(size) {}

protected:
    void run() override { found_ = platform::load_thumbnail(path_, size_); }
    void on_done() override {
        if (!control_->has_left && element_->view() == view_) control_->take(*view_, *element_, found_);
        control_ = nullptr;
        element_ = nullptr;
    }

private:
    view* const view_;  // outlives its dispatch
    tool::handle<file_thumbnail> control_;
    tool::handle<element> element_;
    const tool::string path_;
    const int size_;
    tool::handle<gool::image> found_;
};

}  // namespace

tool::handle<gool::image> file_thumbnail::load(view& v, element& e, const tool::ustring& path, int size) {
    if (loading_) loading_->stop();
    const tool::ustring local = tool::url::file_url_to_path(tool::utf8::from_wchars(path));
    loading_ = new thumbnail_task(v, *this, e, tool::utf8::from_wchars(local), size);
    // Not now, in the middle of painting.
    v.post([task = loading_, &v, e = tool::handle<element>(&e)] {
        e->set_state(&v, element_state::busy);
        task->start();
    });
    return nullptr;
}

void file_thumbnail::take(view& v, element& e, tool::handle<gool::image> picture) {
    loading_ = nullptr;
    e.clear_state(&v, element_state::busy);
    show(v, e, std::move(picture));
}

void file_thumbnail::detached(view*, element&) {
    if (loading_) loading_->stop();
    loading_ = nullptr;
}

}  // namespace html::behavior
