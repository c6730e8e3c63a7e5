import type { Product } from "../../product";
import { Pair } from "./pair";

/** One case of a table. What it tells is wrong; before a colon stands the kind of fault. */
export type Case = { readonly name: string; readonly run: (pair: Pair) => Promise<string | undefined> };

const short = (fault: unknown) => String(fault).split("\n")[0]!.slice(0, 400);

/** Takes cases until none is left. */
export async function runCases(
  product: Product,
  left: Case[],
  tell: (name: string, fault: string | undefined) => void,
): Promise<void> {
  let pair: Pair | undefined;
  for (let next = left.shift(); next; next = left.shift()) {
    let fault: string | undefined;
    try {
      pair ??= await Pair.open(product);
      pair.faults.length = 0;
      fault = await next.run(pair);
    } catch (error) {
      fault = short(error);
      // A window that is stuck would fail all that follow.
      await pair?.close();
      pair = undefined;
    }
    tell(next.name, fault && short(fault));
  }
  await pair?.close();
}
