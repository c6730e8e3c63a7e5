import { type Message, type ModelUse, NO_MODEL } from "@model/ai/chat";
import { logFailure } from "@service/outside/failures";

export type { Message, ModelUse };

export type JsonSchema = Readonly<Record<string, unknown>>;

export type ModelRequest = {
  readonly use: ModelUse;
  readonly system: string;
  readonly messages: readonly Message[];
  /** Asks for JSON of this shape. A model may not keep to it: `askForJson` checks. */
  readonly shape?: JsonSchema;
  /** How long the model may be silent. */
  readonly timeoutMs?: number;
  readonly signal: AbortSignal;
  onText?(soFar: string): void;
};

/** The one language model of the service. It has no tools, and sees only what a request holds. */
export interface Model {
  /** How much text a request may hold. */
  readonly contextCharacters: number;
  /** The whole answer; throws a `ModelFailure` otherwise. */
  ask(request: ModelRequest): Promise<string>;
}

const reasons = {
  absent: NO_MODEL,
  off: "AI features are turned off for your account.",
  limited: "You have made many AI requests this hour. Please try again later.",
  unreachable: "The AI model could not be reached.",
  refused: "The AI model refused the request.",
  /** It takes others, but not this text. */
  declined: "The AI model refused the request.",
  busy: "The AI model is busy. Please try again later.",
  cut: "The AI model's answer was cut off.",
  unusable: "The AI model's answer could not be used.",
  "timed out": "The AI model took too long to answer.",
  cancelled: "The request was cancelled.",
} as const;

type FailureReason = keyof typeof reasons;

/** Its message is for the writer. What the provider said is never part of it. */
export class ModelFailure extends Error {
  override name = "ModelFailure";
  constructor(
    readonly reason: FailureReason,
    /** How long a busy model asks to be left alone. */
    readonly retryAfterMs?: number,
  ) {
    super(reasons[reason]);
  }
}

/** Trouble with one request. Long work passes over it and goes on; other failures would meet all that follow. */
export const isPassing = (error: unknown): error is ModelFailure =>
  error instanceof ModelFailure && ["cut", "declined", "timed out", "unusable"].includes(error.reason);

const textRefusals: ReadonlySet<number> = new Set([400, 413, 422]);

/** What an answer without success means for the writer. */
export function refusedBy(address: string, answer: Response): ModelFailure {
  logFailure("The AI model", address, answer);
  if (answer.status !== 429 && answer.status < 500)
    return new ModelFailure(textRefusals.has(answer.status) ? "declined" : "refused");
  const seconds = Number(answer.headers.get("retry-after") ?? Number.NaN);
  return new ModelFailure("busy", seconds >= 0 ? seconds * 1000 : undefined);
}

export function unreachable(address: string, error: unknown): ModelFailure {
  logFailure("The AI model", address, error);
  return new ModelFailure("unreachable");
}
