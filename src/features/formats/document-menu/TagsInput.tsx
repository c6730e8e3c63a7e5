/*
 * A field for adding tags to a script, with completion from the tags known on the desk, and pills
 * for removing them. The script's tags come in as a prop and changes go out as events, so the
 * pills change only once the prop does. Local state covers just the typed text, whether the
 * suggestions are open, and which pill is marked.
 */
import { event } from "@client/core/loop/events";
import type { ScriptId } from "@client/core/records/script-records";
import { useApp, useQuery } from "@client/core/views/view";
import { ColorPill } from "@client/ui/displays/Pill";
import { type FocusEvent, type KeyboardEvent, useState } from "react";

type Props = { readonly id: string; readonly scriptId: ScriptId; readonly tags: readonly string[] };

export function TagsInput({ id, scriptId, tags }: Props) {
  const { dispatch, text } = useApp();
  const known = useQuery(":desk/tags").all;
  const [typed, setTyped] = useState("");
  const [isActive, setActive] = useState(false);
  const [marked, setMarked] = useState<string>();
  // The match is by prefix and minds capitals. An empty field matches every known tag that the
  // script doesn't have yet.
  const suggestions = [...known].filter((tag) => tag.startsWith(typed) && !tags.includes(tag)).sort();

  function add(tag: string): void {
    dispatch(event(":scripts/add-tag", { "script-id": scriptId, tag }));
    setTyped("");
  }
  function onKeyDown(key: KeyboardEvent): void {
    const [first] = suggestions;
    // With nothing to complete, Tab goes on to the next control.
    const completes = key.key === "Tab" && !key.shiftKey && first !== undefined;
    if (!completes && key.key !== "Enter") return;
    // Keeps Tab from moving the focus away while it completes.
    key.preventDefault();
    // The first Tab fills in the suggestion, and a second one adds a slash to go a level deeper:
    // "Mar" becomes "Marlowes", then "Marlowes/", which now matches "Marlowes/Season1".
    if (completes) setTyped(typed === first ? `${first}/` : first);
    else add(typed);
  }
  // Removal takes two clicks on the same pill: the first marks it, the second removes the tag and
  // clears the mark. Clicking a different pill only moves the mark.
  function clickPill(tag: string): void {
    if (tag === marked) dispatch(event(":scripts/remove-tag", { "script-id": scriptId, tag }));
    setMarked(tag === marked ? undefined : tag);
  }
  // `relatedTarget` is what gets the focus next. Inside this block the suggestions stay open;
  // outside it, or when it is null, they close.
  const leave = ({ currentTarget, relatedTarget }: FocusEvent) =>
    currentTarget.contains(relatedTarget as Node | null) || setActive(false);
  // Typed text is stripped to ASCII letters, digits, underscores, slashes and hyphens, so "Season
  // 1!" becomes "Season1".
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only hears that the focus has left the field
    <div onBlur={leave}>
      <input
        id={id}
        className="field"
        autoComplete="off"
        placeholder={text("tags/placeholder", "Type to add new tag or search existing")}
        value={typed}
        onFocus={() => setActive(true)}
        onChange={({ target }) => setTyped(target.value.replace(/[^\w/-]/g, ""))}
        onKeyDown={onKeyDown}
      />
      {isActive && suggestions.length > 0 && (
        <div className="tag-suggestions">
          {suggestions.map((tag) => (
            // The field keeps the focus, and so the suggestions stay until the click.
            <button
              key={tag}
              type="button"
              onMouseDown={(press) => press.preventDefault()}
              onClick={() => add(tag)}
            >
              {tag}
            </button>
          ))}
        </div>
      )}
      <div className="flex flex-wrap gap1 mt2">
        {tags.toSorted().map((tag) => (
          <ColorPill
            key={tag}
            hover
            color={tag === marked ? "red" : "blue"}
            aria-label={tag === marked ? text("tags/remove", "Remove %1", [tag]) : undefined}
            onClick={() => clickPill(tag)}
          >
            {tag}
            {tag === marked && " ×"}
          </ColorPill>
        ))}
      </div>
    </div>
  );
}
