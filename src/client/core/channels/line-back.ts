import { followState } from "../loop/state-followers";
import { isChannelConnected, isLineLost } from "../state/accessors";
import type { State } from "../state/state";

/**
 * What a window hears as news, it asks for again with the connection that follows a lost one: nobody has told it
 * meanwhile. A window's first connection isn't such a one.
 */
export const whenLineIsBack = (ask: (state: State) => ReturnType<Parameters<typeof followState>[0]>): void =>
  followState((before, now) => (isLineLost(before) && isChannelConnected(now) ? ask(now) : []));
