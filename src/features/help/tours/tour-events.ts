import type { Effects } from "@client/core/loop/effects";
import { type AppEvent, type Events, event, handle } from "@client/core/loop/events";
import { isUiToggled } from "@client/core/state/accessors";
import { accountSetting } from "@client/core/state/account-settings";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { pathQueries } from "@client/core/views/query-table/path-queries";
import { equal, type Keyword, setOf, ValueSet } from "@model/data";
import { helpPath } from "@model/help/articles";
import type { SkillFilter } from "../skill-center/filter-events";
import { hasVideo } from "../videos/files";
import { awardSkill } from "./earned-by-events";
import { type Card, isVideo, type Tour } from "./skill";
import { skillById, skillTable } from "./skills";

type RunningTour = {
  readonly id: Keyword;
  /** The card that is shown. */
  readonly step: Card;
  /** Its place among the steps; the introduction stands before the first. */
  readonly position: number;
  readonly "shown?": boolean;
};

export type Celebration = ":ok" | ":remove";

declare module "@client/ui/interface-state" {
  interface WindowInterface {
    readonly skills?: {
      readonly current?: RunningTour | null;
      readonly "celebrated-id"?: Keyword | null;
      readonly celebration?: Celebration | null;
      readonly sidebar?: { readonly filter?: SkillFilter | null };
    };
  }
}

type OfSkill = { readonly id: Keyword };

declare module "@client/core/loop/events" {
  interface Events {
    ":skills/start": OfSkill & { readonly "intro?"?: boolean };
    /** With an event only if the shown card waits for just that. */
    ":skills/next-step": { readonly event?: AppEvent; readonly "force?"?: boolean };
    /** Ends the tour; it teaches nothing. */
    ":skills/abort": null;
    /** Other features keep skills of their own here, which no list shows. */
    ":skills/acquire": { readonly "skill-id": Keyword | readonly Keyword[] };
    ":skills/reset": null;
    ":skills/watch-video": OfSkill;
    /** Without an id the running tour is what was completed. */
    ":skills/complete": Partial<OfSkill> & { readonly "no-confetti?"?: boolean };
    ":skills/celebrate": OfSkill & { readonly state: Celebration };
    ":skills/done-celebrate": OfSkill;
    /** Leaves the board for the page; with `focus?` the caret is there too. */
    ":skills/show-page": { readonly "focus?"?: boolean };
  }
}

declare module "@client/core/views/queries" {
  interface Queries {
    ":skills/acquired": () => ValueSet<unknown> | undefined;
    ":skills/ui-state": () => NonNullable<State["ui"]>["skills"];
    ":skills/current": () => RunningTour | null | undefined;
  }
}

const acquiredSetting = [":skills", ":acquired"] as const;
const skillsPath = [":ui", ":skills"] as const;
const currentPath = [...skillsPath, ":current"] as const;

pathQueries({
  ":skills/acquired": [":current-account", ":settings", ...acquiredSetting],
  ":skills/ui-state": skillsPath,
  ":skills/current": currentPath,
});

for (const { id, "completed-by": proofs = [] } of skillTable)
  for (const proof of proofs) awardSkill(proof, id);

// Acquiring

const acquired = (state: State): ValueSet<unknown> => {
  const stored = accountSetting(state, acquiredSetting);
  return stored instanceof ValueSet ? stored : setOf();
};

const store = (skills: ValueSet<unknown>) => event(":settings/set", { p: acquiredSetting, v: skills });

// At once, so that a second skill in the same moment is added to this one.
handle(":skills/acquire", ({ state }, { "skill-id": id }) =>
  acquired(state).has(id) ? undefined : { "dispatch-first": [store(acquired(state).add(id))] },
);

handle(":skills/reset", () => ({ dispatch: [store(setOf())] }));

// Touring

const tourOf = (state: State) => state.ui?.skills?.current;

function begin(tour: Tour, position: number): Effects {
  const card = position < 0 ? tour.intro : tour.steps[position];
  if (!card) return {};
  const current: RunningTour = { id: tour.id, step: card, position, "shown?": true };
  return {
    // Before the card is there, or it could take one of them for what it waits for.
    "dispatch-first": card["prep-events"] ?? [],
    "apply-ops": [setAt(currentPath, current)],
    dispatch: [card.cursor ? event(":ui/cursor-guide", card.cursor) : event(":ui/cursor-guide")],
  };
}

handle(":skills/start", ({ state }, asked) => {
  const skill = skillById(asked.id);
  if (!skill || isVideo(skill)) return;
  if (tourOf(state)) return { dispatch: [event(":skills/abort"), event(":skills/start", asked)] };
  const first = begin(skill, asked["intro?"] && skill.intro ? -1 : 0);
  const leaveFocus = event(":focus-mode/toggle", { "turn-off?": true });
  // While it floats, the sidebar with the list of lessons would cover what some of them point at.
  const makeRoom = event(":sidebar-right/close");
  return { ...first, "dispatch-first": [leaveFocus, makeRoom, ...(first["dispatch-first"] ?? [])] };
});

