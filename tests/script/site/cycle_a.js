import "./cycle_b.js";
import "./nowhere.js";
