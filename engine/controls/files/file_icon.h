// Elements that show the desktop's picture for a file.
#pragma once

#include "view/events/behavior.h"

namespace html::behavior {

// The name stands in the "filename" attribute, or is the element's text. TEXT and ICON may leave it to their parent.
class file_icon : public ctl {
public:
    tool::string name() const override { return "file-icon"; }
    tool::handle<gool::image> get_image(view&, element&) override;
    bool get_value(view&, element&, tool::value&) override;
    bool set_value(view&, element&, const tool::value&) override;

protected:
    // Null when there is none, or when it comes later by `show`.
    virtual tool::handle<gool::image> load(view&, element&, const tool::ustring& path, int size);
    virtual bool comes_later() const { return false; }
    void show(view&, element&, tool::handle<gool::image>);  // null makes the element invalid
    void forget(view&, element&);                           // what was to come is loaded when it is painted again

private:
    tool::ustring path_;  // whose picture it is
    int size_ = 0;
    tool::string theme_;
    tool::handle<gool::image> image_;
};

// That of the type which the name stands for, whether there is such a file or not.
class shell_icon final : public file_icon {
public:
    tool::string name() const override { return "shell-icon"; }

protected:
    tool::handle<gool::image> load(view&, element&, const tool::ustring& path, int size) override;
};

}  // namespace html::behavior
