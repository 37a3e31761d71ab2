import { double } from "./circle_b.js";
export { double };
export const one = 1;
