export type Message = { readonly role: "user" | "assistant"; readonly content: string };

/** An operator may name another model for each. */
export type ModelUse = "default" | "label" | "answer" | "research";

export const NO_MODEL = "No AI model is set up on this service.";
