import { useVirtualizer, type VirtualItem } from "@tanstack/react-virtual";
import { useLayoutEffect, useState } from "react";

type LeftList = {
  readonly initialOffset: number;
  readonly initialMeasurementsCache: VirtualItem[];
  readonly left: number;
};

const leftLists = new Map<string, LeftList>();

type Options = Parameters<typeof useVirtualizer<HTMLDivElement, Element>>[0];

/** The rows in view. A list that is made anew under the same name begins where it was left (`usePlaceName`). */
export function useListInPlace(placeName: string | undefined, options: Options) {
  const [{ left: wasLeft = 0, ...kept }] = useState<Partial<LeftList>>(
    () => leftLists.get(placeName ?? "") ?? {},
  );
  const list = useVirtualizer({ ...options, ...kept });
  const { getScrollElement } = options;
  // biome-ignore lint/correctness/useExhaustiveDependencies: the element stays the same
  useLayoutEffect(() => {
    const element = getScrollElement()!;
    if (placeName === undefined) return;
    if (wasLeft > 0) element.scrollLeft = wasLeft;
    return () => {
      const { scrollTop: initialOffset, scrollLeft: left } = element;
      leftLists.set(placeName, { initialOffset, initialMeasurementsCache: list.takeSnapshot(), left });
    };
  }, [list, placeName]);
  return list;
}
