/*
 * Decodes photos in the background and repaints the elements that show them. load notes what is
 * wanted and posts begin_next, which starts as many decodings as the limits allow. Each one that
 * is done comes back through take, which stores the pixels, repaints and begins the next. running_
 * and running_pixels_ go up in begin_next and down in take, by the same amounts.
 */
#include "view/late_photos.h"

#include "foundation/stream_connection.h"
#include "view/scrolling/scroll_commands.h"
#include "view/view.h"

namespace html {

class late_photos::decoding final : public tool::resource_x<decoding, tool::async::task> {
public:
    decoding(tool::async::dispatch& d, late_photos& owner, const wanted& w)
        : resource_x(&d), photo(w.photo), reduction(w.reduction), owner_(&owner) {}

    // Both this handle and the one to the owner keep their objects alive until the task is gone.
    const tool::handle<gool::photo> photo;
    const int reduction;
    tool::handle<gool::bitmap> pixels;

protected:
    void run() override { pixels = photo->decode(reduction); }
    void on_done() override { owner_->take(*this); }

private:
    const tool::handle<late_photos> owner_;
};

void late_photos::load(gool::photo& photo, int reduction, element& shown_by) {
    auto known = std::ranges::find(wanted_, &photo, [](const wanted& w) { return w.photo.get(); });
    if (known == wanted_.end()) known = wanted_.insert(known, {&photo, reduction, {}});
    // Before the start, the smallest reduction asked for wins: 4 and then 2 gives 2. A decoding
    // under way keeps its own.
    if (!known->is_begun) known->reduction = std::min(known->reduction, reduction);
    if (std::ranges::find(known->shown_by, &shown_by, [](const auto& e) { return e.get(); }) == known->shown_by.end())
        known->shown_by.push_back(&shown_by);
    // Not now, in the middle of painting.
    if (view* v = std::exchange(is_posted_, true) ? nullptr : shown_by.view()) {
        // One post serves all loads until it runs. The flag falls before begin_next, so later
        // loads post again.
        v->post([keep = tool::handle<late_photos>(this)] {
            keep->is_posted_ = false;
            keep->begin_next();
        });
    }
}

// What has left the sight meanwhile, as by scrolling, is asked for again when it comes back.
void late_photos::begin_next() {
    constexpr int most_at_once = 3;  // files are read on the same threads
    constexpr int64_t most_pixels = 1 << 27;
    // i moves on only past begun entries. After an erase the next entry has slid into its place,
    // and one just started is passed in the next round.
    for (size_t i = 0; i < wanted_.size() && running_ < most_at_once;) {
        wanted& next = wanted_[i];
        if (next.is_begun) {
            ++i;
            continue;
        }
        view* shown_in = nullptr;
        for (const tool::weak_handle<element>& one : next.shown_by) {
            const tool::handle<element> e = one.lock();
            if (e && e->view() && !get_seen_box(*e->view(), *e).is_empty()) shown_in = e->view();
        }
        if (!shown_in) {
            wanted_.erase(wanted_.begin() + ptrdiff_t(i));
            continue;
        }
        const gool::size size = next.photo->get_size();
        const int64_t pixels = int64_t(size.width) * size.height;
        // A photo over the limit may run, but only alone. Otherwise the queue waits: with 120
        // million pixels running, 16 million more exceed the 134,217,728.
        if (running_ && running_pixels_ + pixels > most_pixels) return;
        next.is_begun = true;
        ++running_, running_pixels_ += pixels;
        const tool::handle<decoding> task = new decoding(shown_in->dispatch(), *this, next);
        task->start();
    }
}

void late_photos::take(const decoding& done) {
    const gool::size size = done.photo->get_size();
    --running_, running_pixels_ -= int64_t(size.width) * size.height;
    // Surely found, as begin_next erases only entries that haven't begun.
    const auto found = std::ranges::find(wanted_, done.photo.get(), [](const wanted& w) { return w.photo.get(); });
    // Moved out first, since the erase destroys the entry.
    const std::vector<tool::weak_handle<element>> shown_by = std::move(found->shown_by);
    wanted_.erase(found);
    done.photo->set_pixels(done.pixels, done.reduction);
    for (const tool::weak_handle<element>& one : shown_by) {
        const tool::handle<element> e = one.lock();
        if (e && e->view()) e->view()->repaint_element(*e);
    }
    begin_next();
}

}  // namespace html
