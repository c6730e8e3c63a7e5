import { getIn, isMap, type Keyword, type Path, type PathSegment, setIn, setOf } from "@model/data";
import type { Document, DraftId } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import type { PathOperation } from "@model/operations/types";
import type { Effects } from "../loop/effects";
import { event, type HandlerContext } from "../loop/events";
import { isNarrowWindow } from "../state/accessors";
import type { Topic } from "./topics";

/** A draft as it was stored, with its document. */
export type LoadedDraft = {
  readonly id?: DraftId;
  readonly document: Document;
  readonly "script-id": string;
  /** The snapshot that changes are tracked against. */
  readonly "tracking-base-id"?: string | null;
  readonly [key: string]: unknown;
};

/** What the service has not acknowledged yet. */
type LoadedOutbox = {
  readonly "in-flight"?: object | null;
  readonly buffer?: readonly unknown[] | null;
  readonly "base-id"?: number;
  readonly "acked-at"?: unknown;
};

type Part = ":script";

declare module "../loop/events" {
  interface Events {
    /** A record that the open draft waits for has come from the cache, or could not. */
    ":drafts/part-loaded": { readonly topic: Topic; readonly loaded?: Part; readonly errored?: Part };
    /** Gives up the local changes of a draft and opens it as the service has it. */
    ":drafts/reset-wip": {
      readonly "draft-id"?: DraftId;
      readonly wip?: { readonly topic?: Topic; readonly outbox?: LoadedOutbox };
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
  outbox: LoadedOutbox,
  contexts: readonly unknown[] | false,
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
  const isUnsent = isFilled(outbox["in-flight"]) || isFilled(outbox.buffer);
  const { document: _, ...record } = draft;
  const edit = (key: Keyword, value: unknown): PathOperation => ({ p: [":edit", key], set: value });
  const editIn = (path: Path, value: unknown): PathOperation => ({ p: [":edit", ...path], set: value });
  return {
    "dispatch-after": missing.length === 0 ? [event(":drafts/part-loaded", { topic })] : [],
    "cache/load": missing.map(([part, path]) => ({
      path,
      then: event(":drafts/part-loaded", { topic, loaded: part }),
      "on-error": event(":drafts/part-loaded", { topic, errored: part }),
    })),
    "reset-ops": [
      { p: [":document"], set: document },
      { p: topic as readonly PathSegment[], set: draft },
      { p: [":outbox"], set: outbox },
      edit(":base-document", base ?? document),
      edit(":outbox", {
        "in-flight": isUnsent,
        ...(isUnsent && { "in-flight-since": new Date(now) }),
        "last-acked-at": outbox["acked-at"] ?? null,
      }),
      editIn([":cache", ":loading"], setOf(missing.map(([part]) => part))),
      editIn([":cache", ":no-cache?"], null),
      { p: [":edit", ":cache"], unset: ":draft" },
      edit(":synced-base-id", outbox["base-id"] ?? null),
      editIn([":page/window", ":first-id"], order[0] ?? null),
      editIn(
        [":page/window", ":rendered-ids"],
        order.slice(0, FIRST_RENDERED) satisfies readonly ParagraphId[],
      ),
      edit(":loading", ":document"),
      edit(":draft", { ...record, "project-id": getIn(state, [...scriptPath, ":project-id"]) ?? null }),
      editIn([":wip", ":contexts"], contexts),
      editIn([":wip", ":persisted?"], contexts !== false),
      ...(isFilled(outbox.buffer) ? [editIn([":wip", ":buffer-dirty?"], true)] : []),
    ],
  };
}
