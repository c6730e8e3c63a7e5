function versionOf(text: unknown): readonly number[] | undefined {
  const [found] = (typeof text === "string" && /\d+(?:\.\d+){0,2}/.exec(text)) || [];
  return found?.split(".").map(Number);
}

/** Whether the first version, such as "0.225.0", comes before the second; nothing when one of them is no version. */
export function isVersionOlder(a: unknown, b: unknown): boolean | undefined {
  const [left, right] = [versionOf(a), versionOf(b)];
  if (!left || !right) return undefined;
  for (let part = 0; part < 3; part++) {
    const difference = (left[part] ?? 0) - (right[part] ?? 0);
    if (difference !== 0) return difference < 0;
  }
  return false;
}
