import { useEffect, useState } from "react";
import { isServerSilent } from "@/core/connection/connectionStore";
import { reportError } from "@/core/errors/reportError";
import { readFailure } from "@/core/http/failures";
import { notifStore } from "@/core/notify/notifStore";
import { authStore, signedInRestaurant } from "@/core/session/authStore";
import { keepPinChecksOf, wasPinUsed } from "@/core/staff/offlinePin";
import { staffLockStore } from "@/core/staff/staffLockStore";
import { fetchStaff, type StaffMember } from "@/core/staff/staffService";
import { tr } from "@/i18n";

const RETRY_MS = 5000;
/** A till stands locked for hours, and may be stolen meanwhile: it has to hear whose PIN was changed. */
const TEAM_CHECK_MS = 60_000;
/** A dead network takes ten seconds to be called dead: whoever has a PIN here can go on before that. */
const PATIENCE_MS = 2000;

export interface StaffList {
  /** Unknown until the first answer, unless this page has seen the team before. */
  staff: readonly StaffMember[] | null;
  /** The server does not say who is who: what this till knows has to do. */
  isOffline: boolean;
  /** It does answer, but not to this session any more. */
  isSessionOver?: boolean;
}

/** The team as last seen, so that the lock screen is complete the moment it opens. */
let lastSeen: { restaurantId: string | undefined; staff: readonly StaffMember[] } | undefined;

/** Without the server the till opens for nobody else. */
const keepPinsOf = (staff: readonly StaffMember[]) =>
  keepPinChecksOf(
    signedInRestaurant(),
    new Map(
      staff
        .filter(({ pinSet, isAllowedHere }) => pinSet && isAllowedHere !== false)
        .map(({ id, pinMark }) => [id, pinMark]),
    ),
  );

/**
 * The team. Where nobody has a PIN, the lock opens by itself, or asks for a sign-in when the session may be another's.
 */
export function useStaffList(): StaffList {
  const [list, setList] = useState<StaffList>(() => ({
    staff: lastSeen && lastSeen.restaurantId === signedInRestaurant() ? lastSeen.staff : null,
    isOffline: isServerSilent() && wasPinUsed(signedInRestaurant()),
  }));

  useEffect(() => {
    let isOver = false;
    let retry: ReturnType<typeof setTimeout> | undefined;
    const goOffline = (isSessionOver = false) =>
      !isOver && setList((current) => ({ ...current, isOffline: true, isSessionOver }));

    const load = async () => {
      const patience = setTimeout(() => wasPinUsed(signedInRestaurant()) && goOffline(), PATIENCE_MS);

      try {
        const staff = await fetchStaff();
        if (isOver) return;

        if (!staff.some((member) => member.pinSet)) {
          const { isUnknown, unlock } = staffLockStore.getState();
          unlock();
          if (isUnknown) return authStore.getState().logout();

          notifStore
            .getState()
            .addNotif(tr("Créez les codes PIN de l’équipe dans Équipe pour changer de compte à la caisse."), "info");
          return;
        }

        keepPinsOf(staff);
        lastSeen = { restaurantId: signedInRestaurant(), staff };
        setList({ staff, isOffline: false });
      } catch (error) {
        if (isOver) return;

        reportError("staffLock:list", error);

        if (!wasPinUsed(signedInRestaurant()) && !staffLockStore.getState().isUnknown) {
          staffLockStore.getState().unlock();
          return;
        }

        goOffline(readFailure(error).kind === "session");
        retry = setTimeout(() => void load(), RETRY_MS);
      } finally {
        clearTimeout(patience);
      }
    };

    void load();
    // The screen stays as it is: nothing moves under a finger, and no odd answer opens the till.
    const check = setInterval(() => {
      fetchStaff().then(
        (staff) => !isOver && staff.some(({ pinSet }) => pinSet) && keepPinsOf(staff),
        () => undefined,
      );
    }, TEAM_CHECK_MS);

    return () => {
      isOver = true;
      clearInterval(check);
      clearTimeout(retry);
    };
  }, []);
  return list;
}
