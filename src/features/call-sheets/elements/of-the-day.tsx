// The elements that show what the schedule knows of the day itself.
import { event } from "@client/core/loop/events";
import { minutesClockText } from "@client/core/views/time-text";
import { useApp, useQuery } from "@client/core/views/view";
import { Icon } from "@client/ui/icons/Icon";
import { CommittedInput } from "@client/ui/inputs/CommittedInput";
import { departmentKey, departmentNote } from "@model/call-sheets/departments";
import { serviceFacts } from "@model/product/service-facts";
import { dayWeather } from "@model/schedule/lookups";
import { keyPath } from "@model/schedule/operations/basics";
import type { WeatherIcon } from "@model/schedule/places";
import type { Day } from "@model/schedule/types";
import { Block, SheetField } from "./parts";
import { type ElementProps, useSheet } from "./sheet-context";

const USUAL_CREW_CALL = "08:00";
const UNKNOWN = "—";

export function CrewCall({ node }: ElementProps) {
  const { text, dispatch } = useApp();
  const { day, data, isEditable, printedTree } = useSheet();
  const label = text("call-sheet/crew-call", "Crew Call");
  const time = data?.info["crew-call-at"] ?? "";
  return (
    <Block node={node} className="sheet-crew-call">
      <span className="sheet-muted">{label}</span>
      {day && isEditable ? (
        <CommittedInput
          aria-label={label}
          value={time}
          onCommit={(value) =>
            dispatch(
              event(":schedule.call-sheet/edit-schedule", { "item-id": day.id, field: ":crew-call", value }),
            )
          }
        />
      ) : (
        <b className={time ? undefined : "sheet-placeholder"}>
          {time || (printedTree ? "" : USUAL_CREW_CALL)}
        </b>
      )}
    </Block>
  );
}

export function KeyContacts({ node }: ElementProps) {
  const { text } = useApp();
  const { data, printedTree } = useSheet();
  const contacts = data?.["key-contacts"] ?? [];
  return (
    <Block node={node} isPlain className="sheet-notes">
      {contacts.map(({ name, role, phone }) => (
        <div key={`${name} ${role}`}>
          <b>{name}</b> <span className="sheet-muted">{role}</span> {phone}
        </div>
      ))}
      {contacts.length === 0 && !printedTree && (
        <span className="sheet-muted">{text("call-sheet/key-contacts", "Key Contacts...")}</span>
      )}
    </Block>
  );
}

function DepartmentLine({ day, name }: { readonly day: Day; readonly name: string }) {
  const { text, dispatch } = useApp();
  const note = departmentNote(day, name);
  const field = keyPath(":department-notes", departmentKey(name));
  if (useSheet().printedTree && !note) return null;
  return (
    <div className="sheet-department">
      <span className={note ? "is-strong" : "sheet-muted"}>{name}</span>
      <SheetField
        value={note}
        label={name}
        placeholder={text("call-sheet/department-note", "Notes...")}
        onType={(value) =>
          dispatch(event(":schedule.call-sheet/edit-schedule", { "item-id": day.id, field, value }))
        }
      />
    </div>
  );
}

export function DepartmentNotes({ node }: ElementProps) {
  const { text } = useApp();
  const { day, data, printedTree } = useSheet();
  if (printedTree && !data?.departments.some((name) => departmentNote(day, name))) return null;
  return (
    <Block node={node}>
      <div className="sheet-title">{text("call-sheet/department-notes", "Department Notes")}</div>
      {day && data?.departments.map((name) => <DepartmentLine key={name} day={day} name={name} />)}
    </Block>
  );
}

const ownIcons: readonly WeatherIcon[] = [
  "clear",
  "partly-cloudy",
  "cloudy",
  "fog",
  "rain",
  "snow",
  "thunderstorm",
];

function ConditionsIcon({ name }: { readonly name: string }) {
  const base = serviceFacts(useQuery(":extra-data"))["weather-icon-base"];
  if (base)
    return (
      <img alt="" draggable={false} src={`${base}/payload/api/media/file/${encodeURIComponent(name)}.png`} />
    );
  const own = ownIcons.find((each) => each === name);
  return own && <Icon icon={`:weather/${own}`} size={48} color=":muted" />;
}

/** On paper an unknown one keeps its place and says nothing. */
function Reading({ value, label }: { readonly value: string; readonly label: string }) {
  const { printedTree } = useSheet();
  const isShown = value !== UNKNOWN || !printedTree;
  return (
    <div className="sheet-muted">
      {isShown && <b>{value}</b>}
      {isShown && label}
    </div>
  );
}

/** Forecasts are in Fahrenheit. What was typed with a unit has its own. */
const degrees = (value: number | string | null | undefined) =>
  (value ?? "") === "" ? UNKNOWN : /[^\d\s.,+−-]/.test(String(value)) ? String(value) : `${value}°F`;
const clock = (minutes: number | null | undefined) =>
  typeof minutes === "number" ? minutesClockText(minutes) : UNKNOWN;

export function Weather({ node }: ElementProps) {
  const { text } = useApp();
  const { day, data } = useSheet();
  const weather = dayWeather(day, data?.info.date);
  const icon = weather["conditions-icon"];
  return (
    <Block node={node} isPlain className="sheet-weather">
      <div className="sheet-temperatures">
        <Reading value={degrees(weather.low)} label={text("weather/low", "low")} />
        {icon && <ConditionsIcon name={icon} />}
        <Reading value={degrees(weather.high)} label={text("weather/high", "high")} />
      </div>
      {weather.conditions && <p>{weather.conditions}</p>}
      <div className="sheet-sun">
        <Reading value={clock(weather.sunrise)} label={text("weather/sunrise", " sunrise")} />
        <Reading value={clock(weather.sunset)} label={text("weather/sunset", " sunset")} />
      </div>
    </Block>
  );
}
