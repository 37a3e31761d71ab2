import kit, { name } from "kit";
import "./empty.js";
console.log(name + kit(20, 22));
