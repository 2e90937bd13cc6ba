import { z } from "zod";
import { DEFAULT_ROLE_PERMISSIONS, isOwnerRole, sanitizePermissionList } from "@/core/permissions/catalogue";
import type { Call, RouteFamily } from "../../kernel/api";
import { ApiError, notFound } from "../../kernel/errors";
import { digestInBackground } from "../../kernel/secrets";
import type { Account } from "../../kernel/sessions";
import { memberActivity } from "../../team/activity";
import { refuseLastOwner } from "../../team/deletion";
import { effectivePermissions, pin } from "../../team/members";
import { Giver, type RoleGrid } from "../../team/rights";
import { staffNotes } from "../../team/staffNotes";

const keys = z.array(z.unknown()).transform(sanitizePermissionList);
const name = z.string().trim().min(1, "Le prénom est obligatoire.").max(80);
const clock = z.string().regex(/^([01][0-9]|2[0-3]):[0-5][0-9]$/);

const memberRights = z.object({
  granted: keys,
  revoked: keys,
  role: z.enum(["ADMIN", "MANAGER", "CASHIER"]).optional(),
});

const newEmployee = z.object({
  name,
  email: z.string().trim().toLowerCase().pipe(z.email("Adresse e-mail invalide.")),
  password: z.string().min(8, "Le mot de passe fait au moins 8 caractères."),
  pin: pin.optional(),
});

const employeeChanges = z.object({
  name: name.optional(),
  pin: pin.optional(),
  active: z.boolean().optional(),
  workDays: z.array(z.number().int().min(0).max(6)).optional(),
  workHours: z.object({ start: clock, end: clock }).nullable().optional(),
  allowedDeviceIds: z.array(z.string().max(200)).max(1000).nullable().optional(),
});

const employeeAnswer = (account: Account) => ({
  id: account.id,
  name: account.name,
  email: account.email,
  role: account.role,
  active: account.active,
  schedule: account.schedule ?? null,
  allowedDeviceIds: account.allowedDeviceIds ?? [],
  createdAt: account.createdAt,
});

