// The file dialog of desktops that offer none: an ordinary modal window.
#include "foundation/encodings.h"
#include "foundation/file_names.h"
#include "foundation/locale_format.h"
#include "foundation/text_convert.h"
#include "platform/desktop/engine_window.h"
#include "platform/services/file_dialogs.h"
#include "view/window_params.h"

#include <algorithm>
#include <filesystem>

namespace xwing {

namespace {

namespace fs = std::filesystem;

// MULTIPLE and TYPES are places that page_for fills in. The chooser finds its elements by the ids,
// so these must stay in step with its selectors.
constexpr std::string_view page = R"(
<style>
  body { margin: 12px; flow: vertical; border-spacing: 8px; height: *; }
  #files { width: *; height: *; }
  .row { flow: horizontal; border-spacing: 8px; width: *; height: max-content; }
  #name { width: *; }
  #notice { width: *; color: #C00000; }
  html:theme(dark) #notice { color: #FF9A90; }
</style>
<body>
  <div id=folder></div>
  <select id=files size=12 MULTIPLE></select>
  <div class=row><input id=name autofocus>TYPES</div>
  <div class=row><div id=notice></div><button id=choose role=default-button></button>
    <button id=cancel role=cancel-button>Cancel</button></div>)";

tool::ustring wide(const fs::path& p) { return tool::text_of_file_name(p.string()); }
fs::path narrow(const tool::ustring& text) { return tool::file_name_of_text(text).c_str(); }

// The value is the bare name that take_selection joins to the folder, while the text is what
// people see: "pics" and "pics/" for a folder. Both are escaped, as file names may hold quotes and
// angle brackets.
std::u16string option(const tool::ustring& text, const std::string& value) {
    return u"<option value=\"" + std::u16string(tool::xml_escape(wide(value)).view()) + u"\">" +
           std::u16string(tool::xml_escape(text).view()) + u"</option>";
}

// As people look for them: "Ärzte" before "berlin".
void sort_by_name(std::vector<std::string>& files) {
    const tool::locale own{tool::ustring()};
    std::vector<std::pair<tool::ustring, std::string>> named;
    // wide(f) is finished before the pair takes over the string, because std::move alone moves
    // nothing. Each name is thus converted once and not at every comparison.
    for (std::string& f : files) named.emplace_back(wide(f), std::move(f));
    std::ranges::sort(named, [&](const auto& a, const auto& b) {
        return own.compare(tool::locale::sensitivity::exact, a.first, b.first) < 0;
    });
    std::ranges::transform(named, files.begin(), [](auto& n) { return std::move(n.second); });
}

tool::string page_for(const file_dialog& d) {
    std::u16string types;
    const auto all = d.file_types();
    for (int i = 0; i < all.size(); ++i)
        types += option(tool::utf8::to_wide_string(all[i].description), std::to_string(i));
    if (!types.empty()) types = u"<select id=type>" + types + u"</select>";
    std::string markup(page);
    markup.replace(markup.find("MULTIPLE"), 8, d.takes_several() ? "multiple" : "");
    markup.replace(markup.find("TYPES"), 5, tool::utf8::from_wchars(types).view());
    return markup;
}

// Runs the dialog inside its window. Clicks and changes arrive through the two handlers;
// take_selection copies the list's selection to selected_ and to the name field, enter moves to
// another folder, and choose checks the result, fills chosen and closes the window. A window
// closed in any other way leaves chosen empty.
class chooser final : public tool::resource_x<chooser, html::ctl> {
public:
    // The page must be loaded already, since the constructor looks up its elements and fills them.
    chooser(html::view& v, const file_dialog& d) : view_(v), dialog_(d), types_(d.file_types()) {
        std::error_code none;
        folder_ = d.folder().is_empty() ? fs::current_path(none) : narrow(d.folder());
        // Covers a given folder that isn't there as well as a current folder that can't be told.
        if (!fs::is_directory(folder_, none)) folder_ = "/";
        propose(d.name());
        find(u"#choose").set_text(d.wanted == file_dialog::purpose::save ? u"Save" : u"Open", &view_);
        show_folder();
    }
    tool::string name() const override { return "file-chooser"; }

