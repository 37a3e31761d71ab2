// The debugger's side of a page in debug mode. It connects to a debugging tool, tells it what the page says, loads and
// shows, and does what it asks for. Each message is [name, wants an answer, data], packed as BJSON; ["resp", false, data]
// is an answer.
import * as sys from "@sys";
import * as debug from "@debug";
import * as env from "@env";
import {devicePixels} from "@fenlow";

const address = {ip: env.variable("FENLOW_VIEWPROBE_IP") || "127.0.0.1", port: 7126};

let stream = null;      // to the tool, while it is there
let stopAnswer = null;  // what it said last to a stopped page
const packer = new BJSON();
const callbacks = [];   // for the answers that are still to come, in their order

// ---- Messages

function send(name, data, callback) {
  if (callback) callbacks.push(callback);
  return write([name, !!callback, data]);
}

async function write(message) {
  try {
    await stream?.write(packer.pack(message));
  } catch (error) {
    report(error);
  }
}

function report(error) {
  const {UV_EPIPE, UV_ECONNRESET, UV_ECANCELED, UV_EBADF} = sys.Error;
  if ([UV_EPIPE, UV_ECONNRESET, UV_ECANCELED, UV_EBADF].includes(error.errno)) return;  // the tool has gone
  Window.this.modal({type: "alert", content: "Viewprobe communication error: " + error.message + "\n" + (error.stack ?? "")});
}

// What collects until the tool can have it: one timer at a time sends all.
function collector(name, most, delay) {
  let records = [], timer = 0;
  const flush = () => {
    timer = 0;
    if (stream && records.length) send(name, records);
    if (stream) records = [];
  };
  return {
    flush,
    add(record) {
      if (records.push(record) > most) records.shift();
      if (stream) timer ||= setTimeout(flush, delay);
    }
  };
}
const logs = collector("logs", 500, 32), files = collector("files", 100, 1000);

function log(subsystem, severity, values) {
  logs.add([subsystem, severity, debug.sublimatedPrint(values)]);
  if (!stream) console.out(subsystem, severity, values);
}

function addResource(response) {
  const {request, url, status, headers, mimeType} = response;
  const isText = mimeType.startsWith("text/") || mimeType.endsWith("/json") || mimeType.endsWith("javascript");
  files.add({
    rqType: request.context, rqMethod: request.method, rqUrl: request.url, rqHeaders: request.headers,
    rsUrl: url, rsStatus: status, rsHeaders: headers, rsMimeType: mimeType,
    rsData: isText ? response.text() : request.url.startsWith("file:") ? null : response.arrayBuffer()
  });
}

let snapshotTimer = 0;
function sendSnapshot() {
  snapshotTimer = 0;
  const [, , w, h] = document.state.box("xywh", "border");
  if (!stream) return;
  if (!w || !h) return requestSnapshot();  // the tool was there before the page had a place
  const [dw, dh] = w > h ? [64, 64 * w / h] : [64 * h / w, 64];
  send("snapshot", new Graphics.Image(document, w, h, dw, dh).toBytes("png"));
}
const requestSnapshot = () => { if (stream) snapshotTimer ||= setTimeout(sendSnapshot, 1000) };

// ---- Elements

function recordOf(element) {
  const atts = {};
  for (const name of element.getAttributeNames()) atts[name] = element.getAttribute(name);
  const {length} = element.children;
  return {uid: debug.getUIDofElement(element), tag: element.tag, atts, length, text: length ? null : element.innerText};
}

function recordsUpTo(element) {
  const records = [];
  for (let e = element; e; e = e === document ? null : e.parentElement) records.unshift(recordOf(e));
  return records;
}

function contentOf(element) {
  const most = 100, {length} = element.children;
  if (!length) return element.innerText;
  const records = [];
  for (const node of element.childNodes) {
    if (records.length == most) {
      records.push(length - most + " elements more ...");
      break;
    }
    if (node instanceof Element) records.push(recordOf(node));
    else if (node instanceof Text && node.textContent.trim()) records.push(node.textContent.trim());
  }
  return records;
}

function detailsOf(element) {
  const {state} = element, box = (edge, inner) => state.box("ltrb", edge, inner), states = [];
  for (const name in state) if (state[name] === true) states.push(name);
  return {
    ...debug.getStyleRulesOfElement(element),
    states,
    metrics: {
      inner: state.box("xywh", "inner", "window"), padding: box("padding", "inner"), border: box("border", "padding"),
      margin: box("margin", "border"), content: state.box("intrinsics"), dppx: devicePixels(1)
    }
  };
}

