import type { ReactNode } from "react";
import { LanguageFlag } from "@/ui/kit";

/** The countries whose flag already stands for a language. */
const BY_LANGUAGE: Readonly<Record<string, string>> = { FR: "fr", GB: "en", SA: "ar" };

const FLAGS: Readonly<Record<string, ReactNode>> = {
  AE: (
    <>
      <path fill="#fff" d="M0 0h24v16H0z" />
      <path fill="#0b7a3b" d="M0 0h24v5.3H0z" />
      <path fill="#1f1f1f" d="M0 10.7h24V16H0z" />
      <path fill="#c8202f" d="M0 0h6.5v16H0z" />
    </>
  ),
  QA: (
    <>
      <path fill="#8a1538" d="M0 0h24v16H0z" />
      <path fill="#fff" d="M0 0h7l3 1.6-3 1.6 3 1.6-3 1.6L10 8 7 9.6l3 1.6-3 1.6 3 1.6L7 16H0z" />
    </>
  ),
  MA: (
    <>
      <path fill="#c1272d" d="M0 0h24v16H0z" />
      <path
        fill="none"
        stroke="#0b6b3a"
        strokeWidth="1"
        strokeLinejoin="round"
        d="m12 4 2.4 7.3-6.2-4.5h7.6l-6.2 4.5z"
      />
    </>
  ),
};

export const CountryFlag = ({ code }: { code: string }) =>
  BY_LANGUAGE[code] ? (
    <LanguageFlag code={BY_LANGUAGE[code]} />
  ) : (
    <svg
      aria-hidden
      viewBox="0 0 24 16"
      width={24}
      height={16}
      className="shrink-0 rounded-[3px] outline outline-border"
    >
      {FLAGS[code]}
    </svg>
  );
