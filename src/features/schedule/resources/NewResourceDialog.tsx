import { event } from "@client/core/loop/events";
import type { Text } from "@client/core/views/translation";
import { useMay } from "@client/core/views/use-may";
import { answerNow, useApp, useQuery } from "@client/core/views/view";
import { SecondaryButton } from "@client/ui/buttons/buttons";
import { type Forms, useForm } from "@client/ui/forms";
import { Checkbox } from "@client/ui/inputs/Checkbox";
import { DialogButtons } from "@client/ui/overlays/DialogButtons";
import { Modal } from "@client/ui/overlays/Modal";
import { SaveButton } from "@client/ui/overlays/SaveButton";
import { Select } from "@client/ui/pickers/Select";
import { usePending } from "@client/ui/use-pending";
import { createKey } from "@features/contacts/contact-events";
import { contactName } from "@model/contacts/contacts";
import { tagName } from "@model/production/tags";
import { crewDepartments } from "@model/schedule/resources";
import type { ChangeEvent, InputHTMLAttributes } from "react";
import { ChoiceMenu } from "../bars/parts";
import { NoContactsNote, useContact, useContactChoices } from "./contacts";
import { CategoryLabel } from "./parts";
import { newResourceInputId } from "./resource-events";

const form = ":schedule/add-resource";
const cancel = event(":schedule/new-resource-cancel");
const create = event(":schedule/create-resource");

type Values = Forms[typeof form];
type OfForm = { readonly values: Values };
type TextKey = "name" | "department" | "address" | `contact-${"name" | "email" | "phone" | "description"}`;

const setting = (name: keyof Values, value: unknown) =>
  event(":forms/set-field", { form, key: `:${name}`, value });

type TextFieldProps = OfForm &
  Pick<InputHTMLAttributes<HTMLInputElement>, "type" | "list" | "placeholder"> & {
    readonly name: TextKey;
    readonly label: string;
  };

function TextField({ values, name, label, ...input }: TextFieldProps) {
  const { dispatch } = useApp();
  const field = {
    className: "field",
    defaultValue: values[name] ?? "",
    onChange: ({ target }: ChangeEvent<HTMLInputElement | HTMLTextAreaElement>) =>
      dispatch(setting(name, target.value)),
  };
  return (
    // biome-ignore lint/a11y/noLabelWithoutControl: one of the two is always inside
    <label>
      <span className="field-label">{label}</span>
      {name === "address" ? (
        <textarea {...field} rows={2} placeholder={input.placeholder} />
      ) : (
        <input
          {...field}
          {...input}
          id={newResourceInputId(name)}
          autoComplete="off"
          // In the departments it chooses one.
          onKeyDown={({ key }) => key === "Enter" && name !== "department" && dispatch(create)}
        />
      )}
    </label>
  );
}

const usualDepartments = [
  "Art",
  "Camera",
  "Costume",
  "Direction",
  "Electric",
  "Grip",
  "Hair / Make-up",
  "Locations",
  "Production",
  "Sound",
];

