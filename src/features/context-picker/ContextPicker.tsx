import { event } from "@client/core/loop/events";
import { useApp } from "@client/core/views/view";
import { textBoxOf } from "@client/richtext/text-offsets";
import { useTypedPast } from "@client/richtext/typed-past";
import { useForm } from "@client/ui/forms";
import { FuzzyList } from "@client/ui/lists/FuzzyList";
import { Popover } from "@client/ui/overlays/Popover";
import type { KeyboardEvent } from "react";
import { form } from "./picker-events";

const close = event(":container-ref-picker/close", { "refocus?": true });

/** The one open picker, under the field that asked for it. */
export function ContextPicker() {
  const { dispatch, text } = useApp();
  const leave = (typed: string) =>
    dispatch(event(":container-ref-picker/close", { "refocus?": true, typed }));
  const { holding, pressedBeside } = useTypedPast(leave);
  const open = useForm(form);
  if (!open) return null;
  const field = textBoxOf(open["paragraph-id"]);
  const closeOnSlash = (key: KeyboardEvent) => {
    if (key.key !== "/") return holding.onKeyDownCapture(key);
    key.preventDefault();
    // What stands between two slashes is text, as in "/very/" or a path.
    const { value } = key.target as HTMLInputElement;
    leave(value && `${value}/`);
  };
  return (
    <Popover
      open
      anchor={field ?? null}
      anchorCorner="bottom left"
      popoverCorner="top left"
      fitAbove
      transitionClass=":none"
      shadowEvent={pressedBeside}
    >
      <div {...holding} onKeyDownCapture={closeOnSlash}>
        <FuzzyList
          items={open.entries}
          field=":title"
          maxResults={25}
          width={Math.min(360, Math.max(240, field?.clientWidth ?? 0))}
          placeholder={text("context/select", "Select a context")}
          noDismissOnSelect
          onSelect={({ target }) =>
            dispatch(event(":container-ref-picker/insert", { "container-ref": target }))
          }
          onDismiss={() => dispatch(close)}
        />
      </div>
    </Popover>
  );
}
