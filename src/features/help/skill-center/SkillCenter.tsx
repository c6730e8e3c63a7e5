/*
 * Draws the Skills tab: a switch between what fits now and everything, a filter, and cards grouped
 * by category. SkillCenter picks the skills from the offered or filtered ones, what has been
 * learned and their prerequisites, and hands them to Group, which hands each to a SkillCard. What
 * is toggled, typed or chosen lives in the app's state under flags and settings, so the components
 * share it through queries and change it by events. A skill that is being celebrated gets a card
 * of its own above the groups.
 */
import { event } from "@client/core/loop/events";
import type { Translation } from "@client/core/views/translation";
import { useApp, useQuery } from "@client/core/views/view";
import { LinkButton } from "@client/ui/buttons/buttons";
import { ProgressRing } from "@client/ui/displays/Progress";
import { Icon } from "@client/ui/icons/Icon";
import { TextInput } from "@client/ui/inputs/TextInput";
import { classes } from "@client/ui/styles/colors";
import { useId } from "react";
import { isVideo, lessonText, type Skill } from "../tours/skill";
import { type Category, type OfferedSkill, skillById, skillCategories } from "../tours/skills";
import type { Celebration } from "../tours/tour-events";
import { chosenCategory, searchText } from "./filter-events";

const showAll = ":sidebar.skills/show-all?";

/**
 * Until the set of acquired skills is there, nothing counts as learned. The function takes one
 * argument, so it can be handed straight to `every`.
 */
const useHas = () => {
  const acquired = useQuery(":skills/acquired");
  return (id: unknown): boolean => Boolean(acquired?.has(id));
};

/** How long it takes, or how many clicks. */
function effortOf(text: Translation["text"], skill: Skill): string {
  // A video is measured in seconds in any case, another skill only if it has a `time`; the rest
  // count clicks.
  if (isVideo(skill) || skill.time !== undefined) return text("skills/seconds", "%1 sec", [skill.time]);
  return skill.clicks === 1
    ? text("skills/click", "1 click")
    : text("skills/clicks", "%1 clicks", [skill.clicks]);
}

type CardProps = { readonly skill: Skill; readonly celebration?: Celebration | null | undefined };

function SkillCard({ skill, celebration }: CardProps) {
  const { dispatch, text } = useApp();
  const { id, label, subtitle, prerequisites } = skill;
  const has = useHas();
  const showsAll = useQuery(":ui/toggled?", showAll);
  // The id is part of the flag, so each card opens by itself.
  const hover = [":sidebar.skills/hovered", id] as const;
  const isHovered = useQuery(":ui/toggled?", hover);
  // A hook has to run on every render, so the query is asked for other skills too; its answer is
  // used only for videos.
  const hasVideo = useQuery(":videos/available?", isVideo(skill) ? skill.video.id : "");
  const about = useId();
  const isDone = has(id);
  // Marks only skills that name prerequisites, once all of them are learned. One without any was
  // never locked and gets no mark.
  const isUnlocked = !isDone && prerequisites?.every(has);
  // A video that can't be played is offered as an article, with its own title, icon and button.
  const isRead = isVideo(skill) && !hasVideo;
  // A video marked `expanded?` stays open without the pointer until it is learned.
  const isOpen = isHovered || (isVideo(skill) && skill["expanded?"] && !isDone);
  // Both events name the state they want and don't flip it. Pointer and focus often arrive
  // together on a click, and a flip would close what the first had opened.
  const open = () => dispatch(event(":ui/toggle", { flag: hover, "open?": true }));
  const close = () => dispatch(event(":ui/toggle", { flag: hover, "close?": true }));
  return (
    <button
      type="button"
      className={classes(
        "skill-card",
        isUnlocked && "is-unlocked",
        celebration && `is-celebrated is-${celebration.slice(1)}`,
      )}
      aria-describedby={about}
      // The caret stays in the text, where many of them begin.
      onMouseDown={(press) => press.preventDefault()}
      onPointerEnter={open}
      onPointerLeave={({ pointerType }) => pointerType !== "touch" && close()}
      onFocus={open}
      onBlur={close}
      onClick={() => dispatch(event(isVideo(skill) ? ":skills/watch-video" : ":skills/start", { id }))}
    >
      <span className="skill-title">
        {lessonText(text, isRead ? skill.video.title : label)}
        {(celebration || (showsAll && isDone)) && (
          <span role="img" aria-label={text("skills/done", "Learned")} className="skill-badge">
            <Icon icon=":ui/check" size={10} noColor />
          </span>
        )}
      </span>
      <span className="skill-effort">
        <Icon
          icon={isRead ? ":ui/page" : isVideo(skill) ? ":things/video" : ":things/cursor"}
          size={10}
          noColor
        />
        {isRead ? text("skills/article", "Article") : effortOf(text, skill)}
      </span>
      <span id={about} className={classes("skill-about", isOpen && "is-open")}>
        <span>
          {isVideo(skill) && (
            <span className="button primary-button is-small ph2 f8">
              {isRead ? text("skills/read", "Read") : text("skills/watch", "Watch video")}
            </span>
          )}
          {subtitle && <span>{lessonText(text, subtitle)}</span>}
        </span>
      </span>
    </button>
  );
}

type GroupProps = { readonly category: Category; readonly skills: readonly OfferedSkill[] };

