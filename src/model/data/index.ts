export { changedKeys, entrySum } from "./changed-keys";
export { compareNames } from "./compare-names";
export { InvariantError } from "./invariant-error";
export { type Id, isKeyword, isUuid, type Keyword, keywordOf, nameOf } from "./keyword";
export {
  conjDistinct,
  filterIntoSet,
  indexByPosition,
  itemAfter,
  itemBefore,
  orderRange,
  placeByPosition,
  replaceById,
  sharedEnds,
} from "./lists";
export { indexOfId, spliced } from "./long-vectors";
export {
  type Dict,
  dict,
  dictById,
  entries,
  entriesOf,
  has,
  indexBy,
  isEmptyMap,
  isMap,
  keys,
  lookup,
  mapKeys,
  mapValues,
  merge,
  mergeDeep,
  put,
  putAll,
  remove,
  size,
  update,
  values,
} from "./maps";
export { newId } from "./new-id";
export { clampOrNil, maxOfPresent, parseNumber, safeRound } from "./numbers";
export { changeAll, getIn, type Path, type PathSegment, removeIn, setIn, updateIn } from "./paths";
export { print, read } from "./print";
export { remembered } from "./remembered";
export { finishAtOnce } from "./steps";
export { decode, decodeForeign, decodeInSteps, encode, encodeInPieces } from "./transit";
export { equal, hashValue, isRecord, isTruthy, setOf, Tagged, ValueSet } from "./values";
