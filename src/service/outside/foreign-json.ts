// What another service answers may have any shape. What is missing there reads as empty.
import { isRecord } from "@model/data";

export type Fields = Readonly<Record<string, unknown>>;

export const fieldsIn = (value: unknown): Fields => (isRecord(value) ? value : {});
export const itemsIn = (value: unknown): readonly unknown[] => (Array.isArray(value) ? value : []);
