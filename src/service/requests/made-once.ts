/** Makes the value of each key once. One that failed, as when too many files were open, is made anew at its next use. */
export function madeOnce<Value>(): (key: string, make: () => Promise<Value>) => Promise<Value> {
  const made = new Map<string, Promise<Value>>();
  return (key, make) => {
    const known = made.get(key);
    if (known) return known;
    const value = make();
    made.set(key, value);
    value.catch(() => made.delete(key));
    return value;
  };
}
