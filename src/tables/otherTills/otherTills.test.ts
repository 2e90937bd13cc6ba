import { expect, it, vi } from "vitest";
import { noteAdditions } from "@/core/http/additions";
import { getClient } from "@/core/http/client";
import { authStore } from "@/core/session/authStore";
import { onOpenTablesChanged, otherTillsStore, watchOtherTills } from "./otherTills";

it("knows which tables the other tills have before the floor plan is opened again", async () => {
  noteAdditions(authStore.getState().apiUrl, { additions: true });
  const served = [{ tableId: "table-8", deviceId: "terrace" }];
  vi.spyOn(getClient(), "get").mockImplementation(() => Promise.resolve({ data: { data: [...served] } }));
  const shown = () => otherTillsStore.getState().tables.map(({ tableId }) => tableId);
  const leave = watchOtherTills();
  await vi.waitFor(() => expect(shown()).toEqual(["table-8"]));
  leave();
  served.pop();
  onOpenTablesChanged({ deviceIds: [] });
  await vi.waitFor(() => expect(shown()).toEqual([]));
});
