/**
 * Gives the shape of a help article, which the edit state may hold as a list and a mutation
 * returns, and declares the event for contacting support.
 */
export type KnowledgeBaseArticle = { readonly title: string; readonly href: string };

declare module "@client/core/state/state" {
  interface EditState {
    readonly "knowledge-base"?: readonly KnowledgeBaseArticle[];
  }
}

declare module "@client/core/records/mutations" {
  interface Mutations {
    ":support/knowledge-base": () => { readonly articles: readonly KnowledgeBaseArticle[] };
  }
}

declare module "@client/core/loop/events" {
  interface Events {
    ":support/contact": { readonly title?: string };
  }
}
