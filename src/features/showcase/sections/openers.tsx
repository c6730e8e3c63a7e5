/*
 * Shows the controls that open something over the page, such as menus, tooltips, prompts, selects
 * and panels. Opening runs along two paths. Prompts and flagged popovers are opened by events made
 * here and handed to onClick, where a flag name ties a button to its panel; the modal and the
 * sliding panel follow local state instead. Choices come back as events shown in the page head, or
 * as local state for the script and the colour.
 */
import { event } from "@client/core/loop/events";
import { useApp } from "@client/core/views/view";
import { LinkButton, PrimaryButton, SecondaryButton } from "@client/ui/buttons/buttons";
import { CheckButton } from "@client/ui/buttons/CheckButton";
import { CopyLinkButton } from "@client/ui/buttons/CopyLinkButton";
import { IconButton } from "@client/ui/buttons/IconButton";
import { InfoButton } from "@client/ui/buttons/InfoButton";
import { ToolbarButton } from "@client/ui/buttons/ToolbarButton";
import { FormErrorList } from "@client/ui/displays/small-views";
import type { PromptRequest } from "@client/ui/interface-state";
import { FuzzyList } from "@client/ui/lists/FuzzyList";
import { useContextMenu } from "@client/ui/overlays/ContextMenu";
import { MenuButton, SegmentButton } from "@client/ui/overlays/MenuButton";
import { DialogPanel, Modal } from "@client/ui/overlays/Modal";
import { type MenuItem, menuEntries } from "@client/ui/overlays/menu-item";
import type { Flag } from "@client/ui/overlays/open-flag";
import { PopoverAround, PopoverOverlay } from "@client/ui/overlays/Popover";
import { AnchoredTooltip } from "@client/ui/overlays/Tooltip";
import { ColorPicker, colorSelectOptions } from "@client/ui/pickers/ColorPicker";
import { Select } from "@client/ui/pickers/Select";
import type { Color } from "@client/ui/styles/colors";
import { useState } from "react";
import { scripts } from "../samples/records";
import { did, Sample } from "../samples/Sample";
import { useSampleMenu } from "./menu";

export const title = "What opens";
export const place = 70;
export const columns = 7;

/**
 * Builds the event that opens a prompt; nothing opens until it is dispatched. The request type
 * leaves out then, because ok fills that place. As ok is itself an event, it can be another
 * prompt.
 */
const ask = (request: Omit<PromptRequest, "then">, ok = did("OK")) =>
  event(":ui.prompt/open", { ...request, then: ok });

/**
 * Shared by the prompts that ask for a name. They all use the same value-key, and as const keeps
 * the literal types that the request expects.
 */
const naming = { "value-key": ":sample/name", input: { caption: "Name" } } as const;

/**
 * Each key becomes the text of a link below. Twice is a chain: the then of the first prompt is the
 * event that opens the second, whose own then is the default "OK" report. Transfer combines a
 * select that disallows a blank, a password and a required toggle in one request. The events are
 * built once, when the module loads.
 */
const prompts = {
  Rename: ask({ message: "Rename draft", ...naming, "default-value": "Second draft" }),
  Twice: ask({ message: "New folder", ...naming }, ask({ message: "And its first script", ...naming })),
  Storyline: ask({
    message: "New storyline",
    "beta?": true,
    inputs: [
      { "value-key": ":sample/storyline", caption: "Title", hint: "Shown on its cards" },
      { "value-key": ":sample/hue", caption: "Colour", type: "color", "default-value": "teal" },
    ],
    buttons: [{ label: "Save and add another", event: did("Another") }],
  }),
  Transfer: ask({
    message: "Transfer the script",
    info: ["You become an author.", { label: "About roles", href: "/help" }],
    "value-key": ":sample/owner",
    select: {
      "none-label": "Choose the owner",
      items: [
        ["Mara", "mara"],
        ["Wen", "wen"],
      ],
      "disallow-blank?": true,
    },
    inputs: [{ "value-key": ":sample/pass", caption: "Password", type: "password" }],
    "required-toggle": { label: "I understand", "toggle-key": ":sample/understood?" },
  }),
};

/**
 * One event serves for opening and closing, since it flips the flag. A button and its panel must
 * therefore name exactly the same flag.
 */
const toggle = (flag: Flag) => event(":ui/toggle", { flag });

