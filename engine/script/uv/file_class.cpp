// The class File, and what opens or reads one.
#include "foundation/mapped_file.h"
#include "script/uv/file_work.h"
#include "script/uv/files.h"
#include "script/uv/stat_object.h"

#include <fcntl.h>
#include <atomic>

namespace qjs {

namespace {

// Closed when no script has it any more.
struct script_file final : opened_file {
    script_file(int descriptor, const char* path) : descriptor(descriptor), path(path) {}
    ~script_file() override { close(); }
    // The exchange hands the descriptor to one caller only. A second close gets EBADF instead of
    // closing a number that the system may have given to another file meanwhile; the destructor
    // can therefore call this after an explicit close. A null loop and callback make libuv work
    // synchronously.
    int close() {
        const int open = descriptor.exchange(-1);
        uv_fs_t request;
        return open < 0 ? UV_EBADF : uv_fs_close(nullptr, &request, open, nullptr);
    }

    // Atomic because works on other threads use it while the page's thread asks for fileno or
    // path.
    std::atomic<int> descriptor;  // −1 once closed
    const tool::string path;
};
using open_file = tool::handle<script_file>;

// ---- Opening. What nobody takes any more is closed again.

file_work opening(std::function<int(uv_fs_t*)> open) {
    // Shared by both functions: the work puts the file here, perhaps on another thread, and the
    // answer wraps it for the script. If no answer is ever made, the last handle goes with the
    // work and the destructor closes the descriptor.
    const auto made = std::make_shared<open_file>();
    return {[made, open = std::move(open)](uv_fs_t* r) {
                const int descriptor = open(r);
                // The path comes from the request, because for mkstemp only libuv's copy has the
                // final name in place of the pattern.
                if (descriptor >= 0) *made = new script_file(descriptor, r->path);
                return descriptor;
            },
            [made](const xcontext& c, const uv_fs_t&) { return hvalue(wrap(c, *made)); }};
}

// "r+" gives O_RDWR alone, so the file must exist and keeps its content. "w" gives O_WRONLY,
// O_CREAT and O_TRUNC; "ax" gives O_WRONLY, O_CREAT, O_APPEND and O_EXCL, which fails if the file
// exists. Other letters are ignored, and an empty text means reading.
int open_flags(tool::chars letters) {
    bool reads = false, writes = false;
    int more = 0;
    for (char letter : letters) {
        reads |= letter == 'r' || letter == '+';
        writes |= letter == 'w' || letter == 'a' || letter == '+';
        if (letter == 'w') more |= O_CREAT | O_TRUNC;
        if (letter == 'a') more |= O_CREAT | O_APPEND;
        if (letter == 'x') more |= O_EXCL;
    }
    return more | (reads && writes ? O_RDWR : writes ? O_WRONLY : O_RDONLY);
}

file_work open(file_path path, tool::string letters, std::optional<int> mode) {
    // Without a mode, a new file may be read and written by everybody, less what the process's
    // umask takes away.
    return opening([=, flags = open_flags(letters)](uv_fs_t* r) {
        return uv_fs_open(nullptr, r, path.c_str(), flags, mode.value_or(0666), nullptr);
    });
}

file_work make_temporary(tool::string pattern) {
    return opening([=](uv_fs_t* r) { return uv_fs_mkstemp(nullptr, r, pattern.c_str(), nullptr); });
}

file_work read_whole(file_path path) {
    const tool::handle<byte_block> content = new byte_block;
    return {[=](uv_fs_t*) {
                const auto resize = [&](size_t size) { return content->resize(size); };
                // The libuv request stays unused here. The error number is negated to look like
                // libuv's codes on Unix: 2 becomes -2, and 0 stays a success.
                return -tool::read_file(path.text, resize, tool::readable::anything).error;
            },
            [=](const xcontext& c, const uv_fs_t&) { return byte_block::to_script(c, content); }};
}

constinit const auto both =
    functions(method<open>("open", 3), method<read_whole>("readFile", 1), method<read_whole>("readfile", 1));
constinit const auto others = functions(method<make_temporary>("mkstemp", 1));

// ---- Members. The works of one file may take a pointer to it: it lives longer.

file_work read(script_file& f, std::optional<byte_count> most, std::optional<int64_t> position) {
    // The count comes back as an int, so one read is kept within INT32_MAX, whatever the script
    // asks for.
    constexpr size_t usual = 65536, limit = INT32_MAX;
    const tool::handle<byte_block> content = new byte_block;
    const size_t size = std::min(most.value_or(byte_count{usual}).value, limit);
    return {[=, &f](uv_fs_t* r) {
                if (!content->resize(size)) return int(UV_ENOMEM);
                const uv_buf_t buffer = content->as_buffer();
                // A position of -1 reads from the file's current position and moves it; a given
                // one leaves it where it is.
                const int count = uv_fs_read(nullptr, r, f.descriptor, &buffer, 1, position.value_or(-1), nullptr);
                // The block shrinks to what was read: at the end of the file that is 0 bytes, and
                // the script gets an empty block.
                content->resize(size_t(std::max(count, 0)));
                return count;
            },
            [=](const xcontext& c, const uv_fs_t&) { return byte_block::to_script(c, content); }, &f};
}

// The system may take a part and say so, as on a disk that gets full: then the rest tells what is wrong.
int write_all(uv_fs_t* r, int descriptor, tool::bytes data, std::optional<int64_t> position) {
    // Keeps each count within an int: 2.5 GiB go out as 1, 1 and 0.5 GiB. The loop tests at its
    // end, so that empty data still makes one write and a closed file is noticed.
    constexpr size_t most_at_once = 1 << 30;
    int64_t written = 0;
    do {
        const tool::bytes rest = data.skip(size_t(written));
        const uv_buf_t buffer = uv_buf_init(reinterpret_cast<char*>(const_cast<tool::byte*>(rest.data())),
                                            unsigned(std::min(rest.size(), most_at_once)));
        // The request is used again in each round, so what the last round left in it is freed
        // first.
        uv_fs_req_cleanup(r);
        // A given position moves on by what is written: from 100, after 40 bytes, the next part
        // goes to 140. With -1 the system moves its own position.
        const int count = uv_fs_write(nullptr, r, descriptor, &buffer, 1, position ? *position + written : -1, nullptr);
        if (count < 0) return count;
        // Without this, a system that takes nothing and reports no error would keep the loop
        // running forever.
        if (count == 0 && !rest.is_empty()) return UV_EIO;
        written += count;
    } while (size_t(written) < data.size());
    // libuv left only the last part's count here. The sum goes into the result, which write's
    // answer reads, because an int couldn't hold the sum of a large write.
    r->result = ssize_t(written);
    return 0;
}

file_work write(script_file& f, sent_bytes data, std::optional<int64_t> position) {
    // The script may change its bytes while another thread writes, so the work has its own copy.
    const auto copy = std::make_shared<tool::array<tool::byte>>(data);
    return {[=, &f](uv_fs_t* r) { return write_all(r, f.descriptor, copy->to_slice(), position); },
            [](const xcontext&, const uv_fs_t& r) { return hvalue(make_number(int64_t(r.result))); }, &f};
}

hvalue nothing(const xcontext&, const uv_fs_t&) { return hvalue(JS_UNDEFINED); }

// Naming the file puts the close into its queue, behind the reads and writes asked for before it.
file_work close(script_file& f) {
    return {[&f](uv_fs_t*) { return f.close(); }, nothing, &f};
}
file_work stat(script_file& f) {
    return {[&f](uv_fs_t* r) { return uv_fs_fstat(nullptr, r, f.descriptor, nullptr); }, stat_object, &f};
}

int descriptor(script_file& f) { return f.descriptor; }
hvalue path(const xcontext& c, script_file& f) {
    return f.descriptor < 0 ? hvalue(JS_UNDEFINED) : file_name_text(c, f.path);
}

// The "$" forms run the same functions as the plain ones; only file_work::now differs, which makes
// the call wait and answer directly instead of with a promise.
constinit const auto file_members = members(
    tag("File"), method<read>("read", 2), method<read>("$read", 2, hidden, file_work::now), alias("readSync", "$read"),
    method<write>("write", 2), method<write>("$write", 2, hidden, file_work::now), alias("writeSync", "$write"),
    method<close>("close", 0), method<close>("$close", 0, hidden, file_work::now), alias("closeSync", "$close"),
    method<descriptor>("fileno", 0), method<stat>("stat", 0), getter<path>("path"));

}  // namespace

constinit const file_function_group file_functions{both, others};
constinit const script_class file_class{
    .name = "File", .published_on = nullptr, .holds = holds<script_file>, .members = file_members};

// Three answers: nothing for a value that isn't a File, an empty text for a closed one, and
// otherwise the path.
std::optional<tool::string> path_of_file(JSValueConst value) {
    const auto* file = find_native<script_file>(native_in(value));
    if (!file) return {};
    return file->descriptor < 0 ? tool::string() : file->path;
}

}  // namespace qjs
