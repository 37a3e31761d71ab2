// A field whose text nobody is to read.
#pragma once

#include "controls/text_input/text_input.h"

namespace html::behavior {

// The page holds a disk for each character; the text itself stays here, and is wiped when it goes.
class password_ctl final : public edit_ctl {
public:
    password_ctl();
    tool::string name() const override { return "password"; }
    int control_type() const override { return 13; }

    bool attached(view&, element&) override;
    void detached(view*, element&) override;
    bool get_value(view&, element&, tool::value&) override;

protected:
    tool::wchars text() const override { return secret_; }
    void replace_text(view&, int from, int to, tool::wchars with) override;
    int to_shown(int position) const override;
    int from_shown(int position) const override;
    bool is_spell_checked() const override { return false; }
    bool is_secret() const override { return true; }

private:
    void show_mask();

    tool::ustring secret_;
};

}  // namespace html::behavior
