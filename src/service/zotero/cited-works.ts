import { getIn, isRecord, values } from "@model/data";
import { textAt } from "@model/document/citations/citations";
import { citedWorkOps } from "@model/notes/cited-works";
import { authorIn, write } from "@service/notes/writing";
import { Refusal } from "@service/requests/request-checks";
import type { Service } from "@service/start";
import { mirroredItem } from "./mirror";

/**
 * Gives the works that a draft cites the form that they have in the account's library by now. One that was deleted there
 * stays cited. A window can't do this: its next undo would take that back in place of what was typed.
 */
export function mendCitedWorks(service: Service, accountId: string, draftId: string): void {
  try {
    write(authorIn(service, accountId, draftId), (state) => {
      const keys = new Set(
        [...values(state.document?.paragraphs)].flatMap((paragraph) => {
          const item = paragraph["zotero-item"];
          // A source is of the work that its file hangs on.
          return item
            ? textAt(item, ":data", ":parent-item") || textAt(item, ":key") || paragraph["reference-id"] || []
            : [];
        }),
      );
      const works = new Map(
        [...keys].flatMap((key) => {
          const work = getIn(mirroredItem(service, accountId, key), [":csljson"]);
          const id = textAt(work, ":id");
          return id && isRecord(work) ? [[id, work] as const] : [];
        }),
      );
      return works.size > 0 ? citedWorkOps(state, (id) => works.get(id)) : [];
    });
  } catch (error) {
    // Who only reads the draft has the library synced all the same.
    if (!(error instanceof Refusal)) throw error;
  }
}
