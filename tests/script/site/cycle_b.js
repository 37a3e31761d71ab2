import "./cycle_a.js";
