import { type ReactNode, useRef } from "react";
import { type AppEvent, event } from "../core/events";
import { pageInputs } from "../core/page-inputs";
import { useApp } from "../core/view";
import { classes } from "./colors";
import { useInstanceId } from "./instance";

type CopyLinkButtonProps = {
  /** A text, or the address of the open topic. */
  readonly value: string | ":topic-url";
  readonly caption: ReactNode;
  /** Added to the address of the topic. */
  readonly query?: Readonly<Record<string, string>> | undefined;
  readonly event?: AppEvent | undefined;
  readonly events?: readonly AppEvent[] | undefined;
  readonly className?: string | undefined;
};

/** Copies a value. What follows, such as a notice that it was copied, only does when it was. */
export function CopyLinkButton(props: CopyLinkButtonProps) {
  const { dispatch, text } = useApp();
  const id = useInstanceId();
  const input = useRef<HTMLInputElement>(null);

  const copy = async () => {
    const value = props.value === ":topic-url" ? topicUrl(props.query) : props.value;
    if (await copyText(value, input.current!)) {
      if (props.event) dispatch(props.event);
      for (const each of props.events ?? []) dispatch(each);
    } else {
      const message = text("ui/copy-failed", "Could not copy. Select the text and copy it yourself.");
      dispatch(event(":notifications/show", { kind: ":error", message, "disappear-after": 5000 }));
    }
  };
  return (
    <>
      <input ref={input} id={`clip-${id}`} type="hidden" />
      <button type="button" className={classes("tl sans", props.className)} onClick={copy}>
        {props.caption}
      </button>
    </>
  );
}

/** The browser's address always names the open topic; only its host may be the desktop application's own. */
function topicUrl(query: Readonly<Record<string, string>> = {}): string {
  const search = new URLSearchParams(query).toString();
  return pageInputs(window).url(location.pathname, search && `?${search}`);
}

/** The clipboard of the browser needs a secure page; the copy command works on any, but only with shown text. */
async function copyText(value: string, input: HTMLInputElement): Promise<boolean> {
  if (navigator.clipboard) {
    try {
      await navigator.clipboard.writeText(value);
      return true;
    } catch {
      // The permission was refused: the command below may still be allowed.
    }
  }
  const focused = document.activeElement;
  input.type = "text";
  input.value = value;
  input.select();
  const isCopied = document.execCommand("copy");
  input.type = "hidden";
  if (focused instanceof HTMLElement) focused.focus({ preventScroll: true });
  return isCopied;
}
