/*
 * Offers the ways to begin an outline and dispatches an event for the one chosen. Starter picks
 * the view: a choice of episode counts for a season, otherwise either the prompt for an AI outline
 * or the list of buttons with the templates under it. The prompt and the buttons are tied together
 * by one interface flag, which a button in Ways toggles and Starter reads.
 */
import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { PrimaryButton, SecondaryButton } from "@client/ui/buttons/buttons";
import { outlineTemplates } from "@model/outline/act-templates";
import { OutlinePrompt } from "../suggestions/OutlinePrompt";
import { promptFlag } from "../suggestions/suggestion-events";

/**
 * The number becomes part of the template id, so the button for 6 episodes sends ":eps-6". A new
 * count therefore needs a template of that name.
 */
function SeasonStarter() {
  const { text } = useApp();
  return (
    <div className="board-starter">
      <h2>{text("board/start-season", "Start your season outline")}</h2>
      <div className="starter-buttons">
        {([1, 6, 12, 24] as const).map((count) => (
          <SecondaryButton
            key={count}
            onClick={event(":outline.beats/add-template", { template: `:eps-${count}` })}
          >
            {count === 1
              ? text("board/one-episode", "1 episode")
              : text("board/episodes", "%1 episodes", [count])}
          </SecondaryButton>
        ))}
      </div>
      <p>{text("board/episodes-later", "You can always add or remove episodes later")}</p>
    </div>
  );
}

/**
 * The user's own templates are imported by their id, while the built-in ones go through the same
 * event as the episode counts. The key for a built-in description is the id without its first
 * character, with the description itself as the fallback.
 */
function Templates() {
  const { text } = useApp();
  const own = useQuery(":templates/of-kind", ":outline") ?? [];
  const builtIn = useQuery(":plumetta?") ? [] : outlineTemplates;
  // Without this, the line "or choose a template" would stand over an empty row.
  if (own.length + builtIn.length === 0) return null;
  return (
    <>
      <p>{text("board/choose-template", "or choose a template")}</p>
      <div className="starter-buttons">
        {own.map(({ id, description }) => (
          <SecondaryButton key={id} small onClick={event(":templates/import", { "template-id": id })}>
            {description}
          </SecondaryButton>
        ))}
        {builtIn.map(({ id, description }) => (
          <SecondaryButton key={id} small onClick={event(":outline.beats/add-template", { template: id })}>
            {text(`board.template/${id.slice(1)}`, description)}
          </SecondaryButton>
        ))}
      </div>
    </>
  );
}

/**
 * The script button appears from one heading on and has its own wording for exactly one. The AI
 * button needs both the document flavour and AI switched on.
 */
function Ways() {
  const { text } = useApp();
  const isDocument = useQuery(":plumetta?");
  const hasAi = useQuery(":ai/enabled?");
  const headings = useQuery(":nav-outline/heading-count");
  // No beat id goes along, since an empty board has no card to add the new one after.
  const first = event(":outline/add-beat", {
    "force-connect?": true,
    "new-column?": true,
    "from-empty-board?": true,
  });
  return (
    <>
      <div className="starter-buttons">
        <PrimaryButton onClick={first}>
          {isDocument
            ? text("board/add-first-act", "Add first act")
            : text("board/add-first-beat", "Add first beat")}
        </PrimaryButton>
        {headings > 0 && (
          <SecondaryButton onClick={event(":outline.beats/create-from-script")}>
            {headings === 1
              ? text("board/create-one-from-script", "Create 1 beat from script")
              : text("board/create-from-script", "Create %1 beats from script", [headings])}
          </SecondaryButton>
        )}
        {isDocument && hasAi && (
          <SecondaryButton icon=":ui/sparkle" onClick={event(":ui/toggle", { flag: promptFlag })}>
            {text("board/create-ai-outline", "Create an AI outline")}
          </SecondaryButton>
        )}
      </div>
      <Templates />
    </>
  );
}

/** Stands in place of an empty board. */
export function Starter() {
  const { text } = useApp();
  const isDocument = useQuery(":plumetta?");
  const isSeason = useQuery(":drafts/bible?");
  const showsPrompt = useQuery(":ui/toggled?", promptFlag);
  // When both flags hold, the document flavour wins and the ordinary starter shows.
  if (isSeason && !isDocument) return <SeasonStarter />;
  return (
    <div className="board-starter">
      <h2>{text("board/start-outline", "Start your beat outline")}</h2>
      {showsPrompt ? <OutlinePrompt /> : <Ways />}
    </div>
  );
}
