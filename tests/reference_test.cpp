// docs/reference.md names all members that controls and classes have, all events, and no others.
#include "foundation/scope.h"
#include "platform/engine_options.h"
#include "tests/script/script_page.h"
#include "view/events/behavior.h"

#include <unistd.h>
#include <filesystem>
#include <fstream>
#include <map>
#include <regex>
#include <set>
#include <sstream>

namespace {

using name_set = std::set<std::string>;

// By their headings. Each line of a list begins with the names that it tells of: "- `size`, `move(x, y)`: …".
std::map<std::string, name_set> documented_members() {
    std::map<std::string, name_set> all;
    std::ifstream page(SOURCE_FOLDER "/docs/reference.md");
    // Null means that the list lines read now belong to no section that is wanted. The pointer may
    // be kept while other headings are added, since a std::map doesn't move its values.
    name_set* section = nullptr;
    for (std::string line; std::getline(page, line);) {
        // A heading of the second level ends the section before it, and only "## Events" begins
        // one itself. "### size" doesn't pass this test, as its third character is no space, so
        // the next line alone decides on it.
        if (line.starts_with("## ")) section = line == "## Events" ? &all["Events"] : nullptr;
        if (line.starts_with("### ")) section = &all[line.substr(4)];
        if (!section || !line.starts_with("- ")) continue;
        // The cut also takes the closing backtick of the last name, which the pattern doesn't
        // need: "- `size`, `move(x, y)`: …" becomes "- `size`, `move(x, y)". A line without "`: "
        // is searched as a whole.
        const std::string members = line.substr(0, line.find("`: "));
        static const std::regex member("`([^`(]+)[^`]*");
        for (std::sregex_iterator m(members.begin(), members.end(), member), end; m != end; ++m) {
            const std::string name = (*m)[1];
            // The closing backtick of one name begins a match too. In the example the matches are
            // "size", ", " and "move", and the middle one is dropped here. Parameters are left out
            // because a name ends at its first "(".
            if (!name.starts_with(",")) section->insert(name);
        }
    }
    return all;
}

// A set is sorted, so two equal sets give equal texts, and a failed comparison shows both lists of
// names in full.
std::string text_of(const name_set& names) {
    std::string text;
    for (const std::string& name : names) text += name + " ";
    return text;
}

// The names of the controls come from the text of the source, but their members from living
// objects: each factory that the text names makes a control, which is then asked for its table.
std::map<std::string, name_set> members_of_controls() {
    std::ifstream file(SOURCE_FOLDER "/engine/controls/controls.cpp");
    const std::string source = (std::ostringstream() << file.rdbuf()).str();
    const std::regex factory("factory_of<\\w+>\\(\"([a-z-]+)\"\\)");
    const tool::handle<html::element> e = new html::element(html::tag::div);
    std::map<std::string, name_set> all;
    for (std::sregex_iterator m(source.begin(), source.end(), factory), end; m != end; ++m) {
        const tool::handle<html::ctl> control = html::find_ctl_factory((*m)[1].str().c_str())->create(*e);
        const html::script_members* members = control->members();
        // A control without a table of its own adds no section, so the page needn't have one for
        // it.
        if (!members) continue;
        // The key is the name of the class, not that of the control, so controls that share a
        // class fill one set.
        for (const tool::asset_member& row : members->rows)
            all[std::string(members->class_name)].insert(std::string(row.name));
    }
    return all;
}

// Those of the table, and those that somebody names where he sends them.
name_set known_events() {
    name_set all;
    // The first pattern takes the first string of a table's row, the second one any u"…" of small
    // letters and hyphens. The second would find far too much by itself, which is why lines are
    // chosen before it is used.
    const std::regex row("\\{\"(\\w+)\", \"[\\w-]+\", event_group"), named("u\"([a-z-]+)\"");
    for (const auto& file : std::filesystem::recursive_directory_iterator(SOURCE_FOLDER "/engine")) {
        if (file.path().extension() != ".cpp") continue;
        const bool is_table = file.path().filename() == "event_table.cpp";
        std::ifstream source(file.path());
        for (std::string line; std::getline(source, line);) {
            const auto has = [&line](const char* text) { return line.find(text) != line.npos; };
            // Outside the table a name counts only if it stands on the same line as one of these
            // three marks. A call that is broken before its name would be missed.
            if (!is_table && !has(".custom_name = ") && !has("announce(") && !has("case session_notice::")) continue;
            for (std::sregex_iterator m(line.begin(), line.end(), is_table ? row : named), end; m != end; ++m)
                all.insert((*m)[1]);
        }
    }
    return all;
}

TEST(Reference, NamesAllEvents) {
    // The map is a temporary, so the set must be copied here; a reference to it would dangle after
    // this line.
    name_set documented = documented_members()["Events"];
    documented.erase("change");  // another name of "input"
    EXPECT_EQ(text_of(documented), text_of(known_events()));
}

TEST(Reference, NamesWhatThereIs) {
    // Stands before the page, whose script imports modules as it loads, and so outlives it as
    // well.
    const tool::auto_state allowed(platform::options().script_features, ~0u);
    const std::string file = testing::TempDir() + "fenlow-reference-" + std::to_string(getpid()) + ".db";
    // The script keeps in `others` what no global name leads to. Other headings are followed from
    // globalThis, part by part: "A.b" gives globalThis.A.b. The names of an object and of its
    // `prototype` are joined, without doubles. For Process, the descriptors of the prototype are
    // merged in, because spreading an object copies only its own properties.
    tests::script_page page(R"(<script type="module">
        import * as sys from "@sys";
        import { open } from "@storage";
        import * as env from "@env";
        import * as fenlow from "@fenlow";
        const others = {...sys, "@sys": sys, "@env": env, "@fenlow": fenlow};
        globalThis.useFile = name => {
          const db = open(name);
          others.Storage = Object.getPrototypeOf(db);
          others.Index = Object.getPrototypeOf(db.createIndex("string"));
          db.close();
          others.File = Object.getPrototypeOf(sys.fs.sync.open(name, "r"));
          others.Process = sys.spawn(["true"], {stdin: "pipe", stdout: "pipe", stderr: "pipe"});
          others.Process = {...others.Process, ...Object.getOwnPropertyDescriptors(Object.getPrototypeOf(others.Process))};
        };
        // Without what every function has, classes that have a section of their own, constants of the system, and other
        // names for what `fs.sync` has.
        const isLeftOut = /^(constructor|[A-Z][a-z]\w+|UV_.*|S_IF.*|\$\w{3,}|.+Sync)$/;
        const ofFunctions = Object.getOwnPropertyNames(class {});
        const namesOf = object => Object.getOwnPropertyNames(object).filter(name =>
          !isLeftOut.test(name) && !(typeof object == "function" && ofFunctions.includes(name)));
        globalThis.membersOf = heading => {
          const object = others[heading] ?? heading.split(".").reduce((from, name) => from[name], globalThis);
          const all = [...namesOf(object), ...(object.prototype ? namesOf(object.prototype) : [])];
          return [...new Set(all)].join(" ");
        };
      </script>)");
    // The module has to run first, since it defines both `useFile` and `membersOf`.
    page.settle();
    // The database comes first in there: it creates the file that is then opened for reading to
    // get at the prototype of File.
    page.eval(("useFile('" + file + "')").c_str());
    std::filesystem::remove(file);

    const std::map<std::string, name_set> controls = members_of_controls();
    std::map<std::string, name_set> documented = documented_members();
    documented.erase("Events");
    // If the pattern for factories matched nothing any more, the loop below would check nothing
    // and pass.
    EXPECT_GT(controls.size(), 10u);
    // A control that the page doesn't name gets an empty set here, which then differs from its
    // members and fails.
    for (const auto& [control, members] : controls)
        EXPECT_EQ(text_of(documented[control]), text_of(members)) << control;
    for (const auto& [heading, members] : documented) {
        if (controls.contains(heading)) continue;
        std::istringstream names(page.eval(("membersOf('" + heading + "')").c_str()));
        // Put into a set to have the same order as the documented names, whatever order the script
        // gives them in.
        const name_set known{std::istream_iterator<std::string>(names), {}};
        EXPECT_EQ(text_of(members), text_of(known)) << heading;
    }
}

}  // namespace
