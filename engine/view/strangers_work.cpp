#include "view/strangers_work.h"

#include "dom/document.h"
#include "dom/element_extras.h"
#include "dom/page_changes.h"
#include "foundation/debug_output.h"
#include "foundation/dispatch.h"
#include "foundation/patience.h"
#include "foundation/taken_memory.h"
#include "graphics/bitmap.h"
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
    void add_layout(document& page, int64_t more, int64_t began, bool is_too_large) {
        add(more, began);
        if (!(is_too_much() || is_too_large) || ends(page)) return;
        slow_page_ = &page;
        constexpr int slow = 1000;
        is_for_good_ = is_too_large || more > slow;
        debug_printf(debug_subsystem::markup, debug_severity::rejected,
                     "%s %s, and its scripts and animations are ended\n", tool::url(page.url()).to_printable(),
                     is_too_large ? "is too large" : "takes too long to lay out");
    }
    bool ends(const document& page) const {
        const document* slow = slow_page_.get();
        return slow && is_or_holds(*slow, &page) &&
               (is_for_good_ || left_at(tool::async::clock_ms()) > longest_work_of_strangers);
    }

    // Of what was counted, as it is forgotten by and by.
    int64_t left_at(int64_t now) const {
        constexpr int share = 10;
        return std::max<int64_t>(0, ms_ - std::max<int64_t>(0, now - worked_until_) / share);
    }

private:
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

// What a program has put around it, as the template of its sheets, is no better.
static document* find_stranger(document* page) {
    while (page && !frame_of_stranger(*page)) {
        const element* frame = frame_of(*page);
        page = frame ? frame->get_document() : nullptr;
    }
    return page;
}

work_on_page::work_on_page(document* shown) {
    document* const page = find_stranger(shown);
    const bool is_strangers = page;
    if (!shown || (is_strangers && now_)) return;
    is_open_ = true;
    before_ = {now_, tool::patience::ask, tool::patience::ask_page};
    now_ = is_strangers ? this : nullptr;
    tool::patience::ask_page = is_strangers ? is_over : nullptr;
    if (!is_strangers) {
        tool::patience::ask = nullptr;  // a stranger's script may have led there
        return;
    }
    stranger_ = page;
    began_ = tool::async::clock_ms(), worked_ = uncounted_work();
    if (!is_strangers_doing()) strangers_memory::pause();
    held_ = strangers_memory::held();
}

work_on_page::~work_on_page() {
    if (!is_open_) return;
    now_ = before_.work;
    tool::patience::ask = before_.ask;
    tool::patience::ask_page = before_.ask_page;
    if (!stranger_) return;
    strangers_memory::held();
    if (!is_strangers_doing()) strangers_memory::pause();
    const int64_t more = uncounted_work() - worked_;
    if (more < noticed_work && !is_too_large_) return;
    counted_layout += more;
    long_work::of(*outside_of_strangers(stranger_.get())).add_layout(*stranger_, more, began_, is_too_large_);
}

bool work_on_page::is_over() { return now_->is_over_ = now_->is_over_ || now_->has_taken_all(); }

bool work_on_page::has_taken_all() {
    if (const int64_t so_far = uncounted_work() - worked_; so_far > noticed_work) {
        const long_work* all = long_work::find(*outside_of_strangers(stranger_.get()));
        const int64_t before = all ? all->left_at(tool::async::clock_ms()) : 0;
        if (so_far + before > longest_work_of_strangers || (all && all->ends(*stranger_))) return true;
    }
    // Where others have left too little, the page still gets what it takes to show it.
    const size_t held = strangers_memory::held();
    return is_too_large_ = held > most_memory_of_strangers && held > held_ + most_memory_of_strangers / 16;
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

// ---- Memory

constinit thread_local bool strangers_memory::is_theirs_ = false;
constinit thread_local int64_t strangers_memory::held_ = 0, strangers_memory::seen_ = 0;

size_t strangers_memory::held() {
    const int64_t now = int64_t(tool::taken_memory()) + gool::bitmap::pixels_of_all() * int64_t(sizeof(uint32_t));
    const int64_t more = now - std::exchange(seen_, now);
    if (std::exchange(is_theirs_, true) || more < 0) held_ = std::max<int64_t>(0, held_ + more);
    return size_t(held_);
}

bool strangers_memory::take(size_t bytes) {
    if (held() + bytes > most_memory_of_strangers) return false;
    held_ += int64_t(bytes), seen_ += int64_t(bytes);
    return true;
}

}  // namespace html
