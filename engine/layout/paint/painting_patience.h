// Pages of strangers that take seconds to paint would hold the program up: what is left of them stays unpainted.
#pragma once

#include <cstdint>

namespace gool {
class path;
}

namespace html {

class document;
class element;

// Around the painting of an element. Only the page of a stranger's frame counts; what lies in it shares its time.
class painting_patience {
public:
    explicit painting_patience(const element&);
    ~painting_patience();
    painting_patience(const painting_patience&) = delete;

    // Asked before each thing that takes time of its own.
    static bool is_over() { return now_ && now_->ask(); }
    // Around what may take seconds by itself: looks at the clock each time.
    static bool is_over_by_now() { return now_ && (now_->is_over_ || now_->look()); }
    // Pages that took too long once do without filters: a single one may take seconds.
    static bool allows_filters() { return !now_ || !now_->was_over(); }
    // Nor do their scripts paint any more.
    static bool was_once_over() { return now_ && now_->was_over(); }
    // Whether to fill it would take long by itself, when nobody is asked. So it does on what their scripts draw.
    static bool is_tangle(const gool::path&);

private:
    bool ask();
    bool look();
    bool was_over() const;
    int64_t work() const;

    static constinit thread_local painting_patience* now_;
    document* page_ = nullptr;  // of the one that counts
    int64_t began_ = 0;
    bool (*asked_before_)() = nullptr;
    unsigned asked_ = 0;
    bool is_over_ = false;
};

// In milliseconds of work. A page that took longer once, or in all its slow paintings, has less from then on.
inline int longest_painting = 5000, longest_later_painting = 200, slow_painting = 1000;

}  // namespace html
