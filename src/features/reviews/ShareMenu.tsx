import { event } from "@client/core/loop/events";
import { pageInputs } from "@client/core/start/page-inputs";
import { useApp, useQuery } from "@client/core/views/view";
import { PrimaryButton } from "@client/ui/buttons/buttons";
import { useCopy } from "@client/ui/buttons/CopyLinkButton";
import { IconButton } from "@client/ui/buttons/IconButton";
import { Popover } from "@client/ui/overlays/Popover";
import { useRef } from "react";

function ShareMenu({ token }: { readonly token: string }) {
  const { text } = useApp();
  const copy = useCopy();
  const link = pageInputs(window).url("/reviews/", token);
  const copied = event(":notifications/flash", {
    message: text("ui/copied", "Copied to clipboard"),
    emoji: "📋",
  });
  return (
    <div className="panel review-share-menu">
      <p>{text("reviews/link-info", "Anybody with this link can read what you shared.")}</p>
      <div className="flex-c gap2">
        <input
          className="field minw-0"
          readOnly
          aria-label={text("reviews/link", "Sharing link")}
          value={link}
          onFocus={({ target }) => target.select()}
        />
        <PrimaryButton extraClass="flex-n" onClick={() => copy({ value: link, event: copied })}>
          {text("share/copy-link", "Copy link")}
        </PrimaryButton>
      </div>
    </div>
  );
}

type Props = {
  /** Tells this button from the others; a review's own id for that in its row. */
  readonly menuId: string;
  readonly token: string;
};

export function ShareButton({ menuId, token }: Props) {
  const { text } = useApp();
  const button = useRef<HTMLButtonElement>(null);
  const isOpen = useQuery(":doc-menu.review/share-menu-id") === menuId;
  const toggle = event(":doc-menu.review/toggle-share-menu", { "review-id": menuId });
  return (
    <>
      <IconButton
        ref={button}
        icon=":ui/link"
        size={14}
        small
        color={isOpen ? ":primary" : undefined}
        aria-label={text("reviews/link", "Sharing link")}
        aria-haspopup="dialog"
        aria-expanded={isOpen}
        onClick={toggle}
      />
      <Popover
        open={isOpen}
        anchor={button}
        anchorCorner="bottom center"
        popoverCorner="top center"
        offset={[0, -4]}
        shadowEvent={toggle}
      >
        <ShareMenu token={token} />
      </Popover>
    </>
  );
}
