import { useState } from "react";
import { useGuardedSave } from "@/back_office/shared/useGuardedSave";
import { fetchDevices } from "@/core/device/devices";
import { toast } from "@/core/notify/notifStore";
import { tr } from "@/i18n";
import { ErrorRetry, StickySaveBar } from "@/ui/kit";
import { useLoaded } from "@/ui/page/useLoaded";
import { isSameSet } from "../rights/overrides";
import { type Employee, updateEmployee } from "../teamService";
import {
  allowedDeviceIdsFromSelection,
  sameWorkHours,
  selectedTillsFromAllowed,
  visibleTills,
  type WorkHours,
} from "./access";
import { EmployeeAccessSection } from "./EmployeeAccessSection";

interface MemberAccessTabProps {
  employee: Employee;
  onSaved: (employee: Employee) => void;
}

export function MemberAccessTab({ employee, onSaved }: MemberAccessTabProps) {
  const allowed = employee.allowedDeviceIds ?? [];
  const savedDays = employee.schedule?.days ?? [];
  const savedHours = employee.schedule?.hours ?? null;
  const { value: devices, error, reload } = useLoaded("devices", fetchDevices);
  const tills = visibleTills(
    (devices ?? []).filter(({ type }) => type === "CAISSE"),
    allowed,
  );
  const listed = tills.map(({ identifier }) => identifier);
  const savedSelection = selectedTillsFromAllowed(allowed, listed);
  // Nothing here until something was changed: what is shown follows what is saved.
  const [edited, setEdited] = useState<string[]>();
  const [editedDays, setEditedDays] = useState<number[]>();
  const [editedHours, setEditedHours] = useState<WorkHours>();

  const selection = edited ?? savedSelection;
  const workDays = editedDays ?? savedDays;
  const workHours = editedHours === undefined ? savedHours : editedHours;
  const toStore = allowedDeviceIdsFromSelection(selection, listed);
  const areTillsChanged = tills.length > 0 && !isSameSet(selection, savedSelection);
  const isScheduleChanged = workDays.join() !== savedDays.join() || !sameWorkHours(workHours, savedHours);
  const isDirty = areTillsChanged || isScheduleChanged;
  // Somebody without any till could not sign in any more: whoever leaves with that choice has to change it first.
  const canSave = tills.length === 0 || toStore !== null;

  const reset = () => {
    setEdited(undefined);
    setEditedDays(undefined);
    setEditedHours(undefined);
  };

  const { isSaving, save } = useGuardedSave({
    isDirty,
    canSave,
    write: async () => {
      const saved = await updateEmployee(employee.id, {
        ...(isScheduleChanged ? { workDays: [...workDays], workHours } : {}),
        ...(areTillsChanged && toStore ? { allowedDeviceIds: toStore } : {}),
      });

      reset();
      onSaved(saved);
      toast(tr("Accès mis à jour"), "success");
    },
    onFailed: () => toast(tr("Enregistrement impossible"), "error"),
    discard: reset,
  });

  return (
    <div className="flex flex-col gap-4">
      {error && !devices ? <ErrorRetry message={tr("Impossible de charger les appareils")} onRetry={reload} /> : null}
      <EmployeeAccessSection
        tills={tills}
        selection={selection}
        onSelect={setEdited}
        workDays={workDays}
        onWorkDays={setEditedDays}
        workHours={workHours}
        onWorkHours={setEditedHours}
      />
      {!canSave && <p className="text-sm text-error">{tr("Garde au moins une caisse autorisée.")}</p>}
      <StickySaveBar dirty={isDirty} saving={isSaving} canSave={canSave} onSave={() => void save()} />
    </div>
  );
}