/** What the payload of an event must say to be the step that a card asks for. All others count as they are. */
const isStep: { readonly [Id in keyof Events]?: (did: Events[Id], asked: Events[Id]) => boolean } = {
  ":ui/toggle": (did, asked) => equal(did.flag, asked.flag),
  ":focus/expand-hover": (did) => did !== false,
  ":transition": (did, asked) => equal(did.topic, asked.topic) && !did["new-window?"],
  ":sidebar/set-tab": (did, asked) => did.tab === asked.tab,
  ":sidebar-right/set-tab": (did, asked) => did.tab === asked.tab,
  ":drafts-sidebar/set-tab": (did, asked) => did.tab === asked.tab,
  // A sidebar also gives way by itself, to the other one or to a smaller window.
  ":sidebar/toggle-pin": (did) => !did?.["close?"],
  ":sidebar-right/toggle-pin": (did) => !did?.["close?"],
};

export function ends({ event: awaited }: Card, did: AppEvent): boolean {
  if (awaited?.[0] !== did[0]) return false;
  // Safe: both have the id that the entry is for.
  const compare = isStep[did[0] as keyof Events] as ((did: unknown, asked: unknown) => boolean) | undefined;
  return !compare || compare(did[1], awaited[1]);
}

handle(":skills/next-step", ({ state }, asked) => {
  const running = tourOf(state);
  const tour = running && skillById(running.id);
  if (!tour || isVideo(tour) || (asked?.event && !ends(running.step, asked.event))) return;
  const next = running.position + 1;
  return next < tour.steps.length
    ? begin(tour, next)
    : { dispatch: [event(":skills/complete", { id: running.id })] };
});

handle(":skills/abort", ({ state }) =>
  tourOf(state)
    ? { "apply-ops": [setAt(currentPath, null)], dispatch: [event(":ui/cursor-guide")] }
    : undefined,
);

handle(":skills/show-page", ({ state }, asked) => ({
  dispatch: [
    ...(isUiToggled(state, ":outline/board?") ? [event(":outline/hide-board")] : []),
    ...(asked?.["focus?"]
      ? [event(":focus/restore", { "scroll?": true }), event(":settings/focus-last")]
      : []),
  ],
}));

// Completing

handle(":skills/complete", ({ state }, asked) => {
  const running = tourOf(state)?.id;
  const id = asked?.id ?? running;
  if (!id) return;
  const endsTour = id === running;
  const confetti = event(":ui/confetti", { right: 140, top: 350, angle: 90 });
  return {
    "dispatch-first": [event(":skills/acquire", { "skill-id": id })],
    "apply-ops": [setAt([...skillsPath, ":celebrated-id"], id)],
    "dispatch-after": endsTour ? [event(":skills/abort")] : [],
    metrics: endsTour ? [["skills-completed", { id }]] : [],
    dispatch: [
      event(":skills/celebrate", { id, state: ":ok" }),
      ...(asked?.["no-confetti?"] ? [] : [{ event: confetti, "delay-ms": 900 }]),
      { event: event(":skills/celebrate", { id, state: ":remove" }), "delay-ms": 1900 },
      { event: event(":skills/done-celebrate", { id }), "delay-ms": 2500 },
    ],
  };
});

// The next skill may be completed before the timers of this one have run out.
const isCelebrated = (state: State, id: Keyword): boolean => state.ui?.skills?.["celebrated-id"] === id;

handle(":skills/celebrate", ({ state }, { id, state: celebration }) =>
  isCelebrated(state, id)
    ? { "apply-ops": [setAt([...skillsPath, ":celebration"], celebration)] }
    : undefined,
);

handle(":skills/done-celebrate", ({ state }, { id }) =>
  isCelebrated(state, id)
    ? {
        "apply-ops": [
          setAt([...skillsPath, ":celebrated-id"], null),
          setAt([...skillsPath, ":celebration"], null),
        ],
      }
    : undefined,
);

handle(":skills/watch-video", ({ state }, { id }) => {
  const skill = skillById(id);
  if (!skill || !isVideo(skill)) return;
  if (hasVideo(state, skill.video.id))
    return { dispatch: [event(":videos/open", { id: `:${skill.video.id}`, "skill-id": id })] };
  return {
    dispatch: [
      event(":open-link", { "backend-path": helpPath(...skill.article), target: "_blank" }),
      event(":skills/complete", { id, "no-confetti?": true }),
    ],
  };
});
