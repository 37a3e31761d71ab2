// Bytes and texts: encodings, compression, digests, encryption, archives.
import * as fenlow from "@fenlow";
import {fs, tmpdir} from "@sys";
const {encode, decode, compress, decompress, encrypt, decrypt, unicode} = fenlow;

const bytes = (...list) => new Uint8Array(list).buffer;
const hex = b => [...new Uint8Array(b)].map(v => v.toString(16).padStart(2, "0")).join(" ");
const error = f => { try { return f() } catch (e) { return String(e) } };
const digits = encode("123456789");

console.log(hex(encode("é")), "|", hex(encode("é", "UTF-16LE")), "|", hex(encode("é", "latin1")), error(() => encode("", "nope")));
console.log(decode(bytes(0x61, 0, 0xC3, 0xA9)) == "a\0é", decode(bytes(0, 0x61), "utf-16be"), decode(bytes(0xE9), "latin1"));
console.log(unicode("rtl", "abcש"), unicode("not-ltr", "abcש"), unicode("rtl", "abc"), unicode("ltr", "😀a"));

const zeros = new ArrayBuffer(16), packed = compress(zeros);
console.log(hex(packed.slice(0, 4)), packed.byteLength < 16, hex(decompress(packed)) == hex(zeros));
console.log(hex(compress(bytes())), hex(compress(bytes(1, 2, 3))), decompress(bytes(1, 2, 3)).byteLength);
console.log(decompress(bytes(0xFE, 0xFF, 0xFF, 0xFF, 0)).byteLength, decompress(bytes(0, 0, 0, 0, 9)).byteLength);
for (const method of ["gz", "gzip"]) {
  const made = compress(digits, method);
  console.log(hex(made.slice(0, 1)), decode(decompress(made, method)));
}

const secret = encrypt("a key", digits);
console.log(secret.byteLength, decode(decrypt("a key", secret)), error(() => decrypt("a key", bytes(1))), error(() => encrypt("abc", digits)));
console.log(fenlow.md5(encode("abc")), fenlow.sha1(encode("abc")), fenlow.crc32(digits));
console.log(fenlow.md5(new Uint8Array(digits, 2, 3)) == fenlow.md5(encode("345")), fenlow.toBase64(digits), decode(fenlow.fromBase64("MTIz\nNDU2Nzg5")));

console.log(/^[\da-f]{8}-[\da-f]{4}-4[\da-f]{3}-[89ab][\da-f]{3}-[\da-f]{12}$/.test(fenlow.uuid()), fenlow.uuid(true) < fenlow.uuid(true), fenlow.VERSION, fenlow.QUICKJS_VERSION);
console.log(fenlow.parseValue("{a: 10px, b: [1]}").b[0], error(() => fenlow.parseValue("{a: ")), error(() => fenlow.$("p")));
console.log(fenlow.import("@path").extname("a.b"), fenlow.import("./none.js"), fenlow.compileFile("data:text/javascript,1+1").byteLength > 10);

// ---- Archives
const entries = [["dir/a.txt", "Ä"], ["b.bin", new Uint8Array([1, 2]), 7]];
const zip = Zip.open(Zip.toData(i => entries[i]));
console.log([...zip].map(i => [i.path, i.isFile, i.data.byteLength, i.attributes >>> 0].join(":")).join(), zip.length);
console.log(decode(zip.item("dir/a.txt").data), error(() => zip.item(2)), error(() => zip.item({})), error(() => Zip.open(digits)));
const file = tmpdir() + "/fenlow-" + fenlow.uuid() + ".zip";
console.log(Zip.toFile(file, i => entries[i], "secret"), Zip.openFile(file, "secret").length, Zip.openFile(file, "wrong").length);
const failing = i => { if (i == 1) throw RangeError("gone"); return entries[0]; };
console.log(error(() => Zip.toFile(file, failing)), Zip.openFile(file, "secret").length, error(() => Zip.toData(failing)));
console.log(Zip.toFile("/none/a.zip", i => entries[i]), fs.$unlink(file), new Zip().length);
