/*
 * Holds the building blocks that the account forms share: the form element, a labelled input, two
 * buttons and a note. None of them keeps state; values come in as props, and changes leave through
 * callbacks that get plain text instead of DOM events.
 */
import { LinkButton, PrimaryButton } from "@client/ui/buttons/buttons";
import { Icon } from "@client/ui/icons/Icon";
import type { ComponentProps, ReactNode } from "react";

/** A form that the browser neither checks nor sends: its own checks would keep our messages from showing. */
export function Form({
  onSubmit,
  children,
}: {
  readonly onSubmit: () => void;
  readonly children: ReactNode;
}) {
  return (
    <form
      className="sign-in-form"
      noValidate
      onSubmit={(submit) => {
        // Without this the browser would send the form itself and load a new page, losing the
        // running app.
        submit.preventDefault();
        onSubmit();
      }}
    >
      {children}
    </form>
  );
}

type FieldProps = Omit<ComponentProps<"input">, "onChange"> & {
  readonly id: string;
  readonly label?: string;
  /** The id of what says that something is wrong with it. */
  readonly errorId?: string | false | null | undefined;
  readonly onChange: (text: string) => void;
  /** Stands under the field. */
  readonly children?: ReactNode;
};

/**
 * The order of the spreads decides what a caller can change: `name` is the id unless one is
 * passed, while the class and the change handler can't be replaced. Without a `label` the caller
 * should pass an `aria-label`.
 */
export function Field({ label, errorId, onChange, children, ...input }: FieldProps) {
  return (
    <div>
      {label && (
        <label className="field-label" htmlFor={input.id}>
          {label}
        </label>
      )}
      <input
        name={input.id}
        {...input}
        className="field is-large"
        {...(errorId && { "aria-invalid": true, "aria-describedby": errorId })}
        onChange={(change) => onChange(change.target.value)}
      />
      {children}
    </div>
  );
}

/**
 * The props come last, so a caller can override any of these defaults.
 */
export const SubmitButton = (props: ComponentProps<typeof PrimaryButton>) => (
  <PrimaryButton submit fullWidth extraClass="sign-in-button" {...props} />
);

export const OtherWay = (props: ComponentProps<typeof LinkButton>) => (
  <LinkButton className="sign-in-other" {...props} />
);

type NoteProps = {
  readonly kind: "info" | "warning" | "error";
  readonly id?: string;
  readonly children: ReactNode;
};

/**
 * An error is an alert, which screen readers announce at once; the other kinds are a status, which
 * waits its turn.
 */
export const Note = ({ kind, id, children }: NoteProps) => (
  <div id={id} role={kind === "error" ? "alert" : "status"} className={`sign-in-note is-${kind}`}>
    <Icon icon={kind === "info" ? ":ui/info" : ":ui/warn"} size={16} noColor />
    <div>{children}</div>
  </div>
);
