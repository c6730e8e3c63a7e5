import type { Orders } from "@model/document/orders";

export default { document: [[":ai-sessions"]], children: ["steps"] } satisfies Orders;
