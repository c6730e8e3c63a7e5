import type { Keyword } from "@model/data";
import { isIsoDate } from "@model/schedule/dates";
import { allowedDraft } from "@service/drafts/joining";
import { draftIdOf, signedInAccount } from "@service/drafts/topic";
import { log } from "@service/log";
import { hourlyLimit } from "@service/requests/limits";
import { serveMessage } from "@service/requests/registry";
import { type Fields, fieldsOf, optionalText } from "@service/requests/request-checks";
import type { Settings } from "@service/settings";
import { isPosition, nominatimPlaces, offsetAt, openMeteoWeather } from "./providers";

type Question = {
  /** The event that answers, whatever happens. */
  readonly answer: Keyword;
  /** The texts of the question by which the asker tells the answer. */
  readonly echoed: readonly string[];
  readonly mostPerHour: number;
  readonly failure: object;
  readonly ask: (settings: Settings, fields: Fields) => Promise<object>;
};

/** Asks a provider for an author of the topic's draft, and answers that window alone. */
function serveQuestion(id: Keyword, { answer, echoed, mostPerHour, failure, ask }: Question): void {
  const mayAsk = hourlyLimit(mostPerHour);
  serveMessage(id, (service, connection, payload) => {
    const fields = fieldsOf(payload);
    const draftId = draftIdOf(fields["topic"]);
    const account = signedInAccount(service, connection);
    const echo = Object.fromEntries(echoed.map((name) => [name, optionalText(fields, name, 1000)]));
    const send = (result: object) =>
      connection.send(answer, { ...result, ...echo, topic: [":drafts", draftId] });
    if (!allowedDraft(service, account.id, draftId, "author") || !mayAsk(account.id)) return send(failure);
    ask(service.settings, fields).then(send, (error: unknown) => {
      log.info(`${id} failed: ${error instanceof Error ? error.message : error}`);
      send(failure);
    });
  });
}

serveQuestion(":autocompleter.maps/search", {
  answer: ":autocompleter.maps/found",
  echoed: ["input-id", "query"],
  mostPerHour: 600,
  failure: { results: [] },
  async ask({ places }, fields) {
    const query = optionalText(fields, "query").trim();
    return { results: places && query ? await nominatimPlaces(places).search(query) : [] };
  },
});

const notLocated = { error: "The address is stored, but its place couldn't be found on the map." };

serveQuestion(":autocompleter.maps/place-details", {
  answer: ":schedule.resource/place-details-fetched",
  echoed: ["resource-id", "place-id"],
  mostPerHour: 200,
  failure: notLocated,
  async ask({ places }, fields) {
    const position = places && (await nominatimPlaces(places).position(optionalText(fields, "place-id")));
    return position ? { ...position, "tz-offset": offsetAt(position, Date.now()) } : notLocated;
  },
});

const noForecast = { error: "The forecast couldn't be fetched. Please try again later." };

serveQuestion(":schedule/fetch-weather", {
  answer: ":schedule/weather-fetched",
  echoed: ["day-id"],
  mostPerHour: 200,
  failure: noForecast,
  async ask({ weather }, { latitude, longitude, date }) {
    if (!weather) return { error: "No forecast service is set up." };
    const position = { latitude, longitude };
    if (!isPosition(position) || !isIsoDate(date)) return noForecast;
    const forecasts = await openMeteoWeather(weather).forecasts(position);
    const nearest = forecasts.findLast((forecast) => forecast["forecast-date"] <= date);
    return (
      nearest ??
      (forecasts.length > 0 ? { error: "There is no forecast for a day that has passed." } : noForecast)
    );
  },
});
