import { z } from "zod";
import { isRecord } from "@/core/lib/json";

type Schema = z.core.JSONSchema.BaseSchema;
type Path = ReadonlyArray<string | number>;

const TEXTS: ReadonlyArray<readonly [name: RegExp, text: string]> = [
  [/email/i, "a@b.example"],
  [/colou?r|accent|primary/i, "#aabbcc"],
  [/pin$/i, "7391"],
  [/timeZone/, "Europe/Paris"],
  [/^(date|day)$/i, "2026-12-20"],
];
const FORMATS: Readonly<Record<string, string>> = {
  email: "a@b.example",
  date: "2026-12-20",
  "date-time": "2026-12-20T10:00:00.000Z",
  uuid: "0b0e7c1e-5d0a-4b57-9d3f-0f5f4f2d7c11",
};

function sampleText(name: string, { pattern, format, minLength = 1 }: Schema): string {
  const known = FORMATS[format ?? ""] ?? TEXTS.find(([names]) => names.test(name))?.[1];
  if (known) return known;
  return pattern?.includes("[0-5]") ? "10:00" : "x".repeat(Math.max(1, minLength));
}

/** A field that is as it started is no edit, and would not reach the endpoint. */
function otherThan(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(otherThan);
  if (isRecord(value)) return Object.fromEntries(Object.entries(value).map(([key, inner]) => [key, otherThan(inner)]));
  if (typeof value === "number") return value + 1;
  return typeof value === "boolean" ? !value : `${String(value)}y`;
}

function sample(schema: Schema, name: string): unknown {
  if (schema.const !== undefined) return schema.const;
  if (schema.enum) return schema.enum[0];

  const choices = (schema.anyOf ?? schema.oneOf) as Schema[] | undefined;
  if (choices) return sample(choices.find(({ type }) => type !== "null") ?? {}, name);

  switch (schema.type) {
    case "object":
      return Object.fromEntries(
        Object.entries(schema.properties ?? {}).map(([key, field]) => [
          key,
          key === "startedFrom" ? otherThan(sample(field as Schema, key)) : sample(field as Schema, key),
        ]),
      );
    case "array":
      return [sample((schema.items ?? {}) as Schema, name)];
    case "boolean":
      return true;
    case "integer":
    case "number":
      return Math.max(schema.minimum ?? 0, Math.min(1, schema.maximum ?? 1));
    case "string":
      return sampleText(name, schema);
    default:
      return "x";
  }
}

/** Something for every field that an endpoint knows, of the right kind as far as its schema tells. */
export const sampleBody = (body: z.ZodType | undefined): object =>
  body
    ? (sample(z.toJSONSchema(body, { unrepresentable: "any", io: "input", reused: "inline" }) as Schema, "") as object)
    : {};

/** Where each value of a body stands, lists and objects included. */
export function pathsOf(value: unknown, before: Path = []): Path[] {
  if (typeof value !== "object" || value === null) return [];

  return Object.entries(value).flatMap(([key, inner]) => {
    const path = [...before, Array.isArray(value) ? Number(key) : key];
    return [path, ...pathsOf(inner, path)];
  });
}

/** The body with another value at one place. */
export function bodyWith(body: object, path: Path, value: unknown): object {
  const changed = structuredClone(body);
  let inner = changed as Record<string | number, unknown>;
  for (const key of path.slice(0, -1)) inner = inner[key] as typeof inner;
  inner[path.at(-1) ?? ""] = value;
  return changed;
}
