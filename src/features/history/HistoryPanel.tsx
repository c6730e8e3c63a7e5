/*
 * Shows the earlier versions of one paragraph with writer and time, and lets whoever may write
 * recover one or keep it as an alternate. Fetching and showing are separate: one hook dispatches
 * requests, while the list reads the answer through a query and has `versionsOf` turn the changes
 * into versions. The newest version is expected first.
 */
import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { StaticText } from "@client/richtext/StaticText";
import { IconButton } from "@client/ui/buttons/IconButton";
import { LoadingDots } from "@client/ui/displays/Dots";
import { useAnswers } from "@client/ui/use-answers";
import { dateTimeText } from "@features/snapshots/texts";
import type { DraftId, Paragraph } from "@model/document/paragraph";
import { emptyRichText, type ParagraphId } from "@model/document/rich-text";
import { memo, useEffect, useMemo } from "react";
import { PanelBar } from "./PanelBar";
import { historyRequest, shownTexts, type Version, versionsOf } from "./versions";

/**
 * In milliseconds, counted anew from each change of the text.
 */
const REFRESH_AFTER = 2000;

const VersionEntry = memo(function VersionEntry({
  version,
  isNewest,
}: {
  readonly version: Version;
  readonly isNewest: boolean;
}) {
  const { text } = useApp();
  const { change, paragraph } = version;
  // Hooks can't be called conditionally, so a change without a known writer asks for an empty
  // list, and the name stays blank.
  const [writer] = useAnswers(":account-info", change["created-by"] ? [change["created-by"]] : []);
  const mayWrite = useQuery(":write-access?");
  const at = { "paragraph-id": paragraph.id };
  const content = paragraph.content ?? emptyRichText;
  // The newest version has no buttons. Recovering sends two events in order, the one that closes
  // the panel and then the one that brings the content back. A change whose first operation is
  // `:set-fields` shows only its header, without a text.
  return (
    <li className="wording">
      <header>
        <span className="semibold truncate">{writer?.name}</span>
        {mayWrite && !isNewest && (
          <span className="wording-actions on-hover">
            <IconButton
              icon=":arrow/undo"
              size={14}
              small
              tooltip={{ label: text("history/recover", "Recover"), placement: ":bottom" }}
              onClick={[
                event(":history/open", { ...at, "close?": true }),
                event(":history/recover-content", { ...at, content, version: paragraph }),
              ]}
            />
            <IconButton
              icon=":elements/alternate"
              size={14}
              small
              tooltip={{ label: text("history/save-alt", "Save as alternate"), placement: ":bottom" }}
              onClick={event(":alts/create", { ...at, content, version: paragraph })}
            />
          </span>
        )}
        <time>{dateTimeText(change["inserted-at"])}</time>
      </header>
      {change.ops[0]?.[0] !== ":set-fields" && (
        <div className="wording-text">
          {shownTexts(paragraph).map((key) => (
            <div key={key}>
              <StaticText content={paragraph[key] ?? emptyRichText} />
            </div>
          ))}
        </div>
      )}
    </li>
  );
});

/** Asks the service again once the paragraph has rested. */
function useRefresh(draftId: DraftId, { id, content }: Paragraph): void {
  const { dispatch } = useApp();
  const text = content?.t;
  // Asks at once when the panel opens or moves to another paragraph, without the wait below.
  useEffect(() => dispatch(refreshing(draftId, id)), [dispatch, draftId, id]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the text is what it waits for
  useEffect(() => {
    // Each new text clears the timer of the one before, so steady typing sends no request until it
    // pauses for two seconds. Closing the panel clears it too.
    const timer = setTimeout(() => dispatch(refreshing(draftId, id)), REFRESH_AFTER);
    return () => clearTimeout(timer);
  }, [dispatch, draftId, id, text]);
}

const refreshing = (draftId: DraftId, id: ParagraphId) =>
  event(":remote/fetch", { ...historyRequest(draftId, id), "force?": true, "no-cache?": true });

/**
 * Receives ids instead of the paragraph, so the memo spares the list a new drawing each time a
 * letter is typed.
 */
const Versions = memo(function Versions({
  draftId,
  id,
}: {
  readonly draftId: DraftId;
  readonly id: ParagraphId;
}) {
  const { dispatch, text } = useApp();
  const history = useQuery(":history/paragraphs", draftId, id);
  const changes = history?.changes;
  // A throw during rendering would take down the components around the list, so it is caught and
  // kept as a value. The memo also keeps that error the same object between renders, and the
  // effect below therefore reports it once for each set of changes and not on each render.
  const { versions, error } = useMemo(() => {
    try {
      return { versions: versionsOf(id, changes ?? []) };
    } catch (thrown) {
      return { error: thrown };
    }
  }, [id, changes]);
  useEffect(() => {
    if (error) dispatch(event(":history/failed", { "paragraph-id": id, error }));
  }, [dispatch, id, error]);
  const failure = text("history/error", "Couldn't load history, please try again later or contact support");
  // An error from the service is shown above the versions already there; only when the versions
  // can't be worked out does a message replace the list.
  return (
    <div className="paragraph-panel-body">
      <div className="history-waiting">{history?.["remote/loading?"] && <LoadingDots small />}</div>
      {history?.["remote/error"] && <p className="history-error">{failure}</p>}
      {versions ? (
        <ol>
          {versions.map((version, index) => (
            <VersionEntry key={version.change.id} version={version} isNewest={index === 0} />
          ))}
        </ol>
      ) : (
        <p className="history-error">{`${failure}.`}</p>
      )}
    </div>
  );
});

export function HistoryPanel({ paragraph }: { readonly paragraph: Paragraph }) {
  const { text } = useApp();
  const draftId = useQuery(":edited-draft/id") ?? "";
  useRefresh(draftId, paragraph);
  return (
    <>
      <PanelBar>
        <h2>{text("history/title", "Paragraph history")}</h2>
      </PanelBar>
      <Versions draftId={draftId} id={paragraph.id} />
    </>
  );
}