/** The members, their rights and what they did. Rights are read at every call, so a change holds at once. */
export const teamRoutes: RouteFamily = (api, { store, sessions, realtime }) => {
  const note = staffNotes(store);
  const nameOf = ({ name, email }: Pick<Account, "name" | "email">) => name || email;
  /** Colleagues who are at work learn at once what they may do from now on. */
  const tellRights = (emit: Call["emit"]) => emit("config:updated", { rights: true });

  const grid = (restaurantId: string) =>
    store.setting<RoleGrid>(restaurantId, "role-permissions", DEFAULT_ROLE_PERMISSIONS);

  api.get("/api/admin/team/permissions", { permission: "anybody" }, ({ restaurantId, session }) => ({
    data: {
      roles: grid(restaurantId),
      defaults: DEFAULT_ROLE_PERMISSIONS,
      mine: effectivePermissions(sessions, restaurantId, session.account),
    },
  }));

  api.put(
    "/api/admin/team/role-permissions",
    { permission: "manage_roles", body: z.object({ MANAGER: keys, CASHIER: keys }) },
    ({ restaurantId, session, body, now, emit }) => {
      new Giver(sessions, restaurantId, session.account).requireGrid(grid(restaurantId), body);
      note(restaurantId, session.account, now, "UPDATE_ROLE_PERMISSIONS");
      tellRights(emit);
      return { data: { roles: store.saveSetting(restaurantId, "role-permissions", body) } };
    },
  );

  api.get("/api/admin/team/members", { permission: ["manage_employees", "manage_roles"] }, ({ restaurantId }) => ({
    data: {
      members: sessions.accounts
        .list(restaurantId)
        .filter((account) => account.role !== "SUPER_ADMIN")
        .map((account) => ({
          ...employeeAnswer(account),
          overrides: account.overrides ?? { granted: [], revoked: [] },
          permissions: effectivePermissions(sessions, restaurantId, account),
        })),
    },
  }));

  api.put(
    "/api/admin/team/members/:id/permissions",
    { permission: "manage_roles", body: memberRights },
    ({ restaurantId, session, params, body, now, emit }) => {
      const member = sessions.accounts.get(restaurantId, params.id ?? "");
      const role = body.role ?? member.role;
      const after = { role, overrides: { granted: body.granted, revoked: body.revoked } };
      new Giver(sessions, restaurantId, session.account).requireMember(member, after);
      if (role !== member.role && member.id === session.account.id)
        throw new ApiError(400, "OWN_ROLE", "Vous ne pouvez pas changer votre propre rôle.");

      if (!isOwnerRole(role)) refuseLastOwner(sessions, restaurantId, member);
      // Whoever enables an account that has every right should know it.
      if (isOwnerRole(role) && !member.active) throw new ApiError(409, "MEMBER_DISABLED", "Ce compte est désactivé.");

      const changed = sessions.accounts.patch(restaurantId, member.id, after);
      note(restaurantId, session.account, now, "UPDATE_MEMBER_PERMISSIONS", { label: nameOf(member) });
      tellRights(emit);
      return { data: { permissions: effectivePermissions(sessions, restaurantId, changed) } };
    },
  );

  api.longGet(
    "/api/admin/team/members/:id/activity",
    { permission: "manage_employees" },
    ({ restaurantId, params, query, session }) => {
      const member = sessions.accounts.get(restaurantId, params.id ?? "");
      const activity = memberActivity(store, restaurantId, member.id, query.from, query.to);
      return { data: sessions.can(session, "view_activity_log") ? activity : { ...activity, trace: [] } };
    },
  );

  /** Owners change their own account with their password alone. */
  const employee = (restaurantId: string, id = "", actor: Account): Account => {
    const account = sessions.accounts.get(restaurantId, id);
    if (account.role === "SUPER_ADMIN" || (account.role === "ADMIN" && account.id === actor.id))
      throw notFound("Employé");
    return account;
  };

  const refuseToLose = (restaurantId: string, account: Account, actor: Account) => {
    if (account.id === actor.id)
      throw new ApiError(400, "OWN_ACCOUNT", "Vous ne pouvez pas désactiver ni supprimer votre propre compte.");
    // Who does it may be leaving, or have been disabled by the other one just now.
    refuseLastOwner(sessions, restaurantId, account);
  };

  const staff = { permission: "manage_employees" } as const;

  // Who gives rights has to see to whom.
  api.get("/api/admin/employees", { permission: ["manage_employees", "manage_roles"] }, ({ restaurantId }) => ({
    data: sessions.accounts
      .list(restaurantId)
      .filter(({ role }) => role !== "SUPER_ADMIN")
      .map(employeeAnswer),
  }));

  api.waiting(
    "POST",
    "/api/admin/employees",
    { ...staff, body: newEmployee },
    async ({ restaurantId, session, body, now, once }) => {
      const passwordDigest = await digestInBackground(body.password);
      const pinDigest = body.pin && (await digestInBackground(body.pin));

      return once(() => {
        if (sessions.accounts.findByRef(body.email))
          throw new ApiError(409, "EMAIL_TAKEN", "Cette adresse e-mail est déjà utilisée.");
        const account = sessions.accounts.create(restaurantId, {
          name: body.name,
          email: body.email,
          role: "CASHIER",
          active: true,
          passwordDigest,
          ...(pinDigest ? { pinDigest } : {}),
          ...new Giver(sessions, restaurantId, session.account).overridesOfNew("CASHIER", grid(restaurantId)),
          createdAt: now.toISOString(),
        });

        note(restaurantId, session.account, now, "MEMBER_CREATED", { label: nameOf(account) });
        return { data: employeeAnswer(account) };
      });
    },
  );

  api.waiting(
    "PUT",
    "/api/admin/employees/:id",
    { ...staff, body: employeeChanges },
    async ({ restaurantId, session, params, body, now, once }) => {
      const pinDigest = body.pin && (await digestInBackground(body.pin));

      return once(() => {
        const account = employee(restaurantId, params.id, session.account);
        const giver = new Giver(sessions, restaurantId, session.account);
        giver.requireRank(account);
        if (body.active === false) refuseToLose(restaurantId, account, session.account);
        if (pinDigest) giver.requirePin(account);
        const { pin: _typed, workDays, workHours, ...changes } = body;
        const schedule = (account.schedule ?? { days: [], hours: null }) as { days: number[]; hours: unknown };
        const hasNewSchedule = workDays || workHours !== undefined;
        const days = workDays ?? schedule.days;
        const hours = workHours === undefined ? schedule.hours : workHours;
        const changed = sessions.accounts.patch(restaurantId, account.id, {
          ...changes,
          ...(pinDigest ? { pinDigest } : {}),
          ...(hasNewSchedule ? { schedule: { days, hours } } : {}),
        });

        if (!changed.active) realtime.dropMember(changed.id);
        const label = nameOf(changed);
        if (pinDigest) note(restaurantId, session.account, now, "PIN_CHANGED", { label });
        if (changed.active !== account.active)
          note(restaurantId, session.account, now, changed.active ? "MEMBER_ENABLED" : "MEMBER_DISABLED", { label });
        if ([body.name, workDays, workHours, body.allowedDeviceIds].some((change) => change !== undefined))
          note(restaurantId, session.account, now, "MEMBER_CHANGED", { label });
        return { data: employeeAnswer(changed) };
      });
    },
  );

  api.delete("/api/admin/employees/:id", staff, ({ restaurantId, session, params, now }) => {
    const account = employee(restaurantId, params.id, session.account);
    new Giver(sessions, restaurantId, session.account).requireRank(account);
    refuseToLose(restaurantId, account, session.account);
    sessions.closeAll(restaurantId, account.id);
    sessions.accounts.remove(restaurantId, account.id);
    realtime.dropMember(account.id);
    note(restaurantId, session.account, now, "MEMBER_DELETED", { label: nameOf(account) });
    return { message: "ok" };
  });
};
