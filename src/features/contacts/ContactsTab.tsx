import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { SecondaryButton } from "@client/ui/buttons/buttons";
import { IconButton } from "@client/ui/buttons/IconButton";
import { LoadingDots } from "@client/ui/displays/Dots";
import { Icon } from "@client/ui/icons/Icon";
import { CommittedInput } from "@client/ui/inputs/CommittedInput";
import { useKeptPlace } from "@client/ui/kept-places";
import { fuzzySearch } from "@client/ui/lists/fuzzy";
import { useAnswers } from "@client/ui/use-answers";
import { type Contact, type ContactField, contactFields, contactName } from "@model/contacts/contacts";
import { getIn } from "@model/data";
import { type ReactNode, useCallback } from "react";
import { contactFieldId, createKey, openContactSetting } from "./contact-events";
import { DeleteButton, useMayEditContacts } from "./parts";

type OfProject = { readonly projectId: string };
type OfContact = OfProject & { readonly contact: Contact };

function useLabels(): Readonly<Record<ContactField | "untitled", string>> {
  const { text } = useApp();
  return {
    name: text("name", "Name"),
    email: text("email", "Email"),
    description: text("description", "Description"),
    "phone-number": text("contacts/phone", "Phone"),
    untitled: text("contacts/untitled", "Untitled contact"),
  };
}

function ContactsHeader({
  projectId,
  name,
  children,
}: OfProject & { readonly name?: string; readonly children?: ReactNode }) {
  const { text } = useApp();
  const back = text("contacts/back", "Back to contacts");
  const title = text("contacts/title", "Contacts");
  return (
    <header className="contacts-header">
      {name === undefined ? (
        <h3>{title}</h3>
      ) : (
        <>
          <IconButton
            icon=":phosphor/arrow-left"
            size={16}
            small
            aria-label={back}
            tooltip={{ label: back, placement: ":bottom" }}
            onClick={event(":contacts/close-contact", { "project-id": projectId })}
          />
          <span className="muted">{title}</span>
          <Icon icon=":phosphor/caret-right" size={12} color=":muted" />
          <h3 className="truncate" title={name}>
            {name}
          </h3>
        </>
      )}
      {children}
    </header>
  );
}

function ContactDetail({ projectId, contact }: OfContact) {
  const { dispatch, text } = useApp();
  const labels = useLabels();
  const mayEdit = useMayEditContacts(projectId);
  const remove = event(":contacts/delete", { "project-id": projectId, "contact-id": contact.id });
  return (
    <div className="contacts-panel">
      <ContactsHeader projectId={projectId} name={contactName(contact) ?? labels.untitled} />
      <div className="contact-fields">
        {contactFields.map((field) => (
          <div key={field}>
            <label className="field-label" htmlFor={contactFieldId(field)}>
              {labels[field]}
            </label>
            <CommittedInput
              id={contactFieldId(field)}
              type={field === "email" ? "email" : "text"}
              maxLength={1000}
              disabled={!mayEdit}
              value={contact[field] ?? ""}
              onCommit={(typed) =>
                dispatch(
                  event(":contacts/update", { "contact-id": contact.id, attributes: { [field]: typed } }),
                )
              }
            />
          </div>
        ))}
      </div>
      <div className="contacts-end">
        <DeleteButton
          label={text("delete", "Delete")}
          disabled={!mayEdit}
          onConfirm={remove}
          warning={text("contacts/who-loses", "Roles, groups and call sheets lose it, too.")}
        />
      </div>
    </div>
  );
}

function ContactRow({ projectId, contact }: OfContact) {
  const { dispatch } = useApp();
  const { untitled } = useLabels();
  return (
    <tr
      onClick={() =>
        dispatch(event(":contacts/open-contact", { "project-id": projectId, "contact-id": contact.id }))
      }
    >
      <td>
        {/* For the keyboard; its click reaches the row. */}
        <button type="button">{contactName(contact) ?? untitled}</button>
      </td>
      <td className="is-secondary">{contact.description}</td>
      <td className="is-secondary">{contact.email}</td>
      <td>{contact["phone-number"]}</td>
    </tr>
  );
}

