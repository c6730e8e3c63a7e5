/*
 * Shows three notices in two ways: drawn in place, where they stay, and sent to the page's notice
 * layer by the links below. Both ways use the same three records, so what stands here and what
 * pops up carry the same content.
 */
import { event } from "@client/core/loop/events";
import { LinkButton } from "@client/ui/buttons/buttons";
import { FlashNotice, NoticeToast } from "@client/ui/overlays/NoticeLayer";
import type { Notice } from "@client/ui/overlays/notice-events";
import { did } from "../samples/Sample";

export const title = "Notices";
export const place = 60;
export const columns = 3;
export const isBare = true;

const hint: Notice = { "flash?": true, emoji: "💡", message: "Next time try", shortcut: ":board" };
const success: Notice = { kind: ":success", message: "Template Imported!" };
const failure: Notice = {
  kind: ":error",
  title: "Could not save the title",
  message: "Your text is safe on this computer. We will try again when you are online.",
  button: { label: "Retry", event: did("Retried"), "ok?": true },
};

/**
 * Adds the id and the time that a notice drawn in place has to bring itself. Both are constants,
 * so each render gives the same result; the shared id does no harm, as the notices are drawn one
 * by one and not as a keyed list.
 */
const standing = (notice: Notice) => ({ ...notice, id: "sample", "shown-at": new Date(0) });

export default function Notices() {
  // The property names become the link texts and the React keys.
  const shown = Object.entries({ Hint: hint, Success: success, Failure: failure });
  // Only the events add "disappear-after", to a copy of the notice. The records stay unchanged,
  // and the standing notices carry no such entry.
  return (
    <div className="flex-col items-center gap2p5">
      <FlashNotice notice={standing(hint)} />
      <NoticeToast notice={standing(success)} />
      <NoticeToast notice={standing(failure)} />
      <div className="flex gap3 mt1">
        {shown.map(([name, notice]) => (
          <LinkButton
            key={name}
            fontSize="f7"
            onClick={event(":notifications/show", { ...notice, "disappear-after": 5000 })}
          >
            {name}
          </LinkButton>
        ))}
      </div>
    </div>
  );
}
