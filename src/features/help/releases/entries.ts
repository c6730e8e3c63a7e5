/*
 * Holds the release history as plain data. release-notes.ts filters the list by `apps` once for
 * the running product, then narrows and counts what is left, and WhatsNew.tsx draws it. The order
 * is part of the data: the handler of `:desk/show-release-notes` takes the first visible note for
 * the newest, and nothing sorts the list on the way. A note for both products leaves `apps` out.
 * Where the products differ in a line or two, the items carry `exclude-apps`; where they differ as
 * a whole, there are two notes with the same time.
 */
import type { FlavourId } from "@model/product/build";
import type { ReleaseNote } from "./release-note";

/**
 * Works both ways round: under `apps` it names who gets a note, under `exclude-apps` who misses an
 * item. In "Import and export" the line about PDF, Fountain or FDX excludes `plumetta` and the one
 * about Word, ePub or Markdown excludes `kestrane`, so each product keeps its own line and the
 * shared one. The compiler can't tell when the two keys are mixed up, since both take a list of
 * `FlavourId`. The id has to equal the build's `flavourId` in full, because `includes` compares
 * whole strings.
 */
const kestrane: readonly FlavourId[] = ["kestranepro"];
/**
 * Two notes may share title and time, as both called "The first release" do, only while one is for
 * this list and the other for `kestrane`. WhatsNew makes its React key from title and time, so if
 * both reached one product their keys would clash. A new pair of that kind needs `apps` on both
 * halves, for a note without it goes to everybody. Equal times don't upset the order: the test
 * compares nothing but the times, so either half may stand first.
 */
const plumetta: readonly FlavourId[] = ["plumetta"];
/**
 * The added "Z" makes the time UTC. Without it a date with a time is read in the zone of the
 * computer, so one release would fall on different moments for different writers, and the
 * comparison with the stored last look would shift with it. "T10:59" is 10:59 UTC everywhere. The
 * argument must therefore bring no zone of its own: a second one makes the date invalid, its time
 * is NaN, and as NaN is greater than nothing the note would never count as new.
 */
const at = (time: string) => new Date(`${time}Z`);

