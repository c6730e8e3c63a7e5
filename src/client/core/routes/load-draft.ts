import type { Outbox } from "@client/sync/outbox";
import type { WipState } from "@client/sync/stored-work";
import { type Dict, getIn, isMap, type Path, type PathSegment, setIn, setOf } from "@model/data";
import type { Document, DraftId } from "@model/document/paragraph";
import { applyPathOperations } from "@model/operations/applying/path-operations";
import type { Effects } from "../loop/effects";
import { event, type HandlerContext } from "../loop/events";
import { isNarrowWindow } from "../state/accessors";
import { decideCaretOps, opensAtTheTop } from "../state/reading-position";
import { setAt } from "../state/set-at";
import type { Topic } from "./topics";

/** A draft as it was stored, with its document. */
export type LoadedDraft = {
  readonly id?: DraftId;
  readonly document: Document;
  readonly "script-id": string;
  /** The snapshot that changes are tracked against. */
  readonly "tracking-base-id"?: string | null;
  readonly "remote/last-fetched-at"?: number;
  readonly [key: string]: unknown;
};

type Part = ":script";

declare module "../state/state" {
  interface State {
    /** As the offline cache or the service gave them. */
    readonly drafts?: Dict<DraftId, LoadedDraft | null>;
  }
  interface EditState {
    /** The service's last change that the draft had when it was opened. */
    readonly "synced-base-id"?: number | null;
  }
}

declare module "../loop/events" {
  interface Events {
    /** A record that the open draft waits for has come from the cache, or could not. */
    ":drafts/part-loaded": { readonly topic: Topic; readonly loaded?: Part; readonly errored?: Part };
    /** Gives up the local changes of a draft and opens it as the service has it. */
    ":drafts/reset-wip": {
      readonly "draft-id"?: DraftId;
      readonly wip?: { readonly topic?: Topic; readonly outbox?: Outbox };
      readonly "ops-count"?: number;
      readonly "force-transition-draft?"?: boolean;
    };
  }
}

const FIRST_RENDERED = 20;

const isFilled = (value: object | null | undefined): boolean =>
  Array.isArray(value) ? value.length > 0 : isMap(value);

/**
 * Installs a draft from the browser database or the offline cache. `contexts` are those of a stored work in
 * progress, false for a draft from the cache. `base` is the document before the outbox's edits.
 */
export function loadDraftEffects(
  { state, now }: Pick<HandlerContext, "state" | "now">,
  draft: LoadedDraft,
  outbox: Outbox,
  contexts: WipState["contexts"],
  base?: Document,
): Effects {
  const topic = state.topic!;
  const at = (...path: Path): unknown => getIn(state, path);
  const hasShortBreaks =
    Boolean(at(":current-account", ":settings", ":view", ":condensed?")) || isNarrowWindow(state);
  const document = setIn(draft.document, [":format", ":short-breaks?"], hasShortBreaks);
  if (at(":reset-local-changes?"))
    return { dispatch: [event(":drafts/reset-wip", { wip: { outbox, topic } })] };

  const scriptPath: Path = [":scripts", draft["script-id"]];
  const missing: [Part, Path][] = [];
  if (!getIn(state, [...scriptPath, ":id"])) missing.push([":script", scriptPath]);

  const order = document["paragraph-order"];
  const caretOps = decideCaretOps(state);
  const isUnsent = isFilled(outbox["in-flight"]) || isFilled(outbox.buffer);
  const { document: _, ...record } = draft;
  return {
    "dispatch-after": missing.length === 0 ? [event(":drafts/part-loaded", { topic })] : [],
    "cache/load": missing.map(([part, path]) => ({
      path,
      then: event(":drafts/part-loaded", { topic, loaded: part }),
      "on-error": event(":drafts/part-loaded", { topic, errored: part }),
    })),
    "reset-ops": [
      ...caretOps,
      setAt([":document"], document),
      // What opens without a line later must not have the unsent edits: they come from the stored work.
      {
        p: topic as readonly PathSegment[],
        set: { ...draft, document: base ?? draft.document, "change-id": outbox["base-id"] },
      },
      setAt([":outbox"], outbox),
      setAt([":edit", ":base-document"], base ?? document),
      setAt([":edit", ":outbox"], {
        "in-flight": isUnsent,
        ...(isUnsent && { "in-flight-since": new Date(now) }),
        "last-acked-at": outbox["acked-at"] ?? null,
      }),
      setAt([":edit", ":cache", ":loading"], setOf(missing.map(([part]) => part))),
      setAt([":edit", ":cache", ":no-cache?"], null),
      { p: [":edit", ":cache"], unset: ":draft" },
      setAt([":edit", ":synced-base-id"], outbox["base-id"] ?? null),
      setAt([":edit", ":page/window", ":first-id"], order[0] ?? null),
      setAt(
        [":edit", ":page/window", ":rendered-ids"],
        opensAtTheTop(applyPathOperations(state, caretOps), document) ? order.slice(0, FIRST_RENDERED) : [],
      ),
      setAt([":edit", ":loading"], ":document"),
      setAt([":edit", ":draft"], {
        ...record,
        "project-id": getIn(state, [...scriptPath, ":project-id"]) ?? null,
      }),
      setAt([":edit", ":wip", ":contexts"], contexts),
      setAt([":edit", ":wip", ":persisted?"], contexts !== false),
      ...(isFilled(outbox.buffer) ? [setAt([":edit", ":wip", ":buffer-dirty?"], true)] : []),
    ],
  };
}
