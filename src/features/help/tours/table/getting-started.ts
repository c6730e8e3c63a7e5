/*
 * Holds a group of lessons as plain data, which the tour events bring to life. A lesson has either
 * `steps`, the cards of a tour, or a `video` with an `article` that is opened when the video is
 * not there. For each card its `prep-events` are dispatched first, then the card is stored, then
 * the pointer goes to its `cursor`; the card ends when what the writer does matches its `event`.
 * Lessons build on each other through the ids in `prerequisites`. Acquired ids are kept in the
 * account's settings, so a renamed lesson no longer matches what a writer has already learned.
 */
import { event } from "@client/core/loop/events";
import { topic } from "@client/core/routes/topics";
import { at, icon, info, onward, type SkillGroup } from "../skill";

/**
 * Must equal the `id` of the basics video below; rename both together. Four lessons share it. The
 * last lesson names the customizing video instead and so depends on this one only by way of it:
 * basics, then customizing-xp, then customize. `as const` keeps the literal keyword, which a plain
 * array would widen to `string[]`.
 */
const basics = [":videos.getting-started/basics"] as const;
/**
 * Only shown, not listened for: the first and third cards of `:cmd-k` print these keys, but their
 * `event` decides when they end. On the third card, opening the palette again therefore moves
 * nothing, because that card waits for `:settings/display-mode`.
 */
const palette = [":shortcut", { "mod?": true, key: "K" }] as const;

/**
 * A card that waits for a toggle closes its target beforehand: without `:sidebar-right/-unpin` or
 * `:ui/toggle-off` the click could close what was already open. The introduction has no `event`,
 * so nothing the writer does ends it, only a `:skills/next-step` sent without one; from position
 * -1 that leads to card 0. `:transition` and `:sidebar-right/set-tab` must also agree in topic or
 * tab, so going to a draft does not end the desk card. `:settings/display-mode`,
 * `:settings/zoom-page` and `:settings/set-view` count with whatever payload: the card that names
 * `night` ends with `system` too.
 */
