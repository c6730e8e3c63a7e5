import type { Text } from "../views/translation";

/** The service gives its reasons in English. */
export const refusalText = (text: Text, reason: string): string => text(`refusals/${reason}`, reason);
