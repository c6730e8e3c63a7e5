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

type Waiting = { readonly bytes: number; readonly enter: () => void };

/**
 * Settles when a body has room in the memory beside the others of its sender, which it takes until its answer is sent.
 * After `longestMs` it loses it, and its line, when others wait.
 */
export function openRoom(
  most: number,
  longestMs?: number,
): (sender: string, bytes: number, response: ServerResponse) => Promise<void> {
  const { take, leave } = openAllowance(most);
  const lines = new Map<string, Waiting[]>();

  /** Only those who have room now: to wake all would take a flood of them its square. */
  function enterNext(sender: string): void {
    const line = lines.get(sender) ?? [];
    while (line[0] && take(sender, line[0].bytes)) line.shift()!.enter();
    if (line.length === 0) lines.delete(sender);
  }

  return async (sender, bytes, response) => {
    const line = lines.get(sender);
    if (line) await new Promise<void>((enter) => line.push({ bytes, enter }));
    else if (!take(sender, bytes)) await new Promise<void>((enter) => lines.set(sender, [{ bytes, enter }]));
    const watch = longestMs && setInterval(() => lines.has(sender) && response.destroy(), longestMs);
    const end = () => {
      clearInterval(watch);
      leave(sender, bytes);
      enterNext(sender);
    };
    if (response.closed) end();
    else response.once("close", end);
  };
}