// ---- What the tool asks for

const found = identity => identity ? debug.getElementByUID(identity) : document;

const commands = {
  breakpoints: list => debug.setBreakpoints(list),
  atBreakpointResponse(answer) { stopAnswer = answer },
  contentOf: identity => found(identity) && contentOf(found(identity)),
  highlightElement: identity => debug.highlightElement(identity ? debug.getElementByUID(identity) : null),
  stackOf: identity => recordsUpTo(found(identity)),
  detailsOf(identity) {
    const element = debug.getElementByUID(identity);
    return element && detailsOf(element);
  },
  toeval([text, isReported]) {
    try {
      const value = Function("text", "return eval(text)").call(debug.highlightedElement() ?? document, text);
      if (isReported) console.log(value);
    } catch (error) {
      console.warn(error.message);
    }
  },
  objectElements: reference => debug.sublimatedValueElements(reference)
};

function receive([name, wantsAnswer, data]) {
  if (name == "resp") return callbacks.shift()?.(data);
  if (!Object.hasOwn(commands, name)) return console.log("unknown rq from viewprobe", name);
  const answer = commands[name](data);
  if (wantsAnswer) write(["resp", false, answer]);
}

// ---- Stops. The page waits here, while its window paints and the tool's messages come in.

function stopped(file, line, frames) {
  if (!stream) return 0;
  const wasDisabled = document.state.disabled;
  stopAnswer = null;
  send("atBreakpoint", [file, line, frames]);
  document.state.disabled = true;
  try {
    while (stream && debug.doEvent("wait")) {
      if (!stopAnswer) continue;
      const [operation, data] = stopAnswer;
      stopAnswer = null;
      if (operation == "step") return data;
      if (operation == "variables") send("frameVariables", debug.frameVariables(data + 2));
    }
  } finally {
    document.state.disabled = wasDisabled;
  }
  return 0;
}

// ---- The connection

async function serve() {
  debug.setBreakpointHandler(stopped);
  send("hello", debug.containerId());
  logs.flush();
  sendSnapshot();
  files.flush();
  try {
    for (let piece; piece = await stream.read();) packer.unpack(piece, receive);
  } catch (error) {
    report(error);
  }
  stream.close();
  stream = null;
  callbacks.length = 0;
  debug.setBreakpointHandler(null);
  debug.highlightElement(null);
}

async function connect() {
  for (;;) {
    const socket = new sys.TCP();
    try {
      await socket.connect(address);
      stream = socket;
      await serve();
    } catch {
      socket.close();
    }
    await new Promise(done => setTimeout(done, 2000));
  }
}

// The page isn't read yet; what it loads and says meanwhile counts.
debug.setResourceArrivalHandler(addResource);
debug.setConsoleOutputHandler((subsystem, severity, text) => {
  log(subsystem, severity, [text.trimEnd()]);
  return true;
});
const {log: ownLog, warn: ownWarn, error: ownError} = console;
for (const [severity, name] of ["log", "warn", "error"].entries()) console[name] = (...values) => log(3, severity, values);
await null;

if (sys.TCP && !document.hasAttribute("disable-debug")) {
  listen();
  connect();
} else {
  debug.setResourceArrivalHandler(null);
  debug.setConsoleOutputHandler(null);
  Object.assign(console, {log: ownLog, warn: ownWarn, error: ownError});
}

function listen() {
  document.on("keyup", event => {
    if (event.code != "F5") return;
    document.dispatchEvent(new Event("reloaddocument", {bubbles: true}));
    return true;
  });
  document.on("keydown", event => {
    if (event.code != "KeyI" || !event.ctrlKey || !event.shiftKey) return;
    const tool = env.home("viewprobe");
    if (sys.fs?.statSync(tool)) env.exec(tool);
    else Window.this.modal({type: "alert", content: "Cannot find " + tool});
    return true;
  });
  document.on("~mousedown", event => {
    if (!stream || !event.ctrlKey || !event.shiftKey) return;
    debug.highlightElement(event.target);
    send("highlighted", recordsUpTo(event.target));
    return true;
  });
  document.on("~mouseup", event => stream && event.ctrlKey && event.shiftKey ? true : undefined);
  document.on("contentchange input", requestSnapshot);
  document.on("unload", () => {
    logs.flush();
    debug.setBreakpointHandler(null);
    for (let round = 0; round < 100 && stream && debug.doEvent("I/O"); ++round);
    stream?.close();
  });
}
