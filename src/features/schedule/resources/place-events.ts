import { event, type HandlerContext, handle } from "@client/core/loop/events";
import { isChannelConnected } from "@client/core/state/accessors";
import { keywordOf } from "@model/data";
import type { ParagraphId } from "@model/document/rich-text";
import { capitalised } from "@model/document/text-patterns";
import { dateAt } from "@model/schedule/dates";
import { scheduleAnalysis } from "@model/schedule/derivation/derive";
import { derivedOf } from "@model/schedule/derivation/result";
import { dayById, resourceById } from "@model/schedule/document";
import { keyPath, setFieldsOps, setPathsOps } from "@model/schedule/operations/basics";
import type { Forecast, PlaceDetails, PlaceSuggestion } from "@model/schedule/places";
import type { IsoDate, Weather } from "@model/schedule/types";
import { editing, flash, telling } from "../state";

/** An answer of the service, or why it has none. */
type OrError<Answer> = Answer | { readonly error: string };

declare module "@client/core/loop/events" {
  interface Events {
    /** With the id of a suggested place, the set also gets its position. */
    ":schedule/set-address": {
      readonly "resource-id": ParagraphId;
      readonly value: string;
      readonly "place-id"?: string | null;
    };
    ":schedule.resource/place-details-fetched": {
      readonly "resource-id": ParagraphId;
      readonly "place-id": string;
    } & OrError<PlaceDetails>;
    /** Answers the message `:autocompleter.maps/search`. There are no results without a provider, or when it fails. */
    ":autocompleter.maps/found": {
      readonly "input-id": string;
      readonly query: string;
      readonly results: readonly PlaceSuggestion[];
    };
    ":schedule/fetch-weather": { readonly "day-id": ParagraphId };
    ":schedule/weather-fetched": { readonly "day-id": ParagraphId } & OrError<Forecast>;
  }
}

handle(":schedule/set-address", ({ state }, { "resource-id": id, value, "place-id": placeId }) => {
  const resource = resourceById(state, id);
  if (!resource) return;
  const place = placeId ? { "place-id": placeId, text: value } : null;
  return {
    ...editing(setFieldsOps(resource, { address: value || undefined, "address-info": place })),
    backend: place && [
      [":autocompleter.maps/place-details", { "place-id": placeId, "resource-id": id, topic: state.topic }],
    ],
  };
});

handle(":schedule.resource/place-details-fetched", ({ state }, answer) => {
  const resource = resourceById(state, answer["resource-id"]);
  const place = resource?.["address-info"];
  // The address may have been replaced meanwhile.
  if (place?.["place-id"] !== answer["place-id"]) return;
  if ("error" in answer) return telling(":error", answer.error, 5000);
  const { latitude, longitude, "tz-offset": offset } = answer;
  return editing(
    setFieldsOps(resource, { "address-info": { ...place, latitude, longitude, "tz-offset": offset } }),
  );
});

handle(":schedule/fetch-weather", ({ state, text }, { "day-id": id }) => {
  const { date, "location-resource-id": locationId } = derivedOf(scheduleAnalysis(state), id);
  const place = resourceById(state, locationId)?.["address-info"];
  if (!place) return telling(":error", text("schedule/no-location", "No location found for day."));
  if (!date) return telling(":error", text("schedule/no-date", "This day has no date yet."));
  if (!isChannelConnected(state))
    return telling(":error", text("schedule/weather-offline", "A forecast needs a connection."));
  const { latitude, longitude } = place;
  return {
    backend: [[":schedule/fetch-weather", { "day-id": id, latitude, longitude, date, topic: state.topic }]],
    "dispatch-after": [flash(text("schedule/fetching-weather", "Fetching weather data..."))],
  };
});

const MINUTES_PER_DAY = 24 * 60;

function weatherOf({ now, text }: HandlerContext, forecast: Forecast, date: IsoDate | undefined): Weather {
  const { conditions = "" } = forecast;
  const rounded = (degrees: number | undefined) => (degrees === undefined ? null : Math.round(degrees));
  const onClock = (seconds: number | undefined) =>
    seconds === undefined ? null : (Math.floor(seconds / 60) + forecast["tz-offset"]) % MINUTES_PER_DAY;
  return {
    high: rounded(forecast.high),
    low: rounded(forecast.low),
    conditions: capitalised(text(`weather/${conditions}`, conditions)),
    "conditions-icon": forecast["conditions-icon"] ?? null,
    sunrise: onClock(forecast.sunrise),
    sunset: onClock(forecast.sunset),
    "fetched-at": new Date(now),
    date: date ?? null,
  };
}

function otherDateEvents({ state, now, text }: HandlerContext, dayId: ParagraphId, date: string) {
  if (date === derivedOf(scheduleAnalysis(state), dayId).date || date <= dateAt(now)) return [];
  const message = text(
    "schedule/furthest-forecast",
    "No forecast available for that day — showing the furthest one available.",
  );
  return [event(":notifications/show", { kind: ":info", message, "disappear-after": 5000 })];
}

handle(":schedule/weather-fetched", (context, answer) => {
  const day = dayById(context.state, answer["day-id"]);
  if (!day) return;
  if ("error" in answer) return telling(":error", answer.error, 5000);
  const { date } = derivedOf(scheduleAnalysis(context.state), day.id);
  const writes = Object.entries(weatherOf(context, answer, date)).map(
    ([name, value]) => [keyPath(":weather", keywordOf(name)), value] as const,
  );
  return editing(setPathsOps(day, writes), ...otherDateEvents(context, day.id, answer["forecast-date"]));
});
