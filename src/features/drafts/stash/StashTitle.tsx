import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { setFieldsOp } from "@client/editing/paragraphs/set-fields-op";
import type { Paragraph } from "@model/document/paragraph";
import { type KeyboardEvent, useLayoutEffect, useRef } from "react";

type Props = { readonly item: Paragraph; readonly isFixed?: boolean; readonly onEnter?: () => void };

function TitleInput({ item, onEnter, placeholder }: Props & { readonly placeholder: string }) {
  const { dispatch, text } = useApp();
  const input = useRef<HTMLInputElement>(null);
  const title = item["stash-title"] ?? "";
  // Without it, leaving the field would take back the title that a co-writer gave meanwhile.
  const hasTyped = useRef(false);
  useLayoutEffect(() => {
    // Who comes back from another window goes on behind the space.
    if (!hasTyped.current && input.current!.value.trim() !== title) input.current!.value = title;
  }, [title]);
  const save = (typed: string) => {
    if (hasTyped.current && typed !== title)
      dispatch(event(":set-fields", setFieldsOp(item, [":stash-title", typed || null])[1]));
    hasTyped.current = false;
  };
  const leave = (key: KeyboardEvent<HTMLInputElement>) => {
    if (key.key !== "Enter" && key.key !== "Escape") return;
    key.preventDefault();
    key.stopPropagation();
    key.currentTarget.blur();
    if (key.key === "Enter") onEnter?.();
  };
  return (
    <input
      ref={input}
      className="stash-title"
      aria-label={text("stash/title", "Stash title")}
      placeholder={placeholder}
      onClick={(click) => click.stopPropagation()}
      onChange={() => {
        hasTyped.current = true;
      }}
      onKeyDown={leave}
      onBlur={({ target }) => save(target.value.trim())}
    />
  );
}

/** An item's title, stored when the field is left. */
export function StashTitle(props: Props) {
  const { item, isFixed } = props;
  const untitled = useApp().text("stash/untitled", "Untitled stash");
  if (useQuery(":write-access?") && !isFixed)
    return <TitleInput key={item.id} {...props} placeholder={untitled} />;
  return <span className="stash-title">{item["stash-title"] || <i>{untitled}</i>}</span>;
}
