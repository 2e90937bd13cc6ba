import { useState } from "react";
import { useStore } from "zustand";
import { authStore } from "@/core/session/authStore";
import { tr } from "@/i18n";
import { SettingsRow, SettingsSection, SettingsSubview } from "@/ui/settings";
import { guardedNavigate } from "@/ui/unsaved";
import { countRoles } from "../people";
import { useEmployees } from "../useEmployees";
import { RolePermissionsGrid } from "./RolePermissionsGrid";

/** The team among the settings: how many there are of each role, and what the roles may do. */
export function TeamSection() {
  const user = useStore(authStore, (state) => state.user);
  const { employees } = useEmployees();
  const [showsRights, setShowsRights] = useState(false);

  if (showsRights) {
    return (
      <SettingsSubview
        title={tr("Rôles & droits")}
        parent={tr("Équipes")}
        onBack={() => guardedNavigate(() => setShowsRights(false))}
      >
        <RolePermissionsGrid />
      </SettingsSubview>
    );
  }

  const counts =
    employees &&
    countRoles([
      ...employees.map(({ role }) => role),
      ...(user && !employees.some(({ email }) => email === user.email) ? [user.role] : []),
    ]);
  const open = () => setShowsRights(true);

  return (
    <div className="flex flex-col gap-6">
      <SettingsSection title={tr("Rôles")} footer={tr("Les employés eux-mêmes se gèrent dans le module Équipes.")}>
        <SettingsRow label={tr("Patron")} onClick={open}>
          {counts?.owner ?? "…"}
        </SettingsRow>
        <SettingsRow label={tr("Manager")} onClick={open}>
          {counts?.manager ?? "…"}
        </SettingsRow>
        <SettingsRow label={tr("Caissier")} onClick={open}>
          {counts?.cashier ?? "…"}
        </SettingsRow>
      </SettingsSection>
      <SettingsSection title={tr("Droits")}>
        <SettingsRow label={tr("Rôles & droits")} onClick={open}>
          {tr("Voir la matrice")}
        </SettingsRow>
      </SettingsSection>
    </div>
  );
}
