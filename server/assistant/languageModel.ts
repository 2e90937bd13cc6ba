import { z } from "zod";
import { ApiError } from "../kernel/errors";
import type { Answer } from "./figures";

/** The model that answers free questions. Its key stays in the environment of this program. */
export interface LanguageModel {
  url: string;
  model: string;
  key: string;
}

export function languageModel(): LanguageModel | undefined {
  const { ASSISTANT_URL: url, ASSISTANT_MODEL: model, ASSISTANT_KEY: key = "" } = process.env;
  return url && model ? { url, model, key } : undefined;
}

export interface Said {
  role: "system" | "user" | "assistant";
  content: string;
}

const TIMEOUT_MS = 30_000;
const completion = z.object({ choices: z.array(z.object({ message: z.object({ content: z.string() }) })).min(1) });
const structured = z.object({
  answer: z.string(),
  proposedActions: z
    .array(z.object({ type: z.string(), label: z.string(), payload: z.record(z.string(), z.unknown()) }))
    .default([]),
});

/** The model answers in JSON when it proposes actions, and in plain words otherwise. */
function readAnswer(content: string): Answer {
  try {
    const answer = structured.safeParse(JSON.parse(content.replace(/^```(?:json)?|```$/gm, "")));
    if (answer.success) return answer.data;
  } catch {
    // Plain words.
  }

  return { answer: content, proposedActions: [] };
}

export async function askLanguageModel({ url, model, key }: LanguageModel, messages: readonly Said[]): Promise<Answer> {
  const unavailable = () =>
    new ApiError(503, "ASSISTANT_UNAVAILABLE", "Assistant IA indisponible pour le moment. Reessayez plus tard.");

  let response: Response;

  try {
    response = await fetch(url, {
      method: "POST",
      headers: { "content-type": "application/json", ...(key ? { authorization: `Bearer ${key}` } : {}) },
      body: JSON.stringify({ model, messages }),
      signal: AbortSignal.timeout(TIMEOUT_MS),
    });
  } catch {
    throw unavailable();
  }

  if (response.status === 429)
    throw new ApiError(
      429,
      "ASSISTANT_BUSY",
      "Trop de questions posees a l'assistant IA. Reessayez dans quelques minutes.",
    );

  const read = response.ok ? completion.safeParse(await response.json().catch(() => undefined)) : undefined;
  const [first] = read?.success ? read.data.choices : [];
  if (!first) throw unavailable();
  return readAnswer(first.message.content);
}
