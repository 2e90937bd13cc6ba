import type { Differences } from "./difference";

export const SESSION: Differences = [
  { at: /^(GET \/health|POST \/api\/auth\/login)$/, lacks: ["additions"] },
  { at: "GET /health", lacks: ["disk", "data"] },
  { at: "POST /api/auth/logout", isMissing: true },
  { at: /^(GET \/api\/auth\/staff|POST \/api\/auth\/pin-login)$/, lacks: ["pinMark", "isAllowedHere"] },
  { at: /^POST \/api\/auth\/pin-/, lacks: ["code"] },
  { at: "GET /api/admin/team/members/:id/activity", after: ({ data }) => data },
];