/**
 * The content of both sample panels. It takes the flag of the panel it stands in, so that its
 * buttons can close that panel; as the event flips the flag, this relies on the panel being open
 * when they are pressed. "Write on" passes two events in an array, the report and then the toggle,
 * while "Not now" passes only the toggle.
 */
const reminder = (flag: Flag) => (
  <div className="flex-c gap2 f7 no-wrap">
    <span className="mr2">Two pages to today's goal</span>
    <PrimaryButton small onClick={[did("Writing"), toggle(flag)]}>
      Write on
    </PrimaryButton>
    <SecondaryButton small onClick={toggle(flag)}>
      Not now
    </SecondaryButton>
  </div>
);

/**
 * The index starts at 0, so the names run from "Scene 1" to "Scene 100". The scene list takes them
 * all, the "Move to" menu only the first forty.
 */
const many = Array.from({ length: 100 }, (_, index) => `Scene ${index + 1}`);

export default function Openers() {
  // dispatch is for the handlers that are functions and have to send their event themselves; most
  // buttons take the event directly. text is passed on to the colour options.
  const { dispatch, text } = useApp();
  // Called once and shared by the menus below, so turning "Show comments" on or off in one of them
  // shows in the others too.
  const items = useSampleMenu();
  const moves = many.slice(0, 40).map((label) => ({ label, "on-click": did(label) }));
  // Forty entries, "Scene 1" to "Scene 40", make this a long submenu beside the short ones of the
  // sample menu.
  const moveTo: MenuItem = { label: "Move to", popover: { items: moves } };
  // Appends "Move to" to a new array and leaves items as it was. The entry therefore appears where
  // this handler is used, on the right click, the icon button and the modal card, but not in the
  // menu buttons.
  const openContextMenu = useContextMenu([...menuEntries(items), moveTo]);
  // Shared by the colour select and the first colour picker, so a choice in one shows in the
  // other. The select turns an empty value into undefined, which stands for no colour.
  const [color, setColor] = useState<Color | undefined>("violet");
  // Undefined means that no script is chosen, the case for which the select is given "No script".
  // Clearing the select goes back to it.
  const [script, setScript] = useState<unknown>();
  // One state for both panels, so at most one of them is open; undefined means neither.
  const [panel, setPanel] = useState<"modal" | "slide">();
  // Dismissing sends toggle-off and not the flipping toggle, so a flag that is already off stays
  // off. The flag has to match the one in the popover of the "Go to scene" button, where this list
  // is shown. All hundred scenes are passed in, with 64 as the initial limit.
  const scenes = (
    <FuzzyList
      items={many}
      initialLimit={64}
      onSelect={(scene) => dispatch(did(scene))}
      onDismiss={() => dispatch(event(":ui/toggle-off", { flag: ":sample/scenes?" }))}
    />
  );
  // The modal clears the panel state through its shadowEvent, the sliding panel through its "Done"
  // button. Their aria-labelledby values have to match the ids of the titles inside them, or the
  // dialogs lose their names. The two reminder panels need no state here: the same flag is given
  // to the link, the panel and the reminder in it. The context menu opener also sits on the modal
  // card, which shows a menu opening above a dialog.
  return (
    <div className="samples">
      <Sample name="Menus">
        <MenuButton items={items} aria-label="More" />
        <MenuButton items={items} icon=":sidebar/search" aria-label="Find an action" fuzzySearch />
        <SecondaryButton small transparent borderColor="dark-ui-off">
          {/* biome-ignore lint/a11y/noStaticElementInteractions: the same menu has a button beside it */}
          <span onContextMenu={openContextMenu}>Right click</span>
        </SecondaryButton>
        <IconButton icon=":ui/more" size={16} aria-label="The same by a button" onClick={openContextMenu} />
      </Sample>
      <Sample name="Tools">
        <ToolbarButton icon=":format/b" tooltip="Bold" active onClick={did("Bold")} />
        <ToolbarButton
          icon=":sidebar/focus"
          tooltip="Focus mode"
          tooltipShortcut=":focus-mode"
          onClick={did("Focus")}
        />
        <ToolbarButton
          icon=":sidebar/scenes"
          tooltip="Go to scene"
          popover={[":sample/scenes?", "bottom left", "top left", scenes]}
        />
        <ToolbarButton icon=":arrow/undo" tooltip="Undo" disabled />
        <AnchoredTooltip label="Three new comments">
          <IconButton icon=":sidebar/comments" size={16} badgeCount={3} bubbleColor=":primary" />
        </AnchoredTooltip>
      </Sample>
      <Sample name="Prompts">
        {Object.entries(prompts).map(([name, open]) => (
          <LinkButton key={name} fontSize="f7" className="mr1 h2" onClick={open}>
            {name}
          </LinkButton>
        ))}
      </Sample>
      <Sample name="Selects">
        <Select
          aria-label="Script"
          entries={scripts}
          activeValue={script}
          noneLabel="No script"
          fuzzySearch
          onSelect={({ value }) => setScript(value)}
          onClear={() => setScript(undefined)}
        />
        <Select aria-label="Locked" entries={[]} activeLabel="Letter" disabled />
      </Sample>
      <Sample name="Colours">
        <Select
          aria-label="Colour"
          entries={colorSelectOptions(text, "None", true)}
          activeValue={color}
          noneLabel="None"
          onSelect={({ value }) => setColor(value ? String(value) : undefined)}
        />
        <ColorPicker color={color} onChange={setColor} horizontal />
        <ColorPicker color={null} onChange={setColor} disabled />
      </Sample>
      <Sample name="Segments">
        <div className="flex h2 ba b--dark-ui-off br2 f7 overflow-hidden">
          <SegmentButton index={0} label="Draft 2" hoverColor="light-ui-off" onClick={did("Draft")} />
          <SegmentButton
            index={1}
            label="Scene 14"
            borderColor="dark-ui-off"
            hoverColor="light-ui-off"
            className="pr2"
            popover={{ items, icon: ":caret/down", size: 12, "aria-label": "Scene menu" }}
          />
        </div>
      </Sample>
      <Sample name="Over the page">
        <LinkButton fontSize="f7" className="mr1 h2" onClick={() => setPanel("modal")}>
          Modal
        </LinkButton>
        <LinkButton fontSize="f7" className="h2" onClick={() => setPanel("slide")}>
          Sliding panel
        </LinkButton>
        <Modal
          open={panel === "modal"}
          aria-labelledby="sample-modal"
          shadowEvent={() => setPanel(undefined)}
        >
          {/* biome-ignore lint/a11y/noStaticElementInteractions: the same menu has a button in it */}
          <div className="dialog-card" onContextMenu={openContextMenu}>
            <h2 id="sample-modal" className="dialog-title flex-bc">
              Menus open above a dialog <MenuButton items={items} aria-label="Actions" />
            </h2>
            <FormErrorList errors={["The title is missing.", "The date has passed."]} />
          </div>
        </Modal>
        <DialogPanel open={panel === "slide"} deskOnly aria-labelledby="sample-slide">
          <div className="flex-bc pa3p5">
            <span id="sample-slide" className="dialog-title">
              Three scenes were changed
            </span>
            <PrimaryButton onClick={() => setPanel(undefined)}>Done</PrimaryButton>
          </div>
        </DialogPanel>
      </Sample>
      <Sample name="Panels">
        <PopoverAround
          open=":sample/around?"
          anchorCorner="bottom left"
          popoverCorner="top left"
          content={<div className="panel pa3 mv1">{reminder(":sample/around?")}</div>}
        >
          <LinkButton fontSize="f7" className="mr1 h2" onClick={toggle(":sample/around?")}>
            Beside
          </LinkButton>
        </PopoverAround>
        <LinkButton fontSize="f7" className="h2" onClick={toggle(":sample/overlay?")}>
          In the corner
        </LinkButton>
        <PopoverOverlay flag=":sample/overlay?">
          <div className="panel pa3 ma3">{reminder(":sample/overlay?")}</div>
        </PopoverOverlay>
      </Sample>
      <Sample name="With icons">
        <InfoButton
          aria-label="About pages"
          label="A page is about a minute on the screen, whatever is on it."
        />
        <PrimaryButton small icon=":ui/plus">
          New
        </PrimaryButton>
        <SecondaryButton small pill iconRight=":arrow/right">
          Next
        </SecondaryButton>
        <SecondaryButton small spinningIcon>
          Sync
        </SecondaryButton>
      </Sample>
      <Sample name="On">
        <SecondaryButton small active>
          Starred
        </SecondaryButton>
        <IconButton icon=":sidebar/pin" size={16} small active primaryFill variant="fill" />
        <CheckButton state onClick={did("Checked")} label="Done" />
      </Sample>
      <Sample name="Copying">
        <CopyLinkButton
          value="https://example.com/low-water"
          caption="Copy link"
          event={did("Copied")}
          className="button secondary-button is-small ph2 f7"
        />
      </Sample>
    </div>
  );
}
