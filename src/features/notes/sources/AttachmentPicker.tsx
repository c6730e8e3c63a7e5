/*
 * Lets the user search the PDF attachments in the reference library and import one. Choosing an
 * item dispatches the import with that item's id as the key, and closing the picker switches off
 * its toggle flag.
 */
import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { useMemo } from "react";
import { Picker } from "../parts";
import { attachmentChoices } from "../zotero/choices";
import { ATTACHMENT_PICKER } from "./source-events";

function Attachments() {
  const { dispatch, text } = useApp();
  const library = useQuery(":zotero/items");
  return (
    <Picker
      items={useMemo(() => attachmentChoices(library), [library])}
      placeholder={text("sources/search-attachments", "Search PDF attachments...")}
      maxResults={25}
      onSelect={({ id }) => dispatch(event(":sources/import-zotero-item", { key: id }))}
      onClose={() => dispatch(event(":ui/toggle-off", { flag: ATTACHMENT_PICKER }))}
    />
  );
}

/**
 * The inner component mounts only while the flag is set, so a closed picker neither queries the
 * library nor computes choices.
 */
export const AttachmentPicker = () => useQuery(":ui/toggled?", ATTACHMENT_PICKER) && <Attachments />;
