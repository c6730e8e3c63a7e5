import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { nameOfBeat } from "@model/document/paragraph-text";
import type { ParagraphId } from "@model/document/rich-text";
import { safeLink } from "@model/document/safe-link";
import { useEffect, useRef, useState } from "react";
import { menuFlags } from "../format-events";
import { Tool } from "./Tool";

const closeMenu = event(":ui/toggle-off", { flag: menuFlags.link });

export function LinkPreview({ link }: { readonly link: string }) {
  const { text } = useApp();
  const mayWrite = useQuery(":write-access?");
  const href = safeLink(link);
  return (
    <>
      {href ? (
        <a className="format-link" href={href} target="_blank" rel="noopener noreferrer">
          {link}
        </a>
      ) : (
        <span className="format-link">{link}</span>
      )}
      {mayWrite && (
        <Tool
          icon=":format/unlink"
          label={text("format/remove-link", "Remove link")}
          onClick={[event(":focus/format", { link: "" }), event(":text-format-menu/close")]}
        />
      )}
    </>
  );
}

export function ParagraphLinkMenu({ id }: { readonly id: ParagraphId }) {
  const { text } = useApp();
  const target = useQuery(":paragraph-raw", id);
  if (!target) return <span className="format-link">{text("not-found", "Not found")}</span>;
  const title = nameOfBeat(target) || text("untitled", "Untitled");
  return (
    <Tool
      icon=":ui/app"
      size={12}
      label={title}
      caption={title}
      shortcut={{ key: "Enter", "mod?": true }}
      className="format-link"
      onClick={[event(":outline/open-item", { id }), closeMenu]}
    />
  );
}

function LinkInput() {
  const { dispatch, text } = useApp();
  const [link, setLink] = useState("");
  const input = useRef<HTMLInputElement>(null);
  useEffect(() => input.current?.focus({ preventScroll: true }), []);
  const href = safeLink(link);
  const isInvalid = link.trim() !== "" && !href;
  const apply = () => {
    if (isInvalid) return;
    dispatch(event(":focus/format", { link: href ?? "" }));
    dispatch(closeMenu);
  };
  const cancel = event(":text-format-menu/close", { "restore-focus?": true });
  return (
    <>
      <input
        ref={input}
        className="format-input"
        aria-label={text("format/link-address", "Link address")}
        aria-invalid={isInvalid}
        placeholder="https://example.com"
        value={link}
        onChange={(change) => setLink(change.target.value)}
        onKeyDown={(key) => {
          if (key.key !== "Enter" && key.key !== "Escape") return;
          // The text gets the keyboard back, and must not get this key with it.
          key.preventDefault();
          key.stopPropagation();
          if (key.key === "Enter") apply();
          else dispatch(cancel);
        }}
      />
      <Tool icon=":ui/check" label={text("ok-btn", "Ok")} disabled={isInvalid} onClick={apply} />
      <Tool icon=":ui/close" label={text("close", "Close")} onClick={cancel} />
    </>
  );
}

/** Shows where the selection leads, or asks where it should. */
export function LinkMenu() {
  const { link, "paragraph-link": target } = useQuery(":tfm/formats") ?? {};
  return link ? <LinkPreview link={link} /> : target ? <ParagraphLinkMenu id={target} /> : <LinkInput />;
}
