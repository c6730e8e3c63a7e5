import type { TemplateContent, TemplateKind } from "@model/templates/template";
import { forgetWith } from "@service/accounts/forgetting";
import { recordKind } from "@service/storage/store";

export type StoredTemplate = {
  readonly id: string;
  readonly kind: TemplateKind;
  readonly description: string;
  readonly "account-id": string;
  readonly "share-id": string;
  /** The template whose link brought this one. */
  readonly "copy-of"?: string;
  readonly "inserted-at": Date;
  readonly "archived-at"?: Date;
  /** Of its content. */
  readonly bytes?: number;
};

/** It can be long, so it stands apart, under the template's id. */
type StoredContent = { readonly "account-id": string; readonly content: TemplateContent };

declare module "@service/storage/store" {
  interface Records {
    ":templates": StoredTemplate;
    ":template-contents": StoredContent;
  }
}

recordKind(":templates", ["account-id", "share-id"]);
recordKind(":template-contents", ["account-id"]);

forgetWith(":accounts", ":templates", "account-id");
forgetWith(":accounts", ":template-contents", "account-id");
