// What scripts pay for a member of a native object: it must not grow with the number of the others.
#include "foundation/native_object.h"
#include "script/host_calls.h"
#include "script/script_runtime.h"
#include "script/script_view.h"

#include <benchmark/benchmark.h>

#include <string>
#include <vector>

namespace {

// Publishes an object with 2 or 200 members to scripts as a variable, and times a script that
// reads the last of them 10,000 times. The object makes its names first, then a row for each name,
// then the table over the rows from which its passport comes. It is put among the runtime's
// variables before the view is made.
class thing final : public tool::resource_x<thing>, public tool::asset_of<thing> {
public:
    explicit thing(int members) {
        for (int i = 0; i < members; ++i) names_.push_back("member" + std::to_string(i));
        // Starts only when names_ is complete, so no string moves any more once a row has been
        // made from it.
        for (const std::string& name : names_) rows_.push_back({.name = name, .number = 1});
        // Pointer and length are taken after the last push_back, since growth could move the rows.
        all_.rows = {rows_.data(), rows_.size()};
    }
    const fom_passport_t* passport() { return tool::passport_of(all_); }

private:
    std::vector<std::string> names_;
    std::vector<tool::asset_member> rows_;
    tool::asset_members all_{"thing", {}};
};

void ReadTheLastOf(benchmark::State& state) {
    const int members = int(state.range(0));
    // Passports last as long as the process.
    thing* const published = new thing(members);
    published->add_ref();
    qjs::runtime::variables.set(u"thing", tool::value::make_asset(published));
    tool::handle<qjs::xview> view = new qjs::xview;
    const std::string_view page = "<body>";
    view->load_markup({reinterpret_cast<const tool::byte*>(page.data()), page.size()}, "");
    constexpr int reads = 10'000;
    // With 200 members the script reads thing.member199.
    const std::string text = "(() => { let all = 0; for (let i = 0; i < " + std::to_string(reads) +
                             "; i++) all += thing.member" + std::to_string(members - 1) + "; return all })()";
    for (auto _ : state) qjs::eval_text(*view->root(), text.c_str(), nullptr);
    state.SetItemsProcessed(state.iterations() * reads);
    view->close();
}

BENCHMARK(ReadTheLastOf)->Arg(2)->Arg(200);

}  // namespace
