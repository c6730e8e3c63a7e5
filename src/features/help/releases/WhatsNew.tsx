/*
 * Draws the list of release notes in the main modal. WhatsNew reads the visible notes and hands
 * each to Entry, which drops the items that exclude this product and hands the others to Item.
 * There `linkOf` turns the item's `more` into a label and the events of a click. Nothing is kept
 * in the components: clicks leave as events, and the queries bring back what has changed. The last
 * statement registers WhatsNew under the id that `:desk/show-release-notes` opens, so the module
 * has to be imported before that event can show anything.
 */
import { type AppEvent, event } from "@client/core/loop/events";
import { dateText } from "@client/core/views/time-text";
import { type App, useApp, useQuery } from "@client/core/views/view";
import { LinkButton } from "@client/ui/buttons/buttons";
import { Pill } from "@client/ui/displays/Pill";
import { Icon } from "@client/ui/icons/Icon";
import { Checkbox } from "@client/ui/inputs/Checkbox";
import { DialogHeader } from "@client/ui/overlays/DialogHeader";
import { mainModalContent } from "@client/ui/overlays/MainModal";
import { helpPath } from "@model/help/articles";
import { appName, flavourId, version } from "@model/product/build";
import { isVersionOlder } from "@model/product/versions";
import type { ReleaseItem, ReleaseNote } from "./release-note";
import "./whats-new.css";

/** Whether the installed application is too old for what an entry tells of; a page on the web never is. */
export const needsUpdate = (isApp: boolean, running: string, needed: string | undefined): boolean =>
  isApp && Boolean(isVersionOlder(running, needed));

const close = event(":main-modal/close");

/**
 * Tells the three forms of `more` apart. The test for a string has to come first, since `in`
 * throws on a string. Whatever has no `event` key is taken for an event itself and gets the
 * general label "Try it...".
 */
function linkOf({ more }: ReleaseItem, text: App["text"]): { label: string; events: AppEvent[] } | undefined {
  if (!more) return undefined;
  // An article opens in a tab of its own, so the list stays open behind it.
  if (typeof more === "string")
    return {
      label: `${text("learn-more", "Learn more")}...`,
      events: [event(":open-link", { "backend-path": helpPath(more), target: "_blank" })],
    };
  // `close` stands before the event, so that a dialog which the event opens isn't the one that
  // gets closed.
  if ("event" in more) return { label: more.label, events: [close, more.event] };
  return { label: `${text("releases/try-it", "Try it")}...`, events: [close, more] };
}

/**
 * Title, description and link may each be missing. A link that stands alone takes the larger size
 * f6, one that follows text takes f7.
 */
function Item({ item }: { readonly item: ReleaseItem }) {
  const { text } = useApp();
  const link = linkOf(item, text);
  return (
    <li>
      {item.title && <span className="semibold">{item.title} </span>}
      {item.description}
      {link && (
        <>
          {" "}
          <LinkButton
            color=":blue-70"
            fontSize={item.title || item.description ? "f7" : "f6"}
            onClick={link.events}
          >
            {link.label}
          </LinkButton>
        </>
      )}
    </li>
  );
}

function Entry({ note }: { readonly note: ReleaseNote }) {
  const { text } = useApp();
  // A note without a `version` is never too old, so both hints below appear only where there is a
  // version to name.
  const isOld = needsUpdate(Boolean(useQuery(":system/app?")), version, note.version);
  const day = dateText(note["released-on"]);
  const unpublished = note["unpublished?"] && (
    <span className="orange-70 f7">{text("releases/unpublished", "Unpublished")}</span>
  );
  // A small note ends here as a single line: its icon, label and items aren't drawn, even if it
  // has them.
  if (note["small?"])
    return (
      <li className="release-head muted f7">
        <span>{note.title ?? text("releases/minor", "Minor improvements")}</span>
        {unpublished}
        {isOld && (
          <span>{text("releases/update-to-version", "Update to version %1 or later", [note.version])}</span>
        )}
        <time>{day}</time>
      </li>
    );
  // Goes into class names such as `bg-blue-10` and `blue-70`.
  const color = note["label-color"] ?? "blue";
  // Whole notes were already chosen by `apps` in release-notes.ts; this drops single items.
  // "Import and export" has three, of which either product shows two.
  const items = note.items?.filter((item) => !item["exclude-apps"]?.includes(flavourId)) ?? [];
  return (
    <li>
      <div className="release-head">
        {note.icon && <Icon icon={note.icon} size={20} color="muted" />}
        <h3 className="f5 semibold">{note.title}</h3>
        {note.label && (
          <Pill fontSize="f8" background={`bg-${color}-10`} color={`${color}-70`}>
            {note.label}
          </Pill>
        )}
        {unpublished}
        <time className="muted f7">{day}</time>
      </div>
      {isOld && (
        <p className="orange-70 f7">
          {text(
            "releases/needs-update",
            "Update %1 to version %2 or later to use these features. You are using version %3.",
            [appName, note.version, version],
          )}
        </p>
      )}
      <ul className="release-items">
        {items.map((item) => (
          <Item key={`${item.title} ${item.description}`} item={item} />
        ))}
      </ul>
    </li>
  );
}

function WhatsNew() {
  const { dispatch, text } = useApp();
  const notes = useQuery(":visible-release-notes") ?? [];
  // The setting says "do not show" while the checkbox says "show", so the box is checked when this
  // is false. An account that never chose has no value and sees it checked. A click stores the
  // opposite of the present value.
  const isHidden = Boolean(useQuery(":settings/do-not-show-releases?"));
  return (
    <div className="dialog-card">
      <DialogHeader title={text("desk/whats-new", "What's new?")} close={close} />
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: it scrolls, also by keys */}
      <ul className="release-notes" tabIndex={0} aria-labelledby="ui-prompt-title">
        {notes.map((note) => (
          <Entry key={`${note.title} ${+note["released-on"]}`} note={note} />
        ))}
      </ul>
      <footer className="release-footer">
        <Checkbox
          id="show-releases"
          status={isHidden ? ":unchecked" : ":checked"}
          onClick={() =>
            dispatch(event(":settings/set", { p: [":release-notes", ":do-not-show?"], v: !isHidden }))
          }
        />
        <label htmlFor="show-releases" className="flex-g1">
          {text("releases/show-after-updates", "Show after updates")}
        </label>
        <LinkButton fontSize="f7" onClick={event(":open-feature-requests")}>
          {text("releases/request-feature", "Request new Feature")}
        </LinkButton>
      </footer>
    </div>
  );
}

mainModalContent(":whats-new", WhatsNew);
