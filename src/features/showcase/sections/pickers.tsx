/*
 * Shows the pickers for people, notes, beats, suggestions and addresses with sample data. What is
 * chosen in the people, notes and beat pickers lives in React state through two small hooks, so it
 * is gone after an unmount. The suggestion field works differently: an effect starts a fuzzy
 * search under an id, and the field finds it by that same id.
 */
import { event } from "@client/core/loop/events";
import { useApp } from "@client/core/views/view";
import { entryKey, type PeopleProps, type PersonEntry } from "@client/ui/displays/people";
import { AutocompleteInput } from "@client/ui/inputs/AutocompleteInput";
import { EmailListInput } from "@client/ui/inputs/EmailListInput";
import { TextArea } from "@client/ui/inputs/TextArea";
import { ContactSelect } from "@client/ui/pickers/ContactSelect";
import { BeatSelect, NotesSelect } from "@client/ui/pickers/ParagraphSelect";
import { setOf } from "@model/data";
import type { ParagraphId } from "@model/document/rich-text";
import { useEffect, useState } from "react";
import { notes, scripts } from "../samples/records";
import { did, Sample } from "../samples/Sample";

export const title = "Pickers";
export const place = 90;
export const columns = 7;

/**
 * Holds a list of people and returns it with its two handlers, ready to be spread into a picker.
 * `first` counts on the first render only; the new array literal passed on later renders is
 * ignored.
 */
export function usePeople(first: readonly PersonEntry[]): PeopleProps {
  const [chosen, setChosen] = useState(first);
  return {
    chosen,
    onAdd: (entry) => setChosen((all) => [...all, entry]),
    // Entries are matched by their key and not by object identity, so an equal entry built
    // elsewhere still removes the right one.
    onRemove: (entry) => setChosen((all) => all.filter((each) => entryKey(each) !== entryKey(entry))),
  };
}

function useIds(first: readonly ParagraphId[]) {
  const [chosen, setChosen] = useState(setOf(first));
  return {
    chosen,
    // The result of `add` and `delete` becomes the new state, so this needs the set type that
    // setOf gives. With a native Set, `delete` would return a boolean.
    onAdd: (id: ParagraphId) => setChosen(chosen.add(id)),
    onRemove: (id: ParagraphId) => setChosen(chosen.delete(id)),
  };
}

export default function Pickers() {
  const { dispatch } = useApp();
  // The search lives outside the component, so the cleanup has to dismiss it under the id it was
  // started with. If dispatch ever changed, the old search would be dismissed before a new one
  // starts.
  useEffect(() => {
    dispatch(event(":fuzzy/start", { "fuzzy-id": ":sample/scripts", coll: scripts, field: ":label" }));
    return () => dispatch(event(":fuzzy/dismiss", { "fuzzy-id": ":sample/scripts" }));
  }, [dispatch]);
  // usePeople and useIds are hooks although they are called inside the markup, so none of these
  // samples may become conditional. The notes sample also needs at least one record in `notes`,
  // since it reads the id of the first.
  return (
    <div className="samples is-wide">
      <Sample name="People">
        <ContactSelect {...usePeople([{ "account-id": "mara" }, { email: "ann@" }])} projectId="saltmarsh" />
      </Sample>
      <Sample name="Notes">
        <NotesSelect {...useIds([notes[0]!.id])} />
      </Sample>
      <Sample name="One beat">
        <BeatSelect {...useIds([])} pickOne />
      </Sample>
      <Sample name="Suggestions">
        <AutocompleteInput fuzzyId=":sample/scripts" aria-label="Series" onChange={() => {}} />
      </Sample>
      <Sample name="Text area">
        <TextArea
          target=":sample/logline"
          aria-label="Logline"
          styled
          noAutoFocus
          defaultValue="A clockmaker's daughter returns to the marsh and finds that every clock in the house keeps a different tide."
        />
      </Sample>
      <Sample name="Addresses">
        <EmailListInput
          setting=":sample/members"
          label="Add"
          hint="One a line, or drop a file"
          onSubmit={did("Added")}
          textareaOpts={{ noAutoFocus: true }}
        />
      </Sample>
    </div>
  );
}
