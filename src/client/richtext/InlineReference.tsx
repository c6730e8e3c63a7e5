import { useApp, useQuery } from "@client/core/views/view";
import { Tooltip } from "@client/ui/overlays/Tooltip";
import { themeColor } from "@client/ui/styles/colors";
import { lookup } from "@model/data";
import { itemDisplayText } from "@model/document/paragraph-text";
import type { ContainerRef } from "@model/document/rich-text";
import type { ReferenceKind } from "./marks/mark-html";

function Mention({ id }: { readonly id: string }) {
  const { text } = useApp();
  return `@${useQuery(":account-info", id)?.name ?? text("richtext/not-found", "Not Found")}`;
}

function Tag({ id }: { readonly id: string }) {
  const { text } = useApp();
  const tag = lookup(useQuery(":scripts/custom-tags*"), id);
  return (
    <span className={`${themeColor(tag?.color ?? "grey")}-50`}>
      #{tag?.label ?? text("richtext/not-found", "Not Found")}
    </span>
  );
}

function Footnote({ id }: { readonly id: string }) {
  const citation = useQuery(":richtext/citation", id);
  const annotation = useQuery(":paragraph/text", id);
  const mayWrite = useQuery(":write-access?");
  if (citation) return <cite>{` ${citation}`}</cite>;
  if (mayWrite || !annotation) return "*";
  // Writers have a menu there. Reviewers have no other place that shows them footnotes.
  return (
    <Tooltip label={annotation} wrap staysOnPress>
      <span>*</span>
    </Tooltip>
  );
}

/** What a part of the work is called where a text refers to it. */
export function ContainerLabel({ target }: { readonly target: ContainerRef }) {
  const { text } = useApp();
  const { kind, "paragraph-id": id } = target;
  const item = useQuery(":paragraph-raw", id ?? "");
  const card = useQuery(":paragraph-raw", item?.["card-id"] ?? "");
  const title = itemDisplayText(() => card, item, { "return-blank?": true }) || text("untitled", "Untitled");
  if (!id) return kind === ":outline" ? text("script-outline", "Script outline") : text("script", "Script");
  return kind === ":document-section" ? `${title} - ${text("script-section", "script section")}` : title;
}

/** What a reference shows in place of its one character. */
export function InlineReference({
  kind,
  target,
}: {
  readonly kind: ReferenceKind;
  readonly target: unknown;
}) {
  switch (kind) {
    case "footnote":
      return <Footnote id={String(target)} />;
    case "mention":
      return <Mention id={String(target)} />;
    case "tag":
      return <Tag id={String(target)} />;
    case "container-ref":
      return (
        <>
          /<ContainerLabel target={target as ContainerRef} />
        </>
      );
  }
}
