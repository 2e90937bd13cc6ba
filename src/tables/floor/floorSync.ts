import {
  isCreationWaiting,
  makeOfflineTempId,
  OFFLINE_TEMP_PREFIX,
  onRecordCreated,
  replayAdminMutations,
  sendOrQueueAdminMutation,
} from "@/core/adminQueue/adminMutations";
import { lookupTempIdMapping } from "@/core/adminQueue/adminOfflineDb";
import { withUploadedPhotos } from "@/core/adminQueue/photos";
import { reportError } from "@/core/errors/reportError";
import { getClient } from "@/core/http/client";
import { failedAnswer, readFailure } from "@/core/http/failures";
import { apiErrorMessage } from "@/core/http/serverMessages";
import { asRecord, isRecord } from "@/core/lib/json";
import { toast } from "@/core/notify/notifStore";
import { sameRestaurant } from "@/core/session/sameRestaurant";
import { tr } from "@/i18n";
import type { FloorTable } from "@/tables/store/floorData";
import type { StateAccess } from "@/tables/store/stateAccess";
import { ON_SERVER } from "./floorWire";
import { renamed } from "./itemIds";
import {
  type AnyItem,
  afterSent,
  type FloorItems,
  type FloorKind,
  fromServer,
  itemOf,
  maybeSent,
  reconciled,
  unsentFields,
  withItem,
} from "./unsent";

const KINDS: readonly FloorKind[] = ["rooms", "tables", "decor"];
const RETRY_MS = 10_000;

const isMadeHere = ({ id }: { id: string }) => id.startsWith(OFFLINE_TEMP_PREFIX);

const sayNotSaved = (error: unknown) =>
  toast(apiErrorMessage(error, tr("Le plan de salle n'a pas été enregistré sur le serveur.")), "error");

const valuesOf = (item: AnyItem): Record<string, unknown> =>
  Object.fromEntries(unsentFields(item).map((field) => [field, (item as object as Record<string, unknown>)[field]]));

/**
 * Brings the changes of the plan to the server that shares it. A new item goes by a temporary id until the server has
 * given it one. Changes of an item go one at a time: whatever is done meanwhile is sent together, after the answer.
 */
export class FloorSync {
  /** What an item was called before, for whoever still asks for it by that name. */
  private readonly laterIds = new Map<string, string>();
  private readonly sending = new Set<string>();
  private readonly creating = new Set<string>();
  /** The newest copy of a table that came from the server: an answer may be older than what it told everybody since. */
  private readonly newest = new Map<string, Partial<FloorTable>>();
  private retryTimer: ReturnType<typeof setTimeout> | undefined;
  /** Counts what reached the server or came from it. A plan read meanwhile may lack it. */
  changes = 0;

  constructor(
    private readonly access: Pick<StateAccess, "latest" | "change">,
    private readonly isShared: () => boolean,
    private readonly onSettled: () => void,
    /** Called when an item that was removed here is still on the server's plan. */
    private readonly onStillThere: () => void,
  ) {
    onRecordCreated((tempId, serverId) => this.adoptId(tempId, serverId));
  }

  /** An id for a new item. */
  newId = (kind: FloorKind, localId: () => string): string =>
    this.isShared() ? makeOfflineTempId(ON_SERVER[kind].entityKind) : localId();

  /** The id by which the item goes now. */
  currentId = (id: string): string => {
    let current = id;
    for (let next = this.laterIds.get(current); next !== undefined; next = this.laterIds.get(current)) current = next;
    return current;
  };

  isNowCalled = (before: string, id: string): void => {
    if (before !== id) this.laterIds.set(before, id);
  };

  private adoptId(tempId: string, serverId: string): void {
    const data = this.access.latest();
    const kind = KINDS.find((each) => itemOf(data, each, tempId));
    if (!kind) return;

    this.changes += 1;
    this.isNowCalled(tempId, serverId);
    this.access.change(renamed(data, kind, tempId, serverId));
    if (kind === "tables") this.change(kind, serverId, (table) => ({ ...table, pendingSync: false }));
    this.onSettled();
    // While `created` still waits for its answer, nothing is sent: that answer brings the version that a change must
    // name, and `created` then sends what is left.
    if (!this.creating.has(tempId)) void this.send(kind, serverId);
  }

