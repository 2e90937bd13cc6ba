import { fields, type Known } from "./known";

const PLACE = "x y width height rotation";
const DECOR = fields(`${PLACE} label`, { points: fields("x y") });

export const TABLES: Known = {
  "GET /api/admin/table-bills": fields("status includeEmpty"),
  "POST /api/admin/table-bills/:id/draft": { lines: fields("name quantity unitPrice note options") },
  "POST /api/admin/table-bills/:id/attach-orders": fields("orderIds"),
  "POST /api/admin/table-bills/:id/events": fields("eventId type fromName toName byName staffId"),
  "POST /api/admin/table-bills/:id/register-payments": fields("paidAmount"),
  "POST /api/admin/table-bills/:id/reopen": fields(""),
  "POST /api/admin/table-bills/:id/request": fields(""),
  "POST /api/admin/table-bills/:id/relocate": fields("toTableId"),
  "POST /api/admin/table-bills/:id/settle": fields(""),
  "GET /api/admin/table-bill-events/kitchen-pending": fields(""),
  "POST /api/admin/table-bill-events/:id/kitchen-claim": fields(""),
  "DELETE /api/admin/table-bill-events/:id/kitchen-claim": fields(""),

  "POST /api/admin/table-loyalty-shares": fields("shareKey orderIds phone customerName tableName amountPaid", {
    redeem: fields("points maxValue rewardId"),
  }),
  "DELETE /api/admin/table-loyalty-shares/:id": fields(""),
  "POST /api/admin/table-loyalty-shares/allocate": fields("orderIds"),
  "POST /api/admin/table-loyalty-shares/settle": fields("orderIds"),

  "POST /api/admin/floor/status/sync": fields("deviceId tableIds"),
  "PUT /api/admin/floor/tables/:id/status": fields("status openedAt covers total deviceId"),
  "DELETE /api/admin/floor/tables/:id/status": fields(""),
  "GET /api/admin/floor/rooms": fields(""),
  "POST /api/admin/floor/rooms": fields("name order"),
  "PATCH /api/admin/floor/rooms/:id": fields("name order backgroundImage canvasWidth", {
    zones: fields("id name x y width height"),
  }),
  "DELETE /api/admin/floor/rooms/:id": fields(""),
  "GET /api/admin/floor/overview": fields(""),
  "PUT /api/admin/floor/overview": fields("backgroundImage"),
  "POST /api/admin/floor/rooms/:id/tables": fields(`name seats shape ${PLACE}`),
  "PATCH /api/admin/floor/tables/:id": fields(`name seats shape version ${PLACE}`),
  "DELETE /api/admin/floor/tables/:id": fields(""),
  "POST /api/admin/floor/rooms/:id/decor": { ...fields("kind"), ...DECOR },
  "PATCH /api/admin/floor/decor/:id": DECOR,
  "DELETE /api/admin/floor/decor/:id": fields(""),

  "GET /api/admin/reservations": fields("date status"),
  "POST /api/admin/reservations": fields(
    "customerName customerPhone customerEmail date partySize notes source tableId status",
  ),
  "PUT /api/admin/reservations/:id": fields(
    "customerName customerPhone customerEmail date partySize notes source tableId status",
  ),
};
