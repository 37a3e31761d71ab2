
function greet() {
  consle.log("hello");
}
greet();
