// What a page says of its window: followed when it is there, and when it changes its mind.
#include "dom/document.h"
#include "graphics/decoded_image.h"
#include "net/request.h"
#include "platform/desktop/window_frame.h"
#include "platform/desktop/window_host.h"
#include "view/window/root_attributes.h"
#include "view/window_params.h"

namespace xwing {

namespace {

// Hears of the attributes of a root element.
class root_watcher final : public tool::resource_x<root_watcher, html::ctl> {
public:
    explicit root_watcher(window_host& w) : resource_x(attribute_change), window_(&w) {}
    tool::string name() const override { return "window-attributes"; }
    bool is_sticky() const override { return true; }

    void on_attribute_change(html::view& v, html::element& root, int id) override {
        const tool::handle<window_host> w = window_.lock();
        if (!w || !html::attr::name_of_id(id).to_slice().starts_with("window-")) return;
        if (id != html::attr::window_state) return html::apply_root_attributes(v);
        if (const auto wanted = html::root_attributes(root).state; wanted && *wanted != v.get_window_state())
            w->set_state(*wanted);
    }

private:
    const tool::weak_handle<window_host> window_;
};

}  // namespace

// Its scripts run now, and may measure it: a window that waits for its first page gets the size that it will have.
void window_host::meet_page() {
    if (window_ && first_params_ && view_.root()) place_first();
}

void window_host::follow_page() {
    const tool::handle<html::document> page = view_.root();
    if (!window_ || !page || followed_ == page.get() || view_.kind() == html::window_kind::child) return;
    followed_ = page.get();
    html::apply_root_attributes(view_);
    if (first_params_) place_first();
    first_params_ = nullptr;
    page->attach_behavior(view_, new root_watcher(*this));
    load_icon(*page);
    const auto state = html::root_attributes(*page).state;
    if (state && window_->state() != wing::window_state::hidden) set_state(*state);
}

void window_host::load_icon(html::document& page) {
    static const int icon = html::attr::id_of_name("window-icon");
    const tool::string url = page.get_url_attribute(icon);
    if (url.is_empty()) {
        // People know the program by the icon of the window that has opened this one.
        const html::view* opener = view_.parent_view();
        if (view_.icon || !opener || !opener->icon) return;
        view_.icon = opener->icon;
        return set_icon(view_.icon.get());
    }
    const tool::handle<html::request> load = new html::request(url, html::request::data_type::image);
    load->initiator = &page;
    load->set_consumed();
    load->add_callback([keep = tool::weak_handle<window_host>(this)](html::request& r) {
        const tool::handle<window_host> w = keep.lock();
        const tool::handle<gool::image> image = gool::decode_image(r.data_bytes(), r.get_final_url());
        if (!w || !w->window_ || !image) return true;
        w->view_.icon = image;
        w->set_icon(image.get());
        return true;
    });
    view_.issue_request(load);
}

}  // namespace xwing
