import { randomUUID } from "node:crypto";
import { type Dict, dict, encode, type Keyword, lookup, type Path, setOf } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import type { Document, Paragraph } from "@model/document/paragraph";
import type { Field } from "@model/document/rich-text";
import type { DocumentOperation } from "@model/operations/types";
import type { Snapshot } from "@model/snapshots/snapshots";
import { newScript, share, signedUp, type TestClient } from "@service/test-client";
import type { Page } from "playwright-core";
import type { PageOptions, Product } from "./product";

/** A paragraph whole, or its kind and text. */
export type Given = Paragraph | readonly [kind: Keyword, text: string];

const paragraphOf = (given: Given): Paragraph =>
  "id" in given ? given : newParagraph(given[0], { content: { t: given[1] } });

/** The main order of a document, such as a generated one, to start a draft with. */
export const paragraphsOf = (document: Document): Paragraph[] =>
  document["paragraph-order"].map((id) => lookup(document.paragraphs, id)!);

/** Keeps an envelope well below the service's limit. */
const PARAGRAPHS_PER_EDIT = 1000;

let accounts = 0;

/** Somebody with a finished account, who works in browsers and, past them, directly with the service. */
export class Writer {
  /** By the drafts that this writer has made. */
  private readonly scripts = new Map<string, string>();

  private constructor(
    private readonly product: Product,
    readonly client: TestClient,
    /** Signs in as "<name in lower case>@example.com" with the password "<name>-secret". */
    readonly name: string,
  ) {}

  static async signUp(product: Product, name = `Writer${++accounts}`): Promise<Writer> {
    const client = await signedUp(product, name);
    // The guide for new writers would lie in the corner of every page.
    await client.mutate(":account/update-settings", {
      changes: [{ p: [":skills", ":acquired"], v: setOf([":getting-started-1/skill-center"]) }],
    });
    return new Writer(product, client, name);
  }

  /** What the local storage of a browser holds in which the writer is signed in. */
  async signedInStorage() {
    const stored = {
      "auth-token": this.client.authToken,
      "current-account": await this.client.ask([":current-account"]),
      "has-logged-in": true,
    };
    return Object.entries(stored).map(([name, value]) => ({ name, value: encode(value) }));
  }

  /** Opens an address in a new browser in which the writer is signed in. */
  async open(path = "/", options: PageOptions = {}): Promise<Page> {
    const localStorage = await this.signedInStorage();
    const storageState = { cookies: [], origins: [{ origin: this.product.url, localStorage }] };
    return this.product.open(path, { viewport: { width: 1440, height: 900 }, storageState, ...options });
  }

  /** A new script's draft; the paragraphs replace those that it starts with, `fields` go to the document. */
  async newDraft(
    given: readonly Given[] = [],
    fields: readonly (readonly [Field, unknown])[] = [],
  ): Promise<string> {
    const { script, draft } = await newScript(this.client);
    this.scripts.set(draft, script);
    if (fields.length > 0) await this.edit(draft, [":set-fields", { to: dict(fields) }]);
    if (given.length === 0) return draft;
    const first = paragraphsOf(await this.document(draft));
    const all = given.map(paragraphOf);
    for (let start = 0; start < all.length; start += PARAGRAPHS_PER_EDIT) {
      const paragraphs = all.slice(start, start + PARAGRAPHS_PER_EDIT);
      const anchor = all[start - 1] ?? first.at(-1)!;
      await this.edit(draft, [":insert-paragraphs-after", { paragraphs, "after-paragraph-id": anchor.id }]);
    }
    await this.edit(draft, [":remove-paragraphs-after", { paragraphs: first, "after-paragraph-id": null }]);
    return draft;
  }

  /** Gives another writer a role in a draft's script, or in a project. */
  async share(
    shared: string | { readonly "project-id": unknown } | { readonly "script-id": unknown },
    other: Writer,
    role = "author",
  ): Promise<void> {
    await share(
      this.client,
      other.client,
      typeof shared === "string" ? { "draft-id": shared } : shared,
      role,
    );
  }

  /** Sets values by their paths in the info of a draft's script. */
  async setScriptInfo(draft: string, values: readonly (readonly [Path, unknown])[]): Promise<void> {
    const id = this.scripts.get(draft);
    await this.client.mutate(":scripts/update", { "script-id": id, "info-changes": dict(values) });
  }

  /** The document as the service has it. */
  async document(draft: string): Promise<Document> {
    return (await this.online(() => this.head(draft))).document;
  }

  /** Kind and text of each paragraph as the service has them; wait for them with `expect.poll`. */
  async texts(draft: string): Promise<(readonly [Keyword, string])[]> {
    return paragraphsOf(await this.document(draft)).map(({ kind, content }) => [kind, content?.t ?? ""]);
  }

  /** Edits the newest document past any browser; open pages get it as a co-writer's change. */
  edit(draft: string, ...operations: readonly DocumentOperation[]): Promise<void> {
    return this.change(draft, () => operations);
  }

  /** The same for operations that are made for the document as it is then. */
  change(draft: string, edit: (document: Document) => readonly DocumentOperation[]): Promise<void> {
    return this.online(async () => {
      const { document, "change-id": base } = await this.head(draft);
      this.client.send(":editor/opss", {
        topic: [":drafts", draft],
        "envelope-id": randomUUID(),
        "base-id": base,
        opss: [edit(document)],
        "join?": true,
      });
      await this.client.next(":backend/ack");
    });
  }

  /** Takes a snapshot and gives its id. */
  snapshot(draft: string, options: { readonly "tracking-base?"?: boolean } = {}): Promise<string> {
    return this.online(async () => {
      this.client.send(":snapshots/create", { topic: [":drafts", draft], ...options });
      const { "snapshot-record": record } = await this.client.next(":snapshots/added");
      return (record as Snapshot).id; // the service's own record
    });
  }

  /** Takes a snapshot against which the draft's changes are marked from now on. */
  async trackChanges(draft: string): Promise<void> {
    await this.snapshot(draft, { "tracking-base?": true });
  }

  private async head(draft: string) {
    const topic = [":drafts", draft];
    this.client.send(":editor/open", { topic, "open-id": randomUUID() });
    const { data } = await this.client.next(":backend/opened");
    return lookup(data as Dict<Path, unknown>, topic) as { document: Document; "change-id": number };
  }

  /** Connected for one step only, so that the writer doesn't show as present in the draft. */
  private async online<Result>(step: () => Promise<Result>): Promise<Result> {
    this.client.received.length = 0;
    await this.client.connected();
    try {
      return await step();
    } finally {
      this.client.close();
    }
  }
}
