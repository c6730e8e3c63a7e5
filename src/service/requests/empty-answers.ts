// Answers for features that the service doesn't offer yet, so that no view waits for them. Whoever builds one
// removes its line here and registers the real answer in the feature's folder.
import { dict, type Keyword, type Path } from "@model/data";
import { serveAction, serveMessage, serveQuery } from "./registry";
import { fieldsOf } from "./request-checks";

const queriesWithoutAnswer: readonly Keyword[] = [":groups"];

for (const id of queriesWithoutAnswer) serveQuery(id, (_, ...args) => dict([[[id, ...(args as Path)], {}]]));

serveAction(":track/event", () => ({}));

type Answer = readonly [event: Keyword, keys: readonly string[], more?: Readonly<Record<string, unknown>>];

const unavailable = { reason: "This isn't available yet.", "error?": true };

/** The event that ends the client's waiting, with the keys of its request that it tells the place by. */
const messagesWithoutFeature: readonly (readonly [request: Keyword, answer: Answer])[] = [
  [":ai.tasks/run", [":ai.tasks.backend/command-finished", ["session-id"]]],
  [":ai.image-gen/for-card", [":ai.image-gen/for-card-failed", ["card-id"], unavailable]],
  [":ai.image-gen/for-note", [":ai.image-gen/for-note-failed", ["note-id", "paragraph-id"], unavailable]],
  [":ai.video-gen/request", [":ai.image-gen/video-failed", ["paragraph-id"], unavailable]],
  [":ai.edits/start", [":notifications/show", [], { kind: ":info", message: unavailable.reason }]],
];

for (const [request, [answer, keys, more]] of messagesWithoutFeature) {
  serveMessage(request, (_, connection, payload) => {
    const fields = fieldsOf(payload);
    const told = Object.fromEntries(keys.map((key) => [key, fields[key]]));
    connection.send(answer, { topic: fields["topic"], ...told, ...more });
  });
}
