import { EventEmitter, once } from "node:events";
import type { ServerResponse } from "node:http";

/** Counts the bytes that each sender has under way. */
export function openAllowance(most: number) {
  const taken = new Map<string, number>();
  return {
    /** False when there is no room beside the sender's others. What is larger than all the room has it alone. */
    take(sender: string, bytes: number): boolean {
      const before = taken.get(sender) ?? 0;
      if (before > 0 && before + bytes > most) return false;
      taken.set(sender, before + bytes);
      return true;
    },
    leave(sender: string, bytes: number): void {
      const rest = (taken.get(sender) ?? 0) - bytes;
      if (rest > 0) taken.set(sender, rest);
      else taken.delete(sender);
    },
  };
}

/** Settles when a body has room in the memory beside the others of its sender, which it takes until its answer is sent. */
export function openRoom(
  most: number,
): (sender: string, bytes: number, response: ServerResponse) => Promise<void> {
  const { take, leave } = openAllowance(most);
  const changes = new EventEmitter().setMaxListeners(0);
  return async (sender, bytes, response) => {
    while (!take(sender, bytes)) await once(changes, `left by ${sender}`);
    const end = () => {
      leave(sender, bytes);
      changes.emit(`left by ${sender}`);
    };
    if (response.closed) end();
    else response.once("close", end);
  };
}
