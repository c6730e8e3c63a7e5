import { log } from "@service/log";
import { serveAction } from "@service/requests/registry";
import { fieldsOf } from "@service/requests/request-checks";

/** Windows tell what is used. It is kept nowhere, and who it was or what came with it isn't shown either. */
serveAction(":track/event", ({ settings }, params) => {
  const name = fieldsOf(params)["event-name"];
  if (settings.logsUsage && typeof name === "string" && /^[\w./-]{1,100}$/.test(name))
    log.info(`Used: ${name}`);
  return {};
});
