import * as a from "./circle_a.js";
export const double = () => 2 * a.one;
