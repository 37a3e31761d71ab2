// What an event costs by the depth of its target, and a move of the mouse that changes nothing beside its hit test.
#include "dom/document.h"
#include "view/events/behavior.h"
#include "view/view.h"

#include <benchmark/benchmark.h>

namespace {

using namespace html;

// Every instance is given to one element of the chain by attach_behavior, so one dispatched event
// meets a listener at every level.
class listener final : public tool::resource_x<listener, ctl> {
public:
    tool::string name() const override { return "listener"; }
    // The false leaves the event unhandled, so that it goes on to the next level instead of ending
    // here.
    bool handle_mouse(view&, element&, event_mouse& e) override { return benchmark::DoNotOptimize(e.local), false; }
};

// Elements in each other, each a little smaller than the one around it.
class nested_page {
public:
    explicit nested_page(int64_t depth) {
        shown->on_size({800, 600});
        std::string markup = "<html><body>";
        for (int64_t i = 0; i < depth; ++i) markup += "<div style='padding: 1px'>";
        markup += "<p style='height: 200px'>";
        shown->load_markup({reinterpret_cast<const tool::byte*>(markup.data()), markup.size()}, "");
        shown->update();
        // Going to the last child until there is none ends at the innermost element, the
        // paragraph.
        target = shown->root();
        while (element* below = target->last_element()) target = below;
        // The mouse is already at this point before timing starts, so later moves to it change
        // nothing.
        shown->on_mouse(mouse_code::move, 0, 0, at);
    }
    ~nested_page() { shown->close(); }

    tool::handle<view> shown = new view;
    // Borrowed from the document of the view; it must not be used after the view is closed.
    element* target;
    // With 40 levels, the paddings push the paragraph 40 pixels in, which leaves 50 above y = 90
    // for margins.
    const gool::point at{100, 90};
};

void DispatchToEveryLevel(benchmark::State& state) {
    nested_page page(state.range(0));
    for (element* e = page.target; e; e = e->parent()) e->attach_behavior(*page.shown, new listener);
    for (auto _ : state) {
        event_mouse move(page.target, mouse_code::move, page.at, 0, 0);
        page.shown->dispatch_event(move);
    }
}

void HitTest(benchmark::State& state) {
    nested_page page(state.range(0));
    for (auto _ : state) benchmark::DoNotOptimize(page.shown->hit_test(page.at, 1));
}

void MoveMouse(benchmark::State& state) {
    nested_page page(state.range(0));
    for (auto _ : state) page.shown->on_mouse(mouse_code::move, 0, 0, page.at);
}

BENCHMARK(DispatchToEveryLevel)->Arg(20)->Arg(40)->Arg(80);
BENCHMARK(HitTest)->Arg(20)->Arg(40);
BENCHMARK(MoveMouse)->Arg(20)->Arg(40);

}  // namespace
