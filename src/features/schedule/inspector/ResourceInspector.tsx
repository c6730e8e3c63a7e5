import { event } from "@client/core/loop/events";
import { useMay } from "@client/core/views/use-may";
import { useApp, useQuery } from "@client/core/views/view";
import { SecondaryButton } from "@client/ui/buttons/buttons";
import { IconButton } from "@client/ui/buttons/IconButton";
import { MenuButton } from "@client/ui/overlays/MenuButton";
import { Select } from "@client/ui/pickers/Select";
import { RecordField } from "@features/production/parts/RecordField";
import { type Keyword, lookup } from "@model/data";
import type { ParagraphId } from "@model/document/rich-text";
import { schedulePath } from "@model/schedule/document";
import { isFromBreakdown } from "@model/schedule/resources";
import type { Strip } from "@model/schedule/types";
import { DEFAULT_TRAVEL_MINUTES } from "@model/schedule/values";
import { ValueInput } from "../board/cells";
import { NoContactsNote, useContact, useContactChoices } from "../resources/contacts";
import { CategoryLabel, NameField, type OfResource } from "../resources/parts";
import { useItem, useMayWrite, useScene } from "../views/use-item";
import { AddressInput } from "./AddressInput";
import { Availability } from "./Availability";
import { EditableFact, Fact, Fold, Section } from "./parts";
import { ResourceImages } from "./ResourceImages";
import { ResourceList } from "./resource-lists";

function Head({ resource }: OfResource) {
  const { dispatch, text } = useApp();
  const { id, "tag-kind": kind } = resource;
  const categories = useQuery(":schedule/categories");
  const nameLabel =
    kind === ":tag/cast"
      ? text("schedule/character", "Character")
      : kind === ":tag/crew"
        ? text("schedule/role", "Role")
        : text("name", "Name");
  const [category, department] = [
    text("schedule/category", "Category"),
    text("schedule/department", "Department"),
  ];
  const storingIn = (field: Keyword) => (value: string) =>
    event(":schedule.resource/set-field", { "resource-id": id, field, value });
  const move = (value: unknown) => {
    const tag = categories.find((each) => each.id === value);
    if (tag) dispatch(event(":schedule.resource/set-category", { "resource-id": id, "tag-id": tag.id }));
  };
  return (
    <Section>
      <div className="inspector-pair is-name">
        <Fact label="ID">
          <ValueInput
            label="ID"
            type=":number"
            value={resource["int-id"]}
            onCommit={(value) =>
              dispatch(event(":schedule.resource/set-int-id", { "resource-id": id, value }))
            }
          />
        </Fact>
        <Fact label={nameLabel}>
          <NameField resource={resource} label={nameLabel} />
        </Fact>
      </div>
      <Fact label={category}>
        <Select
          entries={categories.map((tag) => ({ label: <CategoryLabel tag={tag} />, value: tag.id }))}
          activeValue={resource["tag-id"]}
          aria-label={category}
          disabled={!useMayWrite()}
          onSelect={({ value }) => move(value)}
        />
      </Fact>
      {kind === ":tag/extra" && (
        <EditableFact
          id={id}
          col=":quantity"
          commit={storingIn(":quantity")}
          type=":number"
          label={text("schedule/quantity", "Quantity")}
          placeholder="5"
          value={resource.quantity}
        />
      )}
      {kind === ":tag/crew" && (
        <EditableFact
          id={id}
          col=":department"
          commit={storingIn(":department")}
          label={department}
          placeholder={department}
          value={resource.department}
        />
      )}
      {kind === ":tag/set" && (
        <Fact label={text("schedule/address", "Address")}>
          <AddressInput resource={resource} />
        </Fact>
      )}
    </Section>
  );
}

