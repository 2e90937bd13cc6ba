import { act, renderHook } from "@testing-library/react";
import { MemoryRouter, useLocation } from "react-router";
import { expect, it, onTestFinished } from "vitest";
import type { DesktopShell, ShellDisplayArea } from "@/core/platform/desktopShell";
import { useCustomerScreenShortcut } from "./useCustomerScreenShortcut";

it.each<[string, ShellDisplayArea["open"], string]>([
  ["says yes", async () => ({ success: true }), "/manual"],
  ["says nothing", async () => undefined, "/manual"],
  ["says no", async () => ({ success: false }), "/display"],
  ["fails", () => Promise.reject(new Error("no screen")), "/display"],
])(
  "lays the customer's screen over the till only where there is no second one: its shell %s",
  async (_says, open, page) => {
    globalThis.varnoShell = { display: { isOpen: async () => false, open } } as unknown as DesktopShell;
    onTestFinished(() => void (globalThis.varnoShell = undefined));
    const { result } = renderHook(() => ({ ...useCustomerScreenShortcut(), page: useLocation().pathname }), {
      wrapper: MemoryRouter,
    });

    await act(() => result.current.open("display"));
    expect(result.current).toMatchObject({ page, isOpen: page === "/manual" });
  },
);
