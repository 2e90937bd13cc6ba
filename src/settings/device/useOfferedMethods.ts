import { useStore } from "zustand";
import { useShallow } from "zustand/react/shallow";
import { deviceSettingsStore } from "./deviceSettingsStore";
import { offeredMethods } from "./tillPreferences";

/** Of these ways of paying, those that this till offers. */
export const useOfferedMethods = <Method extends string>(methods: readonly Method[]): readonly Method[] =>
  useStore(
    deviceSettingsStore,
    useShallow((state) => offeredMethods(methods, state.paymentMethods)),
  );
