// The caption of a window that draws its own frame, for pages with a link to "fenlow:window-frame.css":
//     header { prototype: WindowCaption url(fenlow:window-frame.js); }
// What stands in the element is the title; without anything, it is that of the page.
export class WindowCaption extends Element {
  componentDidMount() {
    const title = document.createElement("div");
    title.textContent = this.textContent.trim() || document.querySelector("title")?.textContent || "";
    this.clear();
    this.setAttribute("role", "window-caption");
    this.append(title);
    for (const part of ["minimize", "maximize", "close"]) {
      const button = document.createElement("div");
      button.setAttribute("role", "window-" + part);
      this.append(button);
    }
  }
}
