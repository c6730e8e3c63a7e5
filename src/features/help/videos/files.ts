/*
 * Decides whether the service lists a file for a video name, both for handlers that hold the state
 * and, as a query, for views. The path is built from the name alone, so `:videos/open` asks about
 * the file first.
 */
import type { State } from "@client/core/state/state";
import { query, question } from "@client/core/views/queries";
import { serviceFacts } from "@model/product/service-facts";

declare module "@client/core/views/queries" {
  interface Queries {
    ":videos/available?": (name: string) => boolean;
  }
}

const listed = (extraData: unknown, name: string): boolean =>
  Boolean(serviceFacts(extraData)["help-videos"]?.includes(name));

/** Whether the service has a file for a video. None comes with the product. */
export const hasVideo = (state: State, name: string): boolean => listed(state["extra-data"], name);

query(":videos/available?", (name) => ({
  inputs: [question(":extra-data")],
  derive: (extraData: unknown) => listed(extraData, name),
}));

export const videoPath = (name: string): string => `/help-videos/${name}`;
