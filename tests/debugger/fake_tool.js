// Stands in for a debugging tool: it listens where pages in debug mode look for one, plays through a session with the first
// that comes, and writes down what it was told.
import {TCP, fs, getenv} from "@sys";

const server = new TCP(), packer = new BJSON(), lines = [];
server.bind({ip: getenv("FENLOW_VIEWPROBE_IP"), port: 7126});
server.listen();
const page = await server.accept(), arrived = [];
const write = message => page.write(packer.pack(message));
const say = (...values) => lines.push(values.map(v => typeof v == "string" ? v : JSON.stringify(v)).join(" "));

// They come in any order while the page still loads.
async function next(wanted) {
  for (;;) {
    const place = arrived.findIndex(([name]) => name == wanted);
    if (place >= 0) return arrived.splice(place, 1)[0][2];
    packer.unpack(await page.read(), message => arrived.push(message));
  }
}
async function ask(name, data) {
  write([name, true, data]);
  return next("resp");
}
const evaluate = text => write(["toeval", false, [text, false]]);
const answer = (operation, data) => write(["atBreakpointResponse", false, [operation, data]]);
const file = path => path.slice(path.lastIndexOf("/") + 1);

async function stop() {
  const [path, line, frames] = await next("atBreakpoint");
  say("stop", file(path), line, frames.map(f => f.name).join("<"));
}
async function variables(level) {
  answer("variables", level);
  const {local, closure} = await next("frameVariables");
  say(" local", local.properties, "closure", closure.properties);
}

say("hello", typeof await next("hello"));
say("logs", (await next("logs")).map(l => l[2].join()).join("|"));
say("snapshot", new Uint8Array(await next("snapshot")).slice(1, 4).join());
say("files", (await next("files")).map(f => file(f.rqUrl) + ":" + f.rqType).sort());

// ---- Stops
await ask("breakpoints", [{filename: getenv("FENLOW_TEST_PAGE"), lineno: 9}]);
evaluate("setTimeout(() => work(4))");
await stop();
await variables(0);
answer("step", 3);  // over the call
await stop();
answer("step", 0);
evaluate("setTimeout(() => work(5))");
await stop();
answer("step", 1);  // into it
await stop();
await variables(0);
answer("step", 2);  // and out again
await stop();
answer("step", 0);
evaluate("setTimeout(() => { debugger })");
await stop();
answer("step", 0);

// ---- Elements
const content = await ask("contentOf", "");
say("content", content.map(c => c.tag ?? c));
const [list] = (await ask("contentOf", content.at(-1).uid)).filter(c => c.tag == "ul");
const items = await ask("contentOf", list.uid);
say("items", items.length, items.at(-1), items[0].text);
const odd = await ask("stackOf", "#a\\.b");
say("stack", odd.map(e => e.tag).join(">"), odd.at(-1).uid);
const details = await ask("detailsOf", odd.at(-1).uid);
const rule = details.appliedStyleRules.find(r => r.properties.color);
say("rule", rule.selector, file(rule.file), rule.lineNo, rule.properties.color);
say("metrics", details.metrics.inner.length, details.metrics.dppx);

fs.openSync(getenv("FENLOW_TEST_ANSWER"), "w").writeSync(lines.join("\n") + "\n");
page.close();
