#include "platform/exchange/system_clipboard.h"

#include "foundation/dispatch.h"
#include "foundation/encodings.h"
#include "foundation/url.h"
#include "graphics/image_codec.h"
#include "platform/exchange/exchange_data.h"
#include "platform/exchange/html_clipboard.h"
#include "platform/wing/library_state.h"
#include "view/page_rights.h"
#include "view/strangers_work.h"

namespace html::clipboard {

namespace {

using wing::data_kind;

// In the order in which they are offered to pages.
constexpr struct {
    clipboard_format format;
    data_kind kind;
} forms[] = {{clipboard_format::file, data_kind::files},  {clipboard_format::html, data_kind::html},
             {clipboard_format::link, data_kind::link},   {clipboard_format::json, data_kind::json},
             {clipboard_format::image, data_kind::image}, {clipboard_format::text, data_kind::text}};

class foreign_data final : public data {
public:
    explicit foreign_data(tool::handle<wing::exchange_data> source) : source_(std::move(source)) {
        for (const auto& form : forms) {
            if (source_->has(form.kind)) add_placeholder(form.format);
        }
    }

private:
    tool::handle<item> fetch(clipboard_format format) override {
        for (const auto& form : forms) {
            if (form.format == format) return item_from_bytes(format, source_->get(form.kind));
        }
        return nullptr;
    }

    const tool::handle<wing::exchange_data> source_;
};

tool::array<tool::byte> to_bytes(tool::chars text) { return tool::array<tool::byte>(tool::bytes_of(text)); }

tool::array<tool::byte> to_address_lines(const file_item& files) {
    tool::string lines;
    for (const tool::ustring& name : files.names) {
        if (!lines.is_empty()) lines += "\r\n";
        lines += tool::url::path_to_file_url(name);
    }
    return to_bytes(lines);
}

wing::platform_table* desktop() { return wing::init() ? wing::get_platform_table() : nullptr; }

}  // namespace

tool::handle<wing::exchange_data> to_exchange_data(data& d) {
    tool::handle<wing::exchange_data> out = new wing::exchange_data;
    for (const tool::handle<item>& i : d.resolve_items()) {
        if (i->is_placeholder()) continue;
        switch (i->format) {
            case clipboard_format::text: out->set(data_kind::text, tool::array<tool::byte>(i->bytes())); break;
            case clipboard_format::html:
                out->set(data_kind::html, to_bytes(static_cast<const html_item&>(*i).content));
                break;
            case clipboard_format::link: out->set(data_kind::link, tool::array<tool::byte>(i->bytes())); break;
            case clipboard_format::json: out->set(data_kind::json, tool::array<tool::byte>(i->bytes())); break;
            case clipboard_format::file:
                out->set(data_kind::files, to_address_lines(static_cast<const file_item&>(*i)));
                break;
            case clipboard_format::image:
                if (const auto& image = static_cast<const image_item&>(*i).image)
                    out->set(data_kind::image, gool::encode_image(*image, gool::image::file_format::png));
                break;
            default: break;
        }
    }
    return out->kinds().empty() ? nullptr : out;
}

tool::handle<data> from_exchange_data(tool::handle<wing::exchange_data> source) {
    return source ? new foreign_data(std::move(source)) : nullptr;
}

bool put(data& d) {
    wing::platform_table* const platform = was_just_asked() ? desktop() : nullptr;
    if (!platform) return false;
    // Nothing is something, too: who empties the clipboard wants what it held to be gone.
    const tool::handle<wing::exchange_data> out = to_exchange_data(d);
    return platform->put_on_clipboard(out ? out : new wing::exchange_data);
}

bool put_text(tool::wchars text) {
    const tool::handle<data> d = new data;
    d->add_item(new text_item(text));
    return put(*d);
}

// For scripts of strangers it is empty, whoever reads it for them: programs listen in their pages, too.
tool::handle<data> get() {
    const bool is_for_stranger = strangers_work::is_script_waiting(put_off_by::since) || put_off_by::now;
    wing::platform_table* const platform = is_for_stranger ? nullptr : desktop();
    return platform ? from_exchange_data(platform->get_clipboard()) : nullptr;
}

static bool find_text(data* held, tool::ustring& text) {
    const tool::handle<text_item> found = held ? held->find_text() : nullptr;
    if (found) text = found->text;
    return bool(found);
}

bool get_text(tool::ustring& text) { return find_text(get().get(), text); }

// A program without windows isn't connected to the desktop for that.
void mark_text(tool::wchars text) {
    wing::platform_table* const platform = wing::library_state::instance().platform.get();
    if (!platform || text.is_empty() || is_strangers_doing()) return;
    const tool::handle<data> marked = new data;
    marked->add_item(new text_item(text));
    platform->put_marked(to_exchange_data(*marked));
}

bool get_marked_text(tool::ustring& text) {
    wing::platform_table* const platform = desktop();
    return platform && find_text(from_exchange_data(platform->get_marked()).get(), text);
}

bool get_marked_text(const document* page, tool::ustring& text) { return is_trusted(page) && get_marked_text(text); }

void answer_other_programs() {
    const wing::library_state& library = wing::library_state::instance();
    if (library.platform && library.windows.empty()) library.platform->pump();
}

void for_each_format(const std::function<bool(clipboard_format)>& call) {
    const tool::handle<data> held = get();
    for (int i = 0; held && i < held->size() && call(held->format_at(i)); ++i) {
    }
}

bool has_format(clipboard_format wanted) {
    bool found = false;
    for_each_format([&](clipboard_format format) { return !(found = format == wanted); });
    return found;
}

}  // namespace html::clipboard
