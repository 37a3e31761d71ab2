// Elements that show a small picture of what a file holds.
#pragma once

#include "controls/files/file_icon.h"
#include "foundation/stream_connection.h"

namespace html::behavior {

// From those that the desktop keeps, or else out of the file. The element is busy until it comes.
class file_thumbnail final : public file_icon {
public:
    tool::string name() const override { return "file-thumbnail"; }
    void detached(view*, element&) override;

    void take(view&, element&, tool::handle<gool::image>);  // null where the file gives none

protected:
    tool::handle<gool::image> load(view&, element&, const tool::ustring& path, int size) override;
    bool comes_later() const override { return true; }

private:
    tool::handle<tool::async::task> loading_;
};

}  // namespace html::behavior
