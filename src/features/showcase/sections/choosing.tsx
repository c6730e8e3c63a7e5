/*
 * Shows four lists laid open on the page instead of behind a button. Tags and collaborators work
 * on one shared set of active ids, changed through a single toggle, while the export list has a
 * fixed active value. Dismissing does nothing, since these lists are meant to stay.
 */
import { Autocompleter, type Choice } from "@client/ui/inputs/Autocompleter";
import { NoAutoFocus } from "@client/ui/instance";
import { Listbox } from "@client/ui/lists/Listbox";
import { ContactsList } from "@client/ui/pickers/ContactsList";
import { CollaboratorSelect } from "@features/sharing/CollaboratorSelect";
import { setOf } from "@model/data";
import { useState } from "react";
import { collaborators } from "../samples/records";
import { Sample } from "../samples/Sample";
import { usePeople } from "./pickers";

export const title = "Lists to choose from";
export const place = 110;
/**
 * Takes the whole width of the page's twelve columns.
 */
export const columns = 12;
export const isBare = true;

/**
 * The text serves as the id too, so the tag "Water" is active when the set holds "Water". Two tags
 * of the same name would share an id.
 */
const tag = (t: string, color?: string): Choice => ({ id: t, title: { t }, color });

export default function Choosing() {
  const [tags, setTags] = useState([
    tag("Night", "indigo"),
    tag("Stunt", "red"),
    tag("Water", "teal"),
    tag("Crowd"),
  ]);
  // One set serves two lists: "Water" is the id of a tag and "tom" that of an account.
  const [active, setActive] = useState(setOf(["Water", "tom"]));
  // The result of delete or add becomes the new state, so the set must be of a kind whose methods
  // return a set. Starting from "Water" and "tom", toggling "Water" leaves "tom", and toggling it
  // again brings it back.
  const toggle = (id: string) => setActive(active.has(id) ? active.delete(id) : active.add(id));
  // Creating a tag here only appends it to the choices; the active set changes through toggle
  // alone. The export entries include a separator and a disabled entry, so that those cases are
  // seen as well.
  return (
    <NoAutoFocus value>
      <div className="samples is-wide">
        <Sample name="Tags">
          <Autocompleter
            choices={tags}
            activeIds={active}
            pluralNoun="tags"
            createNew
            createNoun="tag"
            onSelect={({ id }) => toggle(id)}
            onCreate={(name) => setTags([...tags, tag(name)])}
            onDismiss={() => {}}
          />
        </Sample>
        <Sample name="Entries of a select" isColumn>
          <Listbox
            title="Export as"
            activeValue="pdf"
            entries={[
              {
                label: "PDF",
                value: "pdf",
                icon: ":phosphor/file-pdf",
                description: "Pages as you see them",
              },
              { label: "Plain text", value: "text", icon: ":phosphor/file-text" },
              { label: ":separator" },
              {
                label: "Table read",
                value: "audio",
                icon: ":phosphor/speaker-simple-high",
                "disabled?": true,
              },
            ]}
          />
        </Sample>
        <Sample name="Collaborators" isColumn>
          <CollaboratorSelect
            collaboratorIds={collaborators.map(({ id }) => id)}
            selected={active}
            onSelect={toggle}
            onDismiss={() => {}}
          />
        </Sample>
        <Sample name="Contacts" isColumn>
          <div className="panel pa2">
            <ContactsList {...usePeople([{ "account-id": "tom" }])} />
          </div>
        </Sample>
      </div>
    </NoAutoFocus>
  );
}
