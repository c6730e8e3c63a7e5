import { newId } from "@model/data";
import { defineJob } from "./define-job";

export default defineJob((wish: "answer" | "throw" | "loop" | "hoard"): string => {
  if (wish === "throw") throw new Error("As wished");
  const hoard: string[][] = [];
  while (wish !== "answer") if (wish === "hoard") hoard.push(new Array(10_000).fill(""));
  return newId();
});