function CrewFields({ values }: OfForm) {
  const app = useApp();
  const { dispatch, text } = app;
  const departments = new Set([
    ...crewDepartments({ document: answerNow(app, ":document") }),
    ...usualDepartments,
  ]);
  const mayAddContact = useMay(":contacts/create");
  const contact = useContact(values["contact-id"]);
  const choices = useContactChoices(({ id }) => {
    dispatch(setting("contact-id", id));
    dispatch(setting("new-contact?", false));
  });
  const assigned = text("schedule/assigned-to", "Assigned to %1", [
    contactName(contact) ?? text("contacts/unnamed", "Unnamed contact"),
  ]);
  return (
    <>
      <TextField
        values={values}
        name="department"
        label={text("schedule/department", "Department")}
        list="crew-departments"
      />
      <datalist id="crew-departments">
        {Array.from(departments, (name) => (
          <option key={name} value={name} />
        ))}
      </datalist>
      <div>
        <span className="field-label">{text("schedule/contact", "Contact")}</span>
        <div className="flex-c gap2">
          <ChoiceMenu label={text("schedule/assign-contact", "Assign contact")} fuzzySearch items={choices} />
          {mayAddContact && (
            <SecondaryButton small onClick={event(":schedule/start-new-contact")}>
              {text("schedule/new-contact", "New contact")}
            </SecondaryButton>
          )}
        </div>
        {!mayAddContact && <NoContactsNote />}
      </div>
      {contact && !values["new-contact?"] && (
        <p className="muted f7 truncate flex-n" title={assigned}>
          {assigned}
        </p>
      )}
      {values["new-contact?"] && (
        <div className="new-contact-fields">
          <TextField values={values} name="contact-name" label={text("name", "Name")} />
          <TextField values={values} name="contact-email" label={text("email", "Email")} type="email" />
          <TextField values={values} name="contact-description" label={text("description", "Description")} />
          <TextField values={values} name="contact-phone" label={text("phone", "Phone")} type="tel" />
        </div>
      )}
    </>
  );
}

const nameLabel = (text: Text, kind: string | undefined): string | undefined =>
  new Map([
    [":tag/cast", text("character", "Character")],
    [":tag/crew", text("schedule/role", "Role")],
    [":tag/set", text("schedule/set-name", "Set Name")],
  ]).get(kind ?? "");

function Card({ values }: OfForm) {
  const { dispatch, text } = useApp();
  const categories = useQuery(":schedule/categories");
  // A new contact comes first.
  const isCreating = usePending(createKey(useQuery(":project/current-id") ?? ""));
  const tag = categories.find(({ id }) => id === values["tag-id"]);
  const category = text("schedule/category", "Category");
  return (
    <div className="dialog-card schedule-dialog is-form">
      <h2 id="new-resource-title" className="dialog-title is-bold">
        {text("schedule/new-resource", "New %1", [
          tag ? tagName(text, tag) : text("schedule/resource", "Resource"),
        ])}
      </h2>
      <div>
        <span className="field-label">{category}</span>
        <Select
          entries={categories.map((each) => ({ label: <CategoryLabel tag={each} />, value: each.id }))}
          activeValue={tag?.id}
          activeLabel={`${category}...`}
          aria-label={category}
          onSelect={({ value }) => {
            dispatch(setting("tag-id", value));
            dispatch(event(":ui.input/focus", { "element-id": newResourceInputId("name") }));
          }}
        />
      </div>
      <TextField
        values={values}
        name="name"
        label={nameLabel(text, tag?.kind) ?? text("schedule/resource-name", "Resource Name")}
      />
      {tag?.kind === ":tag/crew" && <CrewFields values={values} />}
      {tag?.kind === ":tag/set" && (
        <TextField
          values={values}
          name="address"
          label={text("schedule/address", "Address")}
          placeholder={text("schedule/address-placeholder", "Street address, city, state, zip")}
        />
      )}
      <label className="flex-c gap2 f7 pointer" htmlFor="link-all-strips">
        <Checkbox
          id="link-all-strips"
          status={values["link-all?"] ? ":checked" : ":unchecked"}
          onClick={() => dispatch(event(":forms/toggle", { form, flag: ":link-all?" }))}
        />
        {text("schedule/link-all", "Link with all existing strips")}
      </label>
      <DialogButtons>
        <SaveButton loading={isCreating} onClick={create}>
          {text("create", "Create")}
        </SaveButton>
        <SecondaryButton onClick={cancel}>{text("cancel", "Cancel")}</SecondaryButton>
      </DialogButtons>
    </div>
  );
}

export function NewResourceDialog() {
  const values = useForm(form);
  return (
    <Modal
      open={Boolean(values?.["open?"])}
      // A contact is too much to lose by a key.
      shadowEvent={values?.["new-contact?"] ? undefined : cancel}
      aria-labelledby="new-resource-title"
    >
      {values && <Card values={values} />}
    </Modal>
  );
}
