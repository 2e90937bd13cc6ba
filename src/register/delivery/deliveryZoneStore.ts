import { createStore } from "zustand/vanilla";
import { wait } from "@/core/lib/wait";
import { matchDeliveryZone } from "@/customers/picker/addressLookup";
import { deliveryDraftStore } from "@/register/delivery/deliveryDraftStore";
import { serviceModeStore } from "@/register/serviceModeStore";
import { wholeAddress } from "./deliveryDraft";

/** `error`: nobody could tell which zone it is. Only `no-match` means that there is none. */
export type ZoneStatus = "idle" | "searching" | "matched" | "no-match" | "error";

interface DeliveryZoneState {
  status: ZoneStatus;
  zoneName: string | null;
  /** Asks again after a failure. */
  retry: () => void;
}

export const ZONE_MATCH_MIN_LENGTH = 6;
export const ZONE_MATCH_DELAY_MS = 600;

/**
 * Keeps the zone and fee of the delivery draft in step with its address, however the address came there: typed,
 * picked, from the customer's record or from an order under edit.
 */
export const deliveryZoneStore = createStore<DeliveryZoneState>()(() => ({
  status: "idle",
  zoneName: null,
  retry: () => void match(),
}));

const currentAddress = (): string => wholeAddress(deliveryDraftStore.getState().draft);

/** The address that the zone was last asked for. */
let followed = "";
let pause: ReturnType<typeof setTimeout> | undefined;
/** Grows with each address: an answer for an earlier one, or for the customer before, is dropped. */
let latest = 0;

let isWriting = false;

function setZone(zoneId: string | null, zoneFee: number) {
  const { setField } = deliveryDraftStore.getState();
  isWriting = true;
  setField("zoneId", zoneId);
  setField("zoneFee", zoneFee);
  isWriting = false;
}

/** A sale that comes back has its fee: it is looked up again, but nobody waits for that, or hears that it failed. */
const say = (status: ZoneStatus): void =>
  deliveryZoneStore.setState({
    status: deliveryDraftStore.getState().draft.zoneFee > 0 ? "idle" : status,
    zoneName: null,
  });

async function match() {
  clearTimeout(pause);
  const request = ++latest;
  say("searching");

  try {
    const { zone } = await matchDeliveryZone(followed);
    if (request !== latest) return;
    setZone(zone?.id ?? null, zone?.deliveryFee ?? 0);
    deliveryZoneStore.setState(
      zone ? { status: "matched", zoneName: zone.name } : { status: "no-match", zoneName: null },
    );
  } catch {
    if (request === latest) say("error");
  }
}

/** Looks for the zone of the address as it now stands. The old zone and fee go at once: they may be wrong. */
function follow(keepsZone: boolean) {
  const address = currentAddress();
  clearTimeout(pause);
  latest += 1;
  // Outside deliveries nothing is asked; the address is looked at again when the mode comes back.
  const isDelivery = serviceModeStore.getState().mode === "DELIVERY";
  followed = isDelivery ? address : "";
  const { agreed, address: street } = deliveryDraftStore.getState().draft;

  // The zones may have changed since the customer was told the fee.
  if (isDelivery && agreed && wholeAddress(agreed) === address) {
    setZone(agreed.zoneId, agreed.zoneFee);
    deliveryZoneStore.setState({ status: "idle", zoneName: null });
    return;
  }

  if (!keepsZone) setZone(null, 0);
  const isAsked = isDelivery && street.trim().length >= ZONE_MATCH_MIN_LENGTH;
  say(isAsked ? "searching" : "idle");
  if (isAsked) pause = setTimeout(() => void match(), ZONE_MATCH_DELAY_MS);
}

export const isFeeSought = (): boolean => deliveryZoneStore.getState().status === "searching";

/** Nobody waits longer for a server that is slow. */
const PATIENCE_MS = 5000;

/**
 * Ends once the fee that is being sought is known, or nobody can tell it. Before that the customer would be told too
 * little.
 */
export function feeFound(): Promise<void> {
  const found = new Promise<void>((resolve) => {
    const stop = deliveryZoneStore.subscribe(() => {
      if (isFeeSought()) return;
      stop();
      resolve();
    });
  });

  return Promise.race([found, wait(PATIENCE_MS)]);
}

deliveryDraftStore.subscribe(({ draft }, { draft: previous }) => {
  if (isWriting) return;
  const hasOtherZone = draft.zoneId !== previous.zoneId || draft.zoneFee !== previous.zoneFee;
  // An order under edit brings its zone with its address, but not the fee: the zone holds until that is known.
  if (hasOtherZone || currentAddress() !== followed) follow(hasOtherZone && draft.zoneId !== null);
});
serviceModeStore.subscribe(() => {
  if (currentAddress() !== followed) follow(deliveryDraftStore.getState().draft.zoneId !== null);
});
if (currentAddress() !== "") follow(true);
