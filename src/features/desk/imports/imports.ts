// Files on their way to the service, which turns them into scripts.

import { errorNotice } from "@client/core/errors/error-notice";
import type { Effects } from "@client/core/loop/effects";
import { type AppEvent, type Events, event, type HandlerContext, handle } from "@client/core/loop/events";
import { isDeskTopic } from "@client/core/records/desk-records";
import type { ProjectId } from "@client/core/records/script-records";
import { selectionFocusId, selectionOrderPath } from "@client/core/state/accessors";
import type { Text } from "@client/core/views/translation";
import { leftOut, leftOutNotices } from "@client/editing/paragraphs/images";
import { equal, getIn } from "@model/data";
import { extensionOf, isScriptFile, scriptExtensions } from "@model/files/import/file-names";
import { serviceFacts } from "@model/product/service-facts";
import { projectForNewScripts, setDeskState, warning } from "../desk-state";
import { changeNewScript, importNotice } from "../scripts/new-script";
import { titleOfName } from "./file-names";

type Files = { readonly items: readonly File[]; readonly "project-id"?: ProjectId | null | undefined };

declare module "@client/core/loop/events" {
  interface Events {
    /** Files were dropped where drafts can be imported; without `ok?` this is no place for them. */
    ":import/drop-files": {
      readonly "ok?": boolean;
      readonly files: readonly File[];
      readonly target?: string;
    };
    /** Without a name the chosen file is taken back. */
    ":scripts.new/set-file": { readonly filename?: string; readonly title?: string };
    /** One script for each file; outside a project they get a new one. */
    ":scripts.new/bulk-import": Files;
    ":scripts.new/run-bulk-import": Files;
  }
}

/**
 * Pictures count only for a drop into a document; elsewhere they are left out like other files
 * that can't become scripts.
 */
const imageExtensions: readonly string[] = ["gif", "jpeg", "png", "jpg"];

handle(":scripts.new/set-file", ({ state, text }, payload) => {
  const { filename, title = "" } = payload ?? {};
  // An empty name counts as none. A name with an extension that isn't a script's changes nothing
  // in the new script, so an earlier choice stays and only a warning appears.
  if (!filename) return { "apply-ops": changeNewScript(state, { filename: null }) };
  if (isScriptFile(filename)) return { "apply-ops": changeNewScript(state, { filename }, { title }) };
  return { dispatch: [warning(`${text("choose", "Choose")} .fountain, .fdx, .docx, .txt, or .pdf`, 3000)] };
});

/**
 * Only the first file is sent to `:scripts.new/create`; the others travel along as
 * `remaining-files`. The notice is named after the last one, which stays the same when the list is
 * shortened from the front: a, b, c and then b, c both give c. An empty list yields no events.
 */
const importFirst = (text: Text, { items, "project-id": projectId }: Files): readonly AppEvent[] => {
  const [file, ...rest] = items;
  return file
    ? [
        event(":notifications/flash", {
          ...importNotice(items.at(-1)?.name),
          message: text("desk/importing", "Importing..."),
          "working?": true,
          "disappear-after": null,
        }),
        event(":scripts.new/create", {
          file,
          "project-id": projectId,
          info: { title: titleOfName(file.name), filename: file.name },
          "remaining-files": rest,
        }),
      ]
    : [];
};

// Takes the project as it is given, with no check for one, unlike `:scripts.new/bulk-import`.
handle(":scripts.new/run-bulk-import", ({ text }, files) => ({ dispatch: importFirst(text, files) }));

// Without a project no script is created here: the files go along with `:projects/create`, marked
// by `bulk-import?`.
handle(":scripts.new/bulk-import", ({ text }, files) => ({
  dispatch: files["project-id"]
    ? importFirst(text, files)
    : [
        event(":projects/create", {
          name: text("desk/imported", "Imported scripts"),
          "bulk-import?": true,
          ...files,
        }),
      ],
}));

function dropped(context: HandlerContext, drop: Events[":import/drop-files"]): Effects {
  const { state, text } = context;
  if (!drop["ok?"]) return {};
  const orderPath = selectionOrderPath(state);
  // No selection path means no note; a path other than the main paragraph order means that the
  // selection is in one.
  const isInNote = orderPath !== undefined && !equal(orderPath, [":document", ":paragraph-order"]);
  // A named target or the desk as topic rules the document out, so those drops become scripts.
  const isForDocument = !drop.target && !isDeskTopic(state.topic) && (state.app === "plumetta" || isInNote);
  const accepted = isForDocument ? [...scriptExtensions, ...imageExtensions] : scriptExtensions;
  const items = drop.files.filter(({ name }) => accepted.includes(extensionOf(name)));
  const refused = (message: string) => ({
    dispatch: [event(":notifications/flash", { icon: ":ui/warn", message })],
  });
  // The first accepted file: of a.zip, b.png and c.png dropped into a document, b.png goes in and
  // the other two are left out.
  const [file] = items;
  if (!file) return refused(text("desk/invalid-files", "These files can't be imported"));

  if (isForDocument) {
    const id = selectionFocusId(state);
    const order = orderPath && getIn(state, orderPath);
    // A focused paragraph that is missing from the order gives no usable place, so the drop does
    // nothing. With no focus at all the file is sent with `at-end?` instead.
    if (id && Array.isArray(order) && !order.includes(id)) return {};
    const place = { "paragraph-id": id ?? undefined, "order-path": orderPath ?? undefined, "at-end?": !id };
    return {
      dispatch: [
        event(":notes/drop-file", { file, "mime-type": file.type, ...place }),
        ...leftOutNotices(context, drop.files, [file]),
      ],
    };
  }
  if (!serviceFacts(state["extra-data"])["imports?"])
    return refused(text("desk/no-imports", "Files can't be imported yet"));
  const files = { items, "project-id": projectForNewScripts(state) };
  const failures = leftOut(context, drop.files, items);
  // One file goes straight to its import even outside a project; two or more take the bulk way,
  // which asks for a new project when there is none.
  return {
    "apply-ops": setDeskState({ "import-failures": failures }),
    dispatch: [
      ...failures.map((failure) => errorNotice(failure)),
      ...(items.length > 1 ? [event(":scripts.new/bulk-import", files)] : importFirst(text, files)),
    ],
  };
}

// The follow-ups are added to every outcome, refusals and empty results included, so that the
// marks of the drag are cleared whatever `dropped` returned.
handle(":import/drop-files", (context, drop) => ({
  ...dropped(context, drop),
  "dispatch-after": [
    event(":ui/toggle-off", { flag: ":drag-import-area?" }),
    event(":paragraphs/drag-over-file", { "leave?": true }),
  ],
}));
