// Shows what Window.prototype.modal was asked, and answers with the id of the button that is pressed.
//     {type: "question", caption: "Notes", content: "Delete?", buttons: [{id: "yes", text: "Delete"}, {id: "no", text: "Keep"}]}
const {type = "", caption, content = "", buttons = [{id: "ok", text: "OK"}]} = Window.this.parameters ?? {};

document.setAttribute("type", type);
if (caption) document.querySelector("title").textContent = caption;

const message = document.querySelector(".content");
if (typeof content == "string") message.textContent = content;
else message.content(content);

const bar = document.querySelector("footer");
bar.clear();
buttons.forEach(({id, text}, index) => {
  const button = document.createElement("button");
  button.textContent = text ?? id;
  if (index == 0) {
    button.setAttribute("role", "default-button");
    button.classList.add("default");
  }
  if (id == "cancel") button.setAttribute("role", "cancel-button");
  button.on("click", () => Window.this.close(id));
  bar.append(button);
});

// The window is as large as what it shows, within the limits of the page's width.
const state = document.querySelector("body").state;
const [, height, widest] = state.box("intrinsics");
const width = Math.min(Math.max(widest, state.pixelsIn("24em")), state.pixelsIn("48em"));
document.setAttribute("window-width", width + "ppx");
document.setAttribute("window-height", height + "ppx");
