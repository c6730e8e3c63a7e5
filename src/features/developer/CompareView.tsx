/*
 * Draws three text areas and copies what is typed in them into the application's state. Each
 * change sends `:admin/set-doc` with a single key, the label in lower case, and the handler writes
 * it below `:admin`, `:compare-docs`. Nothing here reads the state back into the text areas, so a
 * text that is set from elsewhere doesn't show in them.
 */
import { event, handle } from "@client/core/loop/events";
import { setKeysAt } from "@client/core/state/set-at";
import { useApp } from "@client/core/views/view";
import { SecondaryButton } from "@client/ui/buttons/buttons";
import "./developer.css";

/**
 * The keys are optional since an event carries one side at a time: typing "a" under Master sends
 * `{ master: "a" }`. They have to match the labels in lower case, so a renamed label needs a
 * renamed key.
 */
type Texts = { readonly base?: string; readonly master?: string; readonly head?: string };

declare module "@client/core/state/state" {
  interface State {
    readonly admin?: { readonly "compare-docs"?: Texts };
  }
}

declare module "@client/core/loop/events" {
  interface Events {
    ":admin/set-doc": Texts;
    ":admin/compare": null;
  }
}

handle(":admin/set-doc", (_, texts) => ({
  "apply-ops": setKeysAt([":admin", ":compare-docs"], texts),
}));

handle(":admin/compare", () => undefined);

/** A scratch pad for the three sides of a merge. */
export default function CompareView() {
  const { dispatch } = useApp();
  return (
    <div className="comparison-pad">
      <div className="flex-col gap2">
        {["Base", "Master", "Head"].map((label) => (
          <label key={label} className="flex-col gap1 f7 medium">
            {label}
            <textarea
              rows={8}
              className="pa2 ba b--dark-ui-off br2 bg-page"
              onChange={({ target }) =>
                dispatch(event(":admin/set-doc", { [label.toLowerCase()]: target.value }))
              }
            />
          </label>
        ))}
        <div className="flex gap2">
          <SecondaryButton small onClick={event(":admin/compare")}>
            Show diff
          </SecondaryButton>
          <SecondaryButton small onClick={event(":admin/compare")}>
            Calculate opss
          </SecondaryButton>
        </div>
      </div>
      <div className="pa4 bg-page br2">hello</div>
    </div>
  );
}
