import { fields, type Known } from "./known";

const GROUP = fields("name discountPercent scope categoryIds productIds stackable active");
const CONTACT = "name phone email addressLine1 addressLine2 postalCode city";

/** Who signs in, at which device, and the restaurant's customers. */
export const PEOPLE: Known = {
  "GET /health": fields(""),
  "POST /api/auth/login": fields("email password clientApp deviceId"),
  "POST /api/auth/forgot-password": fields("email"),
  "GET /api/auth/me": fields(""),
  "GET /api/auth/staff": fields(""),
  "POST /api/auth/pin-login": fields("userId pin clientApp deviceId"),
  "POST /api/auth/pin-reset": fields("userId approverId approverPin newPin"),
  "POST /api/auth/pin-self": fields("userId password newPin"),

  "GET /api/admin/employees": fields(""),
  "POST /api/admin/employees": fields("name email password pin"),
  "PUT /api/admin/employees/:id": fields("name pin active workDays workHours allowedDeviceIds"),
  "DELETE /api/admin/employees/:id": fields(""),
  "GET /api/admin/team/permissions": fields(""),
  "GET /api/admin/team/members": fields(""),
  "PUT /api/admin/team/role-permissions": fields("MANAGER CASHIER"),
  "PUT /api/admin/team/members/:id/permissions": fields("granted revoked role"),
  "GET /api/admin/team/members/:id/activity": fields("from to"),

  "GET /api/admin/customers": fields("search limit page source"),
  "POST /api/admin/customers": fields(`${CONTACT} consentGiven`),
  "GET /api/admin/customers/:id": fields(""),
  "PUT /api/admin/customers/:id": fields(`${CONTACT} notes birthDate allergens customerGroupId`),
  "DELETE /api/admin/customers/:id": fields(""),
  "PATCH /api/admin/customers/:id/consent": fields("consentGiven"),
  "GET /api/admin/customers/:id/orders": fields("page limit"),
  "GET /api/admin/customers/:id/reservations": fields(""),
  "GET /api/admin/customers/:id/export": fields(""),
  "GET /api/admin/customers/export/csv": fields(""),
  "GET /api/admin/customer-groups": fields(""),
  "POST /api/admin/customer-groups": GROUP,
  "PUT /api/admin/customer-groups/:id": GROUP,
  "DELETE /api/admin/customer-groups/:id": fields(""),
  "POST /api/admin/customer-reminders": fields("orderIds"),
  "GET /api/admin/campaigns": fields(""),
  "GET /api/admin/campaigns/channels": fields(""),
  "POST /api/admin/campaigns/preview": fields("channel segment"),
  "POST /api/admin/campaigns": fields("name channel segment message subject"),

  "GET /api/loyalty/lookup": fields("phone restaurantId"),
  "GET /api/loyalty/transactions/:id": fields(""),
  "POST /api/admin/loyalty/accounts/:id/adjust": fields("points reason"),
  "POST /api/admin/loyalty/convert-history": fields("months dryRun"),
};
