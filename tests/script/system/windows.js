// What the pages of closed windows held is free again, though the program's own script still runs.
import {fs} from "@sys";

const file = "/proc/self/exe";
for (let i = 0; i < 3; i++) {
  new Window({html: `<body><script>import("@sys").then(({fs}) => {
    globalThis.held = fs.openSync("${file}"); Window.this.close() })</script>`});
  application.run();
}
for (let i = 0, garbage = []; i < 1e5; i++) garbage.push({i});
const target = name => { try { return fs.sync.realpath("/proc/self/fd/" + name) } catch { return "" } };
console.log(fs.readdirSync("/proc/self/fd").filter(({name}) => target(name) == fs.sync.realpath(file)).length);
