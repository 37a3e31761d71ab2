// What is copied, pasted, dragged and dropped: the same thing in several formats, at most one item for each.
#pragma once

#include "foundation/value.h"
#include "graphics/image.h"

namespace html::clipboard {

// A bit each, so that a set of them is a number.
enum class clipboard_format { text = 1, html = 2, link = 4, json = 8, file = 16, image = 32, xml = 64 };
const char* format_name(clipboard_format);  // as scripts call it: "text", "html"…

// Items never change once they are made.
class item : public tool::resource {
public:
    explicit item(clipboard_format format) : format(format) {}
    virtual tool::bytes bytes() const { return {}; }
    virtual tool::value value() const = 0;
    virtual bool is_placeholder() const { return false; }

    const clipboard_format format;
};

class text_item final : public item {
public:
    explicit text_item(tool::ustring text);
    tool::bytes bytes() const override { return utf8_; }
    tool::value value() const override { return text; }

    const tool::ustring text;

private:
    tool::array<tool::byte> utf8_;
};

class link_item final : public item {
public:
    link_item(tool::ustring caption, tool::ustring url);
    tool::bytes bytes() const override { return utf8_; }  // the address, a zero byte, the caption
    tool::value value() const override;

    const tool::ustring caption, url;

private:
    tool::array<tool::byte> utf8_;
};

class json_item final : public item {
public:
    explicit json_item(tool::bytes json) : item(clipboard_format::json), json_(json) {}
    tool::bytes bytes() const override { return json_; }
    tool::value value() const override;

private:
    const tool::array<tool::byte> json_;
};

class file_item final : public item {
public:
    explicit file_item(tool::array<tool::ustring> names);
    tool::bytes bytes() const override { return utf8_; }  // with a zero byte between them
    tool::value value() const override;
    bool has_files() const;  // of this machine

    const tool::array<tool::ustring> names;

private:
    tool::array<tool::byte> utf8_;
};

class image_item final : public item {
public:
    explicit image_item(tool::handle<gool::image> image) : item(clipboard_format::image), image(std::move(image)) {}
    tool::value value() const override { return tool::value::make_resource(image.get()); }

    const tool::handle<gool::image> image;
};

// The item that other programs' bytes make: UTF-8 text, HTML with its header, a link's address and caption, JSON,
// addresses of files in lines, or an image file. Null when they make none.
tool::handle<item> item_from_bytes(clipboard_format, tool::bytes);

// On one thread at a time. What comes from outside is there as placeholders first, and is fetched when somebody wants
// it; what the source doesn't give any more stays one.
class data : public tool::resource {
public:
    void add_item(tool::handle<item>);  // in the place of one of the same format
    void add_placeholder(clipboard_format, tool::value shown_as = {});

    int size() const { return items_.size(); }
    clipboard_format format_at(int index) const { return items_[index]->format; }
    tool::handle<item> resolve_item(int index);              // null when it can't be fetched
    tool::handle<item> resolve_item(clipboard_format);       // also when there is none
    const tool::array<tool::handle<item>>& resolve_items();  // all of them
    tool::handle<text_item> find_text();

protected:
    virtual tool::handle<item> fetch(clipboard_format) { return nullptr; }

private:
    tool::array<tool::handle<item>> items_;
};

}  // namespace html::clipboard
