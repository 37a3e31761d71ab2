// Scripts that change things under the hands of the engine, or ask for what can't be. None of them reaches its memory.
#include "tests/script/script_page.h"

namespace {

TEST(ScriptEngine, HoldsAgainstHostileScripts) {
    tests::script_page page;
    page.eval("globalThis.collect = () => { for (let i = 0; i < 50000; ++i) { const o = {}; o.o = o; } }");
    page.expect({
        // What has been read is changed by what is called next.
        {"let text = 'a', piece = {toString() { text = 0x41414141; return 'b'; }}; text += piece", "ab"},
        {"let text = 'a'.repeat(2000), piece = {toString() { text = null; return 'b'; }}; (text += piece).length",
         "2001"},
        {"const list = {length: 9000, get 8000() { collect(); return 1; }};"
         "[Array.prototype.toReversed.call(list), Array.prototype.toSorted.call(list)].map(a => a.length).join()",
         "9000,9000"},
        {"const all = new Map([[0, 0], [1, 1], [2, 2]]);"
         "(() => { const walk = all.keys(); walk.next(); walk.next(); all.delete(1); all.set(0, walk); })();"
         "all.clear(); all.size",
         "0"},
        {"const bytes = Uint8Array.of(1, 2, 3, 4);"
         "bytes.constructor = {[Symbol.species]: function () { return new Uint8Array(bytes.buffer, 1); }};"
         "bytes.slice(0, 3).join()",
         "1,2,3"},
        // Code that nobody reaches jumps to a place that was left out.
        {"String(() => { for (;;) { x: break x; x: break x; x: break x; return; while (1) {} } }).length > 9", "true"},
        {"~new (Operators({'~': () => 7}))", "7"},
        // An element that only its heir holds is asked for a name, and asks a script.
        {"const heir = Object.create(document.createElement('p'));"
         "const above = Object.getPrototypeOf(Node.prototype);"
         "Object.setPrototypeOf(Node.prototype, new Proxy({}, {has: () => !Object.setPrototypeOf(heir, null)}));"
         "const found = heir.nothing; heir.nothing = 1; Object.setPrototypeOf(Node.prototype, above);"
         "[found, heir.nothing, 'nothing' in heir].join()",
         ",1,true"},
        // Others still know what is garbage.
        {"const first = new WeakMap, second = new WeakMap;"
         "for (let i = 0; i < 999; ++i) { const key = {}, value = {}; key.key = key; first.set(key, value); "
         "second.set(value, i); }"
         "collect(); for (let i = 0; i < 999; ++i) second.set({}, i); 'fine'",
         "fine"},
        // Numbers and records
        {"const bytes = new Uint8Array(8).fill(1);"
         "Array.from({length: 256}, (_, x) => bytes.lastIndexOf(x, -1e-20)).filter(at => at > 7).length",
         "0"},
        {"new BJSON().unpack(new Uint8Array([0, 0, 0, 21, 2, 0, 10, 20, 16, ...new Array(16).fill(0)]), n => { text = "
         "n.toString(16); }); text",
         "0"},
        {"new BJSON().unpack(Uint8Array.of(0, 0, 0, 8, 2, 131, 128, 142, 159, 9, 3, 2, 2, 5, 2).buffer, () => {})",
         "SyntaxError: read after the end of the buffer"},
        {"new Map(Array.from({length: 99}, (_, i) => [i, i])).get(1.5 + 1.5)", "3"},
        // Jumps in circles, and patterns that don't get on
        {"(() => { for (;;) { if (1) return 5; l: break l; l: break l; l: break l; } })()", "5"},
        {"/()*?a/.exec(',')", "null"},
        // Names
        {"(() => +{[Symbol.toPrimitive]: 5})()", "TypeError: not a function"},
        {"(function ({} = eval('({})')) { return 5; })()", "5"},
        // What is no letter of any script, in markup that is looked at ahead
        {"new Function('return (<p>{1\\0}</p>)')", "SyntaxError: expected '}'"},
        // While a module is compiled, another one fails.
        {"JSX_translateText = t => { try { evalModule('export let = 1'); } catch { return t + '!'; } };"
         "evalModule('export const a = <p @>Hello</p>').a[2][0]",
         "Hello!"},
    });
    // A getter ends the generator that waits.
    page.eval(R"(
        let walk, go, hits = 0, is_inside = false;
        const later = new Promise(done => { go = done; });
        async function* steps() { try { yield 1; await later; } finally { await later; } }
        Object.defineProperty(Object.prototype, "then", {configurable: true, get() {
            if (is_inside || !walk || hits > 1) return;
            is_inside = true;
            hits++ ? (walk.next(), walk.return()) : walk.return();
            is_inside = false;
        }});
        (async () => { walk = steps(); walk.next(); await 1; await 1; go({}); })())");
    page.settle();
    page.expect({{"delete Object.prototype.then", "true"}});
}

}  // namespace
