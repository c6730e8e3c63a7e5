/*
 * Draws a modal dialog over the editor that pairs a list of sections with the settings of the
 * chosen one. The choice lives in the state: an entry dispatches `:doc-menu/switch-kind`,
 * `:doc-menu/current-kind` brings the value back, and both the list and the pane follow it. Page,
 * headers and numbers share that one value with the element kinds, so a section is either a fixed
 * keyword or a kind. The dialog shows only while its flag is on and the topic is a draft.
 */
import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { useWorkplace } from "@client/core/window/workplace";
import { kindIcon } from "@client/editing/toolbar/ElementChooser";
import { placeOverEditor } from "@client/shell/places";
import { PrimaryButton, SecondaryButton } from "@client/ui/buttons/buttons";
import { IconButton } from "@client/ui/buttons/IconButton";
import { BetaBadge } from "@client/ui/displays/small-views";
import { DialogButtons } from "@client/ui/overlays/DialogButtons";
import { Modal } from "@client/ui/overlays/Modal";
import { useOpen } from "@client/ui/overlays/open-flag";
import { closesWithScreen } from "@client/ui/overlays/with-screen";
import { classes } from "@client/ui/styles/colors";
import { arrowKeys, ListEntry } from "@features/settings/SettingsEntry";
import type { Keyword } from "@model/data";
import { HeadersPane } from "../page/HeadersPane";
import { DialogueNumbersPane, SceneNumbersPane } from "../page/NumberPanes";
import { PagePane } from "../page/PagePane";
import { ChoiceSelect } from "../rows";
import { ElementEditor } from "./ElementEditor";
import { useEditedKind, useKinds } from "./use-kinds";

/**
 * The opener, the modal's `useOpen` and the close event must all use this same flag.
 */
export const advancedFlag = closesWithScreen(":format/advanced-options?");
const close = event(":ui/toggle-off", { flag: advancedFlag });
const switchTo = (kind: Keyword) => event(":doc-menu/switch-kind", { kind });

type Section = {
  readonly value: Keyword;
  readonly label: string;
  readonly icon: Keyword;
  /**
   * Set when the kind's own label is missing or blank; the entry then shows the kind's `name`,
   * muted and in italics.
   */
  readonly isUnnamed?: boolean;
};

function useSections(): readonly Section[] {
  const { text } = useApp();
  const numbers = `${text("scene", "Scene")} / ${text("format/dialog-numbers", "Dialog numbers")}`;
  return [
    { value: ":page", label: text("page", "Page"), icon: ":settings/layout" },
    {
      value: ":headers-footers",
      label: text("headers-footers", "Headers and Footers"),
      icon: ":settings/headers",
    },
    { value: ":numbers", label: numbers, icon: ":ui/hash" },
    ...useKinds().map(({ kind, name, label }) => ({
      value: kind,
      label: name,
      icon: kindIcon(kind),
      isUnnamed: !label?.trim(),
    })),
  ];
}

function SectionList({ current }: { readonly current: Keyword | undefined }) {
  const { dispatch, text } = useApp();
  const sections = useSections();
  const mayWrite = useQuery(":write-access?");
  const label = text("format/section", "Section");
  const add = {
    label: text("format/add-element", "Add element"),
    onClick: event(":doc-menu/create-element"),
  };
  // The condition is itself a hook call, so it runs on each render. A hook added below this early
  // return would be skipped in narrow windows and break React's order of hooks.
  if (useQuery(":window/narrow?")) {
    return (
      <nav className="flex-bc gap2 ph3 pt2">
        <ChoiceSelect
          label={label}
          entries={sections}
          value={current}
          onChoose={(to) => dispatch(switchTo(to))}
        />
        {mayWrite && <IconButton icon=":phosphor/plus" size={16} caption={add.label} onClick={add.onClick} />}
      </nav>
    );
  }
  // `isUnnamed` is taken out before the spread, so `ListEntry` receives just the label and icon
  // from the rest. The margin under `:numbers` parts the fixed sections from the element kinds.
  return (
    <nav aria-label={label} className="settings-entries" onKeyDown={arrowKeys("ArrowUp", "ArrowDown")}>
      {sections.map(({ value, isUnnamed, ...entry }) => (
        <ListEntry
          key={value}
          {...entry}
          isCurrent={value === current}
          className={classes(value === ":numbers" && "mb3", isUnnamed && "i muted")}
          onClick={switchTo(value)}
        />
      ))}
      {mayWrite && <ListEntry {...add} isQuiet icon=":phosphor/plus" />}
    </nav>
  );
}

/**
 * Whatever is not one of the three fixed sections, undefined included, falls to the element
 * editor. That editor finds its kind through `useEditedKind`, not through this prop.
 */
function Pane({ section }: { readonly section: Keyword | undefined }) {
  if (section === ":page") return <PagePane />;
  if (section === ":headers-footers") return <HeadersPane />;
  if (section !== ":numbers") return <ElementEditor isSheet />;
  return (
    <>
      <SceneNumbersPane />
      <DialogueNumbersPane />
    </>
  );
}

function AdvancedOptions() {
  const { text } = useApp();
  const asked = useQuery(":doc-menu/current-kind");
  const edited = useEditedKind();
  const sections = useSections();
  // The asked section counts only if it is in the list. A keyword that is not there, such as that
  // of a deleted kind, gives way to the edited kind, or to undefined if there is none.
  const current = sections.some(({ value }) => value === asked) ? asked : edited?.kind;
  const title = text("format/advanced-format-opts", "Advanced Format Options");
  const section = sections.find(({ value }) => value === current)?.label;
  // With the page section chosen and English texts, the workplace title reads "Advanced Format
  // Options: Page"; without a section the title stands alone.
  useWorkplace(section ? text("labelled", "%1: %2", [title, section]) : title, "format");
  // The `key` on the panel mounts it anew when the section changes, so local state of one
  // section's fields cannot carry over into the next.
  return (
    <div className={classes("settings-dialog advanced-format", useQuery(":window/narrow?") && "is-narrow")}>
      <header className="settings-top">
        <h2 id="advanced-format-title" className="f5 semibold">
          {title}
        </h2>
      </header>
      <SectionList current={current} />
      <section key={current} className="settings-panel">
        <Pane section={current} />
      </section>
      <DialogButtons>
        <PrimaryButton onClick={close}>{text("done", "Done")}</PrimaryButton>
        {useQuery(":write-access?") && (
          <span className="flex-c gap2">
            <SecondaryButton onClick={event(":template/prompt-new")}>
              {text("format/save-template", "Save as template")}
            </SecondaryButton>
            <BetaBadge />
          </span>
        )}
      </DialogButtons>
    </div>
  );
}

function AdvancedOptionsModal() {
  const isDraft = useQuery(":topic/draft?");
  // The draft query must answer exactly true: an undefined answer keeps the dialog closed even
  // when the flag is on.
  const isOpen = useOpen(advancedFlag) && isDraft === true;
  return (
    <Modal open={isOpen} shadowEvent={close} aria-labelledby="advanced-format-title">
      <AdvancedOptions />
    </Modal>
  );
}

placeOverEditor(AdvancedOptionsModal);
