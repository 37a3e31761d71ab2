// What our additions to the language do: examples.js prints examples.txt.
#include "script/binding/class_table.h"
#include "script/document_context.h"
#include "script/script_runtime.h"
#include "source_folder.h"

#include <gtest/gtest.h>

#include <fstream>
#include <sstream>

namespace {

using namespace qjs;

// Runs a script with the engine's additions and compares all it prints with a stored text. A small
// quantity class stands in for the engine's units, with operators made from native functions, and
// two hooks of the runtime lead to it and to a short table of entities. Native helpers let the
// script print, look at its callers and the lines reached, and run code that went through
// bytecode. Output and reached lines collect in globals, so the result depends on the order of
// calls.
std::string output;

// A space goes before each text but the first, which is recognized by its address.
void print(rest<tool::string> texts) {
    for (const tool::string& text : texts) output.append(&text == texts.data() ? "" : " ").append(text.view());
    output += '\n';
}

// ---- Quantities, in the place of the engine's classes for lengths, angles and durations

struct quantity {
    double number = 0;
    int unit = 0;
};

// Units below SCRIPT_ANGLE_UNIT index the first table, the rest the second one, counted from
// there: SCRIPT_ANGLE_UNIT + 1 gives deg. The unit must lie within one of the tables.
tool::string text_of(quantity& q) {
    static constexpr const char* lengths[] = {"",   "em", "ex",   "%",    "fr",  "",    "",  "px", "in",
                                              "cm", "mm", "pt",   "pc",   "dip", "",    "",  "",   "",
                                              "vw", "vh", "vmin", "vmax", "rem", "ppx", "ch"};
    static constexpr const char* others[] = {"rad", "deg", "grad", "turn", "", "", "", "", "ms", "s", "m", "h", "d"};
    return tool::format("%g%s", q.number,
                        q.unit < SCRIPT_ANGLE_UNIT ? lengths[q.unit] : others[q.unit - SCRIPT_ANGLE_UNIT]);
}

// Does the work of all operators. At least one operand has to be a quantity; the other may be a
// plain value that converts to a number. The result takes the unit of the left quantity, or of the
// right one if the left is plain, and nothing is converted between units: 1in + 1cm gives 2in.
template <class Calculate>
std::optional<quantity> calculate(JSContext* c, JSValueConst a, JSValueConst b, Calculate calculate) {
    const auto* left = find_native<quantity>(native_in(a));
    const auto* right = find_native<quantity>(native_in(b));
    if ((!left && JS_IsObject(a)) || (!right && JS_IsObject(b))) return {};  // another object: the ordinary way
    const double x = left ? left->number : to_double(c, a);
    // An undefined second operand counts as 0, which suits the unary operations, as their
    // functions ignore it.
    const double y = right ? right->number : JS_IsUndefined(b) ? 0 : to_double(c, b);
    return quantity{calculate(x, y), (left ? left : right)->unit};
}
using operand = JSValueConst;
std::optional<quantity> add(JSContext* c, operand a, operand b) {
    return calculate(c, a, b, [](double x, double y) { return x + y; });
}
std::optional<quantity> multiply(JSContext* c, operand a, operand b) {
    return calculate(c, a, b, [](double x, double y) { return x * y; });
}
std::optional<quantity> divide(JSContext* c, operand a, operand b) {
    return calculate(c, a, b, [](double x, double y) { return x / y; });
}
std::optional<quantity> same(JSContext* c, operand a, operand b) {
    return calculate(c, a, b, [](double x, double) { return x; });
}
std::optional<quantity> negative(JSContext* c, operand a, operand b) {
    return calculate(c, a, b, [](double x, double) { return -x; });
}
std::optional<quantity> next(JSContext* c, operand a, operand b) {
    return calculate(c, a, b, [](double x, double) { return x + 1; });
}
std::optional<quantity> previous(JSContext* c, operand a, operand b) {
    return calculate(c, a, b, [](double x, double) { return x - 1; });
}
// Sends the test through calculate as 1 or 0, so comparisons treat operands just as arithmetic
// does. An empty result is passed on and must not be mistaken for false.
std::optional<bool> compare(JSContext* c, operand a, operand b, bool (*test)(double, double)) {
    const auto difference = calculate(c, a, b, [&](double x, double y) { return double(test(x, y)); });
    return difference ? std::optional<bool>(difference->number != 0) : std::nullopt;
}
std::optional<bool> less(JSContext* c, operand a, operand b) {
    return compare(c, a, b, [](double x, double y) { return x < y; });
}
std::optional<bool> equal(JSContext* c, operand a, operand b) {
    return compare(c, a, b, [](double x, double y) { return x == y; });
}

// Names with an x are the unary forms, so that -x is not taken for a subtraction.
constinit const auto quantity_members =
    members(tag("Quantity"), method<text_of>("toString", 0), operation<add>("+"), operation<multiply>("*"),
            operation<divide>("/"), operation<less>("<"), operation<equal>("=="), operation<same>("+x"),
            operation<negative>("-x"), operation<next>("++"), operation<previous>("--"));
constinit const script_class quantity_class{
    .name = "Quantity", .holds = &native_type_of<quantity>, .members = quantity_members};

JSValue make_quantity(JSContext* c, double number, int unit) {
    return guarded(c, [&] { return wrap(c, quantity{number, unit}); });
}

// ---- Markup and translation

const uint16_t* find_entity(JSContext*, const char* name) {
    static constexpr uint16_t texts[][2] = {{'&', 0}, {'<', 0}, {0xA0, 0}};
    constexpr std::string_view names[] = {"amp", "lt", "nbsp"};
    const auto* found = std::find(std::begin(names), std::end(names), name);
    return found == std::end(names) ? nullptr : texts[found - names];
}

// ---- For debuggers

std::string lines;
int stops;
// Adds up forced, so only calls with a nonzero value count as stops, while each call adds its
// line.
void line_reached(JSContext*, JSAtom, int line, int forced) {
    stops += forced;
    lines += " " + std::to_string(line);
}
tool::string reached_lines() { return tool::format("%s, stops: %d", lines, stops); }

// Frame 0 is the innermost, this helper itself, so 1 asks for the script function that called it.
JSValue variables(JSContext* c) { return script_frame_variables(c, 1); }
JSValue closure(JSContext* c) { return script_frame_closure(c, 1); }
// Walks outward from the innermost frame until there is none left or the outermost one has been
// added. The name of each frame is handed to an hvalue, which releases it after use.
std::string call_stack(JSContext* c) {
    std::string stack;
    ScriptFrame frame;
    for (int n = 0; script_frame_location(c, n, &frame); ++n) {
        const hvalue name(frame.name);
        stack += to_string(c, name.get()).view();
        stack += frame.is_native ? " (native) " : " " + std::to_string(frame.line) + " ";
        if (frame.is_outermost) break;
    }
    return stack;
}
tool::string call_site(JSContext* c) {
    int position = 0;
    const void* code = script_call_site(c, &position);
    return tool::format("%x:%d", intptr_t(code), position);
}

// By way of stored bytecode.
JSValue compile_and_run(JSContext* c, tool::string text) {
    // Only compiles, so nothing of the text runs before it has been written out and read back.
    const hvalue code(JS_Eval(c, text.c_str(), size_t(text.length()), "stored", JS_EVAL_FLAG_COMPILE_ONLY));
    size_t size = 0;
    uint8_t* bytes = JS_WriteObject(c, &size, code.get(), JS_WRITE_OBJ_BYTECODE);
    JSValue read = JS_ReadObject(c, bytes, size, JS_READ_OBJ_BYTECODE);
    // The engine allocated the bytes, so they go back through its own function, once the reading
    // is done.
    js_free(c, bytes);
    // JS_EvalFunction takes over the value it is given, which is why read is not held by an hvalue
    // as code is.
    return JS_EvalFunction(c, read);
}

constinit const auto helpers =
    functions(method<print>("print", 0), method<reached_lines>("reachedLines", 0), method<variables>("variables", 0),
              method<closure>("closure", 0), method<call_stack>("callStack", 0), method<call_site>("callSite", 0),
              method<compile_and_run>("compileAndRun", 1));

std::string content_of(const char* name) {
    std::ifstream file(std::string(SOURCE_FOLDER "/tests/script/engine/") + name);
    return (std::ostringstream() << file.rdbuf()).str();
}

TEST(ScriptEngine, AddsToTheLanguage) {
    output.clear();
    const tool::handle<context> c = context::make_bootstrap();
    ScriptRuntime& hooks = runtime::current();
    // The hooks belong to the runtime and outlive this context, so the old ones are kept and put
    // back at the end.
    const auto before =
        std::pair(std::exchange(hooks.make_quantity, make_quantity), std::exchange(hooks.find_entity, find_entity));
    // The class must be known to the context before a script makes the first quantity.
    declare(*c, quantity_class);
    const hvalue global(JS_GetGlobalObject(*c));
    install(*c, global.get(), helpers);
    c->line_reached = line_reached;

    EXPECT_TRUE(reported(*c, [&] { c->eval(content_of("examples.js"), "file:///examples.js"); }));
    // Switched on only after examples.js has run, and before the next script is compiled.
    c->keeps_lines = true;
    EXPECT_TRUE(reported(*c, [&] {
        c->eval("{ let n = 0;\nwhile (n < 2)\n  n++; }\ndebugger;\nprint('lines', reachedLines());", "marked", 0, 10);
    }));
    // Compares the output of both scripts in one go, so a missing line or a changed order shows up
    // as well.
    EXPECT_EQ(output, content_of("examples.txt"));

    // Reached even when a check above fails, as EXPECT doesn't leave the test.
    std::tie(hooks.make_quantity, hooks.find_entity) = before;
}

}  // namespace
