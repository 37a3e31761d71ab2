// Works with two databases as a program does, does the same to plain objects, and compares both. The databases share what
// is put from one into the other. They are closed, killed and opened again while rows of the page, listeners, functions
// and circles hold some of what lies in them; `fs` is that of "@sys".
async function randomChanges(open, fs, files, { seed = 1, steps, pause }) {
  const random = end => (seed = (seed * 1103515245 + 12345) % 2147483648, Math.floor(seed / 65536) % end);
  const any = list => list[random(list.length)];
  class A { constructor() { this.f0 = 1; } }
  class B { constructor() { this.f1 = 2; } }

  // ---- Values. A pair is a stored one and its plain twin.
  const is_object = v => v && typeof v == "object" && !(v instanceof Date);
  const plain = () => any([random(100), "s" + random(9), null, random(2) > 0, random(100) / 8]);
  const twins = depth => {
    if (depth > 2 || random(3) == 0) return Array(2).fill(plain());
    if (random(2)) {
      const items = Array.from({ length: random(5) }, () => twins(depth + 1));
      return [0, 1].map(i => items.map(pair => pair[i]));
    }
    const Class = any([Object, Object, A, B]), made = [new Class, new Class];
    for (let i = random(4), name, pair; i > 0; i--) {
      name = "f" + random(6), pair = twins(depth + 1);
      made.forEach((o, n) => { o[name] = pair[n]; });
    }
    if (random(5) == 0) { const when = random(9e6); for (const o of made) o.when = new Date(when); }
    return made;
  };

  // ---- Changes, in all ways that the language has. They must do the same to both, so they look at no other objects.
  const rank = v => is_object(v) ? 0 : typeof v == "string" ? 1 : 2 + v;
  const define = (o, key, v) => Object.defineProperty(o, key, { value: v, writable: true, enumerable: true, configurable: true });
  const array_changes = [
    (a, n, v) => a.push(v), (a, n, v) => a.push(v, n), a => a.pop(), a => a.shift(), (a, n, v) => a.unshift(v, 1),
    (a, n, v) => a.splice(n % 3, 1, v), a => a.reverse(), a => a.sort((x, y) => rank(x) - rank(y)),
    (a, n, v) => { if (a.length) a[n % a.length] = v; }, (a, n) => a.length = Math.min(a.length, n % 4 + 2),
    (a, n) => a.fill(1, n % 3 + 1), (a, n) => a.copyWithin(0, n % 3), (a, n, v) => a[a.length] = v,
    (a, n, v) => Reflect.set(a, 0, v), (a, n, v) => define(a, 0, v), a => { const [first, ...rest] = a; },
    a => { for (const i in a) if (a[i] === 1) a[i]++; }];
  const object_changes = [
    (o, n, v) => o["f" + n % 6] = v, (o, n) => delete o["f" + n % 6], (o, n, v) => Object.assign(o, { ["f" + n % 6]: v }),
    (o, n) => { if (typeof o["f" + n % 6] == "number") o["f" + n % 6]++; }, (o, n, v) => define(o, "f" + n % 6, v),
    o => { for (const i in o) if (o[i] === 1) o[i] = 2; }, (o, n) => "f" + n % 6 in o,
    (o, n) => Object.setPrototypeOf(o, any_class(n)), (o, n) => o.when?.setTime(n)];
  const any_class = n => [Object, A, B][n % 3].prototype;

  // ---- What the program knows: two databases, and what else holds objects
  const dbs = files.map(file => ({ file, root: null, saved: null })), rows = document.createElement("ul");
  document.body.append(rows);
  let held = [];
  const begin = db => {
    const [a, b] = twins(0);
    db.real.root = { notes: [a, a], index: db.real.createIndex("integer") };
    db.root = { notes: [b, b], index: new Map };
  };
  const start = db => {
    db.real = open(db.file);
    db.real.registerClass(A), db.real.registerClass(B);
    if (!db.root) begin(db);
  };
  const copy_of = root => {
    const copies = new Map;
    const copy = v => {
      if (v instanceof Date) return new Date(v);
      if (!is_object(v)) return v;
      if (copies.has(v)) return copies.get(v);
      const made = v instanceof Map ? new Map : Array.isArray(v) ? [] : Object.create(Object.getPrototypeOf(v));
      copies.set(v, made);
      if (v instanceof Map) for (const [key, x] of v) made.set(key, copy(x));
      else for (const key of Object.keys(v)) made[key] = copy(v[key]);
      return made;
    };
    return copy(root);
  };
  const some_pair = () => {
    if (held.length && random(4) == 0) return any(held);
    const db = any(dbs), keys = [...db.root.index.keys()];
    let [a, b] = [db.real.root.notes, db.root.notes];
    if (keys.length && random(4) == 0) {
      const key = any(keys);
      a = db.real.root.index.get(key), b = db.root.index.get(key);
    }
    for (let depth = random(7); depth > 0; depth--) {
      const inner = Object.keys(b).filter(k => is_object(b[k]));
      if (!inner.length) break;
      const key = any(inner);
      a = a[key], b = b[key];
    }
    return [a, b];
  };

  // Whether both look the same from everywhere, also as to which objects are the same.
  const compare = when => {
    const there = new Map, back = new Map, waiting = [];
    const refuse = (path, a, b) => { throw Error(`${when}, ${path} is ${a} instead of ${b}`); };
    const add = (a, b, path) => {
      if (b instanceof Date ? +a != +b : !is_object(b) && a !== b) refuse(path, a, b);
      if (!is_object(b)) return;
      if (there.get(a) != b || back.get(b) != a) {
        if (!is_object(a) || there.has(a) || back.has(b)) refuse(path, is_object(a) ? "another object" : a, "this one");
        there.set(a, b), back.set(b, a), waiting.push([a, b, path]);
      }
    };
    dbs.forEach((db, n) => add(db.real.root, db.root, "root" + n));
    held.forEach(([a, b], n) => add(a, b, "held" + n));
    for (let next; next = waiting.pop();) {
      const [a, b, path] = next;
      if (b instanceof Map) {
        if (a.length != b.size) refuse(path, a.length, b.size);
        for (const [key, item] of b) add(a.get(key), item, `${path}[${key}]`);
        continue;
      }
      const names = [a, b].map(v => `${v.constructor.name} ${Object.keys(v)}`);
      if (names[0] != names[1]) refuse(path, ...names);
      for (const key of Object.keys(b)) add(a[key], b[key], path.slice(-200) + "." + key);
    }
  };

  const deeds = {
    change(n) {
      const [a, b] = some_pair(), value = random(3) ? twins(1) : some_pair();
      const [first, second] = value;
      const change = any(Array.isArray(b) ? array_changes : object_changes);
      change(a, n, first), change(b, n, second);
    },
    // Only a collection of garbage lets go of what a row and its listener hold, or a function that calls itself.
    show(n) {
      const pair = some_pair(), row = document.createElement("li");
      row.on("click", () => { row.textContent = typeof pair[0]; });
      rows.append(row);
      if (n % 4 == 0) rows.innerHTML = "";
      const again = depth => depth && pair[0] ? again(depth - 1) : pair;
      pair[0].length, again(n);
    },
    hold() { held.push(some_pair()); if (held.length > 9) held = held.slice(random(9)); },
    find(n) {
      const db = any(dbs), [a, b] = some_pair(), name = db.root.lent && random(2) ? "lent" : "index";
      if (Array.isArray(b)) return;
      if (random(3)) db.real.root[name].set(n, a, true), db.root[name].set(n, b);
      else if (db.real.root[name].delete(n) != db.root[name].delete(n)) throw Error("the index has lost a key");
    },
    lend(n) {
      const [to, from] = n % 2 ? dbs : [dbs[1], dbs[0]];
      to.real.root.lent = from.real.root.index, to.root.lent = from.root.index;
    },
    work() { const work = []; for (let i = random(9000); i > 0; i--) work.push({ i }); },
    save() { const db = any(dbs); db.real.commit(), db.saved = copy_of(db.root); },
    close() { const db = any(dbs); db.real.close(), db.root = copy_of(db.root), start(db), db.saved = copy_of(db.root); },
    kill() {
      const db = any(dbs);
      if (!db.saved) return;
      fs.copyFile(db.file, db.file + ".killed");
      db.real.close();
      fs.rename(db.file + ".killed", db.file);
      db.root = copy_of(db.saved), start(db);
    },
    begin() { const db = any(dbs); begin(db); },
  };
  const often = { change: 60, show: 12, hold: 6, find: 8, work: 5, save: 5, close: 2, kill: 1, begin: 1, lend: 1 };
  const all = Object.keys(often).flatMap(name => Array(often[name]).fill(name));

  dbs.forEach(start);
  for (let step = 1; step <= steps; step++) {
    const deed = any(all);
    deeds[deed](random(12));
    if (random(15) == 0 || deed == "close" && random(2)) compare(`after step ${step} (${deed})`);
    if (pause && random(400) == 0) await new Promise(go => setTimeout(go, pause));
  }
  for (const db of dbs) db.real.close(), db.root = copy_of(db.root), start(db);
  compare("at the end");
  for (const db of dbs) db.real.close();
  rows.remove();
}
