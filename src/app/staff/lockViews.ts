import type { StaffMember } from "@/core/staff/staffService";

/** How a new PIN is allowed: by a colleague's own PIN, or by the account's password. */
export type Approval = { by: "colleague"; approver: StaffMember; pin: string } | { by: "password"; password: string };

/** What the lock screen shows, one at a time, with all that the step needs. */
export type LockView =
  | { name: "pick" }
  | { name: "pin"; member: StaffMember }
  | { name: "approver"; member: StaffMember }
  | { name: "ownerPassword"; member: StaffMember }
  | { name: "approverPin"; member: StaffMember; approver: StaffMember }
  | { name: "newPin"; member: StaffMember; approval: Approval }
  | { name: "confirmPin"; member: StaffMember; approval: Approval; newPin: string };

/** Who may allow the member a new PIN. An owner's PIN opens everything: only another owner may. */
export const approversFor = (member: StaffMember, staff: readonly StaffMember[]): StaffMember[] =>
  staff.filter((other) => {
    const isHighEnough = member.role !== "ADMIN" || other.role === "ADMIN";
    return other.id !== member.id && other.pinSet && other.canResetPins && isHighEnough;
  });

/** Where to go back to when the server refuses the secret that allowed the new PIN. */
export const approvalStep = (member: StaffMember, approval: Approval): LockView =>
  approval.by === "password"
    ? { name: "ownerPassword", member }
    : { name: "approverPin", member, approver: approval.approver };
