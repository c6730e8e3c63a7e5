/**
 * The function with its last answer for each first argument. It gets nothing but the key of its answers, so none of
 * them outlives what it was made of.
 */
export function remembered<First extends object, Rest extends readonly unknown[], Answer>(
  compute: (first: First, ...rest: Rest) => Answer,
): (first: First, ...rest: Rest) => Answer {
  const known = new WeakMap<First, { readonly rest: Rest; readonly answer: Answer }>();
  return (first, ...rest) => {
    const last = known.get(first);
    if (last?.rest.every((value, index) => Object.is(value, rest[index]))) return last.answer;
    const answer = compute(first, ...rest);
    known.set(first, { rest, answer });
    return answer;
  };
}
