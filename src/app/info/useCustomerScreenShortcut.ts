import { useEffect, useState } from "react";
import { useNavigate } from "react-router";
import { useStore } from "zustand";
import type { CustomerDisplayMode } from "@/core/display/displayMessages";
import { getDisplayBridge, openDisplayWindow } from "@/core/display/displayTransport";
import { notifStore } from "@/core/notify/notifStore";
import { getDesktopShell } from "@/core/platform/desktopShell";
import { isNativeShell } from "@/core/platform/platform";
import { tr } from "@/i18n";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";

/** Opens the customer's screen where the device has room for it: a second screen, a window, or else this one. */
async function openScreen(): Promise<"elsewhere" | "here" | "not found"> {
  const bridge = getDisplayBridge();
  // A desktop shell that brings no screen of its own is a browser, which has windows; a tablet's app has none.
  const hasWindows = !isNativeShell() || getDesktopShell() !== undefined;
  if (!bridge) return hasWindows && openDisplayWindow() ? "elsewhere" : "here";

  try {
    // A shell may answer with nothing, or with words of its own. Only a refusal means that there is no screen.
    return (await bridge.open())?.success === false ? "not found" : "elsewhere";
  } catch {
    return "not found";
  }
}

/** The customer's screen as the launcher opens and closes it. */
export function useCustomerScreenShortcut() {
  const navigate = useNavigate();
  const mode = useStore(deviceSettingsStore, (state) => state.customerDisplayMode);
  const [isOpen, setOpen] = useState(false);
  const [showModes, setShowModes] = useState(false);

  useEffect(() => {
    let isCurrent = true;
    Promise.resolve(getDisplayBridge()?.isOpen())
      .then((answer) => isCurrent && setOpen(answer === true))
      .catch(() => undefined);

    return () => {
      isCurrent = false;
    };
  }, []);

  const toggle = async () => {
    const bridge = getDisplayBridge();

    if (!bridge) {
      setShowModes(true);
      return;
    }

    try {
      if (!(await bridge.isOpen())) {
        setShowModes(true);
        return;
      }

      await bridge.close();
      setOpen(false);
    } catch {
      // A bridge that does not answer leaves everything as it is.
    }
  };

  const open = async (chosen: CustomerDisplayMode) => {
    setShowModes(false);
    deviceSettingsStore.getState().setCustomerDisplayMode(chosen);
    const place = await openScreen();
    if (place === "not found")
      notifStore.getState().addNotif(tr("Aucun second écran détecté : affichage sur cet écran"), "info");
    if (place === "elsewhere" && getDisplayBridge()) setOpen(true);
    void navigate(place === "elsewhere" ? "/manual" : "/display");
  };

  return { isOpen, showModes, setShowModes, mode, open, toggle };
}