function ContactsTable({ projectId, ids }: OfProject & { readonly ids: readonly string[] }) {
  const { dispatch, text } = useApp();
  const labels = useLabels();
  const setting = [":contacts/filter", projectId] as const;
  const search = String(useQuery(":ui/setting-value", setting) ?? "");
  const all = useAnswers(":contacts/info", ids).flatMap((contact) => (contact?.id ? [contact] : []));
  const textsOf = (contact: Contact) => contactFields.map((field) => contact[field]);
  const shown = search.trim() ? fuzzySearch(search, all, textsOf).map(({ item }) => item) : all;
  const placeholder = text("contacts/search", "Search contacts...");
  const nothing =
    ids.length === 0
      ? text("contacts/none", "No contacts")
      : text("contacts/no-match", "No matching contacts");
  return (
    <>
      <input
        className="field"
        autoComplete="off"
        aria-label={placeholder}
        placeholder={placeholder}
        defaultValue={search}
        onChange={({ target }) => dispatch(event(":ui/set-value", { setting, value: target.value }))}
      />
      {shown.length === 0 ? (
        <p className="contacts-none">{nothing}</p>
      ) : (
        <table className="contacts-table is-clickable">
          <thead>
            <tr>
              <th className="is-long">{labels.name}</th>
              <th className="is-secondary">{labels.description}</th>
              <th className="is-secondary is-long">{labels.email}</th>
              <th>{labels["phone-number"]}</th>
            </tr>
          </thead>
          <tbody>
            {shown.map((contact) => (
              <ContactRow key={contact.id} projectId={projectId} contact={contact} />
            ))}
          </tbody>
        </table>
      )}
    </>
  );
}

function ContactsList({ projectId }: OfProject) {
  const { text } = useApp();
  const index = useQuery(":contacts/index", projectId);
  const ids = index?.["contact-ids"];
  const mayEdit = useMayEditContacts(projectId);
  const isAdding = Boolean(getIn(useQuery(":mutation-status", createKey(projectId)), [":pending?"]));
  const add = event(":contacts/create", { "project-id": projectId });
  const place = useKeptPlace(`contacts ${projectId}`);
  // The settings scroll, and are asked before any part of the list has gone.
  const panel = useCallback(
    (element: HTMLElement | null) => place(element?.closest<HTMLElement>(".settings-panel") ?? null),
    [place],
  );
  const waiting = getIn(index, [":remote/error"]) ? (
    <p className="contacts-none">{text("contacts/offline", "Contacts need a connection.")}</p>
  ) : (
    <LoadingDots center />
  );
  return (
    <div ref={ids && panel} className="contacts-panel">
      <ContactsHeader projectId={projectId}>
        {ids && (
          <SecondaryButton
            icon=":phosphor/plus"
            loading={isAdding}
            disabled={!mayEdit || isAdding}
            onClick={add}
          >
            {text("contacts/add", "Add new")}
          </SecondaryButton>
        )}
      </ContactsHeader>
      {ids ? <ContactsTable projectId={projectId} ids={ids} /> : waiting}
    </div>
  );
}

function ProjectContacts({ projectId }: OfProject) {
  const openId = useQuery(":ui/setting-value", openContactSetting(projectId));
  const [contact] = useAnswers(":contacts/info", typeof openId === "string" ? [openId] : []);
  return contact?.id ? (
    <ContactDetail key={contact.id} projectId={projectId} contact={contact} />
  ) : (
    <ContactsList projectId={projectId} />
  );
}

export function ContactsTab() {
  const projectId = useQuery(":settings-menu/project-id");
  return projectId ? <ProjectContacts projectId={projectId} /> : null;
}
