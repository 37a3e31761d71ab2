// One step of a page whose elements are all in transition: the time for each element must not grow with their number.
#include "dom/document.h"
#include "view/view.h"

#include <benchmark/benchmark.h>

namespace {

using namespace html;

// The declarations in moving apply only while the body is hovered, so that setting this state
// starts the transitions of all elements together.
void step(benchmark::State& state, const std::string& moving) {
    std::string page =
        "<html><style>div { height: 10px; opacity: 0.1; transition: opacity 1000s, transform 1000s, width 1000s }"
        "body:hover div { " +
        moving + " }</style><body>";
    for (int64_t i = 0; i < state.range(0); ++i) page += "<div></div>";
    tool::handle<view> v = new view;
    v->set_frame_time(0);
    v->on_size({800, 600});
    v->load_markup({reinterpret_cast<const tool::byte*>(page.data()), page.size()}, "test:page");
    v->update();
    // The update before this gives the elements their styles without hover, from which the
    // transitions start. The one after it sees the hover at time 0, outside the measured loop.
    v->root()->get_body().set_state(v.get(), element_state::hover);
    int64_t time = 0;
    v->update();
    for (auto _ : state) {
        // At 16 ms a step, transitions of 1000 s last for 62,500 steps.
        v->set_frame_time(time += 16);
        v->update();
    }
    // Counts elements, not steps, so that the rates for 50 and 5000 elements can be compared
    // directly.
    state.SetItemsProcessed(state.iterations() * state.range(0));
    v->close();
}

void StepOfLook(benchmark::State& state) { step(state, "opacity: 1; transform: rotate(90deg)"); }
void StepOfSize(benchmark::State& state) { step(state, "width: 10px"); }

BENCHMARK(StepOfLook)->Arg(50)->Arg(500)->Arg(5000);
BENCHMARK(StepOfSize)->Arg(50)->Arg(500)->Arg(5000);

}  // namespace
