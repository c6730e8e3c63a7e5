import { type JsonSchema, type Message, type Model, ModelFailure, type ModelRequest } from "./model";

/** What `read` throws to tell the model what is wrong with its answer. */
export class WrongAnswer extends Error {}

/** Some models say something before or after it. */
function parsed(text: string): unknown {
  try {
    return JSON.parse(text.slice(text.indexOf("{"), text.lastIndexOf("}") + 1));
  } catch {
    throw new WrongAnswer("It is not valid JSON.");
  }
}

/** Asks for JSON, which `read` checks and turns into a value. A wrong answer gets one more try. */
export async function askForJson<Value>(
  model: Model,
  request: ModelRequest & { readonly shape: JsonSchema },
  read: (json: unknown) => Value,
): Promise<Value> {
  const system = `${request.system}\n\nAnswer with nothing but JSON of this schema: ${JSON.stringify(request.shape)}`;
  let messages: readonly Message[] = request.messages;
  for (let tries = 2; tries > 0; tries -= 1) {
    const answer = await model.ask({ ...request, system, messages });
    try {
      return read(parsed(answer));
    } catch (error) {
      if (!(error instanceof WrongAnswer)) throw error;
      messages = [
        ...messages,
        { role: "assistant", content: answer },
        { role: "user", content: `That answer can't be used. ${error.message} Please answer again.` },
      ];
    }
  }
  throw new ModelFailure("unusable");
}
