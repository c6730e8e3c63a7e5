/*
 * Shows thumbnails, avatars, names, a tooltip, shortcut text and a search list. The whole section
 * sits inside UploadUrl with pictureAt as its value, which the sample pictures are meant to be
 * looked up through. The search rows are prepared when the module loads, handed to a fuzzy search
 * when the component mounts, and reach the list through the shared id and not through a prop.
 */
import { event } from "@client/core/loop/events";
import { useApp } from "@client/core/views/view";
import { UploadUrl } from "@client/ui/asset-url";
import { Avatar } from "@client/ui/displays/Avatar";
import { MemberAvatarStack } from "@client/ui/displays/AvatarStack";
import { ImageThumbnail } from "@client/ui/displays/ImageThumbnail";
import { ShortcutKeysLabel } from "@client/ui/displays/ShortcutKeys";
import { InlineNameList } from "@client/ui/displays/small-views";
import { Icon } from "@client/ui/icons/Icon";
import { NoAutoFocus } from "@client/ui/instance";
import { RemoteFuzzyList } from "@client/ui/lists/FuzzyList";
import { usePageTooltip } from "@client/ui/overlays/page-tooltip";
import { useEffect, useRef } from "react";
import { pictureAt } from "../samples/pictures";
import { accounts, card, collaborators, scripts } from "../samples/records";
import { did, Sample } from "../samples/Sample";

export const title = "Pictures and searches";
export const place = 125;
export const columns = 12;

/**
 * Takes at most three scripts and adds an icon, a line of subtext and a pin action to a copy of
 * each, leaving the shared records as they are. The subtext counts from 3, so indexes 0, 1 and 2
 * read Episode 3, 4 and 5. Being built once, the array keeps its identity across renders.
 */
const found = scripts.slice(0, 3).map((script, index) => ({
  ...script,
  "fuzzy/icon": ":phosphor/file-text",
  subtext: `Episode ${index + 3}`,
  action: { icon: ":phosphor/push-pin", "on-click": did(`Pinned ${script.label}`) },
}));

/**
 * The tooltip is attached through a ref and a hook, not through a prop of the button, so the
 * button needs a component of its own. The ref is null until the button is mounted.
 */
function MarginMark() {
  const mark = useRef<HTMLButtonElement>(null);
  usePageTooltip(mark, { body: "Page 12 is locked", placement: ":right" });
  return (
    <button ref={mark} type="button" className="icon-button" aria-label="Locked page">
      <Icon icon=":phosphor/lock-simple" size={16} noColor />
    </button>
  );
}

export default function Pictures() {
  const { dispatch } = useApp();
  // Starts the search once on mount and dismisses it on unmount. The id must equal the fuzzyId of
  // the list below, or the list would look for a search that nobody started.
  useEffect(() => {
    dispatch(event(":fuzzy/start", { "fuzzy-id": ":sample/episodes", coll: found, field: ":label" }));
    return () => dispatch(event(":fuzzy/dismiss", { "fuzzy-id": ":sample/episodes" }));
  }, [dispatch]);
  // Copies the first account before giving it a picture, so other samples that use the same record
  // are not changed.
  const portrait = { ...accounts[0], "image-id": "portrait.svg" };
  // The search is started in the effect alone, so nothing here would bring the list back once it
  // was dismissed. That is why it has noDismissOnSelect and an empty onDismiss. The member stack
  // gets up to three people but a limit of two, which exercises its overflow.
  return (
    <UploadUrl value={pictureAt}>
      <div className="samples is-wide f7">
        <Sample name="Pictures of a card">
          {["marsh.svg", "posts.svg"].map((imageId) => (
            <ImageThumbnail
              key={imageId}
              paragraphId={card.id}
              imageId={imageId}
              wrapperClass="flex-g1 w1"
              className="w-100 br2"
            />
          ))}
        </Sample>
        <div className="flex-col gap3">
          <Sample name="Faces with pictures">
            <Avatar member={portrait} />
            <Avatar member={portrait} ring />
            <Avatar member={portrait} online pxSize={40} />
          </Sample>
          <Sample name="Members">
            <MemberAvatarStack members={collaborators.slice(0, 3)} maxShown={2} />
            <span className="muted">
              <InlineNameList names={["Ines", "Tomas", "Mara"]} />
            </span>
          </Sample>
        </div>
        <div className="flex-col gap3">
          <Sample name="Tooltip of the page">
            <MarginMark />
          </Sample>
          <Sample name="Keys as text">
            <ShortcutKeysLabel shift>M</ShortcutKeysLabel>
          </Sample>
        </div>
        <Sample name="Search outside the view">
          <NoAutoFocus value>
            <RemoteFuzzyList<(typeof found)[number]>
              fuzzyId=":sample/episodes"
              field=":label"
              width={280}
              iconFirst
              highlightMatches
              noDismissOnSelect
              onSelect={({ label }) => dispatch(did(label))}
              onDismiss={() => {}}
            />
          </NoAutoFocus>
        </Sample>
      </div>
    </UploadUrl>
  );
}
