import type { Text } from "@model/texts/texts";
import type { NotificationAction } from "./kinds";

type SentencePart = { readonly text: string; readonly style?: "bold" | "emphasis" };

type Message = readonly [key: string, template: string, args: readonly string[]];

const EXCERPT_LENGTH = 32;
const letters = new Intl.Segmenter();

const oneLine = (text: string): string => text.replace(/\s+/g, " ").trim();

function excerptOf(content: string): string {
  const all = Array.from(letters.segment(oneLine(content)), ({ segment }) => segment);
  return all.length <= EXCERPT_LENGTH ? all.join("") : `${all.slice(0, EXCERPT_LENGTH - 1).join("")}…`;
}

function messageOf({ kind, info }: NotificationAction, text: Text): Message {
  const named = (given: string | undefined, key: string, english: string) =>
    oneLine(given ?? "") || text(key, english);
  const name = named(info["performer-name"], "notifications/somebody", "Somebody");
  const script = named(info["script-title"], "notifications/untitled-script", "Untitled Script");
  const isCopy = info["draft-description"] !== undefined;
  const draft = isCopy
    ? named(info["draft-description"], "notifications/untitled-copy", "Untitled Branch Copy")
    : text("main-draft", "Main Draft");
  const excerpt = excerptOf(info["comment-content"] ?? "");
  const emoji = info.emoji ?? "";

  /** Ends with the script, or with the branch copy and its script. */
  const located = (key: string, start: string, ...args: readonly string[]): Message => {
    const [first, second] = [args.length + 1, args.length + 2];
    return isCopy
      ? [`${key}-draft`, `${start} **%${first}** - **%${second}**`, [...args, draft, script]]
      : [key, `${start} **%${first}**`, [...args, script]];
  };

  /** Ends with what was written to it, if anything was. */
  const withMessage = (key: string, start: string): Message => {
    const message = excerptOf(info["status-message"] ?? "");
    return message
      ? [`${key}-message`, `${start}: "*%3*"`, [name, script, message]]
      : [key, start, [name, script]];
  };

  switch (kind) {
    case "comment-new":
      return info["reply-to"]
        ? located("comment-reply", '**%1** replied "*%2*" to a comment on', name, excerpt)
        : located(kind, '**%1** commented "*%2*" on', name, excerpt);
    case "comment-mention":
      return located(kind, '**%1** mentioned you in a comment "*%2*" on', name, excerpt);
    case "comment-reaction":
      return isCopy
        ? [
            `${kind}-draft`,
            '**%1** reacted %4 to your comment "*%5*" on **%2** - **%3**',
            [name, draft, script, emoji, excerpt],
          ]
        : [kind, '**%1** reacted %3 to your comment "*%4*" on **%2**', [name, script, emoji, excerpt]];
    case "invitation-received":
      return located(kind, "**%1** invited you to join", name);
    case "collab-joined":
      return located(kind, isCopy ? "**%1** joined the draft" : "**%1** joined", name);
    case "collab-revoked":
      return located(kind, "**%1** revoked your access to", name);
    case "draft-published":
      return info["for-chosen?"]
        ? ["draft-shared", "**%1** shared **%2** (**%3**) with you", [name, draft, script]]
        : [kind, "**%1** (**%2**) is now visible to all collaborators", [draft, script]];
    case "draft-status-changed": {
      if (info["assigned?"]) return withMessage("script-assigned", "**%1** assigned **%2** to you");
      if (info["status-message"] !== undefined)
        return withMessage("status-updated", "**%1** updated the status of **%2**");
      const status = named(info["status-label"], "notifications/no-status", "No status");
      return [kind, "**%1** changed **%2**'s (**%3**) status to **%4**", [name, draft, script, status]];
    }
    case "draft-beat-assigned": {
      const beat = named(info["beat-title"], "notifications/untitled-beat", "Untitled Beat");
      return located(kind, "You were assigned a beat _%1_ on", beat);
    }
    case "script-unarchived":
      return [kind, "**%1** has been unarchived and is ready to use", [script]];
  }
}

function partOf(piece: string): SentencePart {
  if (piece.startsWith("**")) return { text: piece.slice(2, -2), style: "bold" };
  return /^[*_]/.test(piece) ? { text: piece.slice(1, -1), style: "emphasis" } : { text: piece };
}

const placeholders = ["%1", "%2", "%3", "%4", "%5"];

/** The template is split before anything is put in, so what people have typed is never read as markup. */
export function sentenceOf(action: NotificationAction, text: Text): readonly SentencePart[] {
  const [key, template, args] = messageOf(action, text);
  const filled = (piece: string) => piece.replace(/%(\d)/g, (_, place) => args[Number(place) - 1] ?? "");
  return text(`notifications/${key}`, template, placeholders)
    .split(/(\*\*.+?\*\*|\*.+?\*|_.+?_)/)
    .filter((piece) => piece !== "")
    .map(partOf)
    .map((part) => ({ ...part, text: filled(part.text) }));
}

export const plainSentence = (action: NotificationAction, text: Text): string =>
  sentenceOf(action, text)
    .map((part) => part.text)
    .join("");
