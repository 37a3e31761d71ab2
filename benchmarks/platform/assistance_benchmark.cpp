// Assistive programs ask for one item of a list after the other: the time for each must not grow with their number.
#include "platform/accessibility/page_objects.h"

#include "dom/document.h"

#include <benchmark/benchmark.h>

namespace {

// Loads a list of 1,000 or 10,000 items and walks it as an assistive program does. Each round
// takes the accessible object of the list again, asks for the children by index and reads the name
// and position of each through the function table of the class.
void ReadAList(benchmark::State& state) {
    const tool::handle<html::view> view = new html::view;
    view->on_size({800, 600});
    std::string page = "<ul>";
    for (int i = 0; i < state.range(0); ++i) page += "<li>An item</li>";
    view->load_markup({reinterpret_cast<const tool::byte*>(page.data()), page.size()}, "");
    const AtkObjectClass* functions = nullptr;
    for (auto _ : state) {
        atk::page_object::content_changed();
        AtkObject* list = atk::page_object::of(*view->root()->select_first(u"ul"));
        // A GObject starts with a pointer to its class, so the table can be reached from the
        // instance itself.
        functions = reinterpret_cast<const AtkObjectClass*>(list->parent.g_type_instance.g_class);
        for (int i = 0; i < state.range(0); ++i) {
            AtkObject* item = functions->ref_child(list, i);
            benchmark::DoNotOptimize(functions->get_name(item));
            benchmark::DoNotOptimize(functions->get_index_in_parent(item));
            // ref_child hands over a reference that the caller owns. Without this call each item
            // would leak.
            atk::functions().g_object_unref(item);
        }
    }
    state.SetItemsProcessed(state.iterations() * state.range(0));
    view->close();
}

BENCHMARK(ReadAList)->Arg(1000)->Arg(10000)->Unit(benchmark::kMillisecond);

}  // namespace
