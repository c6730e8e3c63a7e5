/** The order of names in lists, here and in the service: "Été" comes before "Zebra", and "Part 2" before "Part 10". */
export const compareNames = new Intl.Collator("en", { numeric: true }).compare;
