// What the service finds out about places for a schedule.
import type { IsoDate } from "./types";

export type PlaceSuggestion = { readonly "place-id": string; readonly description: string };

export type Position = { readonly latitude: number; readonly longitude: number };

/** The offset is in minutes east of UTC. */
export type PlaceDetails = Position & { readonly "tz-offset": number };

export type WeatherIcon = "clear" | "partly-cloudy" | "cloudy" | "fog" | "rain" | "snow" | "thunderstorm";

export type Forecast = {
  /** The day that was asked for, or the last one that has a forecast. */
  readonly "forecast-date": IsoDate;
  /** On that date, since clocks are put forward and back. */
  readonly "tz-offset": number;
  /** Degrees Fahrenheit. */
  readonly high?: number;
  readonly low?: number;
  readonly conditions?: string;
  readonly "conditions-icon"?: WeatherIcon;
  /** Seconds since 1970. */
  readonly sunrise?: number;
  readonly sunset?: number;
};
