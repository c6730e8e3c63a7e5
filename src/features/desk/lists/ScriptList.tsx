import type { Script } from "@client/core/records/script-records";
import { classes } from "@client/ui/styles/colors";
import { useEffect, useRef, useState } from "react";
import { ScriptCard } from "../scripts/ScriptCard";
import { ScriptRow } from "../scripts/ScriptRow";

type Props = {
  readonly scripts: readonly Script[];
  readonly id: string | undefined;
  readonly showsCards: boolean;
  readonly folders: boolean | undefined;
};

/** More than a tall window shows, and whole lines of two or three cards. */
const BATCH = 48;

/** Grows as its end comes near: drawing hundreds of scripts would hold up every letter of a search. */
export function ScriptList({ scripts, id, showsCards, folders }: Props) {
  const [drawn, setDrawn] = useState(BATCH);
  const list = useRef<HTMLUListElement>(null);
  const hasMore = scripts.length > drawn;
  // biome-ignore lint/correctness/useExhaustiveDependencies: other scripts or another listing bring other elements
  useEffect(() => {
    if (!hasMore || !list.current) return;
    const observer = new IntersectionObserver((changes) => {
      if (changes.some((change) => change.isIntersecting)) setDrawn(drawn + BATCH);
    });
    for (const item of [...list.current.children].slice(-BATCH / 2)) observer.observe(item);
    return () => observer.disconnect();
  }, [hasMore, drawn, scripts, showsCards]);
  const Item = showsCards ? ScriptCard : ScriptRow;
  return (
    <ul
      ref={list}
      id={id}
      className={showsCards ? classes("desk-cards", scripts.length < 3 && "is-few") : "desk-rows"}
    >
      {scripts.slice(0, drawn).map((script) => (
        <Item key={script.id} script={script} folders={folders} />
      ))}
    </ul>
  );
}