function ContactSection({ resource }: OfResource) {
  const { dispatch, text } = useApp();
  const of = { "resource-id": resource.id };
  const assigning = (id: string | null) =>
    event(":schedule.resource/assign-contact", { ...of, "contact-id": id });
  const contact = useContact(resource["contact-id"]);
  const choices = useContactChoices(({ id }) => dispatch(assigning(id)));
  const mayWrite = useMayWrite();
  const mayAddContact = useMay(":contacts/create");
  const search = {
    fuzzySearch: true,
    searchPlaceholder: text("schedule/search-contacts", "Search contacts..."),
  };
  const create = {
    label: text("schedule/create-contact", "Create Contact"),
    "on-click": event(":schedule.resource/create-contact", of),
  };
  const [title, more] = [text("schedule/contact", "Contact"), text("more", "More")];
  if (!contact)
    return (
      mayWrite && (
        <Section title={title}>
          <div className="flex gap1">
            <MenuButton
              {...search}
              icon=":phosphor/user"
              size={14}
              caption={text("schedule/assign-contact", "Assign contact")}
              buttonClass="flex-g1"
              className="inspector-button"
              items={choices}
            />
            {mayAddContact && (
              <MenuButton
                icon=":caret/down"
                size={12}
                background=":ui-off"
                aria-label={more}
                items={[create]}
              />
            )}
          </div>
          {!mayAddContact && <NoContactsNote />}
        </Section>
      )
    );
  const [name, email] = [contact.name?.trim(), contact.email?.trim()];
  const first = name || (email ? "" : text("contacts/unnamed", "Unnamed contact"));
  const second = email ? `${name ? " - " : ""}(${email})` : "";
  return (
    <Section title={title}>
      <div className="flex-c">
        <span className="truncate flex-g1" title={first + second}>
          {first}
          <span className="muted">{second}</span>
        </span>
        {mayWrite && (
          <>
            <IconButton
              icon=":phosphor/note-pencil"
              size={14}
              small
              tooltip={text("schedule/edit-contact", "Edit contact")}
              onClick={event(":contacts/edit", { "contact-id": contact.id })}
            />
            <MenuButton
              tooltip={more}
              items={[
                {
                  label: text("schedule/change-contact", "Change contact"),
                  popover: { items: choices, "menu-opts": search },
                },
                mayAddContact && create,
                { label: text("schedule/remove-contact", "Remove contact"), "on-click": assigning(null) },
              ]}
            />
          </>
        )}
      </div>
    </Section>
  );
}

function MovingTimes({ resource }: OfResource) {
  const { dispatch, text } = useApp();
  const sets = useQuery(":schedule/categories").find(({ id }) => id === resource["tag-id"])?.resources ?? [];
  const others = sets
    .filter(({ id }) => id !== resource.id)
    .map((set) => ({ ...set, minutes: lookup(resource["moving-time"], set.id) ?? undefined }));
  const usual = others.filter(({ minutes }) => minutes === undefined);
  const storing = (id: ParagraphId, value: string | number) =>
    event(":schedule/update-moving-time", { "from-id": resource.id, "to-id": id, value });
  const menu = useMayWrite() && (
    <MenuButton
      icon=":phosphor/plus"
      size={14}
      fuzzySearch
      autoFlip
      aria-label={text("schedule/add-moving-time", "Add moving time")}
      items={usual.map(({ id, name }) => ({
        key: id,
        label: name,
        "on-click": storing(id, DEFAULT_TRAVEL_MINUTES),
      }))}
    />
  );
  const usualLabel = text("schedule/other-places", "Other places");
  return (
    <Section title={text("schedule/moving-times", "Moving times")} tools={menu}>
      {usual.length > 0 && (
        <div className="moving-time muted">
          {usualLabel}
          <ValueInput
            label={usualLabel}
            type=":duration"
            value={DEFAULT_TRAVEL_MINUTES}
            disabled
            onCommit={() => {}}
          />
        </div>
      )}
      {others.map(
        ({ id, name, minutes }) =>
          minutes !== undefined && (
            <div key={id} className="moving-time">
              <span className="truncate">{name}</span>
              <ValueInput
                label={name}
                type=":duration"
                value={minutes}
                onCommit={(value) => dispatch(storing(id, value))}
              />
            </div>
          ),
      )}
    </Section>
  );
}

