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

/** Settles when a body has room in the memory beside the others of its sender, which it takes until its answer is sent. */
export function openRoom(
  most: number,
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
    const end = () => {
      leave(sender, bytes);
      enterNext(sender);
    };
    if (response.closed) end();
    else response.once("close", end);
  };
}

/**
 * The room of all visitors, of whom nobody knows how many networks one has. It counts what has come of their bodies, so
 * nobody waits for one that never ends. When that is too much, the sender who has most here is cut off.
 */
export function openCommonRoom(most: number) {
  const bodies = new Map<ServerResponse, { readonly sender: string; bytes: number }>();
  let total = 0;

  function leave(response: ServerResponse): void {
    total -= bodies.get(response)?.bytes ?? 0;
    bodies.delete(response);
  }

  function cutLargest(): void {
    const sums = new Map<string, number>();
    for (const { sender, bytes } of bodies.values()) sums.set(sender, (sums.get(sender) ?? 0) + bytes);
    const largest = Math.max(...sums.values());
    for (const [response, { sender }] of [...bodies]) {
      if (sums.get(sender) !== largest) continue;
      leave(response);
      response.destroy();
    }
  }

  /** Gives what counts each piece of the body as it comes. */
  return (sender: string, response: ServerResponse) => {
    const body = { sender, bytes: 0 };
    if (!response.closed) bodies.set(response, body);
    response.once("close", () => leave(response));
    return (bytes: number): void => {
      if (!bodies.has(response)) return;
      body.bytes += bytes;
      total += bytes;
      if (total > most) cutLargest();
    };
  };
}
