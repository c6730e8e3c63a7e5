import { receivedEvent } from "@client/core/loop/events";

/** An event of a feature whose declarations aren't there yet. */
export const awaited = (id: `:${string}`, payload?: object) => receivedEvent(payload ? [id, payload] : [id])!;
