// Shows what Window.prototype.modal was asked, and answers with the id of the button that is pressed.
//     {type: "question", caption: "Notes", content: "Delete?", buttons: [{id: "yes", text: "Delete"}, {id: "no", text: "Keep"}]}
// Enter presses the button with the role "default-button", or the first one, even if that is the one for Escape: nothing
// else may be pressed by people who don't read. Escape presses the button with the role "cancel-button", or it closes the
// window without an answer.
const {type = "", caption, content = "", buttons = [{id: "ok", text: "OK"}]} = Window.this.parameters ?? {};

document.setAttribute("type", type);
document.querySelector("title").textContent = caption || Window.this.parent?.caption || "";

const message = document.querySelector(".content");
if (typeof content == "string") message.textContent = content;
else message.content(content);
message.classList.toggle("text", typeof content == "string");

const bar = document.querySelector("footer");
bar.clear();
const usual = buttons.find(b => b.role == "default-button") ?? buttons[0];
for (const one of buttons) {
  const button = document.createElement("button");
  button.textContent = one.text ?? one.id;
  const role = one.role ?? (one.id == "cancel" ? "cancel-button" : "");
  if (one == usual || role) button.setAttribute("role", one == usual ? "default-button" : role);
  if (one == usual && role == "cancel-button") button.setAttribute("accesskey", "!Escape");
  if (one == usual) button.classList.add("default");
  button.on("click", () => Window.this.close(one.id));
  bar.append(button);
}
if (!bar.querySelector("[role=cancel-button], [accesskey='!Escape']"))
  document.on("keydown", event => event.code == "Escape" && (Window.this.close(), true));

// The window is as large as what it shows, within the limits of the page's width. Pictures may come later.
function fit() {
  const state = document.querySelector("body").state;
  const [, height, widest] = state.box("intrinsics").map(pixels => Math.ceil(state.dipsIn(pixels)));
  const width = Math.min(Math.max(widest, state.pixelsIn("24em")), state.pixelsIn("48em"));
  document.setAttribute("window-width", width + "px");
  document.setAttribute("window-height", height + "px");
  if (Window.this.state != Window.WINDOW_SHOWN) return;
  const [x, y, w, h] = Window.this.box("xywh", "client", "monitor");
  Window.this.moveTo(Window.this.screen, x + (w - width) / 2, y + (h - height) / 2, width, height, true);
}

fit();
for (const picture of message.querySelectorAll("img")) picture.on("load", fit);
