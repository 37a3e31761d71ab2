/*
 * Runs file works either on another thread, with a promise, or within the call. A file_job holds
 * the work, its libuv request and its status, and makes the script's answer from them. Jobs that
 * belong to an open file go through that file's queue, so that they run one at a time in the order
 * they were asked for. A file_task then does whatever job is next in the queue, which need not be
 * the one it was made for, and tells that job's promise on the page's thread.
 */
#include "script/uv/file_work.h"

#include "foundation/file_names.h"
#include "foundation/stream_connection.h"
#include "foundation/text_convert.h"
#include "foundation/url.h"

namespace qjs {

class file_job final : public tool::resource {
public:
    explicit file_job(file_work w) : work_(std::move(w)) {}
    // The request lives as long as the job, since the answer may read its result or path long
    // after the run.
    ~file_job() override { uv_fs_req_cleanup(&request_); }

    pending_promise done;

    void run() { status_ = work_.run(&request_); }
    // On the page's thread.
    void tell() {
        // Settling the promise may drop other handles to this job, so one is kept until the end.
        const tool::handle<file_job> keep(this);
        if (status_ < 0 && work_.fails_with_null)
            done.resolve([](const xcontext&) { return hvalue(JS_NULL); });
        else if (status_ < 0)
            done.reject([keep](const xcontext& c) { return make_system_error(c, keep->status_); });
        else
            done.resolve([keep](const xcontext& c) { return keep->answer(c, JS_UNDEFINED); });
    }
    // The counterpart of tell for a call that waits: errors are thrown instead of rejecting. A
    // work without an answer function gives true here, but undefined through a promise.
    hvalue answer_now(const xcontext& c) {
        if (status_ < 0 && work_.fails_with_null) return hvalue(JS_NULL);
        checked(status_);
        return answer(c, JS_TRUE);
    }

private:
    hvalue answer(const xcontext& c, JSValue usual) const {
        return work_.answer ? work_.answer(c, request_) : hvalue(usual);
    }

    const file_work work_;
    uv_fs_t request_{};
    int status_ = 0;
};

opened_file::opened_file() = default;
opened_file::~opened_file() = default;

void opened_file::add(tool::handle<file_job> job) {
    std::lock_guard guard(lock_);
    waiting_.push_back(std::move(job));
}

tool::handle<file_job> opened_file::do_next() {
    // Held during the whole run, which keeps the file's jobs apart and in order. The queue has its
    // own lock, held only briefly, so that adding a job never waits for the disk.
    std::lock_guard in_turn(working_);
    tool::handle<file_job> next;
    {
        std::lock_guard guard(lock_);
        if (waiting_.empty()) return nullptr;
        next = std::move(waiting_.front());
        waiting_.pop_front();
    }
    next->run();
    return next;
}

namespace {

// Does one job: its own, or the next one of an open file.
class file_task final : public tool::resource_x<file_task, tool::async::task> {
public:
    file_task(tool::async::dispatch* d, tool::handle<file_job> job, tool::handle<opened_file> of)
        : resource_x(d), job_(std::move(job)), of_(std::move(of)) {}

private:
    void run() override { of_ ? void(job_ = of_->do_next()) : job_->run(); }
    void on_done() override {
        // There is no job if a call that waits has taken it from the queue; that call tells it
        // instead.
        if (job_) job_->tell();
    }

    tool::handle<file_job> job_;
    const tool::handle<opened_file> of_;
};

}  // namespace

JSValue result<file_work>::make(call& c, file_work work) {
    // Taken out of the work, because a file whose queue holds a job that holds the file would
    // never be freed.
    const tool::handle<opened_file> of = std::exchange(work.of, nullptr);  // whose queue holds the job
    const tool::handle<file_job> job = new file_job(std::move(work));
    if (c.number == file_work::later) {
        const tool::handle<file_task> task = new file_task(loop_for_handles(c.context), of ? nullptr : job, of);
        hvalue promise = job->done.start(c.context, c.self);
        // Queued before the task starts, or the task could find the queue empty and leave the job
        // undone.
        if (of) of->add(job);
        task->start();
        return promise.release();
    }
    if (of) {
        // Earlier jobs come first: with A and B waiting, this call may run A, B and then its own,
        // telling A and B on the way. If another thread has taken the job, do_next waits for that
        // run to end before it finds the queue empty, so the status is ready below.
        of->add(job);
        // Another thread may take it, too: then it is done once nothing is left here.
        for (tool::handle<file_job> done; done != job && (done = of->do_next());) {
            if (done != job) done->tell();
        }
    } else {
        job->run();
    }
    return job->answer_now(c.context).release();
}

hvalue file_name_text(const xcontext& c, tool::chars name) {
    return hvalue(make_string(c, tool::text_of_file_name(name)));
}

tool::string text_for_system(tool::wchars text) {
    const tool::string name = tool::file_name_of_text(text);
    // An empty name for a text that isn't empty means that the conversion refused it.
    if (name.is_empty() && !text.is_empty()) throw om::type_error("text without a zero byte expected");
    return name;
}

argument<file_path>::argument(call& c, JSValueConst given) {
    if (!JS_IsString(given)) throw om::type_error("path expected");
    const tool::string text = tool::file_name_of_text(to_wstring(c.context, given));
    // Addresses are turned into a plain path first. One that leads to no file leaves an empty
    // path, which is refused like an empty text.
    const bool is_address = text.to_slice().starts_with("file://") || text.to_slice().starts_with("home://");
    path.text = is_address ? tool::file_at(text) : text;
    if (path.text.is_empty()) throw om::type_error("path expected");
}

}  // namespace qjs
