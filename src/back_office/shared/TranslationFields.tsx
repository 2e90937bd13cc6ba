import { useId, useState } from "react";
import { tr } from "@/i18n";
import { cn, ds, LanguageFlag, POSButton } from "@/ui/kit";
import type { Translations } from "./catalogue/records";
import { Field } from "./Field";

export interface TargetLanguage {
  code: string;
  label: () => string;
  /** Shown in the place of a flag; its field is then named by the language's code. */
  tag?: string;
}

/** French has no entry: it is what the record's own fields are written in. */
export const TRANSLATION_LANGUAGES: readonly TargetLanguage[] = [
  { code: "en", label: () => tr("English") },
  { code: "es", label: () => tr("Espanol") },
  { code: "ar", label: () => "العربية" },
  { code: "de", label: () => tr("Deutsch") },
  { code: "it", label: () => tr("Italiano") },
];

const hasText = (text: string | null | undefined) => Boolean(text?.trim());

/** The languages in which something is said, in the order of the map. */
export const translatedLanguages = (translations: Translations): string[] =>
  Object.entries(translations).flatMap(([code, { name, description }]) =>
    hasText(name) || hasText(description) ? [code] : [],
  );

/** A text that is blank is no translation, and a language without any is none. */
export function withTranslation(
  translations: Translations,
  code: string,
  field: "name" | "description",
  text: string,
): Translations {
  const { [field]: _before, ...others } = translations[code] ?? {};
  const entry: Translations[string] = { ...others, ...(hasText(text) ? { [field]: text } : {}) };
  const { [code]: _entry, ...rest } = translations;
  return hasText(entry.name) || hasText(entry.description) ? { ...translations, [code]: entry } : rest;
}

interface TranslationFieldsProps {
  languages?: readonly TargetLanguage[];
  value: Translations;
  onChange: (translations: Translations) => void;
  /** What the record is called in French. */
  name: string;
  description: string;
  note: string;
  placeholders: { name: string; description: string };
}

/** The names of a record in other languages, one language at a time. */
export function TranslationFields({
  languages = TRANSLATION_LANGUAGES,
  value,
  onChange,
  name,
  description,
  note,
  placeholders,
}: TranslationFieldsProps) {
  const id = useId();
  const [code, setCode] = useState("en");
  const filled = translatedLanguages(value);
  const shown = languages.find((language) => language.code === code);
  const label = shown?.tag ? code : shown?.label();
  const entry = value[code] ?? {};
  const direction = code === "ar" ? "rtl" : "ltr";
  const edit = (field: "name" | "description") => (event: { target: { value: string } }) =>
    onChange(withTranslation(value, code, field, event.target.value));

  return (
    <div className="flex flex-col gap-4">
      <p className="text-sm text-muted">{note}</p>
      <div role="group" aria-label={tr("Langues")} className="flex flex-wrap gap-2">
        {languages.map((language) => (
          <button
            key={language.code}
            type="button"
            aria-pressed={language.code === code}
            onClick={() => setCode(language.code)}
            className={cn(
              "focus-halo relative flex h-11 items-center gap-2 rounded-md border px-3 text-sm font-semibold",
              language.code === code ? "border-action-text bg-action/12 text-action-text" : "border-border text-muted",
              filled.includes(language.code) && language.code !== code && "bg-success/10 text-main",
            )}
          >
            {language.tag ?? <LanguageFlag code={language.code} />}
            {language.label()}
            {filled.includes(language.code) && language.code !== code && (
              <span aria-hidden className="size-2 rounded-full bg-success" />
            )}
          </button>
        ))}
      </div>
      <Field label={tr("Nom ({{p0}})", { p0: label })} htmlFor={`${id}name`}>
        <input
          id={`${id}name`}
          dir={direction}
          value={entry.name ?? ""}
          onChange={edit("name")}
          placeholder={name || placeholders.name}
          className={ds.form.input}
        />
      </Field>
      <Field label={tr("Description ({{p0}})", { p0: label })} htmlFor={`${id}description`}>
        <textarea
          id={`${id}description`}
          rows={3}
          dir={direction}
          value={entry.description ?? ""}
          onChange={edit("description")}
          placeholder={description || placeholders.description}
          className={cn(ds.textarea, "w-full")}
        />
      </Field>
      {filled.includes(code) && (
        <POSButton
          variant="ghost"
          size="sm"
          onClick={() => {
            const { [code]: _removed, ...rest } = value;
            onChange(rest);
          }}
          className="self-start text-error"
        >
          {tr("Supprimer cette langue")}
        </POSButton>
      )}
      {filled.length > 0 && (
        <p className="text-sm text-muted">
          {filled.length} {tr("langue(s) renseignee(s) :")} {filled.join(", ")}
        </p>
      )}
    </div>
  );
}