function StripLine({ strip }: { readonly strip: Strip }) {
  const { dispatch } = useApp();
  const { values } = useScene(strip);
  const number = useQuery(":schedule/number-in-series", values["strip-number"], values["episode-number"]);
  return (
    <button
      type="button"
      className="resource-strip"
      onClick={() => dispatch(event(":schedule/select-row", { "row-id": strip.id }))}
    >
      <b className="semibold">{number}</b>
      <span>{values.ie}</span>
      <span className="truncate">{values.set}</span>
      <span className="truncate">{values.time}</span>
    </button>
  );
}

function ResourceStripRow({ id }: { readonly id: ParagraphId }) {
  const strip = useItem(id, ":schedule/strip");
  return strip ? <StripLine strip={strip} /> : null;
}

function Strips({ resource }: OfResource) {
  const { text } = useApp();
  const boardId = useQuery(":schedule/board-id") ?? "";
  const shot = new Set(useQuery(":schedule/resource-use", boardId, resource.id)?.["strip-ids"]);
  const usage = lookup(useQuery(":schedule/resource-usage"), resource.id);
  const ids = usage?.ids.filter((id) => shot.has(id)) ?? [];
  return (
    <Fold
      title={text("schedule/strips-count", "Strips (%1)", [ids.length])}
      flag=":schedule/resource-strips-accordion"
    >
      <div className="resource-strips">
        {ids.map((id) => (
          <ResourceStripRow key={id} id={id} />
        ))}
      </div>
    </Fold>
  );
}

function Actions({ resource }: OfResource) {
  const { text } = useApp();
  const of = { "resource-id": resource.id };
  const askToDelete = event(":ui.prompt/open", {
    message: text("schedule/delete-resource-question", "Delete resource?"),
    then: event(":schedule/delete-resource", of),
  });
  return (
    <Section title={text("schedule/actions", "Actions")}>
      <SecondaryButton small fullWidth onClick={event(":schedule/link-resource-to-all-sheets", of)}>
        {text("schedule/link-to-all-sheets", "Link to all sheets")}
      </SecondaryButton>
      <SecondaryButton small fullWidth color="red-70" onClick={askToDelete}>
        {text("schedule/delete-resource", "Delete Resource")}
      </SecondaryButton>
    </Section>
  );
}

const kindsWithContact: readonly unknown[] = [":tag/cast", ":tag/crew", ":tag/set"];

export function ResourceInspector({ resource }: OfResource) {
  const { text } = useApp();
  const mayWrite = useMayWrite();
  const linked = [...(resource["linked-resources"] ?? [])];
  return (
    <>
      <Head resource={resource} />
      {kindsWithContact.includes(resource["tag-kind"]) && <ContactSection resource={resource} />}
      <Availability resource={resource} />
      {resource["tag-kind"] === ":tag/set" && <MovingTimes resource={resource} />}
      <Section>
        <Strips resource={resource} />
      </Section>
      <Section title={text("description", "Description")}>
        <RecordField
          id={resource.id}
          field=":description"
          orderPath={schedulePath(":resources")}
          isMultiline
          className="field"
          placeholder={
            mayWrite
              ? text("schedule/description-placeholder", "Add a description…")
              : text("schedule/no-description", "No description")
          }
        />
      </Section>
      <Section>
        <ResourceImages resource={resource} />
      </Section>
      {(mayWrite || linked.length > 0) && (
        <Section title={text("schedule/linked-resources", "Linked Resources")}>
          <ResourceList entity={resource} ids={linked} />
        </Section>
      )}
      {mayWrite && !isFromBreakdown(resource) && <Actions resource={resource} />}
    </>
  );
}
