import { useState } from "react";
import { useNavigate } from "react-router";
import { storage } from "@/core/lib/storage";
import { loginWithPassword, refreshRestaurantInfo } from "@/core/session/accountService";
import { authStore } from "@/core/session/authStore";
import { staffLockStore } from "@/core/staff/staffLockStore";
import { describeLoginFailure, LAST_EMAIL_KEY } from "./signIn";

/** Opens the restaurant's session on this till; the staff's PIN screen follows. */
export function useSignIn() {
  const navigate = useNavigate();
  const [isSigningIn, setSigningIn] = useState(false);
  const [error, setError] = useState<string>();

  const signIn = async (url: string, typedEmail: string, password: string) => {
    const email = typedEmail.trim();
    setSigningIn(true);

    try {
      const { token, user } = await loginWithPassword(url, email, password);
      const session = authStore.getState();
      session.setApiUrl(url);
      session.setAuth(token, user, url);
      staffLockStore.getState().lock();
      storage.set(LAST_EMAIL_KEY, email);
      // The header and the receipts wait for it, not the person.
      refreshRestaurantInfo().catch(() => undefined);
      await navigate("/", { replace: true });
    } catch (failure) {
      setError(describeLoginFailure(failure, url));
    } finally {
      setSigningIn(false);
    }
  };

  return { isSigningIn, error, clearError: () => setError(undefined), signIn };
}
