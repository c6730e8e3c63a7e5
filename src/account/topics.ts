import { onTopic, topic } from "../core/topics";

// Reloading the page leads back to the same screen; a password is reset from the login.
onTopic(":login", {
  transition: () => ({ "set-browser-path": { path: "/login", topic: topic(":login") } }),
});
onTopic(":signup", {
  transition: (_, entered) => ({ "set-browser-path": { path: "/signup", topic: entered } }),
});
onTopic(":password-reset", {
  transition: () => ({
    "set-browser-path": { path: "/login", topic: topic(":password-reset") },
  }),
});
