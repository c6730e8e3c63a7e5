import { type AppEvent, event } from "@client/core/loop/events";
import { topicUrlPath } from "@client/core/routes/topics";
import { pageInputs } from "@client/core/start/page-inputs";
import { type App, answerNow, useApp } from "@client/core/views/view";
import type { ReactNode } from "react";
import { classes } from "../styles/colors";

type Copy = {
  /** A text, or the address of the open topic. */
  readonly value: string | ":topic-url";
  /** Added to the address of the topic. */
  readonly query?: Readonly<Record<string, string>> | undefined;
  readonly event?: AppEvent | undefined;
  readonly events?: readonly AppEvent[] | undefined;
};

/** Copies a value. What follows, such as a notice that it was copied, only does when it was. */
export function useCopy(): (copy: Copy) => Promise<void> {
  const app = useApp();
  const { dispatch, text } = app;
  return async (copy) => {
    const value = copy.value === ":topic-url" ? topicUrl(app, copy.query) : copy.value;
    if (await copyText(value)) {
      if (copy.event) dispatch(copy.event);
      for (const each of copy.events ?? []) dispatch(each);
    } else {
      const message = text("ui/copy-failed", "Could not copy. Select the text and copy it yourself.");
      dispatch(event(":notifications/show", { kind: ":error", message, "disappear-after": 5000 }));
    }
  };
}

type CopyLinkButtonProps = Copy & { readonly caption: ReactNode; readonly className?: string | undefined };

export function CopyLinkButton(props: CopyLinkButtonProps) {
  const copy = useCopy();
  return (
    <button type="button" className={classes("sans", props.className ?? "tl")} onClick={() => copy(props)}>
      {props.caption}
    </button>
  );
}

/** The page's own address doesn't name the topic in the desktop application. */
function topicUrl(app: App, query: Readonly<Record<string, string>> = {}): string {
  const topic = answerNow(app, ":topic");
  const search = new URLSearchParams(query).toString();
  return pageInputs(window).url(topic ? topicUrlPath(topic) : "", search && `?${search}`);
}

/** The clipboard of the browser needs a secure page; the copy command works on any, but only with shown text. */
export async function copyText(value: string): Promise<boolean> {
  if (navigator.clipboard) {
    try {
      await navigator.clipboard.writeText(value);
      return true;
    } catch {
      // The permission was refused: the command below may still be allowed.
    }
  }
  const focused = document.activeElement;
  const input = document.createElement("textarea");
  input.className = "fixed top-0 o-0";
  // Outside of an open dialog nothing can be selected.
  ([...document.querySelectorAll("dialog:modal")].at(-1) ?? document.body).append(input);
  input.value = value;
  input.select();
  const isCopied = document.execCommand("copy");
  input.remove();
  if (focused instanceof HTMLElement) focused.focus({ preventScroll: true });
  return isCopied;
}