  private change<K extends FloorKind>(kind: K, id: string, update: (item: FloorItems[K]) => FloorItems[K]): void {
    const floor = this.access.latest();
    if (itemOf(floor, kind, id)) this.access.change(withItem(floor, kind, id, update));
  }

  /** A table that comes back after it was removed: the guests who reserved it still mean this one. */
  private formerTable(kind: FloorKind, id: string): { ours?: { replaces: string } } {
    const [before] = [...this.laterIds].find(([, later]) => later === id) ?? [];
    return kind === "tables" && before && !isMadeHere({ id: before }) ? { ours: { replaces: before } } : {};
  }

  async created<K extends FloorKind>(kind: K, item: FloorItems[K]): Promise<void> {
    if (!this.isShared()) return;

    const { entityKind, reports, createdUnder, newBody, read } = ON_SERVER[kind];
    const body = newBody(item);
    this.creating.add(item.id);

    try {
      const answer = await sendOrQueueAdminMutation<unknown>(
        "post",
        createdUnder(item),
        { ...body, ...this.formerTable(kind, item.id) },
        { data: { ...body, id: item.id } },
        { entityKind, tempId: item.id, responseKey: "data" },
      );
      const record = asRecord(answer).data;
      if (isRecord(record) && record.id !== item.id) this.heard(kind, String(record.id), read(record));
    } catch (error) {
      const lost = itemOf(this.access.latest(), kind, item.id);

      if (kind === "tables" && lost && unsentFields(lost).length > 0) {
        reportError(
          "tableStore:syncTableCreate:abandonedPendingUpdate",
          new Error(`The table was not created: its changes are given up (${unsentFields(lost).join(", ")})`),
        );
      }

      reportError(reports.create, error);
      sayNotSaved(error);
      this.onSettled();
    } finally {
      this.creating.delete(item.id);
    }

    void this.send(kind, this.currentId(item.id));
  }

  async removed(kind: FloorKind, id: string): Promise<void> {
    if (!this.isShared()) return;
    this.changes += 1;
    const { entityKind, reports, pathOf } = ON_SERVER[kind];

    try {
      await sendOrQueueAdminMutation("delete", pathOf(id), undefined, { message: "ok" }, { entityKind });
    } catch (error) {
      reportError(reports.delete, error);
      sayNotSaved(error);
      this.onStillThere();
    }
  }

  /** Takes what the server says of an item, unless something newer is known. */
  heard<K extends FloorKind>(kind: K, id: string, server: Partial<FloorItems[K]>): void {
    this.changes += 1;
    const copy = kind === "tables" ? this.newestOf(id, server as Partial<FloorTable>) : server;
    this.change(kind, id, (item) => fromServer(item, copy as Partial<FloorItems[K]>));
  }

  /** Whether this says more of a table than what is known of it. */
  isNews(id: string, table: Partial<FloorTable>): boolean {
    const version = this.newest.get(id)?.version ?? 0;
    return (this.newestOf(id, table).version ?? 0) > version || table.version === undefined;
  }

  private newestOf(id: string, table: Partial<FloorTable>): Partial<FloorTable> {
    const known = this.newest.get(id);
    if (known && table.version !== undefined && table.version < (known.version ?? 0)) return known;

    const next = { ...known, ...table };
    this.newest.set(id, next);
    return next;
  }

  /** Sends what is unsent of an item, until nothing is. */
  async send<K extends FloorKind>(kind: K, id: string): Promise<void> {
    if (!this.isShared() || this.sending.has(id)) return;
    this.sending.add(id);
    const isOurs = sameRestaurant();

    try {
      let isMore = true;

      while (isMore && isOurs()) {
        const item = itemOf(this.access.latest(), kind, id);
        const isToSend = item && !isMadeHere(item) && !item.isGone && unsentFields(item).length > 0;
        isMore = isToSend ? await this.sendOnce(kind, item, isOurs) : false;
      }
    } finally {
      this.sending.delete(id);
    }
  }

