import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { LinkButton, SecondaryButton } from "@client/ui/buttons/buttons";
import { Icon } from "@client/ui/icons/Icon";
import { DialogHeader } from "@client/ui/overlays/DialogHeader";
import { mainModalContent } from "@client/ui/overlays/MainModal";
import type { Achievement } from "@model/modes/challenge";

export const achievementsModal = ":nanowrimo/achievements";

function AchievementRow({ id, label, tickets, "ticket-code": code }: Achievement) {
  const { text } = useApp();
  const message = text("copied-to-clipboard", "Copied to clipboard!");
  return (
    <li>
      <div className="flex-g1">
        {text(`nanowrimo/${id}`, label)}
        <div className="flex-c gap1 f8 muted">
          <Icon icon=":ui/ticket" size={14} />
          {tickets}
        </div>
      </div>
      {code ? (
        <SecondaryButton
          extraClass="mono"
          onClick={[
            event(":clipboard/copy", { text: code }),
            event(":notifications/flash", { message, emoji: "📋️" }),
          ]}
        >
          {code}
        </SecondaryButton>
      ) : (
        <span className="mono muted">*****</span>
      )}
    </li>
  );
}

function Achievements() {
  const { text } = useApp();
  const { achievements = [], "sweepstakes-url": href } = useQuery(":nanowrimo") ?? {};
  return (
    <div className="dialog-card dark-mode achievements">
      <DialogHeader
        title={text("nanowrimo/achievements-title", "Sweepstakes Achievements")}
        close={event(":main-modal/close", {})}
      />
      {href && (
        <p className="f7 muted lh-copy">
          {text("nanowrimo/sweepstakes", "Each code that you unlock can be entered in the sweepstakes.")}{" "}
          {text(
            "nanowrimo/copy-codes",
            "Click unlocked codes to copy them to your clipboard, then enter them here: ",
          )}
          <LinkButton fontSize="f7" onClick={event(":open-link", { href, target: "_blank" })}>
            {href}
          </LinkButton>
        </p>
      )}
      <ul>
        {achievements.map((achievement) => (
          <AchievementRow key={achievement.id} {...achievement} />
        ))}
      </ul>
    </div>
  );
}

mainModalContent(achievementsModal, Achievements);
