export interface Credit {
  name: string;
  license: string;
  url: string;
}

/** The open-source work that this application is built with. A test holds it to what the build contains. */
export const OPEN_SOURCE_CREDITS: readonly Credit[] = [
  { name: "React", license: "MIT", url: "https://react.dev" },
  { name: "React Router", license: "MIT", url: "https://reactrouter.com" },
  { name: "Zustand", license: "MIT", url: "https://github.com/pmndrs/zustand" },
  { name: "Socket.IO", license: "MIT", url: "https://socket.io" },
  { name: "Zod", license: "MIT", url: "https://zod.dev" },
  { name: "idb", license: "ISC", url: "https://github.com/jakearchibald/idb" },
  { name: "noble-hashes", license: "MIT", url: "https://github.com/paulmillr/noble-hashes" },
  { name: "dnd kit", license: "MIT", url: "https://dndkit.com" },
  { name: "TanStack Virtual", license: "MIT", url: "https://tanstack.com/virtual" },
  { name: "heic-to", license: "LGPL-3.0", url: "https://github.com/hoppergee/heic-to" },
  { name: "React Flow", license: "MIT", url: "https://reactflow.dev" },
  { name: "Recharts", license: "MIT", url: "https://recharts.org" },
  { name: "Papa Parse", license: "MIT", url: "https://www.papaparse.com" },
  { name: "qrcode", license: "MIT", url: "https://github.com/soldair/node-qrcode" },
  { name: "fflate", license: "MIT", url: "https://github.com/101arrowz/fflate" },
  { name: "Tailwind CSS", license: "MIT", url: "https://tailwindcss.com" },
  { name: "tailwind-merge", license: "MIT", url: "https://github.com/dcastil/tailwind-merge" },
  { name: "clsx", license: "MIT", url: "https://github.com/lukeed/clsx" },
  { name: "Lucide", license: "ISC", url: "https://lucide.dev" },
  { name: "Gabarito", license: "OFL-1.1", url: "https://github.com/naipefoundry/gabarito" },
  { name: "Inter", license: "OFL-1.1", url: "https://rsms.me/inter" },
  { name: "Sentry", license: "MIT", url: "https://github.com/getsentry/sentry-javascript" },
];
