#include "view/strangers_work.h"

#include "dom/document.h"
#include "dom/element_extras.h"
#include "foundation/debug_output.h"
#include "foundation/dispatch.h"
#include "foundation/patience.h"
#include "view/page_rights.h"
#include "view/view.h"

namespace html {

namespace {

// A resource of the frame.
class long_work final : public tool::resource_x<long_work> {
public:
    std::string_view class_name() const override { return "html.long_work"; }

    static long_work* find(const element& frame) {
        if (!frame.extras_if_any()) return nullptr;
        for (const tool::handle<tool::resource>& r : frame.extras_if_any()->resources) {
            if (auto* found = tool::as<long_work>(r.get())) return found;
        }
        return nullptr;
    }
    static long_work& of(element& frame) {
        if (!find(frame)) frame.extras().resources.push(new long_work);
        return *find(frame);
    }

    // Only what lies between two calls is a break: on a busy machine, a call takes far longer than its work.
    void add(int64_t more, int64_t began) {
        if (!more) return;
        ms_ = left_at(began) + more;
        worked_until_ = tool::async::clock_ms();
    }
    bool is_too_much() const { return ms_ > longest_work_of_strangers; }

    // Whoever is slow at each step, and not by many short ones, gets no further chance.
    void add_layout(document& page, int64_t more, int64_t began) {
        add(more, began);
        if (!is_too_much() || ends(page)) return;
        slow_page_ = &page;
        constexpr int slow = 1000;
        is_for_good_ = more > slow;
        debug_printf(debug_subsystem::markup, debug_severity::rejected,
                     "%s takes too long to lay out, and its scripts and animations are ended\n",
                     tool::url(page.url()).to_printable());
    }
    bool ends(const document& page) const {
        const document* slow = slow_page_.get();
        return slow && is_or_holds(*slow, &page) &&
               (is_for_good_ || left_at(tool::async::clock_ms()) > longest_work_of_strangers);
    }

private:
    int64_t left_at(int64_t now) const {
        constexpr int share = 10;
        return std::max<int64_t>(0, ms_ - std::max<int64_t>(0, now - worked_until_) / share);
    }

    int64_t ms_ = 0, worked_until_ = 0;
    tool::weak_handle<document> slow_page_;
    bool is_for_good_ = false;
};

thread_local int64_t counted_layout;

}  // namespace

bool is_too_much_work(document& page, int64_t more, int64_t began) {
    long_work& all = long_work::of(*outside_of_strangers(&page));
    all.add(more, began);
    return all.is_too_much();
}

int64_t uncounted_work() { return tool::async::work_of_thread_ms() - counted_layout; }

bool is_at_its_end(const document& page) {
    const long_work* all = long_work::find(*outside_of_strangers(const_cast<document*>(&page)));
    return all && all->ends(page);
}

constinit thread_local work_on_page* work_on_page::now_ = nullptr;

work_on_page::work_on_page(document* page) {
    if (now_ || !page || !frame_of_stranger(*page)) return;
    now_ = this;
    asked_before_ = std::exchange(tool::patience::ask_page, is_over);
    stranger_ = page;
    began_ = tool::async::clock_ms(), worked_ = tool::async::work_of_thread_ms();
}

work_on_page::~work_on_page() {
    if (now_ != this) return;
    now_ = nullptr;
    tool::patience::ask_page = asked_before_;
    const int64_t more = tool::async::work_of_thread_ms() - worked_;
    if (more < noticed_work) return;
    counted_layout += more;
    long_work::of(*outside_of_strangers(stranger_.get())).add_layout(*stranger_, more, began_);
}

bool work_on_page::is_over() {
    const int64_t so_far = tool::async::work_of_thread_ms() - now_->worked_;
    return so_far > noticed_work && (so_far > longest_work_of_strangers || is_at_its_end(*now_->stranger_));
}

// ---- Waiting

thread_local int64_t patient_wait::minute_ = 0, patient_wait::waited_ = 0;

patient_wait::patient_wait(bool is_strangers) : is_strangers_(is_strangers), begin_(tool::async::clock_ms()) {
    constexpr int minute = 60'000;
    if (is_strangers_ && begin_ - minute_ > minute) minute_ = begin_, waited_ = 0;
}

patient_wait::~patient_wait() {
    if (is_strangers_) waited_ += tool::async::clock_ms() - begin_;
}

int64_t patient_wait::deadline() const {
    constexpr int longest = 60'000;
    return begin_ + (is_strangers_ ? std::max<int64_t>(0, longest_wait_of_strangers - waited_) : longest);
}

}  // namespace html
