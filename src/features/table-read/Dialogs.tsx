/*
 * Puts the table read into modals: the panel itself, the exports in a narrow window, and the
 * review of assigned voices before a read starts. All three share one frame, which gives them a
 * labelled heading, a close button and an optional footer. Whether each is open is read from app
 * state on every render, so opening and closing happen only through events.
 */
import { type AppEvent, event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { useWorkplace } from "@client/core/window/workplace";
import { PrimaryButton } from "@client/ui/buttons/buttons";
import { IconButton } from "@client/ui/buttons/IconButton";
import { useForm } from "@client/ui/forms";
import { Modal } from "@client/ui/overlays/Modal";
import { type ReactNode, useId } from "react";
import { CharactersList, PickerBack, usePicker, VoiceList } from "./Cast";
import { ExportButton, ExportsList } from "./Exports";
import { TableReadPanel } from "./Panel";
import { useRead } from "./queries";

type ContentProps = {
  readonly id: string;
  readonly title: string;
  readonly close: AppEvent;
  readonly before?: ReactNode;
  readonly tools?: ReactNode;
  readonly footer?: ReactNode;
  readonly children: ReactNode;
};

type DialogProps = Omit<ContentProps, "id"> & {
  readonly isOpen: boolean;
  readonly noOverlay?: boolean;
};

/**
 * Kept apart from Dialog so that useWorkplace runs only when Modal renders its children, not for
 * every closed dialog.
 */
function Content({ id, title, close, before, tools, footer, children }: ContentProps) {
  const { text } = useApp();
  useWorkplace(title);
  return (
    <div className="table-read-dialog">
      <header>
        {before}
        <h2 id={id}>{title}</h2>
        {tools}
        <IconButton size={16} icon=":ui/close" tooltip={text("close", "Close")} onClick={close} />
      </header>
      <div className="table-read-dialog-body">{children}</div>
      {footer && <footer>{footer}</footer>}
    </div>
  );
}

/**
 * Makes the id that ties the heading to aria-labelledby, which is why callers cannot pass one. The
 * close event is used twice, for the modal's shadowEvent and for the button in the header.
 */
function Dialog({ isOpen, noOverlay, ...content }: DialogProps) {
  const id = useId();
  return (
    <Modal open={isOpen} shadowEvent={content.close} aria-labelledby={id} noOverlay={Boolean(noOverlay)}>
      <Content {...content} id={id} />
    </Modal>
  );
}

/**
 * Switches its body between the cast and the voices by the same picker that the panel uses. The
 * panel ignores the picker while a review is on, so the voices are not shown in both places. The
 * footer stays in either state.
 */
function ReviewDialog() {
  const { text } = useApp();
  const picker = usePicker();
  const title = useRead("voice-assignment-failed?")
    ? text("table-read/finish-assigning", "Finish assigning voices")
    : text("table-read/review-voices", "Review auto-assigned voices");
  return (
    <Dialog
      isOpen={Boolean(useRead("review-voices?"))}
      title={title}
      close={event(":table-read/close-review")}
      before={picker && <PickerBack />}
      footer={
        <PrimaryButton onClick={event(":table-read/review-voices-done")}>
          {text("table-read/start", "Start table read")}
        </PrimaryButton>
      }
    >
      {picker ? <VoiceList picker={picker} /> : <CharactersList isReview />}
    </Dialog>
  );
}

export function TableReadDialogs() {
  const { text } = useApp();
  const isNarrow = Boolean(useQuery(":window/narrow?"));
  const showsPanel = Boolean(useForm(":table-read/settings")?.["open?"]);
  const showsExports = Boolean(useRead("export-modal-open?"));
  const status = useRead("play-status");
  // A read that runs goes on without its panel, and is paused beside its paragraph.
  const close =
    status === ":playing" || status === ":loading"
      ? event(":forms/toggle-off", { form: ":table-read/settings", flag: ":open?" })
      : event(":table-read/toggle", { "close?": true });
  return (
    <>
      <Dialog noOverlay isOpen={showsPanel} title={text("table-read", "Table Read")} close={close}>
        <TableReadPanel />
      </Dialog>
      <Dialog
        noOverlay
        isOpen={isNarrow && showsExports}
        title={text("table-read/exports-title", "Table Read Exports")}
        close={event(":table-read/close-exports")}
        tools={<ExportButton />}
      >
        <ExportsList isMobile />
      </Dialog>
      <ReviewDialog />
    </>
  );
}
