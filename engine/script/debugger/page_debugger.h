// Where the scripts of a page stop for a debugger, and what that may ask about afterwards.
#pragma once

#include "script/script_calls.h"

#include <vector>

namespace qjs {

// Objects that a debugger has heard of, by number. It may ask for their content until 200 others have come.
class described_values {
public:
    int number_of(JSValueConst);  // the same for the same object, as long as it is here
    hvalue find(int64_t number) const;

private:
    struct entry {
        int number;
        hvalue value;
    };
    std::vector<entry> entries_;
    int last_ = 0;
};

class page_debugger {
public:
    struct place {
        hatom file;
        int line = 0;
        bool is(JSAtom other_file, int other_line) const { return line == other_line && JSAtom(file) == other_file; }
    };

    // A function that is called at each stop, with the file, the line and the stack; what it answers says where to stop
    // next: nowhere but at breakpoints (0), at the next line (1), behind the end of this function (2), or at its next
    // line (3). The lines of the debugger's own file never stop. Anything but a function ends all of it.
    void set_handler(const xcontext&, hvalue function, const tool::string& own_file);
    void set_breakpoints(std::vector<place> list) { breakpoints_ = std::move(list); }

    described_values values;
    hvalue resource_handler;  // hears of each request that is done

private:
    enum step { none, into, out, over };

    static void line_reached(JSContext*, JSAtom file, int line, int is_forced);
    bool stops_at(JSContext*, JSAtom file, int line) const;
    void stop(const xcontext&, JSAtom file, int line);

    hvalue handler_;
    hatom own_file_;
    std::vector<place> breakpoints_;
    int step_ = none;
    place last_stop_;
    int last_depth_ = 0;
};

}  // namespace qjs
