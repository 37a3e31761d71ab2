/*
 * Runs a script file as a program without a page, and gives scripts the `application` object.
 * run_program loads the file in a bootstrap context; the script calls run from there, and the code
 * its loop ends with stays in last_exit_code until run_program answers it. That variable belongs
 * to the thread, so loading and looping have to happen on the same one.
 */
#include "script/program.h"

#include "graphics/skia/window_context.h"
#include "platform/desktop/desktop_application.h"
#include "script/binding/class_table.h"
#include "script/document_context.h"
#include "script/module_loading.h"
#include "script/script_files.h"
#include "script/script_runtime.h"

namespace qjs {

namespace {

thread_local int last_exit_code;

bool start(tool::string back_end) { return xskia::set_default_backend(back_end.view()); }

int run_loop(JSContext* c) {
    xcontext(c).request_pending_jobs();  // of the script that waits here
    const runtime::program_loop waits;
    return last_exit_code = xwing::application::instance().run([c] { return expects_anything(c); });
}

bool quit_loop(int code) {
    xwing::application::instance().quit(code);
    return true;
}

constinit const auto application_members =
    functions(method<start>("start", 1), method<run_loop>("run", 0), method<quit_loop>("quit", 1));

}  // namespace

void declare_application(JSContext* c) {
    const hvalue global(JS_GetGlobalObject(c));
    hvalue application(JS_NewObject(c));
    install(c, application.get(), application_members);
    JS_SetPropertyStr(c, global.get(), "application", application.release());
}

int run_program(const tool::string& address) {
    const runtime_use keep;
    const tool::handle<context> program = context::make_bootstrap();
    last_exit_code = 0;
    // Set only after load_script has returned. If that throws, the answer is -1, whatever a loop
    // has left in last_exit_code.
    bool is_there = false;
    reported(*program, [&] {
        load_script(*program, address);
        is_there = true;
    });
    program->close();
    return is_there ? last_exit_code : -1;
}

}  // namespace qjs