  /** False when the rest has to wait. */
  private async sendOnce<K extends FloorKind>(kind: K, item: FloorItems[K], isOurs: () => boolean): Promise<boolean> {
    const { id } = item;
    const { reports, pathOf, toWire, read } = ON_SERVER[kind];
    const values = valuesOf(item);
    const version: { version?: number } = kind === "tables" ? { version: (item as FloorTable).version ?? 0 } : {};

    try {
      const client = getClient();
      const body = await withUploadedPhotos(client, { ...toWire(values), ...version });
      const { data } = await client.patch<unknown>(pathOf(id), body);
      if (!isOurs()) return false;

      this.change(kind, id, (current) => ({
        ...afterSent(kind, current, values),
        ...(kind === "tables" ? { pendingSync: false } : {}),
      }));
      const record = asRecord(data).data;
      if (isRecord(record)) this.heard(kind, id, read(record));
      return true;
    } catch (error) {
      if (!isOurs()) return false;

      const { kind: failure, status } = readFailure(error);
      const theirs = failedAnswer(error).body.data;

      if (kind === "tables" && status === 409 && isRecord(theirs)) {
        const server = ON_SERVER.tables.read(theirs);
        this.takeTheirs(id, server, error);
        // Refused although it named the server's newest version: to send it again and again would never end.
        return server.version !== version.version;
      }

      if (failure !== "refused") {
        if (kind === "tables") this.change("tables", id, (table) => maybeSent(table, values));
        this.sendLater();
        return false;
      }

      reportError(reports.update, error);
      sayNotSaved(error);
      // Sent again it would be refused again. The next load of the plan shows what holds.
      this.change(kind, id, (current) => afterSent(kind, current, values));
      return true;
    }
  }

  private takeTheirs(id: string, server: FloorTable, error: unknown): void {
    const table = itemOf(this.access.latest(), "tables", id);
    if (!table) return;

    const { table: next, isGivenUp } = reconciled(table, server);
    this.newest.set(id, server);
    this.change("tables", id, () => ({ ...next, pendingSync: false }));
    if (isGivenUp) toast(apiErrorMessage(error, tr("Cette table a été modifiée sur un autre appareil.")), "warning");
  }

  private sendLater(): void {
    clearTimeout(this.retryTimer);
    this.retryTimer = setTimeout(() => void this.sendAll(), RETRY_MS);
  }

  async sendAll(): Promise<void> {
    const floor = this.access.latest();
    await Promise.all(
      KINDS.flatMap((kind) =>
        (floor[kind] as readonly AnyItem[])
          .filter((item) => unsentFields(item).length > 0)
          .map(({ id }) => this.send(kind, id)),
      ),
    );
  }

  /** Sends all that waits, in the order in which it was done, so that a plan read afterwards has it. */
  async catchUp(): Promise<void> {
    await replayAdminMutations().catch((error: unknown) => reportError("tableStore:replay", error));

    for (const { id } of this.madeHere()) {
      // The server's id for it may have come to another window, or just before this page was closed.
      const serverId = await lookupTempIdMapping(id).catch(() => null);
      if (serverId !== null) this.adoptId(id, serverId);
    }

    await this.sendAll();
  }

  madeHere = (): AnyItem[] =>
    KINDS.flatMap((kind) => (this.access.latest()[kind] as readonly AnyItem[]).filter(isMadeHere));

  /** The items that the server is still to be told of, and so cannot list. */
  async waitingIds(): Promise<Set<string>> {
    const items = this.madeHere();
    const areWaiting = await Promise.all(items.map(({ id }) => isCreationWaiting(id).catch(() => true)));
    return new Set(items.filter((_item, index) => areWaiting[index]).map(({ id }) => id));
  }
}
