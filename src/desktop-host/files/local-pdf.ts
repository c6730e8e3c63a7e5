import { type TopicContext, topic } from "@desktop-host/loop/topics";
import { windowEvent } from "@desktop-host/loop/window-events";
import { component } from "@desktop-host/start/components";
import { heavyJob } from "@engines/jobs/heavy-job";
import { encode, getIn, Tagged } from "@model/data";
import type pdfJob from "./pdf.job";

type Reply = TopicContext["reply"];

declare module "@desktop-host/start/components" {
  interface Components {
    readonly ":app.system/export": {
      /** Answers once: with the file, or with why there is none. */
      readonly pdf: (request: unknown, reply: Reply) => Promise<void>;
    };
  }
}

const runBuild = heavyJob<typeof pdfJob>("desktop-host/files/pdf", { seconds: 120, megabytes: 1536 });

component(":app.system/export", {
  start(_, host) {
    host.log.info("booting :app.system/export");
    return {
      async pdf(request, reply) {
        try {
          const built = await runBuild({ request: encode(request), service: host.service });
          if ("refusal" in built) {
            const answer = { status: 422, response: { error: built.refusal } };
            return reply(windowEvent(":export/failed", { "local?": true, reply: answer }));
          }
          reply(
            windowEvent(":scripts/save-body", {
              ext: "pdf",
              format: ":pdf",
              title: String(getIn(request, [":export-params", ":title"]) ?? "untitled"),
              body: new Tagged("b", Buffer.from(built.bytes).toString("base64")),
              missing: built.missing,
            }),
          );
        } catch (error) {
          host.log.error("No PDF was made", error);
          const reason = error instanceof Error ? error.message : String(error);
          reply(
            windowEvent(":export/failed", { "local?": true }),
            windowEvent(":track-warning", { "error-msg": "export--offline-export-error", reason }),
          );
        }
      },
    };
  },
});

topic(":export/pdf", ({ parts, reply, inBackground }, payload) =>
  inBackground(() => parts[":app.system/export"].pdf(payload, reply)),
);
