// Old disks have names that aren't UTF-8. Who hears one finds its file by it, whatever is done with that.
import {environ, fs, getenv, setenv, spawn, tmpdir} from "@sys";
import {open} from "@storage";

const above = await fs.mkdtemp(tmpdir() + "/fenlow-XXXXXX"), folder = above + "/caf\udce9";
fs.$mkdir(folder);
const [{name}] = fs.readdirSync(above), at = file => above + "/" + name + "/" + file;
console.log(name == "caf\udce9", Zip.toFile(at("a.zip"), i => i ? null : ["x", "y"]), Zip.openFile(at("a.zip")).length);
open(at("b.db")).close();

async function said(command, options) {
  const chunk = await spawn(command, {stdout: "pipe", ...options}).stdout.read(1000);
  return String.fromCharCode(...new Uint8Array(chunk)).trim().replaceAll("\n", " ");
}
console.log(await said(["ls", at("")]), "/", await said("ls", {cwd: at("")}));
setenv("F", at(""));
console.log(await said(["sh", "-c", 'ls "$F"']), getenv("F") == at(""), environ().F == at(""));

for (const {name} of fs.readdirSync(folder)) fs.$unlink(at(name));
console.log(fs.$rmdir(folder), fs.$rmdir(above));
