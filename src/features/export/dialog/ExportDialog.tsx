import { event } from "@client/core/loop/events";
import { useMay } from "@client/core/views/use-may";
import { useApp, useQuery } from "@client/core/views/view";
import { placeOverEditor } from "@client/shell/places";
import { LinkButton, PrimaryButton, SecondaryButton } from "@client/ui/buttons/buttons";
import { BetaBadge } from "@client/ui/displays/small-views";
import { DialogButtons } from "@client/ui/overlays/DialogButtons";
import { Modal } from "@client/ui/overlays/Modal";
import { type ExportFormat, hasFaultyRange } from "@model/files/export-form";
import { type KeyboardEvent, useRef } from "react";
import { isExportTopic, offeredFormats } from "../export-state";
import { localLimits } from "../result-events";
import { CommentsPanel } from "./CommentsPanel";
import { OutlinePanel } from "./OutlinePanel";
import { Emphasis, FlagCheck, useExportForm } from "./options";
import { PdfPanel, TextAreaChoice } from "./PdfPanel";
import "./export-dialog.css";

const HINTS = ":export-hints";
const close = event(":export-dialog/toggle", { "close?": true });

function FormatTabs({ format }: { readonly format: ExportFormat }) {
  const { text } = useApp();
  const [, set] = useExportForm();
  const isDocument = Boolean(useQuery(":plumetta?"));
  const formats = offeredFormats(isDocument, useQuery(":topic")?.[0] === ":drafts");
  const labels: Partial<Record<ExportFormat, string>> = {
    ":pdf": "PDF",
    ":fountain": isDocument
      ? text("export/markdown-text", "Markdown & Text")
      : text("export/fountain-text", "Fountain/Text"),
    ":fdx": "Final Draft",
    ":docx": "Word",
    ":epub": "ePub",
    ":treatment": text("outline", "Outline"),
    ":comments": text("comments", "Comments"),
  };
  const step = (pressed: KeyboardEvent<HTMLElement>) => {
    const index = formats.indexOf(format) + ({ ArrowLeft: -1, ArrowRight: 1 }[pressed.key] ?? Number.NaN);
    if (!formats[index]) return;
    set({ format: formats[index] });
    pressed.currentTarget.querySelectorAll("button")[index]?.focus();
  };
  return (
    <header className="export-formats">
      <div id="export-dialog-tabs" role="tablist" onKeyDown={step}>
        {formats.map((each) => (
          <button
            key={each}
            type="button"
            role="tab"
            aria-selected={each === format}
            tabIndex={each === format ? 0 : -1}
            onClick={() => set({ format: each })}
          >
            {labels[each]}
          </button>
        ))}
      </div>
      {isDocument && <BetaBadge />}
    </header>
  );
}

function CollaboratorHint() {
  const { text } = useApp();
  const isNarrow = useQuery(":window/narrow?");
  const isDocument = useQuery(":plumetta?");
  const mayWrite = useQuery(":write-access?");
  const mayInvite = useMay(":invitations/create");
  if (useQuery(":ui/seen?", HINTS) || isNarrow || isDocument || !mayWrite || !mayInvite) return null;
  return (
    <aside className="export-offer">
      <p>
        <Emphasis>{text("export/offer-collab-opt-info-1", "Want others to **edit** your script?")}</Emphasis>{" "}
        {text("export/offer-collab-opt-info-2", "Add a collaborator instead.")}
      </p>
      <div className="flex-c gap2p5 mt2">
        <PrimaryButton small onClick={event(":export-dialog/add-collaborator")}>
          {text("export/add-collaborator", "Add collaborator")}
        </PrimaryButton>
        <LinkButton
          fontSize="f7"
          removeDecorations
          color="muted"
          onClick={event(":ui/mark-seen", { item: HINTS })}
        >
          {text("dismiss-hints", "Don't show these hints again")}
        </LinkButton>
      </div>
    </aside>
  );
}

function TextPanel() {
  const { text } = useApp();
  const isDocument = useQuery(":plumetta?");
  return (
    <>
      {!isDocument && <TextAreaChoice />}
      <FlagCheck flag="include-outline?">{text("export/include-outline", "Include the outline")}</FlagCheck>
      <FlagCheck flag="include-notes?">{text("export/include-notes", "Include the notes")}</FlagCheck>
    </>
  );
}

function Panel({ format }: { readonly format: ExportFormat }) {
  const { text } = useApp();
  if (format === ":comments") return <CommentsPanel />;
  if (format === ":treatment") return <OutlinePanel />;
  if (format === ":fountain") return <TextPanel />;
  const notes: Partial<Record<ExportFormat, string>> = {
    ":fdx": text("export/about-fdx", "The script with its title page, formats and beats, as an .fdx file."),
    ":docx": text(
      "export/about-word",
      "The document with its headings, lists, footnotes and pictures, as a .docx file. Comments stay here.",
    ),
    ":epub": text("export/about-epub", "An e-book with a chapter for each Heading 1."),
  };
  return (
    <>
      <CollaboratorHint />
      {format === ":pdf" ? <PdfPanel /> : <p className="export-note">{notes[format]}</p>}
    </>
  );
}

