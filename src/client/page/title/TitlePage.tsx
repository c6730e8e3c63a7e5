/*
 * Draws the title sheet, from a closed state with just the title to an open one with image,
 * subtitle, author and three text boxes. The parts take the script, its page settings and the
 * right to write from one shared hook instead of from props, so each can be drawn without its
 * parent passing data down. Inputs save through that hook's functions, while boxes, image and the
 * sheet itself dispatch events. A box is not edited in place: its click asks for the placeholder
 * input, and the panel for that is mounted beside the sheet while it is open.
 */
import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { uploadUrl } from "@client/ui/asset-url";
import { IconButton } from "@client/ui/buttons/IconButton";
import { LoadingDots } from "@client/ui/displays/Dots";
import { ImageUpload } from "@client/ui/inputs/ImageUpload";
import { classes } from "@client/ui/styles/colors";
import { getIn, type Keyword } from "@model/data";
import { sectionWidth } from "@model/document/lines/headers-footers";
import { memo } from "react";
import { HeaderFooterField, templateClasses } from "../HeaderFooter";
import { PlaceholderPanel } from "../paragraphs/PlaceholderPanel";
import { StyleToggle, TitleInput, useTitlePage } from "./title-controls";
import { TITLE_FIELD_ID, type TitleBox } from "./title-events";
import "./title-page.css";

/**
 * The upload is sent under this key and its pending state is read under it. With two different
 * keys the dots would not show while a file is on its way.
 */
const IMAGE_KEY = ":title-page/image";

function ImageWell() {
  const { dispatch, text } = useApp();
  const { script, page, mayWrite } = useTitlePage();
  const isUploading = Boolean(getIn(useQuery(":mutation-status", IMAGE_KEY), [":pending?"]));
  // An image may belong to another script than the open one: its address below uses
  // "image-script-id" and falls back to the open script's own id.
  const imageId = page["image-id"];
  const upload = (file: File) =>
    dispatch(
      event(":scripts/add-image", {
        file,
        key: IMAGE_KEY,
        then: event(":page/set-title-image"),
        "on-error": event(":page/title-image-upload-failed"),
      }),
    );
  const label = text("title/click-add-image", "Click to add image...");
  const remove = text("paragraph.image/remove", "Remove image");
  // While a file is uploading, the dots replace the input and the remove button goes too, so
  // neither a second file nor a removal can be started here. Someone who may not write sees an
  // image if there is one, but no invitation to add one.
  return (
    <div className={classes("title-image", !imageId && mayWrite && !isUploading && "is-empty")}>
      {isUploading ? (
        <LoadingDots />
      ) : (
        <ImageUpload onUpload={upload} disabled={!mayWrite} aria-label={label}>
          {imageId ? (
            <img
              alt=""
              draggable={false}
              src={uploadUrl(`/scripts/${page["image-script-id"] ?? script.id}/${imageId}`)}
            />
          ) : (
            mayWrite && (
              <>
                <span>{label}</span>
                <small>256 x 256 {text("recommended", "recommended")}</small>
              </>
            )
          )}
        </ImageUpload>
      )}
      {imageId && mayWrite && !isUploading && (
        <div className="image-menu">
          <IconButton
            icon=":ui/trash"
            size={16}
            tooltip={remove}
            aria-label={remove}
            onClick={event(":page/remove-title-image")}
          />
        </div>
      )}
    </div>
  );
}

/** Both contact boxes together, in characters. An empty one gives way to a neighbour wider than its limit. */
const CONTACTS_WIDTH = 57;
/**
 * The limit is the width up to which the filled neighbour leaves the empty box its normal share.
 * Beyond it the empty box gets what remains of the common width.
 */
const neighbours = {
  ":contact": { neighbour: "contact-left", limit: 40 },
  ":contact-left": { neighbour: "contact", limit: 33 },
} as const;

function Box({ field, placeholder }: { readonly field: TitleBox; readonly placeholder: string }) {
  const { dispatch } = useApp();
  const { script, page, mayWrite } = useTitlePage();
  const isEdited = useQuery(":page/placeholder-input")?.field === field;
  // Events name the box with a leading colon, the page's record without one, so the key is chosen
  // here.
  const template = page[field === ":source" ? "source" : field === ":contact" ? "contact" : "contact-left"];
  // Text of nothing but spaces counts as empty, as does a missing template.
  const isEmpty = !template?.t?.trim();
  const beside = field === ":source" ? undefined : neighbours[field];
  const taken = beside ? sectionWidth(page[beside.neighbour]?.t) : 0;
  // With nothing in ":contact" and 45 characters in "contact-left", 45 is over 40 and the empty
  // box becomes 57 - 45 = 12ch wide. At exactly 40 it keeps the stylesheet's width. A neighbour of
  // 60 would give -3, which is raised to 0. ":source" has no neighbour and never gives way.
  const givesWay = isEmpty && beside && taken > beside.limit;
  return (
    <button
      type="button"
      disabled={!mayWrite}
      className={classes(
        `title-box is-${field.slice(1)}`,
        templateClasses(template),
        isEmpty && "is-empty",
        isEdited && "is-edited",
      )}
      style={givesWay ? { flex: "none", width: `${Math.max(0, CONTACTS_WIDTH - taken)}ch` } : undefined}
      onClick={() => dispatch(event(":page/open-placeholder-input", { field }))}
    >
      <HeaderFooterField script={script} template={template} fallback={mayWrite && placeholder} />
    </button>
  );
}

