import { event, handle } from "@client/core/loop/events";
import { setAt } from "@client/core/state/set-at";
import { query } from "@client/core/views/queries";
import { useApp, useQuery } from "@client/core/views/view";
import { placeView } from "@client/shell/places";
import { IconButton } from "@client/ui/buttons/IconButton";
import type { DraftId } from "@model/document/paragraph";
import "./import-rating.css";

declare module "@features/desk/desk-state" {
  interface DeskState {
    readonly "unrated-import"?: DraftId | null;
  }
}

declare module "@client/core/loop/events" {
  interface Events {
    /** The draft was just made of a file. */
    ":import/ask-rating": { readonly "draft-id": DraftId };
    /** Without a rating the box only closes. */
    ":import/rate": { readonly rating?: number };
  }
}

declare module "@client/core/views/queries" {
  interface Queries {
    ":import/unrated-draft-id": () => DraftId | null | undefined;
  }
}

const path = [":desk/state", ":unrated-import"] as const;

query(":import/unrated-draft-id", () => path);

handle(":import/ask-rating", (_, { "draft-id": id }) => ({ "apply-ops": [setAt(path, id)] }));

handle(":import/rate", (_, payload) => ({
  "apply-ops": [setAt(path, null)],
  metrics: payload?.rating ? [["import--rated", payload]] : [],
}));

function ImportRating() {
  const { text } = useApp();
  const unrated = useQuery(":import/unrated-draft-id");
  if (useQuery(":edited-draft/id") !== unrated || !unrated) return null;
  const ratings = [
    [5, text("rate-import/good", "Good")],
    [4, text("rate-import/minor", "Minor corrections necessary")],
    [3, text("rate-import/major", "Major corrections necessary")],
    [1, text("rate-import/unusable", "Unusable")],
  ] as const;
  return (
    <section className="import-rating fade-in" aria-labelledby="import-rating-title">
      <h2 id="import-rating-title">{text("rate-import/title", "Rate the import quality")}</h2>
      {ratings.map(([rating, label]) => (
        <IconButton
          key={rating}
          keepFocus
          icon={`:import_feedback/${rating}`}
          size={20}
          tooltip={{ label, placement: ":bottom" }}
          onClick={event(":import/rate", { rating })}
        />
      ))}
      <IconButton
        small
        keepFocus
        icon=":ui/close"
        size={16}
        aria-label={text("close", "Close")}
        onClick={event(":import/rate")}
      />
    </section>
  );
}

placeView("export/import-rating", ImportRating);
