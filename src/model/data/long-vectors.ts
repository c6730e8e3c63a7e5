// Searching a vector of ids reads every one of them: more than a millisecond for the order of a long document,
// several times for each new paragraph. So a long vector gets a row of numbers beside it, one for each element,
// which is searched a hundred times faster and is handed on to the vectors that `spliced` makes of it.

const LONG = 500;

const codesByVector = new WeakMap<readonly unknown[], Int32Array>();

/** From the last letters, in which ids differ. Equal codes only say where to look. */
function codeOf(element: unknown): number {
  if (typeof element !== "string") return 0;
  let code = 0;
  for (let k = Math.max(0, element.length - 6); k < element.length; k++)
    code = (Math.imul(code, 31) + element.charCodeAt(k)) | 0;
  return code;
}

function codesOf(vector: readonly unknown[]): Int32Array {
  let codes = codesByVector.get(vector);
  if (!codes) {
    codes = new Int32Array(vector.length);
    for (let k = 0; k < vector.length; k++) codes[k] = codeOf(vector[k]);
    codesByVector.set(vector, codes);
  }
  return codes;
}

/** As `indexOf`, for what runs on a key press. */
export function indexOfId(vector: readonly unknown[], id: string, from = 0): number {
  if (vector.length < LONG) return vector.indexOf(id, from);
  const codes = codesOf(vector);
  const code = codeOf(id);
  let at = codes.indexOf(code, from);
  while (at >= 0 && vector[at] !== id) at = codes.indexOf(code, at + 1);
  return at;
}

/** The vector with `items` in the place of `count` elements from `at` on. */
export function spliced<T>(
  vector: readonly T[],
  at: number,
  count: number,
  items: readonly T[],
): readonly T[] {
  const result = vector.slice(0, at).concat(items, vector.slice(at + count));
  const before = codesByVector.get(vector);
  if (before) {
    const codes = new Int32Array(result.length);
    codes.set(before.subarray(0, at));
    codes.set(items.map(codeOf), at);
    codes.set(before.subarray(at + count), at + items.length);
    codesByVector.set(result, codes);
  }
  return result;
}
