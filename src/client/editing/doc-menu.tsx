import { event, handle } from "@client/core/loop/events";
import type { Keyword } from "@model/data";

handle(":doc-menu/apply-template-prompt", ({ state, text }) => {
  const { outline = [], format = [] } = state["desk/state"]?.templates ?? {};
  const templates = [...outline, ...format];
  const question = event(":ui.prompt/open", {
    message: text("templates/apply-format", "Apply formatting template"),
    body: (
      <div>
        <p>🚨 {text("templates/sure", "Are you sure you want to apply a template?")}</p>
        <p>{text("templates/this-will", "This will:")}</p>
        <ul className="bullets">
          <li>{text("templates/overwrites", "Overwrite existing formatting")}</li>
          <li>
            {text("templates/only-format", "Only import formatting of that template (no beats/outline)")}
          </li>
          <li>{text("templates/irreversible", "Is irreversible")}</li>
        </ul>
      </div>
    ),
    "value-key": ":template-to-apply",
    select: {
      "none-label": text("templates/select", "Select template to apply"),
      "disallow-blank?": true,
      items: templates.map(({ id, description }) => [description, id] as const),
    },
    then: event(":templates/apply-format"),
  });
  return { dispatch: [question] };
});

const tabs: ReadonlyMap<Keyword | undefined, Keyword> = new Map([
  [":headers-footers", ":headers-footers"],
  [":page", ":page"],
  [":info", ":info"],
  [":numbers", ":production"],
]);

handle(":doc-menu/open-panel", ({ state, text }, payload) => {
  const { kind, "close?": closes } = payload ?? {};
  if (kind === ":numbers" && !closes && !state.edit?.draft?.master) {
    const message = text("numbers/alt-draft", "Numbers can only be assigned in the main draft.");
    return { dispatch: [event(":notifications/show", { kind: ":warn", message })] };
  }
  return {
    dispatch: [
      event(":ui/toggle", { flag: ":settings/modal-open?", "open?": !closes, "close?": closes }),
      event(":settings-menu/open-tab", { tab: tabs.get(kind) ?? ":elements" }),
      ...(kind ? [event(":doc-menu/switch-kind", { kind })] : []),
    ],
  };
});
