import { event } from "@client/core/loop/events";
import { useApp } from "@client/core/views/view";
import { SecondaryButton } from "@client/ui/buttons/buttons";

/** A scratch pad for the three sides of a merge. */
export function CompareView() {
  const { dispatch } = useApp();
  return (
    <div className="flex-col gap2 pa4">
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
        <SecondaryButton onClick={event(":admin/compare")}>Show diff</SecondaryButton>
        <SecondaryButton onClick={event(":admin/compare")}>Calculate opss</SecondaryButton>
      </div>
    </div>
  );
}
