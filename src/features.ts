// Each folder says in its own client.ts what it brings; adding one needs no change here.
import.meta.glob(["./client/*/client.ts", "./features/*/client.ts"], { eager: true });

export { loadEditorCode } from "@client/richtext/editor-code";
