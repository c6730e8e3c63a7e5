import type { Orders } from "@model/document/orders";

export default {
  document: [
    [":schedule", ":boards"],
    [":schedule", ":resources"],
    [":schedule", ":groups"],
    [":schedule", ":user-sheets"],
    [":schedule", ":sheet-views"],
    [":schedule", ":resource-views"],
  ],
  children: ["board-order", "inbox-order", "board-views", "dood-views", "calendar-views"],
} satisfies Orders;
