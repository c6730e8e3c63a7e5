import { onTopic } from "../core/topics";

onTopic(":desk", {
  transition(_, entered) {
    const parts = entered.flatMap((part) => (part ? [part.replace(/^:/, "")] : []));
    return { "set-browser-path": { path: `/${parts.join("/")}`, topic: entered } };
  },
});
