// A field for a file, which the user chooses.
#pragma once

#include "controls/basic/buttons.h"

namespace html::behavior {

// Its value is a path with the units of a file. Code can only empty it, since pages send what it names.
class file_input_ctl final : public abutton {
public:
    tool::string name() const override { return "file-input"; }
    int control_type() const override { return 24; }

    void on_attribute_change(view&, element&, int) override {}
    bool get_value(view&, element&, tool::value&) override;
    bool set_value(view&, element&, const tool::value&) override;
    bool is_empty(element&, bool& empty) override { return empty = path_.is_empty(), true; }

protected:
    void do_click(view&, element&, int reason) override;

private:
    void choose(view&, element&, const tool::ustring& path);

    tool::ustring path_;
};

}  // namespace html::behavior
