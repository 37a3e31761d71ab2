// Other programs, and what they and scripts know of the system.
import * as sys from "@sys";
const {spawn} = sys;

async function read(stream) {
  let text = "";
  for (let chunk; chunk = await stream.read(10000);) text += String.fromCharCode(...new Uint8Array(chunk));
  return text;
}

const sort = spawn(["sort"], {stdin: "pipe", stdout: "pipe"});
const lines = Array.from({length: 50000}, (_, i) => String(99999 - i)).join("\n") + "\n";
sort.stdin.write(lines).then(() => sort.stdin.close());
const sorted = await read(sort.stdout);
console.log(sorted.length == lines.length, sorted.slice(0, 12).replaceAll("\n", " "), await sort.stdout.read());

const shell = spawn(["sh", "-c", "exit 3"]);
const ends = await Promise.all([shell.wait(), shell.wait()]);
console.log(ends.map(e => e.exit_status + " " + e.term_signal).join(), (await shell.wait()).exitCode);
const sleeper = spawn(["sleep", "100"]);
sleeper.kill();
console.log((await sleeper.wait()).terminationSignal);

sys.setenv("FENLOW_TEST", "a=b");
console.log(sys.getenv("FENLOW_TEST"), sys.environ().FENLOW_TEST, sys.getenv("FENLOW_NONE"));
const shown = options => read(spawn(["sh", "-c", "pwd; echo $FENLOW_TEST $X"], {stdout: "pipe", ...options}).stdout);
console.log(await shown({cwd: "/"}), await shown({env: {X: 1}, cwd: "/usr"}));
const cut = "report\0.txt";  // the system would read the name of another file
for (const wrong of [["/none/such"], 5, [], ["rm", cut]]) {
  try { spawn(wrong) } catch (e) { console.log(e.errno, e.message) }
}
try { sys.setenv("FENLOW_TEST", cut) } catch { console.log(sys.getenv("FENLOW_TEST")) }

const bytes = new ArrayBuffer(8);
try { sys.random(bytes, 4) } catch (e) { console.log(String(e)) }
sys.random(bytes, 4, 4);
console.log(new Uint8Array(bytes).slice(0, 4).join(""), new Uint8Array(bytes).some(b => b));
console.log(new sys.Error(-4058).message, sys.Error.strerror(sys.Error.UV_EOF), sys.uname().sysname);
