import { EventEmitter, once } from "node:events";
import type { ServerResponse } from "node:http";

/**
 * Settles when a body has room in the memory beside the others of its sender, which it takes until its answer is sent.
 * One that is larger than all the room has it alone.
 */
export function openRoom(
  most: number,
): (sender: string, bytes: number, response: ServerResponse) => Promise<void> {
  const taken = new Map<string, number>();
  const changes = new EventEmitter().setMaxListeners(0);
  return async (sender, bytes, response) => {
    const isFull = () => taken.has(sender) && taken.get(sender)! + bytes > most;
    while (isFull()) await once(changes, `left by ${sender}`);
    if (response.closed) return;
    taken.set(sender, (taken.get(sender) ?? 0) + bytes);
    response.once("close", () => {
      const rest = taken.get(sender)! - bytes;
      if (rest > 0) taken.set(sender, rest);
      else taken.delete(sender);
      changes.emit(`left by ${sender}`);
    });
  };
}
