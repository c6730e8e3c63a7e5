// What an administrator's developer tools ask of the service.
import { orderParagraphs } from "@model/document/paragraph";
import { isStaff } from "@service/accounts/view";
import { type SignedIn, serveAction, takesLong } from "@service/requests/registry";
import { fieldsOf, optionalText, refused } from "@service/requests/request-checks";

function requireStaff(request: SignedIn): void {
  if (!isStaff(request, request.account)) throw refused("Only administrators can do this.");
}

takesLong(":dev/check-text");
serveAction(":dev/check-text", (request, params, { draft }) => {
  requireStaff(request);
  const text = optionalText(fieldsOf(params), "text", 1_000_000);
  const [first] = orderParagraphs(request.documents.head(draft.id));
  return { then: { "equal?": (first?.content?.t ?? "") === text } };
});

// One request ends here; the process has to live on.
serveAction(":dev/crash-server", (request) => {
  requireStaff(request);
  throw new Error("An administrator has asked for this failure");
});