type HeadingProps = {
  readonly name: "title" | "subtitle";
  readonly placeholder: string;
  readonly isOpen: boolean;
};

function Heading({ name, placeholder, isOpen }: HeadingProps) {
  const { script, page, mayWrite, saveField } = useTitlePage();
  // For the title and "bold?" this gives [":title/bold?"], the path the toggle gets. The class
  // names below read the same setting as "title/bold?", without the colon, so both spellings must
  // change together.
  const flag = (style: "bold?" | "underline?"): readonly Keyword[] => [`:${name}/${style}`];
  return (
    <div className={`title-row is-${name}`}>
      <TitleInput
        id={name === "title" ? TITLE_FIELD_ID : undefined}
        value={script[name]}
        placeholder={placeholder}
        className={templateClasses({
          "bold?": page[`${name}/bold?`],
          "underline?": page[`${name}/underline?`],
        })}
        onSave={(value, from) => saveField(name, value, from)}
      />
      {isOpen && mayWrite && (
        <div className="title-toggles">
          <StyleToggle style="bold?" path={flag("bold?")} />
          <StyleToggle style="underline?" path={flag("underline?")} />
        </div>
      )}
    </div>
  );
}

function Details() {
  const { text } = useApp();
  // Two values share the name "written-by": the one in the script's info is the phrase above the
  // name and goes through saveInfo, the one on the script itself is the author and goes through
  // saveField.
  const { script, saveField, saveInfo } = useTitlePage();
  // Serves as value and as placeholder. A script without a stored phrase shows it as real text;
  // one whose phrase was stored as an empty string keeps the empty value and shows the
  // placeholder.
  const writtenBy = text("title/written-by", "Written by");
  return (
    <div className={classes("title-details", script.subtitle && "has-subtitle")}>
      <ImageWell />
      <Heading name="subtitle" placeholder={text("title/subtitle", "Subtitle")} isOpen />
      <div className="title-row is-written-by">
        <TitleInput
          value={script.info?.["written-by"] ?? writtenBy}
          placeholder={writtenBy}
          onSave={(value, from) => saveInfo([":written-by"], value, from)}
        />
      </div>
      <div className="title-row is-author">
        <TitleInput
          value={script["written-by"]}
          placeholder={text("title/author", "Author")}
          onSave={(value, from) => saveField("written-by", value, from)}
        />
      </div>
      <div className="title-boxes">
        <Box field=":source" placeholder={text("title/based-on", "Based on...")} />
        <div className="title-contacts">
          <Box field=":contact-left" placeholder={text("title/contact-left", "Left contact details")} />
          <Box field=":contact" placeholder={text("title/contact", "Contact details")} />
        </div>
      </div>
    </div>
  );
}

/** The first sheet of a script. Closed it shows the title alone; a season overview has nothing else and stays open. */
export const TitlePage = memo(function TitlePage({ isSeason }: { readonly isSeason: boolean }) {
  const { dispatch, text } = useApp();
  // The query has to stand before the "||": after it, a season would skip the hook, and React
  // needs the same hooks in each render.
  const isOpen = Boolean(useQuery(":doc-menu/open?")) || isSeason;
  const open = event(":doc-menu/edit-title-page");
  // Whoever was at its foot would otherwise find themselves in the middle of the first page.
  const close = [event(":doc-menu/toggle"), event(":doc-menu/scroll-to-title"), event(":focus/restore")];
  // The capture handler gives up the focus before the click reaches what was clicked. The panel is
  // a sibling of the section, not a child, so clicks inside it do not pass through that handler.
  return (
    <>
      {/* biome-ignore lint/a11y/useKeyWithClickEvents: the button at its foot opens it by keyboard */}
      <section
        aria-label={text("title/title-page", "Title page")}
        className={classes("title-page", isOpen && "is-open")}
        onClickCapture={() => dispatch(event(":focus/blur"))}
        onClick={({ target }) => {
          // A click anywhere else on the closed sheet opens it. The button at the foot sends its
          // own event, so clicks within a button are left to it.
          if (!isOpen && target instanceof Element && !target.closest("button")) dispatch(open);
        }}
      >
        <div className="title-body">
          <Heading name="title" placeholder={text("untitled", "Untitled")} isOpen={isOpen} />
          {isOpen && <Details />}
        </div>
        {!isSeason && (
          <div className="title-expand">
            <IconButton
              circle
              size={20}
              icon={isOpen ? ":chevron/up" : ":chevron/down"}
              aria-label={
                isOpen ? text("title/close", "Close title page") : text("title/open", "Open title page")
              }
              aria-expanded={isOpen}
              onClick={isOpen ? close : open}
            />
          </div>
        )}
      </section>
      {isOpen && <PlaceholderPanel />}
    </>
  );
});
