import { useEffect, useRef, useState } from "react";
import { io } from "socket.io-client";
import { useStore } from "zustand";
import { reportError } from "@/core/errors/reportError";
import { asList, asRecord } from "@/core/lib/json";
import { authStore } from "@/core/session/authStore";
import { absoluteApiUrl } from "@/core/session/serverUrl";
import { announceQueueBoard } from "./queueHeartbeat";
import {
  applyQueueEvent,
  mergeQueueAnswer,
  type QueueEvent,
  type QueueOrder,
  sweepCompleted,
  withoutForgotten,
} from "./queueOrders";

const EVENTS: readonly QueueEvent[] = ["order:created", "order:updated", "order:refunded", "order:recalled"];
const SWEEP_MS = 5000;
const RETRY_MS = 5000;
const HEARTBEAT_MS = 60_000;

/** Asked without the till's own client: a refused board must not end the session of the till beside it. */
async function fetchActiveOrders(server: string, token: string): Promise<unknown[]> {
  // oxlint-disable-next-line no-restricted-globals
  const answer = await fetch(`${server}/api/admin/kds/active`, { headers: { authorization: `Bearer ${token}` } });
  if (!answer.ok) throw Object.assign(new Error(`HTTP ${answer.status}`), { status: answer.status });
  return asList(asRecord(await answer.json()).orders);
}

/** The orders of the board, kept up by an event channel of its own. `undefined`: somebody has to sign in here first. */
export function useQueueOrders(onReady: () => void): readonly QueueOrder[] | undefined {
  const [orders, setOrders] = useState<readonly QueueOrder[] | undefined>([]);
  const token = useStore(authStore, (state) => state.token);
  const apiUrl = useStore(authStore, (state) => state.apiUrl);
  const chime = useRef(onReady);
  useEffect(() => {
    chime.current = onReady;
  });

  useEffect(() => {
    if (!token) return;

    const server = absoluteApiUrl(apiUrl);
    const socket = io(server, {
      auth: { token },
      forceNew: true,
      reconnectionDelay: 2000,
      reconnectionDelayMax: 10_000,
      transports: ["websocket", "polling"],
      tryAllTransports: true,
    });

    let current: readonly QueueOrder[] = [];
    let load = 0;
    let heard = new Set<string>();
    let retry: ReturnType<typeof setTimeout> | undefined;

    const show = (next: readonly QueueOrder[]) => {
      current = withoutForgotten(next);
      setOrders(current);
    };

    const reload = async () => {
      clearTimeout(retry);
      const turn = ++load;
      heard = new Set();

      try {
        const answer = await fetchActiveOrders(server, token);
        if (turn === load) show(mergeQueueAnswer(current, answer, heard));
      } catch (error) {
        if (turn !== load) return;
        reportError("QueueDisplayPage:initialLoad", error);
        if (asRecord(error).status === 401 && current.length === 0) setOrders(undefined);
        retry = setTimeout(() => void reload(), RETRY_MS);
      }
    };

    for (const event of EVENTS) {
      socket.on(event, (payload: unknown) => {
        const { id, orderId } = asRecord(payload);
        heard.add(String(id ?? orderId));
        const change = applyQueueEvent(current, event, payload, Date.now());
        show(change.orders);
        if (change.chimes) chime.current();
      });
    }

    // Whatever happened while the line was cut was announced to nobody here.
    socket.on("connect", () => void reload());
    // The client gives up by itself when the server turned it away, as one that is shutting down does.
    let reconnection: ReturnType<typeof setTimeout> | undefined;

    const keepTrying = () => {
      clearTimeout(reconnection);
      if (!socket.active) reconnection = setTimeout(() => socket.connect(), RETRY_MS);
    };

    socket.on("disconnect", keepTrying);
    socket.on("connect_error", keepTrying);
    void reload();
    const sweeping = setInterval(() => {
      const left = sweepCompleted(current, Date.now());
      if (left !== current) show(left);
    }, SWEEP_MS);
    const beat = () => void announceQueueBoard(server, token);
    beat();
    const beating = setInterval(beat, HEARTBEAT_MS);

    return () => {
      load++;
      clearTimeout(retry);
      clearTimeout(reconnection);
      clearInterval(sweeping);
      clearInterval(beating);
      socket.removeAllListeners();
      socket.disconnect();
      setOrders([]);
    };
  }, [token, apiUrl]);

  return token ? orders : undefined;
}
