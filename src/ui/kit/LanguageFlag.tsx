import type { ReactNode } from "react";

/** Drawn, because many tills have no font for flags and would show two letters or empty boxes. */
const FLAGS: Readonly<Record<string, ReactNode>> = {
  fr: (
    <>
      <path fill="#fff" d="M0 0h24v16H0z" />
      <path fill="#0a3a94" d="M0 0h8v16H0z" />
      <path fill="#dd2a3b" d="M16 0h8v16h-8z" />
    </>
  ),
  en: (
    <>
      <path fill="#1b2f73" d="M0 0h24v16H0z" />
      <path stroke="#fff" strokeWidth="3.2" d="m0 0 24 16M24 0 0 16" />
      <path stroke="#c8202f" strokeWidth="1.1" d="m0 0 24 16M24 0 0 16" />
      <path stroke="#fff" strokeWidth="5.2" d="M12 0v16M0 8h24" />
      <path stroke="#c8202f" strokeWidth="3" d="M12 0v16M0 8h24" />
    </>
  ),
  ar: (
    <>
      <path fill="#106b38" d="M0 0h24v16H0z" />
      <path
        fill="none"
        stroke="#fff"
        strokeLinecap="round"
        strokeWidth="1.2"
        d="M6 7.5c1.2.9 2 0 2-1.6M10 4v3.5c1.4.6 2-.4 2-1.6M14 4v3.6M16 7.4c1.4.5 2-.4 2-2M6.5 11.5h11M16 10.5v2"
      />
    </>
  ),
  de: (
    <>
      <path fill="#1f1f1f" d="M0 0h24v16H0z" />
      <path fill="#c8202f" d="M0 5.3h24V16H0z" />
      <path fill="#f6bd16" d="M0 10.7h24V16H0z" />
    </>
  ),
  it: (
    <>
      <path fill="#fff" d="M0 0h24v16H0z" />
      <path fill="#118a45" d="M0 0h8v16H0z" />
      <path fill="#c8202f" d="M16 0h8v16h-8z" />
    </>
  ),
  es: (
    <>
      <path fill="#b9141c" d="M0 0h24v16H0z" />
      <path fill="#f6bd16" d="M0 4h24v8H0z" />
    </>
  ),
};

export const LanguageFlag = ({ code }: { code: string }) => (
  <svg aria-hidden viewBox="0 0 24 16" width={24} height={16} className="shrink-0 rounded-[3px] outline outline-border">
    {FLAGS[code]}
  </svg>
);
