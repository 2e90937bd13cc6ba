/*
 * Decides whether the assistant's round button is offered, where it floats and whether its
 * conversation is open. The exported component checks role, switch, device setting and staff lock;
 * when one fails, the inner component is unmounted and its open state is lost. While mounted, the
 * inner one follows the places that the page registers in a shared store: they shift it sideways
 * or hide it. Hiding uses an attribute, so the panel stays mounted and keeps its state.
 */
import { X } from "lucide-react";
import { type CSSProperties, useEffect, useState } from "react";
import { useLocation } from "react-router";
import { useStore } from "zustand";
import type { UserRole } from "@/core/permissions/catalogue";
import { appIconUrl } from "@/core/product/product";
import { authStore } from "@/core/session/authStore";
import { staffLockStore } from "@/core/staff/staffLockStore";
import { tr } from "@/i18n";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import { isKeyboardShown, virtualKeyboardStore } from "@/ui/keyboard";
import { floatingPlaceStore } from "@/ui/page/floatingPlace";
import { usePageMark } from "@/ui/page/usePageMark";
import { AssistantPanel } from "./AssistantPanel";
import { assistantSwitch } from "./assistantSwitch";
import { assistantContextFor } from "./pageContexts";

const ASSISTANT_ROLES: readonly UserRole[] = ["ADMIN", "MANAGER", "SUPER_ADMIN"];
const TOOLTIP_MS = 4000;

/** The button and, while it is open, the conversation. */
function Launcher() {
  const { pathname } = useLocation();
  const { label: pageLabel, greeting } = assistantContextFor(pathname);
  const [isOpen, setOpen] = useState(false);
  const [isTooltipShown, setTooltipShown] = useState(true);
  // The place registered last sets the offset; with none registered this is undefined and the
  // offset falls back to 0px.
  const place = useStore(floatingPlaceStore, ({ places }) => places.at(-1));
  // Looks at every registered place, not just the last: one that covers the page hides the button
  // even when another was added after it.
  const isOverDialog = useStore(floatingPlaceStore, ({ places }) => places.some(({ coversPage }) => coversPage));
  const hasKeyboardButton = useStore(deviceSettingsStore, (state) => state.showKeyboardButton);
  const isTyping = useStore(virtualKeyboardStore, isKeyboardShown);
  usePageMark("assistant-button", true);
  // Runs once per mount, so the tooltip shows for the first four seconds only. The cleanup stops
  // the timer if the button goes earlier.
  useEffect(() => {
    const timer = setTimeout(() => setTooltipShown(false), TOOLTIP_MS);
    return () => clearTimeout(timer);
  }, []);
  // A dialog or a full column needs the room: what was said stays until the panel is closed.
  const isHidden = place?.isFull || isOverDialog;
  const name = tr("VARNO Assistant IA");
  // Without a place the corner is 0px + 16px = 16px from the edge. The keyboard's button then
  // moves this one further by its own size and 8px, while the tooltip keeps to the corner. The
  // zeros carry their unit because calc cannot add a bare number to a length.
  const style = {
    "--assistant-corner": `calc(${place?.end ?? "0px"} + 16px)`,
    // Beside the keyboard's button, which has the corner.
    "--assistant-end": `calc(var(--assistant-corner) + ${hasKeyboardButton ? "var(--floating-size) + 8px" : "0px"})`,
  } as CSSProperties;

  return (
    <div style={style} hidden={Boolean(isHidden)}>
      {isOpen && <AssistantPanel onClose={() => setOpen(false)} pageLabel={pageLabel} greeting={greeting} />}
      {isTooltipShown && !isOpen && !isTyping && (
        <span
          role="tooltip"
          className="pointer-events-none fixed end-(--assistant-corner) bottom-[calc(var(--floating-bottom)+var(--floating-size)+8px)] z-39 max-md:hidden animate-fade-in rounded-md bg-main px-3 py-1.5 text-sm whitespace-nowrap text-surface"
        >
          {name}
        </span>
      )}
      <button
        type="button"
        // The till's own keyboard lies over it. Questions are typed on that keyboard too, so the panel stays.
        hidden={isTyping}
        aria-label={isOpen ? tr("Fermer l'assistant") : tr("Ouvrir l'assistant VARNO IA")}
        aria-expanded={isOpen}
        title={isOpen || isTooltipShown ? undefined : name}
        onClick={() => {
          // A press ends the tooltip early, so closing the panel within the four seconds does not
          // bring it back.
          setTooltipShown(false);
          setOpen(!isOpen);
        }}
        className="caisse-floating focus-halo fixed end-(--assistant-end) bottom-(--floating-bottom) z-39 flex size-(--floating-size) items-center justify-center overflow-hidden rounded-full border border-border bg-surface shadow-float"
      >
        {isOpen ? <X aria-hidden size={22} /> : <img src={appIconUrl} alt="" className="size-8 rounded-md" />}
      </button>
    </div>
  );
}

/** The owner's assistant, in reach of every screen of a signed-in till. */
export function AssistantLauncher() {
  const role = useStore(authStore, (state) => state.user?.role);
  const isLocked = useStore(staffLockStore, (state) => state.locked);
  const isWanted = useStore(deviceSettingsStore, (state) => state.showAssistantButton);
  const token = useStore(authStore, (state) => state.token);
  const isEnabled = useStore(assistantSwitch, (state) => state.isEnabled);
  // Loads the switch again for each new token and not at all without one; the result arrives
  // through the isEnabled subscription above.
  useEffect(() => {
    if (token) void assistantSwitch.getState().load();
  }, [token]);
  // The role is undefined while there is no user, and that must be ruled out before the list is
  // searched. Locking the till unmounts the launcher, so after unlocking it starts closed, with
  // its tooltip shown anew.
  const isShown = role !== undefined && ASSISTANT_ROLES.includes(role) && isEnabled && isWanted && !isLocked;
  return isShown ? <Launcher /> : null;
}