    bool handle_behavior_event(html::view&, html::element&, html::event_behavior& e) override {
        if (e.is_sinking() || !e.target) return false;
        const tool::ustring& id = e.target->get_attribute(html::attr::id);
        if (e.code() == html::behavior_code::click && id == u"choose") return choose(), true;
        if (e.code() == html::behavior_code::click && id == u"cancel") return close(), true;
        if (e.code() != html::behavior_code::change) return false;
        // Another type means another filter, so the list is read anew.
        if (id == u"type") return show_folder(), true;
        // Not reported as handled, so that the change goes on to others.
        if (e.target->closest(u"#files")) take_selection();
        return false;
    }
    bool handle_mouse(html::view&, html::element&, html::event_mouse& e) override {
        const bool is_on_file = e.target && e.target->closest(u"#files");
        if (e.is_sinking() || e.code() != html::mouse_code::double_click || !is_on_file) return false;
        // Brings selected_ up to date before it is looked at.
        take_selection();
        if (selected_.empty()) return false;  // beside them
        std::error_code none;
        // In a dialog for folders too, a double click opens the folder; choosing it takes the
        // button.
        if (selected_.size() == 1 && fs::is_directory(selected_[0], none))
            enter(selected_[0]);
        else
            choose();
        return true;
    }

    // Read by show_own_file_dialog after the window has closed.
    tool::array<tool::ustring> chosen;

private:
    // The result isn't checked, so the selector must match. "#type" exists only when there are
    // file types.
    html::element& find(const char16_t* selector) const { return *view_.root()->select_first(selector); }
    void show_files(const std::u16string& markup) {
        const tool::string bytes = tool::utf8::from_wchars(markup);
        view_.set_element_html(find(u"#files"), tool::bytes_of(bytes), {}, {}, "utf-8");
    }
    // What is typed takes the place of the name, and leaves it what it is.
    void propose(const tool::ustring& name) {
        html::element& field = find(u"#name");
        field.set_value(&view_, name);
        const size_t dot = name.view().rfind(u'.');
        // For "report.txt" the first 6 characters are selected. A dot at the very beginning, as in
        // ".profile", or none at all selects the whole name.
        const int end = dot && dot != name.view().npos ? int(dot) : name.length();
        any_behavior(field.behaviors(), [&](html::ctl& c) { return c.set_selection_range(view_, field, 0, end); });
    }
    void close() { window_host::of(view_)->request_close(); }
    void say(const tool::ustring& text) { find(u"#notice").set_text(text, &view_); }

    bool is_wanted(const std::string& file) const {
        // Has to come first: without types the page has no "#type" to ask.
        if (types_.is_empty()) return true;
        tool::value type;
        find(u"#type").get_value(&view_, type);
        // Text that is no number gives 0, and the clamp keeps the index within types_.
        const int index = std::clamp(std::atoi(type.to_string_utf8().c_str()), 0, types_.size() - 1);
        const tool::ustring name = wide(file).to_lower();
        return std::ranges::any_of(types_[index].patterns, [&](const tool::string& pattern) {
            // Both sides are in lower case, so "*.jpg" finds "IMG.JPG" too.
            return name.to_slice().like(tool::utf8::to_wide_string(tool::chars(pattern)).to_lower().c_str());
        });
    }

    // Folders first.
    void show_folder() {
        std::vector<std::string> folders, files;
        std::error_code none;
        // With the error code, a folder that can't be read gives an empty list instead of an
        // exception.
        for (const fs::directory_entry& e : fs::directory_iterator(folder_, none)) {
            const std::string name = e.path().filename();
            if (name.starts_with(".")) continue;
            if (e.is_directory(none))
                folders.push_back(name);
            else if (!dialog_.is_for_folders() && is_wanted(name))
                files.push_back(name);
        }
        sort_by_name(folders);
        sort_by_name(files);
        // The root has no relative part and so gets no way up.
        std::u16string markup = folder_.has_relative_path() ? option(u"..", "..") : u"";
        for (const std::string& f : folders) markup += option(wide(f + "/"), f);
        for (const std::string& f : files) markup += option(wide(f), f);
        show_files(markup);
        find(u"#folder").set_text(wide(folder_), &view_);
        // The old paths belong to the list that has just been replaced.
        selected_.clear();
        say({});
    }
    void enter(const fs::path& folder) {
        folder_ = folder.lexically_normal();
        // Going up from "/data/pics" gives "/data/pics/..", which is normalized to "/data/";
        // parent_path takes off the slash. The root stays "/".
        if (!folder_.has_filename() && folder_.has_relative_path()) folder_ = folder_.parent_path();
        // When saving, the name that was typed comes back after a folder's name had taken its
        // place in the field.
        propose(dialog_.wanted == file_dialog::purpose::save ? typed_ : tool::ustring());
        show_folder();
    }

