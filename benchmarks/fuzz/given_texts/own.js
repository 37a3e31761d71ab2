console.log("FOUND, a script of the program");
export class Found extends Element {
  componentDidMount() { console.log("FOUND, a class of the program:", this.outerHTML.slice(0, 200)); }
}
