import { entries, getIn, setIn } from "@model/data";
import { dayById } from "@model/schedule/document";
import { setFieldsOps } from "@model/schedule/operations/basics";
import { implies } from "@model/sharing/roles";
import { publish } from "@service/drafts/publishing";
import type { Script } from "@service/scripts/records";
import { roleInDraft, scriptRole } from "@service/sharing/access";
import type { Service } from "@service/start";
import { newId } from "@service/storage/ids";
import { defaultIdPath, TEMPLATES } from "./records";

/**
 * A copy of a schedule has call sheets of its own: the original's can't be changed from there, and go with that. Who
 * shares only a branch copy doesn't see them, and gets none.
 */
export function copySheets(service: Service, accountId: string, from: Script, copyId: string): void {
  const { store, documents } = service;
  const role = scriptRole(store, accountId, from) && roleInDraft(store, accountId, from["master-id"]);
  if (!implies(role, "author")) return;
  const copies = new Map<unknown, string>();
  for (const template of store.find(TEMPLATES, "script-id", from.id)) {
    const id = newId();
    copies.set(template.id, id);
    const listed = template["listed-in"] && { "listed-in": copyId };
    store.put(TEMPLATES, id, { ...template, id, "script-id": copyId, ...listed });
  }
  const script = store.get(":scripts", copyId);
  if (!script || copies.size === 0) return;
  const defaultId = copies.get(getIn(script.info, defaultIdPath));
  if (defaultId)
    store.put(":scripts", copyId, { ...script, info: setIn(script.info, defaultIdPath, defaultId) });
  const head = documents.head(script["master-id"]);
  const ops = [...entries(head.document.paragraphs)].flatMap(([id]) => {
    const day = dayById(head, id);
    const own = copies.get(day?.["call-sheet-template-id"]);
    return own ? setFieldsOps(day, { "call-sheet-template-id": own }) : [];
  });
  if (ops.length > 0) publish(service, script["master-id"], { ops, account: accountId, "envelope-id": null });
}
