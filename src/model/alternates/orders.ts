import type { Orders } from "@model/document/orders";

export default { children: ["session-alts"] } satisfies Orders;