export const gettingStarted: SkillGroup = {
  label: "Getting started",
  icon: ":ui/rocket_launch",
  color: "violet",
  skills: [
    {
      id: ":getting-started-1/skill-center",
      label: "Learn how to learn",
      subtitle: "Find the place that teaches you everything else.",
      time: 30,
      "search-terms": "skills",
      intro: {
        "card-items": [
          info("Welcome to Plumetta! This short guide shows you where to learn what it can do."),
          info("It takes two clicks and opens the *Skill Center*."),
          onward("Let's go!"),
        ],
      },
      steps: [
        {
          "card-items": [
            info("Open the right sidebar with the icon at the top right."),
            icon(":ui/inspector"),
          ],
          "prep-events": [event(":sidebar-right/-unpin", { tab: ":stash" })],
          cursor: at("sidebar-right-btn", ":bottom", ":left"),
          event: event(":sidebar-right/toggle-pin"),
        },
        {
          "card-items": [
            info("Now open the *Skills* tab. Its short lessons are there whenever you want one."),
          ],
          cursor: at("sidebar-tab-skills-btn", ":top", ":right"),
          event: event(":sidebar-right/set-tab", { tab: ":skills" }),
        },
      ],
    },
    {
      id: ":cmd-k",
      label: "One shortcut to rule them all",
      subtitle: "Do anything by typing what you want.",
      time: 30,
      "search-terms": "command-k,ctrl-K,command palette,commands",
      "completed-by": [":commands.palette/open"],
      steps: [
        {
          "card-items": [
            info("Not sure how to do something? Press these keys:"),
            palette,
            info("They open the *Command Palette*."),
          ],
          event: event(":commands.palette/open"),
        },
        {
          "card-items": [
            info("The palette searches everything that you can do at the moment. Type:"),
            [":type", "theme dark"],
            info("Then press *Enter*."),
          ],
          event: event(":settings/display-mode", { mode: "night" }),
          "skip-only-advances?": true,
        },
        {
          "card-items": [
            info("Once more, with other words:"),
            palette,
            [":type", "follow system"],
            info("And *Enter* again."),
          ],
          event: event(":settings/display-mode", { mode: "system" }),
          "skip-only-advances?": true,
        },
      ],
    },
    {
      id: ":videos.getting-started/basics",
      label: "Understanding Document Basics",
      subtitle: "What a document is made of, and where to find what you need.",
      time: 50,
      video: { id: "document-basics", title: "Understanding Document Basics" },
      article: ["first-steps", "start-writing"],
    },
    {
      id: ":videos.getting-started/customizing-xp",
      label: "Customizing Your Writing Experience",
      subtitle: "Themes, zoom and fonts that suit your eyes.",
      time: 35,
      prerequisites: basics,
      video: { id: "customizing", title: "Customizing Your Writing Experience" },
      article: ["display"],
    },
    {
      id: ":getting-started-1/paragraph-type",
      label: "Changing paragraph type",
      subtitle: "Turn a paragraph into a heading, a list or a quote.",
      clicks: 2,
      prerequisites: basics,
      "completed-by": [":paragraphs/set-kind"],
      steps: [
        {
          "card-items": [
            info("Click the icon in the left margin to change the type of your paragraph."),
            icon(":elements/general"),
            icon(":elements/heading-1"),
            info("Yours may look different: it shows the type. Headings and lists are made this way too."),
          ],
          "prep-events": [event(":skills/show-page", { "focus?": true })],
          cursor: at("element-menu-icon", ":bottom", ":right"),
          event: event(":focus/expand-hover", true),
        },
      ],
    },
    {
      id: ":videos.getting-started/stash",
      label: "The Stash",
      subtitle: "Put words aside without losing them.",
      time: 35,
      prerequisites: basics,
      video: { id: "stash", title: "The Stash" },
      article: ["stash"],
    },
    {
      id: ":getting-started-1/visit-desk",
      label: "Open a different document",
      subtitle: "Go to your desk and back again.",
      clicks: 2,
      prerequisites: basics,
      "completed-by": [":nav-bar/desk"],
      steps: [
        {
          "card-items": [info("Click the home button to go to your *Desk*."), icon(":sidebar/home")],
          cursor: at("nav-bar-home-button", ":bottom", ":right"),
          event: event(":transition", { topic: topic(":desk") }),
        },
        {
          "card-items": [
            info("All your documents live here. These keys bring back the one you edited last:"),
            [":shortcut", { "mod?": true, key: "G" }],
            info("Try it!"),
          ],
          event: event(":desk/open-last-script"),
        },
      ],
    },
    {
      id: ":getting-started-1/customize",
      label: "Customize Your Writing Experience",
      subtitle: "Choose your theme, zoom and font.",
      clicks: 4,
      prerequisites: [":videos.getting-started/customizing-xp"],
      steps: [
        {
          "card-items": [info("Open the settings menu."), icon(":phosphor/gear-six")],
          "prep-events": [event(":ui/toggle-off", { flag: ":settings/popover-open?" })],
          cursor: at("nav-bar-settings-button", ":bottom", ":left"),
          event: event(":settings/toggle-popover"),
        },
        {
          "card-items": [info("Here you switch between light and dark. Pick one.")],
          cursor: at("settings-themes", ":bottom", ":left"),
          event: event(":settings/display-mode", { mode: "system" }),
          "skip-only-advances?": true,
        },
        {
          "card-items": [info("The *page zoom level* makes the text larger or smaller. Change it.")],
          cursor: at("settings-zoom-level", ":bottom", ":left"),
          event: event(":settings/zoom-page", { level: 1 }),
        },
        {
          "card-items": [info("Now choose another font for your page.")],
          cursor: at("settings-fonts", ":bottom", ":left"),
          event: event(":settings/set-view", { setting: [":editor-font", "ptserif"] }),
          "skip-only-advances?": true,
        },
      ],
    },
  ],
};
