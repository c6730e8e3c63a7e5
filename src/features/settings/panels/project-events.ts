import type { Effects } from "@client/core/loop/effects";
import { handle } from "@client/core/loop/events";
import { type Action, action } from "@client/core/records/mutations";
import type { ProjectId } from "@client/core/records/script-records";
import type { Text } from "@client/core/views/translation";

type Of = { readonly "project-id": ProjectId };
type DefaultTemplate = Of & { readonly "template-id": string | null };

declare module "@client/core/loop/events" {
  interface Events {
    ":projects/enable-audit-log": Of;
    ":projects/set-default-template": DefaultTemplate;
  }
}

declare module "@client/core/records/mutations" {
  interface Mutations {
    ":projects/enable-audit-log": (params: Of) => object;
    ":projects/set-default-template": (params: DefaultTemplate) => object;
  }
}

const save = (text: Text, { "project-id": id }: Of, change: Action): Effects => ({
  mutate: [
    {
      action: change,
      queue: [":projects", id],
      "error-notice": {
        "default-message": text("projects/save-failed", "The project could not be changed."),
      },
    },
  ],
});

handle(":projects/enable-audit-log", ({ text }, of) =>
  save(text, of, action(":projects/enable-audit-log", of)),
);

handle(":projects/set-default-template", ({ text }, of) =>
  save(text, of, action(":projects/set-default-template", of)),
);
