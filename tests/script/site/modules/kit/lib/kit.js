export const name = "module ";
export { add as default } from "./add";
