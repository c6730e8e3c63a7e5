// The comments of a Word file: on which words each of them lies, which of them answer others, and which are resolved.
import type { ReadComment } from "@model/files/import/read-file";
import { findAll, type WordNode } from "./word-nodes";

const attribute = (tag: string, name: string): string | undefined =>
  new RegExp(`\\b${name}="([^"<>]*)"`).exec(tag)?.[1];

/** The library passes over where a comment begins and ends, but not over bookmarks. */
export const withCommentBookmarks = (xml: string): string =>
  xml
    .replace(/<w:commentRange(Start|End)\b[^<>]*>/g, (tag, edge: string) => {
      const name = `comment${edge} ${attribute(tag, "w:id")}`;
      return `<w:bookmarkStart w:name="${name}"${tag.endsWith("/>") ? "/>" : ">"}`;
    })
    .replace(/<\/w:commentRange(?:Start|End)>/g, "</w:bookmarkStart>");

/** What the comments themselves don't say, by their ids. */
export type CommentThreads = ReadonlyMap<string, Pick<ReadComment, "reply-to" | "resolved?">>;

/** A comment is known there by the last of its paragraphs. */
export function commentThreads(comments: string, extended: string): CommentThreads {
  const ids = new Map<string, string>();
  let id: string | undefined;
  for (const [tag] of comments.matchAll(/<w:(?:comment|p)\s[^<>]*>/g)) {
    if (tag.startsWith("<w:comment")) id = attribute(tag, "w:id");
    const paragraph = attribute(tag, "w14:paraId");
    if (id !== undefined && paragraph) ids.set(paragraph, id);
  }
  const facts = Array.from(extended.matchAll(/<w15:commentEx\b[^<>]*>/g), ([tag]) => {
    const parent = ids.get(attribute(tag, "w15:paraIdParent") ?? "");
    const isDone = /^(?:1|true|on)$/.test(attribute(tag, "w15:done") ?? "");
    return [
      ids.get(attribute(tag, "w15:paraId") ?? "") ?? "",
      { ...(parent && { "reply-to": parent }), ...(isDone && { "resolved?": true }) },
    ] as const;
  });
  return new Map(facts);
}

/** Names on each piece of text the comments that lie on it. One on no words is about its whole paragraph. */
export function withCommentedWords<Node extends WordNode>(tree: Node): Node {
  const open = new Set<string>();
  const placed = new Set<string>();
  const on = (node: WordNode, ids: Iterable<string>): WordNode =>
    node.type === "text"
      ? { ...node, commentIds: [...(node.commentIds?.split(" ") ?? []), ...ids].join(" ") }
      : { ...node, ...(node.children && { children: node.children.map((child) => on(child, ids)) }) };
  const visit = <Some extends WordNode>(node: Some): Some => {
    const [, edge, id = ""] = /^comment(Start|End) (.*)$/.exec(node.name ?? "") ?? [];
    if (edge === "Start") open.add(id);
    if (edge === "End") open.delete(id);
    if (node.type === "commentReference") open.delete(node.commentId!);
    if (node.type === "text" && open.size > 0) {
      for (const each of open) placed.add(each);
      return { ...node, commentIds: [...open].join(" ") };
    }
    if (!node.children) return node;
    const children = node.children.map(visit);
    const lone =
      node.type === "paragraph"
        ? findAll(children, "commentReference")
            .map(({ commentId }) => commentId!)
            .filter((each) => !placed.has(each))
        : [];
    return { ...node, children: lone.length > 0 ? children.map((child) => on(child, lone)) : children };
  };
  return visit(tree);
}
