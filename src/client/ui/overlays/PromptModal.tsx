import { event } from "@client/core/loop/events";
import type { Text } from "@client/core/views/translation";
import { useApp, useQuery } from "@client/core/views/view";
import { SEEN_MS } from "@client/core/window/held-keys";
import { equal } from "@model/data";
import { type KeyboardEvent, type MouseEvent, type ReactNode, useEffect, useRef, useState } from "react";
import { PrimaryButton, SecondaryButton } from "../buttons/buttons";
import { BetaBadge } from "../displays/small-views";
import { FlagSwitch } from "../inputs/Switch";
import { useFocusOnce } from "../instance";
import { type PromptRequest, type Setting, valueElementId } from "../interface-state";
import { PalettePicker } from "../pickers/ColorPicker";
import { Select } from "../pickers/Select";
import { type Color, classes, colorLabel, themeColor } from "../styles/colors";
import { usePending } from "../use-pending";
import { DialogButtons } from "./DialogButtons";
import { useOpen } from "./open-flag";
import {
  assertKey,
  inputsOf,
  isPromptLink,
  type PromptButton,
  type PromptInput,
  type PromptToggle,
} from "./prompt";

function togglesOf(request: PromptRequest): readonly PromptToggle[] {
  if (request.toggles) return request.toggles;
  if (request["required-toggle"]) return [request["required-toggle"]];
  if (!request.toggle) return [];
  const key = request["toggle-key"] ?? request.toggle["toggle-key"];
  return [{ ...request.toggle, "toggle-key": assertKey(key, "toggle-key") }];
}

function buttonsOf(request: PromptRequest, text: Text): readonly PromptButton[] {
  const { then, buttons = [] } = request;
  if (!then) return buttons;
  return [
    { label: request["ok-label"] ?? text("ok", "OK"), "primary-button?": true, events: [then] },
    ...buttons,
  ];
}

/** The question that the main modal shows for any feature that asks one. */
export function PromptModal() {
  const request = useQuery(":ui.prompt/open");
  // The next question starts with fields of its own, also when it follows at once.
  const [shown, setShown] = useState({ request, count: 0 });
  if (shown.request !== request) setShown({ request, count: shown.count + 1 });
  return request ? <Prompt key={shown.count} request={request} /> : null;
}

export function Prompt({ request }: { readonly request: PromptRequest }) {
  const { dispatch, text } = useApp();
  const { select, then } = request;
  const valueKey = request["value-key"];
  const value = useQuery(":ui/setting-value", valueKey ?? ":none");
  const required = request["required-toggle"];
  const isRequiredOn = useOpen(required?.["toggle-key"]);
  const isBlank = value === undefined || value === null || value === "";
  const isDisabled = Boolean((select?.["disallow-blank?"] && isBlank) || (required && !isRequiredOn));

  const inputs = inputsOf(request);
  const buttons = buttonsOf(request, text);
  useForgottenPasswords(inputs);
  // A link or switch above would take the Enter that is meant as an answer.
  const answerFirst = useFocusOnce<HTMLButtonElement>();
  const isFilledIn = Boolean(select) || inputs.length > 0;

  const choose = ({ event: one, events }: PromptButton) =>
    dispatch(event(":ui.prompt/choose", { events: one ? [one] : (events ?? []) }));
  const isSending = usePending(request["closed-by"] ?? ":none");
  const submit = () => {
    if (then && !isDisabled && !isSending) choose({ label: "", events: [then] });
  };
  const store = (chosen: unknown) =>
    dispatch(event(":ui/set-value", { setting: assertKey(valueKey, "value-key"), value: chosen }));
  const cancel = () => {
    dispatch(event(":ui.prompt/close"));
    if (request["cancel-event"]) dispatch(request["cancel-event"]);
  };

  return (
    <div className="dialog-card" {...useTypedPast()}>
      <h2 id="ui-prompt-title" className={classes("dialog-title", Boolean(request.info) && "is-bold")}>
        {request.message} {request["beta?"] && <BetaBadge />}
      </h2>
      {request.info && <Info kind={request["info-kind"]} info={request.info} />}
      {request.body}
      {select && (
        <Select
          activeValue={select.items.some(([, item]) => equal(item, value)) ? value : undefined}
          noneLabel={select["none-label"]}
          entries={select.items.map(([label, item]) => ({ label, value: item }))}
          onSelect={(entry) => store(entry.value)}
          onClear={select["disallow-blank?"] ? undefined : () => store(null)}
          aria-label={typeof request.message === "string" ? request.message : undefined}
          className="w-100"
          triggerClass="w-100"
          matchWidth
        />
      )}
      {inputs.map((input, index) => (
        <PromptField
          key={valueElementId(assertKey(input["value-key"], "value-key"))}
          input={input}
          isFirst={index === 0}
          onSubmit={submit}
        />
      ))}
      {togglesOf(request).map((toggle) => {
        const id = valueElementId(assertKey(toggle["toggle-key"], "toggle-key"));
        return (
          // biome-ignore lint/a11y/noLabelWithoutControl: the switch is a button
          <label key={id} className="flex-bc gap3 f7">
            <span id={id}>{toggle.label}</span>
            <FlagSwitch flag={toggle["toggle-key"]} aria-labelledby={id} />
          </label>
        );
      })}
      <DialogButtons>
        {buttons.map((button, index) => {
          const Button = button["primary-button?"] ? PrimaryButton : SecondaryButton;
          return (
            <Button
              key={button.label}
              ref={index === 0 && !isFilledIn ? answerFirst : undefined}
              // The other buttons are choices of their own, which need nothing from the list.
              disabled={isDisabled && button.events?.[0] === then}
              loading={isSending && button.events?.[0] === then}
              onClick={() => choose(button)}
            >
              {button.label}
            </Button>
          );
        })}
        {!request["no-cancel?"] && (
          <SecondaryButton onClick={cancel}>
            {request["cancel-label"] ?? text("cancel", "Cancel")}
          </SecondaryButton>
        )}
      </DialogButtons>
    </div>
  );
}

