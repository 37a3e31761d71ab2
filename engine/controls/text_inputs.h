// Fields for text: one line, a password, several lines. They show what their page gives them.
#pragma once

#include "view/events/behavior.h"

namespace html::behavior {

class edit_ctl : public ctl {
public:
    tool::string name() const override { return "edit"; }
    int control_type() const override { return 2; }

    // The first text in the element is what the field shows.
    bool attached(view&, element&) override;
    bool is_focusable(element&) override { return true; }
    void on_attribute_change(view&, element&, int attribute) override;
    bool intrinsic_width(view&, element&, int&) override;
    bool intrinsic_height(view&, element&, int&) override;

protected:
    virtual tool::ustring shown(const tool::ustring& value) const { return value; }
};

class password_ctl final : public edit_ctl {
public:
    tool::string name() const override { return "password"; }
    int control_type() const override { return 13; }

protected:
    tool::ustring shown(const tool::ustring& value) const override;
};

class textarea_ctl final : public ctl {
public:
    tool::string name() const override { return "textarea"; }
    int control_type() const override { return 11; }
    bool is_focusable(element&) override { return true; }
    bool intrinsic_width(view&, element&, int&) override;
    bool intrinsic_height(view&, element&, int&) override;
};

}  // namespace html::behavior
