// Answers for features that the service doesn't offer yet, so that no view waits for them. Whoever builds one
// removes its line here and registers the real answer in the feature's folder.
import { dict, type Keyword, type Path } from "@model/data";
import { serveAction, serveQuery } from "./registry";

const queriesWithoutAnswer: readonly Keyword[] = [":groups"];

for (const id of queriesWithoutAnswer) serveQuery(id, (_, ...args) => dict([[[id, ...(args as Path)], {}]]));

serveAction(":track/event", () => ({}));
