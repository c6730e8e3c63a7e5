// Who knows places and the weather. Each stands behind an interface, with one form for a public service.
import { fromAbsolute } from "@internationalized/date";
import { getIn } from "@model/data";
import type { Forecast, PlaceSuggestion, Position, WeatherIcon } from "@model/schedule/places";
import type { IsoDate } from "@model/schedule/types";
import zoneAt from "@photostructure/tz-lookup";
import { itemsIn } from "@service/outside/foreign-json";

export type ProviderSettings = { readonly url: string; readonly key: string | undefined };

export interface Places {
  search(query: string): Promise<readonly PlaceSuggestion[]>;
  position(placeId: string): Promise<Position | undefined>;
}

interface WeatherService {
  /** One for each day from today on, as far as it goes. */
  forecasts(position: Position): Promise<readonly Forecast[]>;
}

/** Minutes east of UTC at a place, at that moment. */
export const offsetAt = ({ latitude, longitude }: Position, milliseconds: number): number =>
  Math.round(fromAbsolute(milliseconds, zoneAt(latitude, longitude)).offset / 60_000);

const TIMEOUT_MS = 10_000;

/** The address is the operator's own setting; a writer's input only ever fills its query. */
async function ask(
  base: string,
  path: string,
  query: Readonly<Record<string, string | undefined>>,
): Promise<unknown> {
  const url = new URL(base.replace(/\/+$/, "") + path);
  for (const [name, value] of Object.entries(query))
    if (value !== undefined) url.searchParams.set(name, value);
  const headers = { "user-agent": "schedule-service" };
  const response = await fetch(url, { headers, signal: AbortSignal.timeout(TIMEOUT_MS) });
  if (!response.ok) throw new Error(`${url.host} answered with ${response.status}`);
  return response.json();
}

const numberOf = (value: unknown): number | undefined =>
  typeof value === "number" && Number.isFinite(value) ? value : undefined;

export const isPosition = (value: {
  readonly latitude?: unknown;
  readonly longitude?: unknown;
}): value is Position =>
  Math.abs(numberOf(value.latitude) ?? Number.NaN) <= 90 &&
  Math.abs(numberOf(value.longitude) ?? Number.NaN) <= 180;

const MOST_SUGGESTIONS = 5;

/** A geocoder that speaks the Nominatim interface of OpenStreetMap. */
export const nominatimPlaces = ({ url, key }: ProviderSettings): Places => ({
  async search(query) {
    const found = await ask(url, "/search", {
      q: query,
      format: "json",
      limit: String(MOST_SUGGESTIONS),
      key,
    });
    return itemsIn(found).flatMap((place) => {
      const [kind, id, description] = [":osm_type", ":osm_id", ":display_name"].map((name) =>
        getIn(place, [name]),
      );
      if (typeof kind !== "string" || typeof description !== "string") return [];
      return [{ "place-id": `${kind.slice(0, 1).toUpperCase()}${id}`, description }];
    });
  },
  async position(placeId) {
    const [place] = itemsIn(await ask(url, "/lookup", { osm_ids: placeId, format: "json", key }));
    const position = { latitude: Number(getIn(place, [":lat"])), longitude: Number(getIn(place, [":lon"])) };
    return isPosition(position) ? position : undefined;
  },
});

/** The weather codes of the World Meteorological Organization, each row up to its number. */
const conditions: readonly (readonly [highestCode: number, words: string, icon: WeatherIcon])[] = [
  [0, "Clear", "clear"],
  [2, "Partly cloudy", "partly-cloudy"],
  [3, "Overcast", "cloudy"],
  [49, "Fog", "fog"],
  [59, "Drizzle", "rain"],
  [69, "Rain", "rain"],
  [79, "Snow", "snow"],
  [84, "Rain showers", "rain"],
  [94, "Snow showers", "snow"],
  [99, "Thunderstorm", "thunderstorm"],
];

const HALF_A_DAY_MS = 12 * 3_600_000;

/** A forecast service that speaks the Open-Meteo interface. */
export const openMeteoWeather = ({ url, key }: ProviderSettings): WeatherService => ({
  async forecasts(position) {
    const zone = zoneAt(position.latitude, position.longitude);
    const answer = await ask(url, "/v1/forecast", {
      latitude: String(position.latitude),
      longitude: String(position.longitude),
      daily: "weather_code,temperature_2m_max,temperature_2m_min,sunrise,sunset",
      temperature_unit: "fahrenheit",
      timeformat: "unixtime",
      timezone: zone,
      forecast_days: "16",
      apikey: key,
    });
    const column = (name: string) => itemsIn(getIn(answer, [":daily", `:${name}`])).map(numberOf);
    return column("time").flatMap((midnight, k): Forecast[] => {
      const high = column("temperature_2m_max")[k];
      if (midnight === undefined || high === undefined) return [];
      // At noon the date is certain, and clocks have been changed if they are that day.
      const noon = midnight * 1000 + HALF_A_DAY_MS;
      const date: IsoDate = fromAbsolute(noon, zone).toString().slice(0, 10);
      const code = column("weather_code")[k];
      const [, words, icon] = conditions.find(([highest]) => code !== undefined && code <= highest) ?? [];
      // Where the sun doesn't rise or set, its time is given as 0.
      const [sunrise, sunset] = ["sunrise", "sunset"].map((name) => column(name)[k] || undefined);
      const low = column("temperature_2m_min")[k];
      const offset = offsetAt(position, noon);
      return [
        {
          "forecast-date": date,
          "tz-offset": offset,
          high,
          low,
          conditions: words,
          "conditions-icon": icon,
          sunrise,
          sunset,
        },
      ];
    });
  },
});
