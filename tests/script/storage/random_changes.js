// Changes a stored tree and a plain copy in the same way, in all ways that the language has, and compares them.
function randomChanges(open, file, rounds) {
  let seed = 1, db = open(file), mirror, changes = 0;
  const random = end => (seed = (seed * 1103515245 + 12345) % 2147483648, Math.floor(seed / 65536) % end);
  class A { constructor() { this.k = 1; } }
  class B { constructor() { this.z = 2; } }
  const name = () => "f" + random(6);
  const plain = () => random(3) ? random(100) : random(2) ? "s" + random(9) : random(2) ? null : random(2) > 0;
  const value = depth => {
    const kind = depth > 2 ? 0 : random(6);
    if (kind == 1) return Array.from({ length: random(5) }, () => value(depth + 1));
    if (kind != 2) return plain();
    const made = random(3) ? {} : random(2) ? new A : new B;
    for (let i = random(4); i > 0; i--) made[name()] = value(depth + 1);
    return made;
  };
  const is_object = v => v && typeof v == "object";
  const copy = v => Array.isArray(v) ? v.map(copy) : !is_object(v) ? v
    : Object.assign(Object.create(Object.getPrototypeOf(v)), Object.fromEntries(Object.entries(v).map(([k, x]) => [k, copy(x)])));
  const shape = v => Array.isArray(v) ? "[" + v.map(shape) + "]" : !is_object(v) ? String(v)
    : v.constructor.name + "{" + Object.keys(v).map(k => k + ":" + shape(v[k])) + "}";

  const define = (o, key, v) => Object.defineProperty(o, key, { value: v, writable: true, enumerable: true, configurable: true });
  const array_changes = [
    (a, n, v) => a.push(v), a => a.pop(), a => a.shift(), (a, n, v) => a.unshift(v, 1), (a, n, v) => a.splice(n % 3, 1, v),
    a => a.reverse(), a => a.sort((x, y) => shape(x) < shape(y) ? -1 : 1), (a, n, v) => { if (a.length) a[n % a.length] = v; },
    (a, n) => a.length = Math.min(a.length, n % 4), (a, n) => a.fill(1, n % 3), (a, n) => a.copyWithin(0, n % 3),
    (a, n, v) => a[a.length] = v, (a, n, v) => Reflect.set(a, 0, v), (a, n, v) => define(a, 0, v),
    a => { const [first, ...rest] = a; }, a => { for (const i in a) if (a[i] === 1) a[i]++; }];
  const object_changes = [
    (o, n, v) => o["f" + n % 6] = v, (o, n) => delete o["f" + n % 6], (o, n, v) => Object.assign(o, { ["f" + n % 6]: v }),
    (o, n) => { if (typeof o["f" + n % 6] == "number") o["f" + n % 6]++; }, (o, n, v) => define(o, "f" + n % 6, v),
    o => { for (const i in o) if (o[i] === 1) o[i] = 2; }, (o, n) => "f" + n % 6 in o,
    (o, n) => { if (!("k" in o || "z" in o)) Object.setPrototypeOf(o, n % 2 ? A.prototype : Object.prototype); }];

  const reopen = () => { db.close(); db = open(file); db.registerClass(A); db.registerClass(B); };
  const compare = when => {
    if (shape(db.root) != shape(mirror)) throw Error(`different ${when} ${changes} changes\n${shape(db.root)}\n${shape(mirror)}`);
  };
  for (let round = 0; round < rounds; round++) {
    if (round % 50 == 0) {
      db.root = { f0: value(0), f1: value(0), f2: [value(0), value(0)] };
      mirror = copy(db.root);
    }
    if (random(3) == 0) reopen();
    for (let i = random(12); i > 0; i--, changes++) {
      let a = db.root, b = mirror;
      for (let depth = random(4); depth > 0; depth--) {
        const keys = Object.keys(b).filter(k => is_object(b[k]));
        if (!keys.length) break;
        const key = keys[random(keys.length)];
        a = a[key], b = b[key];
      }
      const ring = { a }; // only a collection of garbage lets go of what it holds
      ring.ring = ring;
      const all = Array.isArray(b) ? array_changes : object_changes;
      const change = all[random(all.length)], n = random(12), v = value(1);
      change(a, n, v);
      change(b, n, copy(v));
      if (random(4) == 0) compare("right after");
    }
    if (random(2)) db.commit();
    if (random(4) == 0) reopen(), compare("reopened after");
  }
  db.close();
  return changes;
}
