// Elements that show a small picture of what a file holds.
#pragma once

#include "controls/files/file_icon.h"
#include "foundation/stream_connection.h"

namespace html::behavior {

// From those that the desktop keeps, or else out of the file. The element is busy until it comes. One that is scrolled
// away before its turn comes gives it up.
class file_thumbnail final : public file_icon {
public:
    tool::string name() const override { return "file-thumbnail"; }
    void detached(view*, element&) override;
    bool on_timer(view&, element&, int id) override;

protected:
    tool::handle<gool::image> load(view&, element&, const tool::ustring& path, int size) override;
    bool comes_later() const override { return true; }

private:
    class loading;
    void take(view&, element&, const loading&);

    tool::handle<tool::async::task> loading_;  // the last one
};

}  // namespace html::behavior
