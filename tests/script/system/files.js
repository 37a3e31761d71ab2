// Files and folders, awaited and at once.
import {fs, Error as SystemError, tmpdir} from "@sys";

const text = bytes => String.fromCharCode(...new Uint8Array(bytes));
const number = async promise => { try { return await promise } catch (e) { return e.errno } };
const folder = await fs.mkdtemp(tmpdir() + "/fenlow-XXXXXX"), at = name => folder + "/" + name;

// One file's works keep their order, also when nobody awaits them.
const file = await fs.open(at("a b.txt"), "w+");
for (const part of ["é", "23", new Uint8Array([0x34, 0x35]).subarray(1)]) file.write(part);
console.log((await file.read(16, 0)).byteLength, file.$read(2, 2).byteLength, (await file.read()).byteLength);
file.$write("!", 0);
console.log(file.path == at("a b.txt"), await file.close(), file.fileno(), file.path, await number(file.read()));
console.log(text(await fs.readFile("file://" + at("a%20b.txt"))).length, text(fs.sync.readfile(at("a b.txt")))[0]);
console.log(await number(fs.open(at("a b.txt"), "wx")));

const info = await fs.stat(at("a b.txt"));
console.log(info.isFile, info.isDirectory, info.st_size / 2, info.st_mtime > 1e9, fs.statSync(folder).isDirectory);
console.log(fs.statSync(at("none")), await fs.stat(at("none")), SystemError.UV_ENOENT);
for (const path of [5, "", "a\0b", undefined]) { try { fs.stat(path) } catch (e) { console.log(String(e)) } }

console.log(fs.$mkdir(at("inner")), await fs.copyfile(at("a b.txt"), at("copy")), await fs.rename(at("copy"), at("b")));
const entries = await fs.readdir(folder), names = [];
for await (const {name, type} of entries) names.push(name + type);
console.log(names.sort().join(), await entries.next(), fs.readdirSync(folder).length, await number(fs.readdir(at("b"))));
console.log(fs.splitpath("/x/y.txt").join(), fs.match("y.txt", "*.t?t"));

const changes = new Promise(done => fs.watch(folder, function (name, events) { this.close(); done(name + events) }));
fs.openSync(at("new"), "w");
console.log(await changes);

for (const {name} of fs.readdirSync(folder)) name == "inner" ? fs.$rmdir(at(name)) : fs.$unlink(at(name));
console.log(await fs.rmdir(folder), fs.statSync(folder));