/** The printer's dialog makes the PDF of a document. */
function PrintOffer() {
  const { text } = useApp();
  return (
    <aside className="export-offer mt2">
      <p>
        <Emphasis>
          {text(
            "export/pdf-by-printing",
            "For a **PDF**, print the document and choose “Save as PDF” there.",
          )}
        </Emphasis>
      </p>
      <div className="mt2">
        <SecondaryButton
          small
          icon=":phosphor/printer"
          onClick={event(":dispatch-all", { events: [close, event(":scripts/print")] })}
        >
          {text("nav/print", "Print or save as PDF...")}
        </SecondaryButton>
      </div>
    </aside>
  );
}

function LocalExport() {
  const { text } = useApp();
  const isConnected = useQuery(":connected?");
  return (
    <aside className="export-offer mt2">
      <h3 className="flex-c gap2 semibold">
        {text("export/local", "Local export")} <BetaBadge />
      </h3>
      {!isConnected && (
        <p>
          {text("export/local-offline", "We have detected that something might be wrong or you are offline.")}
        </p>
      )}
      <p>
        {text(
          "export/local-info",
          "Create PDF locally. This feature is in beta and has certain limitations:",
        )}
      </p>
      <ul className="mv2">
        {localLimits.map((limit) => (
          <li key={limit}>{text(`export.limit/${limit}`, limit)}</li>
        ))}
      </ul>
      <SecondaryButton small onClick={event(":scripts/export", { "local?": true })}>
        {text("export", "Export")}
      </SecondaryButton>
    </aside>
  );
}

function Buttons({ format }: { readonly format: ExportFormat }) {
  const { text } = useApp();
  const [form] = useExportForm();
  const loading = useQuery(":exporting?");
  const hasTwo = useQuery(":plumetta?") && format === ":fountain";
  const [label, start] =
    format === ":comments"
      ? [text("export/export-comments", "Export Comments"), event(":scripts/export-comments")]
      : format === ":treatment"
        ? [
            text("export/export-outline", "Export Outline"),
            event(":scripts/export-cards", { format: form["treatment-export-format"] }),
          ]
        : [hasTwo ? "Markdown" : text("export", "Export"), event(":scripts/export")];
  return (
    <DialogButtons>
      <PrimaryButton loading={loading} disabled={hasFaultyRange(form)} onClick={start}>
        {label}
      </PrimaryButton>
      {hasTwo && (
        <SecondaryButton loading={loading} onClick={event(":scripts/export", { format: ":plain-text" })}>
          {text("export/plain-text", "Plain Text")}
        </SecondaryButton>
      )}
      <SecondaryButton onClick={close}>{text("cancel", "Cancel")}</SecondaryButton>
    </DialogButtons>
  );
}

function ExportCard() {
  const { text } = useApp();
  const [form] = useExportForm();
  const isDesktop = useQuery(":system/desktop?");
  const isDocument = useQuery(":plumetta?");
  // The form is emptied before the dialog has faded.
  const lastFormat = useRef(form.format ?? ":pdf");
  if (useQuery(":doc-menu/export-open?")) lastFormat.current = form.format ?? ":pdf";
  const format = lastFormat.current;
  const isDownload =
    format === ":fountain" ||
    format === ":fdx" ||
    (format === ":treatment" && form["treatment-export-format"] !== ":pdf");
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: a press in here must not end the selection that is exported
    <div className="export-dialog no-app-drag" onMouseDown={(press) => press.stopPropagation()}>
      <h2 id="export-dialog-title" className="off-screen">
        {text("export", "Export")}
      </h2>
      <FormatTabs format={format} />
      <div role="tabpanel" className="export-choices">
        <Panel format={format} />
        {!isDesktop && !isDownload && (
          <p className="message-box f7 mt2 bg-orange-10 orange-90">
            <Emphasis>
              {text("export/pop-up-warning-1", "Your export will open in a **pop-up window**.")}
            </Emphasis>
            <br />
            {text("export/pop-up-warning-2", "Make sure these are not blocked.")}
          </p>
        )}
        {isDesktop && format === ":pdf" && <LocalExport />}
        {isDocument && <PrintOffer />}
      </div>
      <Buttons format={format} />
    </div>
  );
}

function ExportDialog() {
  const isOpen = useQuery(":doc-menu/export-open?");
  const topic = useQuery(":topic");
  return (
    <Modal open={isOpen && isExportTopic(topic)} aria-labelledby="export-dialog-title" shadowEvent={close}>
      <ExportCard />
    </Modal>
  );
}

placeOverEditor(ExportDialog);
