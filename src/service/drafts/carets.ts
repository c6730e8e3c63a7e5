// Shows co-writers each other's carets.

import { isOrderPath } from "@model/document/orders";
import { message } from "@service/requests/connections";
import { serveMessage } from "@service/requests/registry";
import { fieldsOf, requiredUuid, wholeNumber } from "@service/requests/request-checks";
import { isField } from "./check-operations";
import { draftIdOf } from "./topic";

// The account is taken from the connection and not from the payload, and the cursor is put
// together from checked fields, so nothing else that was sent reaches the others.
serveMessage(":editor/cursor", (service, connection, payload) => {
  const { topic, cursor } = fieldsOf(payload);
  const draftId = draftIdOf(topic);
  // Who doesn't watch the draft is ignored without an answer.
  if (!service.presence.watchers(draftId).has(connection)) return;
  const fields = cursor === null || cursor === undefined ? undefined : fieldsOf(cursor);
  // A missing cursor goes out as null. An unknown order path becomes null, an unknown field is
  // left out, and a missing length counts as 0. The anchor is read only when `macro?` is exactly
  // true.
  const text = message(":collab/cursor", {
    account: connection.accountId,
    cursor: fields
      ? {
          "paragraph-id": requiredUuid(fields, "paragraph-id"),
          "order-path": isOrderPath(fields["order-path"]) ? fields["order-path"] : null,
          ...(isField(fields["field"]) && { field: fields["field"] }),
          offset: wholeNumber(fields, "offset"),
          length:
            fields["length"] === undefined || fields["length"] === null ? 0 : wholeNumber(fields, "length"),
          ...(fields["macro?"] === true && {
            "macro?": true,
            "anchor-id": requiredUuid(fields, "anchor-id"),
            "anchor-offset": wholeNumber(fields, "anchor-offset"),
          }),
        }
      : null,
  });
  for (const other of service.presence.watchers(draftId)) if (other !== connection) other.sendText(text);
});