/** All releases, the newest first. The times are those of the history; one in the future would stay new for ever. */
export const releaseNotes: readonly ReleaseNote[] = [
  {
    "released-on": at("2026-12-26T20:16"),
    title: "Guided tours",
    icon: ":phosphor/chalkboard-teacher",
    apps: plumetta,
    items: [
      {
        description:
          "Open Skills in the right sidebar and be shown around, one short tour at a time. You can leave a tour whenever you like.",
      },
    ],
  },
  {
    "released-on": at("2026-12-26T20:15"),
    title: "The desktop app",
    icon: ":phosphor/app-window",
    label: "Big update",
    "label-color": "blue",
    items: [{ description: "Write in a window of its own, with backups on your computer." }],
  },
  {
    "released-on": at("2026-12-26T19:59"),
    title: "Help at hand",
    icon: ":phosphor/question",
    items: [
      {
        description:
          "Press Support on your desk, or the question mark beside your text, to search the guides, report a problem or suggest something.",
        more: "first-steps",
      },
    ],
  },
  {
    "released-on": at("2026-12-26T18:31"),
    title: "Spellcheck",
    icon: ":phosphor/check",
    items: [
      {
        title: "The whole page.",
        description:
          "Misspelled words are underlined in the language you write in. Right-click one to correct it or to keep it.",
      },
    ],
  },
  {
    "released-on": at("2026-12-26T18:29"),
    title: "An assistant that asks first",
    icon: ":phosphor/sparkle",
    items: [
      {
        title: "Edits you can refuse.",
        description:
          "Where a language model is set up, it takes tasks, reworks a copy of your text and answers questions about it. It never rewrites your text unasked.",
        more: "assistant",
      },
    ],
  },
  {
    "released-on": at("2026-12-26T18:28"),
    title: "Find anything",
    icon: ":phosphor/magnifying-glass",
    items: [
      {
        title: "Search and replace",
        description: "looks through text, notes, comments and the board at once.",
      },
      {
        title: "The command palette",
        description: "finds commands by name, and shows their keys.",
        more: "keys",
      },
    ],
  },
  {
    "released-on": at("2026-12-26T18:22"),
    title: "Call sheets",
    icon: ":phosphor/list-bullets",
    apps: kestrane,
    items: [
      {
        description:
          "Design a sheet once and fill it from the schedule of each day. One-line schedules and sides come with it.",
        more: "production",
      },
    ],
  },
  {
    "released-on": at("2026-12-26T18:20"),
    title: "Notes and research",
    icon: ":phosphor/notebook",
    apps: kestrane,
    items: [
      {
        description:
          "Keep notes beside the script, link them to scenes, and open one fullscreen to ask questions.",
        more: "notes",
      },
    ],
  },
  {
    "released-on": at("2026-12-26T18:20"),
    title: "Notes, sources and footnotes",
    icon: ":phosphor/notebook",
    apps: plumetta,
    items: [
      { description: "Keep notes beside the text and ask questions under Develop.", more: "notes" },
      {
        title: "Cite as you write.",
        description: "Add sources from a file, a page or Zotero; the bibliography follows.",
      },
    ],
  },
  {
    "released-on": at("2026-12-26T18:19"),
    title: "Branch copies",
    icon: ":phosphor/copy-simple",
    label: "Big update",
    "label-color": "blue",
    items: [
      {
        description:
          "Try another ending in a copy of your draft. Later, merge what works and leave the rest.",
        more: "copies",
      },
    ],
  },
  {
    "released-on": at("2026-12-26T18:17"),
    title: "Sprints and focus",
    icon: ":phosphor/crosshair",
    items: [
      { description: "Write against the clock, or with nothing on the screen but your text.", more: "focus" },
    ],
  },
  {
    "released-on": at("2026-12-26T18:11"),
    title: "Reviews and notifications",
    icon: ":phosphor/eye",
    items: [
      {
        description:
          "Send a snapshot to somebody who only reads and comments. The bell tells you when they are done.",
        more: "comments",
      },
    ],
  },
  {
    "released-on": at("2026-12-26T18:09"),
    title: "Schedules",
    icon: ":phosphor/calendar",
    apps: kestrane,
    label: "Big update",
    "label-color": "blue",
    items: [
      {
        description: "Publish a script to its project and plan the shooting days on a stripboard.",
        more: "production",
      },
    ],
  },
  {
    "released-on": at("2026-12-26T18:06"),
    title: "Table read",
    icon: ":phosphor/user-sound",
    apps: kestrane,
    items: [
      {
        description: "Hear your script, with a voice for each character, and export the reading as an MP3.",
        more: "assistant",
      },
    ],
  },
  {
    "released-on": at("2026-12-26T17:48"),
    title: "Production tools",
    icon: ":phosphor/film-slate",
    apps: kestrane,
    items: [
      {
        description: "Tag props and cast, plan shots, lock pages and colour revisions.",
        more: "production",
      },
    ],
  },
  {
    "released-on": at("2026-12-26T17:37"),
    title: "Import and export",
    icon: ":phosphor/files",
    items: [
      {
        description: "Bring in Fountain, FDX, Word, Markdown and PDF files.",
        more: "files",
      },
      { description: "Take your script out as PDF, Fountain or FDX.", "exclude-apps": plumetta },
      { description: "Take your document out as Word, ePub or Markdown.", "exclude-apps": kestrane },
    ],
  },
  {
    "released-on": at("2026-12-26T17:36"),
    title: "Plan on a board",
    icon: ":phosphor/squares-four",
    items: [{ description: "Arrange beats and cards before, while and after you write.", more: "outline" }],
  },
  {
    "released-on": at("2026-12-26T17:31"),
    title: "Snapshots",
    icon: ":phosphor/clock-counter-clockwise",
    items: [
      {
        description: "Compare any two versions, see what has changed, and take back only what you regret.",
        more: "snapshots",
      },
    ],
  },
  {
    "released-on": at("2026-12-26T17:24"),
    title: "Comments and chat",
    icon: ":phosphor/chats-circle",
    items: [{ description: "Comment on a word, mention a co-writer, and resolve it.", more: "comments" }],
  },
  {
    "released-on": at("2026-12-26T17:17"),
    title: "A desk for everything",
    icon: ":phosphor/folder-open",
    items: [{ description: "Projects, series, a kanban board and a calendar of your writing days." }],
  },
  {
    "released-on": at("2026-12-26T16:58"),
    title: "Templates",
    "small?": true,
  },
  {
    "released-on": at("2026-12-26T10:59"),
    title: "The first release",
    icon: ":phosphor/rocket-launch",
    apps: kestrane,
    items: [
      { description: "Write screenplays that format themselves.", more: "first-steps" },
      { description: "Share a script and write in it together.", more: "sharing" },
    ],
  },
  {
    "released-on": at("2026-12-26T10:59"),
    title: "The first release",
    icon: ":phosphor/rocket-launch",
    apps: plumetta,
    items: [
      { description: "Write documents with headings, lists and quotes.", more: "first-steps" },
      { description: "Share a document and write in it together.", more: "sharing" },
    ],
  },
];