/** A question may come up in the middle of a sentence: the spaces between its words are no answer. */
function useTypedPast() {
  const typedAt = useRef(Number.NEGATIVE_INFINITY);
  // What had the keyboard before still has it: from a button one goes on to press the next, with a space, too.
  const [seenAt] = useState(() =>
    document.activeElement?.matches("button, a") ? 0 : performance.now() + SEEN_MS,
  );
  return {
    onKeyDown({ key, target, timeStamp }: KeyboardEvent) {
      const isOnAnswer = target instanceof Element && target.closest(".dialog-buttons");
      const isTyped = key === " " ? timeStamp < seenAt : /^\S$/u.test(key);
      if (isOnAnswer && isTyped) typedAt.current = timeStamp;
    },
    onClickCapture(click: MouseEvent) {
      const isByKey = click.detail === 0;
      if (isByKey && click.timeStamp < typedAt.current + SEEN_MS) click.stopPropagation();
    },
  };
}

/** Passwords don't outlive the question that asked for them, however it was closed. */
function useForgottenPasswords(inputs: readonly PromptInput[]): void {
  const { dispatch } = useApp();
  const settings = inputs.filter(({ type }) => type === "password").map((input) => input["value-key"]);
  const latest = useRef(settings);
  latest.current = settings;
  useEffect(
    () => () => {
      for (const setting of latest.current) dispatch(event(":ui/set-value", { setting, value: null }));
    },
    [dispatch],
  );
}

const infoClasses = {
  ":info": "message-box bg-blue-10 blue-90",
  ":warn": "message-box bg-orange-10 orange-90",
  ":error": "message-box bg-red-10 red-90",
} as const;

type InfoProps = { readonly kind: PromptRequest["info-kind"]; readonly info: PromptRequest["info"] };

function Info({ kind, info }: InfoProps) {
  const { dispatch } = useApp();
  const points = Array.isArray(info) ? (info as readonly unknown[]) : undefined;
  return (
    <div className={classes("f7 lh-control", kind ? infoClasses[kind] : "muted")}>
      {points ? (
        <ul className="bullets">
          {points.map((point, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: the points never move
            <li key={index}>
              {isPromptLink(point) ? (
                <button
                  type="button"
                  className="underline"
                  onClick={() =>
                    dispatch(event(":open-link", { target: point.target ?? "_blank", href: point.href }))
                  }
                >
                  {point.label}
                </button>
              ) : (
                (point as ReactNode)
              )}
            </li>
          ))}
        </ul>
      ) : (
        (info as ReactNode)
      )}
    </div>
  );
}

type FieldProps = {
  readonly input: PromptInput;
  readonly isFirst: boolean;
  readonly onSubmit: () => void;
};

function PromptField({ input, isFirst, onSubmit }: FieldProps) {
  const { dispatch } = useApp();
  const { caption, hint, type = "text", "value-key": setting } = input;
  const password = input["new-password?"] ? "new-password" : "current-password";
  const focusOnce = useFocusOnce<HTMLInputElement>({ select: true });
  const id = valueElementId(setting);
  const store = (value: unknown) => {
    // The type tells the record of events to leave the value out.
    const payload = { setting, value, ...(type === "password" ? { type } : {}) };
    dispatch(event(":ui/set-value", payload));
  };
  const onKeyDown = (key: KeyboardEvent) => {
    if (key.key !== "Enter" && key.key !== "Escape") return;
    key.preventDefault();
    key.stopPropagation();
    if (key.key === "Enter") onSubmit();
    else dispatch(event(":ui.prompt/close"));
  };
  return (
    <div>
      {(caption || hint) && (
        <label className="field-label" htmlFor={id}>
          {caption}
          {hint && <span className="hint">{hint}</span>}
        </label>
      )}
      {type === "color" ? (
        <ColorField setting={setting} initial={input["default-value"]} onPick={store} />
      ) : (
        <input
          ref={isFirst ? focusOnce : undefined}
          id={id}
          aria-labelledby={caption ? undefined : "ui-prompt-title"}
          className="field"
          type={type}
          placeholder={input.placeholder}
          defaultValue={input["default-value"] ?? undefined}
          autoComplete={type === "password" ? password : "off"}
          onChange={(change) => store(change.target.value)}
          onKeyDown={onKeyDown}
        />
      )}
    </div>
  );
}

type ColorFieldProps = {
  readonly setting: Setting;
  readonly initial: Color | null | undefined;
  readonly onPick: (color: Color | undefined) => void;
};

function ColorField({ setting, initial, onPick }: ColorFieldProps) {
  const { text } = useApp();
  const stored = useQuery(":ui/set", setting) as Color | null | undefined;
  const color = stored ?? initial;
  return (
    <div className="flex-c flex-wrap gap2">
      <PalettePicker
        color={color}
        onPick={onPick}
        horizontal
        noneButton={false}
        style={{}}
        className=""
        noTopMargin
      />
      {color && (
        <span
          className={classes("pill br2 ph2 pv1 f7", `bg-${themeColor(color)}-10 ${themeColor(color)}-80`)}
        >
          {colorLabel(text, color)}
        </span>
      )}
    </div>
  );
}