function Group({ category, skills }: GroupProps) {
  const { dispatch, text } = useApp();
  // `all` is the whole category, `skills` only what is listed at the moment.
  const { icon, color, skills: all, ...group } = skillCategories[category];
  const label = lessonText(text, group.label);
  const has = useHas();
  const flag = [":sidebar.skills/collapsed", category] as const;
  const isCollapsed = useQuery(":ui/toggled?", flag);
  // Counted over the whole category, because "For you" leaves learned skills out of `skills`.
  const learned = all.filter(({ id }) => has(id)).length;
  // Skills still locked aren't listed under "For you" and so don't weigh on the ring: with 3
  // learned, 2 open and 4 locked it stands at 3/5, not 3/9.
  const open = skills.filter(({ id }) => !has(id)).length;
  return (
    <section className="skill-group">
      <button
        type="button"
        aria-expanded={!isCollapsed}
        onClick={() => dispatch(event(":ui/toggle", { flag }))}
      >
        <Icon icon={icon} size={15} color={`:${color}-50`} />
        <h3>{label}</h3>
        <ProgressRing
          aria-label={label}
          fraction={learned / (learned + open)}
          radius={8}
          noText
          colors={{ sweep: `:${color}` }}
        />
        <Icon icon={isCollapsed ? ":caret/right-bold" : ":caret/down-bold"} size={12} color=":muted" />
      </button>
      {!isCollapsed && skills.map((skill) => <SkillCard key={skill.id} skill={skill} />)}
    </section>
  );
}

function Filter({ categories }: { readonly categories: readonly Category[] }) {
  const { dispatch, text } = useApp();
  const chosen = useQuery(":skills/filter")?.category;
  // The filter event carries no category, so the choice has to be stored before it is sent.
  const choose = (category: Category) => {
    dispatch(event(":ui/set-value", { setting: chosenCategory, value: category }));
    dispatch(event(":sidebar.skills/filter"));
  };
  const placeholder = text("skills/search", "Search skills");
  return (
    <div className="skill-filter">
      <TextInput
        setting={searchText}
        icon=":sidebar/search"
        placeholder={placeholder}
        aria-label={placeholder}
        autocompleteOff
        onValueChange={event(":sidebar.skills/filter")}
      />
      <div>
        <button type="button" onClick={() => dispatch(event(":sidebar.skills/un-filter"))}>
          {text("all", "All")}
        </button>
        {categories.map((category) => {
          const { color, label } = skillCategories[category];
          return (
            <button
              key={category}
              type="button"
              aria-pressed={category === chosen}
              className={category === chosen ? `bg-${color}-10` : undefined}
              onClick={() => choose(category)}
            >
              {lessonText(text, label)}
            </button>
          );
        })}
      </div>
    </div>
  );
}

function Tabs() {
  const { dispatch, text } = useApp();
  const showsAll = Boolean(useQuery(":ui/toggled?", showAll));
  // Also clears the filter, whose controls show only under "All". Left active, it would go on
  // narrowing "For you" with nothing in sight to undo it.
  const showFitting = () => {
    dispatch(event(":ui/toggle-off", { flag: showAll }));
    dispatch(event(":sidebar.skills/un-filter"));
  };
  return (
    <header>
      <h2>{text("sidebar/skill-center", "Skill Center")}</h2>
      <button type="button" aria-pressed={!showsAll} onClick={showFitting}>
        {text("skills/for-you", "For you")}
      </button>
      <button
        type="button"
        aria-pressed={showsAll}
        onClick={() => dispatch(event(":ui/toggle-on", { flag: showAll }))}
      >
        {text("all", "All")}
      </button>
    </header>
  );
}

/**
 * An empty list has two reasons: a filter that matches nothing, which can be cleared here, or no
 * skill left to learn.
 */
function Nothing() {
  const { text } = useApp();
  return useQuery(":skills/filter")?.["active?"] ? (
    <div className="skill-nothing">
      {text("nothing-found", "Nothing found")}
      <LinkButton fontSize="f7" onClick={event(":sidebar.skills/un-filter")}>
        {text("clear-filter", "Clear filter")}
      </LinkButton>
    </div>
  ) : (
    <p className="skill-nothing muted">
      {text("skills/all-learned", "You learned everything there is to learn.")}
    </p>
  );
}

/** The Skills tab. "For you" has what can be learned next, "All" has everything. */
export function SkillCenter() {
  const has = useHas();
  const offered = useQuery(":skills/offered");
  const showsAll = useQuery(":ui/toggled?", showAll);
  const filter = useQuery(":skills/filter");
  const { "celebrated-id": celebratedId, celebration } = useQuery(":skills/ui-state") ?? {};
  // Looked up by id and not in the list, so the card shows even when the filter or "For you" would
  // leave the skill out.
  const celebrated = celebratedId && skillById(celebratedId);
  // The celebrated skill is taken out, as it has its card above the groups. Under "For you" a
  // skill needs to be unlearned with all its prerequisites learned: one that requires two skills
  // stays away while only one of them is known. No prerequisites count as met.
  const listed = (filter?.items ?? offered).filter(
    ({ id, prerequisites = [] }) =>
      id !== celebratedId && (showsAll || (!has(id) && prerequisites.every(has))),
  );
  // Taken from everything offered and not from `listed`, so the filter's buttons stay while a
  // search narrows the list. A Set keeps the order of first appearance.
  const categories = [...new Set(offered.map(({ category }) => category))];
  // A category with nothing listed gives no group at all, so the length of `groups` tells whether
  // Nothing has to be shown.
  const groups = categories.flatMap((category) => {
    const skills = listed.filter((skill) => skill.category === category);
    return skills.length > 0 ? [<Group key={category} category={category} skills={skills} />] : [];
  });
  return (
    <div className="skill-center">
      <Tabs />
      {showsAll && <Filter categories={categories} />}
      {celebrated && <SkillCard key={celebrated.id} skill={celebrated} celebration={celebration} />}
      {groups}
      {groups.length === 0 && <Nothing />}
    </div>
  );
}
