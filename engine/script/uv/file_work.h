// Blocking work with files: a script awaits it while another thread does it, or wants it done at once.
#pragma once

#include "script/uv/native_handles.h"

#include <deque>
#include <mutex>

namespace qjs {

class file_job;

// What stays open. Its jobs are done in the order in which scripts asked for them.
class opened_file : public tool::resource {
public:
    opened_file();
    ~opened_file() override;
    void add(tool::handle<file_job>);
    // The one whose turn it is, done now; null when all are done.
    tool::handle<file_job> do_next();

private:
    std::mutex working_, lock_;  // while a job is done; for the queue
    std::deque<tool::handle<file_job>> waiting_;
};

// What functions for scripts answer: the `number` of their rows says which form it takes.
struct file_work {
    enum : int16_t { later, now };

    // On any thread; answers libuv's code.
    std::function<int(uv_fs_t*)> run;
    // What the script gets; without it, undefined for who awaits the work, and `true` for others.
    std::function<hvalue(const xcontext&, const uv_fs_t&)> answer = {};
    tool::handle<opened_file> of = nullptr;
    bool fails_with_null = false;
};
template <>
struct result<file_work> {
    static JSValue make(call&, file_work);
};

// A name or a path, as scripts get it: also one that isn't UTF-8 leads them back to its file.
hvalue file_name_text(const xcontext&, tool::chars);
// The other way, also for what programs are told. Throws om::type_error for a text with a zero, which would end there.
tool::string text_for_system(tool::wchars);
// A path or an address of a file, from a script's text.
struct file_path {
    tool::string text;
    const char* c_str() const { return text.c_str(); }
};
template <>
struct argument<file_path> {
    file_path path;
    argument(call&, JSValueConst);  // throws om::type_error for what is no path
    const file_path& get() const { return path; }
};

}  // namespace qjs
