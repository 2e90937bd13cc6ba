import { loginWithPassword } from "@/core/session/accountService";
import { authStore } from "@/core/session/authStore";
import { PASSWORD } from "./backEnd";

/** Signs the test's page in as a member of its back end. */
export async function signIn(email = "ana@bistro.test", password = PASSWORD): Promise<void> {
  const { token, user } = await loginWithPassword("", email, password);
  authStore.getState().setAuth(token, user, "");
}
