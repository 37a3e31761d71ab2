// What the scripts of begin.js find in a page instead of the functions of engine.c, and samples of the page's own classes.
var program = globalThis, detach = () => {}, useUpMemory = detach, resolveBy = detach, runJobs = detach;
var collect = () => { for (let i = 0; i < 20000; i++) { const a = {}; a.a = a } };
var print = x => console.log(x);
var pack = x => new BJSON().pack(x), unpack = (b, x) => (new BJSON().unpack(b, y => { x = y }), x);
var stored = () => ({a: "text"}), store = x => x;
var showMarkupBy = f => { JSX = f }, translateBy = f => { JSX_translateText = f };
// Each second one is a stranger's. Its functions go on when it has closed.
var opened = 0;
var openPage = () => {
  const e = document.createElement("iframe");
  if (opened++ % 2) e.setAttribute("sandbox", "allow-scripts");
  document.body.append(e);
  e.frame.loadHtml("<body><p>a</p><canvas></canvas><input><script>1</" + "script>");
  const its = e.frame.document?.globalThis;
  return its?.Array?.prototype ? its : globalThis;  // mails get nothing of their frames
};
// Mails with scripts of their own, each in the place of the last but one. They have all that begins here, too, and ask
// a document that the engine keeps for its prototype.
var said = [], say = line => { said.push(line) }, places = [], page = document.body.outerHTML;
var nextMail = () => {
  const place = places.length < 2 ? document.createElement("iframe") : places.shift();
  place.setAttribute("sandbox", "allow-scripts");
  places.push(place);
  document.body.append(place);
  const lines = JSON.stringify([...begin, "Document.prototype.body", ...said]).replaceAll("</", "<\\/");
  said = [];
  place.frame.loadHtml(`${page}<script>var begin = []; for (const line of ${lines}) try { (0, eval)(line) } catch {}</` + "script>");
};
var closePages = () => document.querySelectorAll("iframe").forEach(e => e.remove());
// An element that asks for all that the engine wants to know of it.
var asked = f => class extends Element {
  get value() { return f() } set value(x) { f(x) } get render() { return f } componentDidMount() { f() }
  get onclick() { return f } get paintContent() { return f } get onsizechanging() { return f }
  ["on click"]() { f() } ["on change at b"]() { f() }
};
var element = f => {
  const e = document.createElement("p");
  document.body?.append(e);
  return Object.setPrototypeOf(e, asked(f).prototype);
};
var host = f => (document.$("input")?.on("change", f), document.$("textarea")?.textarea ?? {});
var inPage = () => {
  const body = document.body, a = document.createElement("div");
  a.innerHTML = "a<b class=c>b</b><input value=a><ul><li>1</li></ul>";
  body?.append(a);
  return [
    document, body, a, a.firstChild, a.$("b"), a.$("input"), a.style, a.state, a.attributes, a.classList,  // 69
    a.childNodes, a.children, new Range, document.createDocumentFragment(), new Event("click"), new URL("http://a/b?c"),
    Color("red"), new Length(5, "px"), new Graphics.Image(5, 5, f => f), new Graphics.Path,  // 79
    new Signal(1), globalThis.Window?.this, document.$("select"), document.$("htmlarea"), document.$("canvas"), document.$("table"),
    document.createElement("p"), <p>a</p>, document.querySelectorAll("*"), getComputedStyle(a),  // 89
  ];
};
