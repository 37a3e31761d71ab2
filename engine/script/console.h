// The console of scripts.
#pragma once

#include "foundation/weak_handle.h"
#include "script/script_calls.h"

namespace qjs {

// Makes the object `console` of a new context.
void declare_console(JSContext*);

// A script function that hears of all messages of its page first: (subsystem, severity, text). What it answers true to
// goes no further.
class console_listener final : public html::debug_output {
public:
    explicit console_listener(context& page) : page_(page) {}
    ~console_listener() override { set({}); }
    // None: the messages go their ordinary way. Answers the one before.
    hvalue set(hvalue function);
    void message(html::debug_subsystem, html::debug_severity, const tool::ustring& text) override;

private:
    context& page_;
    hvalue function_;
    tool::weak_handle<html::view> listened_to_;
};

}  // namespace qjs