    void take_selection() {
        tool::value names, name;
        find(u"#name").get_value(&view_, name);
        // Must happen before the field is overwritten below. Text that equals shown_ came from the
        // list and isn't kept: with "a.txt" typed, selecting "pics" and then "old" leaves typed_
        // at "a.txt".
        if (const tool::ustring text = name.to_string(); text != shown_) typed_ = text;
        find(u"#files").get_value(&view_, names);
        selected_.clear();
        names.each_item([&](const tool::value& one) { selected_.push_back(folder_ / narrow(one.to_string())); });
        shown_ = {};
        for (const fs::path& p : selected_) shown_ += (shown_.is_empty() ? u"" : u"; ") + wide(p.filename());
        find(u"#name").set_value(&view_, shown_);
    }

    // What is typed counts, unless it is what the list has written there.
    void choose() {
        tool::value typed;
        find(u"#name").get_value(&view_, typed);
        std::vector<fs::path> wanted = selected_;
        // An empty field stands for the folder itself. A typed absolute path replaces folder_, as
        // the / of std::filesystem does. Either way wanted has at least one entry, which wanted[0]
        // below relies on.
        if (const tool::ustring text = typed.to_string(); selected_.empty() || text != shown_)
            wanted = {text.is_empty() ? folder_ : folder_ / narrow(text)};
        std::error_code none;
        // When files are asked for, a folder is entered and not chosen; an empty field therefore
        // does nothing.
        if (!dialog_.is_for_folders() && wanted.size() == 1 && fs::is_directory(wanted[0], none)) {
            if (wanted[0] != folder_) enter(wanted[0]);
            return;
        }
        if (dialog_.wanted == file_dialog::purpose::save) {
            fs::path& file = wanted[0];
            // Added before the check for an existing file, so that the question is about the name
            // that will really be used.
            if (!file.has_extension() && !dialog_.extension.is_empty())
                file += "." + narrow(dialog_.extension).string();
            // The first try stores the path and asks; a second try with the same path finds it in
            // asked_for_ and goes on. Another existing file is asked about anew.
            if (fs::exists(file, none) && std::exchange(asked_for_, file) != file)
                return say(wide(file.filename().string() + " is there already. Save once more to replace it."));
        } else {
            // One missing file stops them all, before anything is put into chosen.
            for (const fs::path& p : wanted) {
                if (!fs::exists(p, none)) return say(wide("There is no " + p.filename().string()));
            }
        }
        for (const fs::path& p : wanted) chosen.push(wide(p.lexically_normal()));
        close();
    }

    html::view& view_;
    const file_dialog dialog_;  // its own: the window may outlive the question
    const tool::array<file_dialog::file_type> types_;
    // folder_ is the one on display, asked_for_ the existing file that the user was last warned
    // about.
    fs::path folder_, asked_for_;
    std::vector<fs::path> selected_;
    tool::ustring shown_, typed_;  // of the name: what the list has written there, and what it was before
};

}  // namespace

tool::array<tool::ustring> show_own_file_dialog(window_host& owner, const file_dialog& d) {
    const tool::string markup = page_for(d);
    html::window_params params{.kind = html::window_kind::dialog, .parent = &owner.view(), .url = "file:///"};
    params.markup = tool::bytes_of(markup);
    const char16_t* usual = d.wanted == file_dialog::purpose::save ? u"Save the file" : u"Choose";
    params.caption = d.caption.is_empty() ? tool::ustring(usual) : d.caption;
    params.width = 560, params.height = 420, params.is_client_area = true;
    const tool::handle<view<html::view>> v = new view<html::view>;
    // A window that doesn't open looks to the caller like a cancelled dialog.
    if (!v->host().open(params)) return {};
    v->host().look_like(owner.view().root());
    // Created after open, which loads the page, and before run_modal, which returns when the
    // dialog is over. The handle keeps the chooser, and with it chosen, alive past the window.
    const tool::handle<chooser> c = new chooser(*v, d);
    v->attach_window_behavior(c);
    v->host().run_modal();
    return c->chosen;
}

}  // namespace xwing
