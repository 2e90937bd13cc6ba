import { reportError } from "@/core/errors/reportError";
import { fetchTeamPermissions } from "@/core/permissions/rolePermissions";
import { useLoaded } from "@/ui/page/useLoaded";
import { fetchEmployees, fetchTeamMembers } from "../teamService";

/** What is known of a person of the staff. An owner is a member of the team, but no employee. */
export function useMember(memberId: string) {
  const reported = async <T>(context: string, load: Promise<T>): Promise<T> => {
    try {
      return await load;
    } catch (error) {
      reportError(context, error);
      throw error;
    }
  };

  const employee = useLoaded(
    `employee ${memberId}`,
    async () => (await reported("team:employee", fetchEmployees())).find(({ id }) => id === memberId) ?? null,
  );
  const member = useLoaded(
    `member ${memberId}`,
    async () => (await reported("team:member", fetchTeamMembers())).find(({ id }) => id === memberId) ?? null,
  );
  const grid = useLoaded("team-permissions", () => reported("team:grid", fetchTeamPermissions()));

  return {
    employee: employee.value ?? undefined,
    setEmployee: employee.change,
    member: member.value ?? undefined,
    roles: grid.value?.roles,
    isNotFound: employee.value === null && member.value === null,
    /** Neither list could be read: nobody knows whether the person exists. */
    hasFailed: !employee.value && !member.value && Boolean(employee.error ?? member.error),
    reload: () => {
      employee.reload();
      member.reload();
      grid.reload();
    },
  };
}
