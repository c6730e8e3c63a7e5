// The door to every command: it still parses on an old Node.js, which gets a message instead of a syntax error.
var required = require("../package.json").engines.node.replace(">=", "");
var found = process.versions.node;

/** @param {string} text */
var weight = (text) => {
  var parts = text.split(".").map(Number);
  return (parts[0] || 0) * 1000 + (parts[1] || 0);
};
if (weight(found) < weight(required)) {
  console.error(
    "Node.js " + required + " or newer is needed; this is " + found + ". Get it at https://nodejs.org",
  );
  process.exit(1);
}

import("./install.js")
  .then((tools) => {
    tools.install();
    return import("./" + process.argv[2] + ".js");
  })
  .then((command) => command.run())
  .catch((error) => {
    // Our own messages are one line; anything else is a bug and shows where it happened.
    console.error(error.name === "Message" || /^ERR_PARSE_ARGS/.test(error.code) ? error.message : error);
    process.exit(1);
  });
