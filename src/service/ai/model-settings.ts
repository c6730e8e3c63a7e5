/*
 * Turns environment variables into model settings, with the default chat model standing in for
 * each use that names none.
 */
import type { ModelSettings } from "./chat-completions";

/** Nothing unless both the address and a model are named. */
export function modelSettingsFrom(
  env: Readonly<Record<string, string | undefined>>,
  contextCharacters: number,
): ModelSettings | undefined {
  const { AI_URL: url, AI_MODEL: name } = env;
  if (!url || !name) return undefined;
  // An address ending in "/v1//" is kept as "/v1", so that a path beginning with a slash can
  // follow it.
  return {
    url: url.replace(/\/+$/, ""),
    key: env["AI_KEY"] || undefined,
    names: {
      default: name,
      label: env["AI_LABEL_MODEL"] || name,
      answer: env["AI_ANSWER_MODEL"] || name,
      research: env["AI_RESEARCH_MODEL"] || name,
    },
    contextCharacters,
    looksUpSources: Boolean(env["AI_RESEARCH_MODEL"]),
    imageName: env["AI_IMAGE_MODEL"] || undefined,
    videoUrl: env["AI_VIDEO_URL"] || undefined,
  };
}
