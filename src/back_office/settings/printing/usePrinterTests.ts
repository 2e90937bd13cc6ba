import { useState } from "react";
import { getDisplayOrderNumber } from "@/core/business/displayOrderNumber";
import { reportError } from "@/core/errors/reportError";
import { toast } from "@/core/notify/notifStore";
import { previewDisplayOrderNumber } from "@/core/orders/orderNumbers";
import { supportsDirectPrinting } from "@/core/platform/platform";
import { authStore } from "@/core/session/authStore";
import { tr } from "@/i18n";
import { printKitchenTestTicket } from "@/kitchen/tickets/kitchenJobs";
import { openCashDrawer } from "@/printing/service/cashDrawer";
import { testPrinter } from "@/printing/service/printBridge";
import { requireSuccess, retryPrint } from "@/printing/service/printResult";
import { printReceipt } from "@/printing/service/receipts";
import { printBill } from "@/printing/service/tablePrints";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import { getPrinterSettings } from "@/settings/printers/printerRoles";
import { explainPrinterError, PRINTING_UNAVAILABLE_IN_BROWSER } from "@/settings/printers/printerTrouble";
import { PREVIEW_COVERS, PREVIEW_TABLE, previewBillLines, previewOrderFixture } from "./model/previewOrder";

type TestKind = "ticket" | "bill" | "kitchen" | "drawer";

export interface PrinterTests {
  /** Which test runs: meanwhile no other starts. */
  running: TestKind | null;
  testTicket: () => void;
  testBill: () => void;
  /** Something to read, to see whether the printer answers. */
  testPath: (path: string) => void;
  testKitchenTicket: (path: string) => void;
  testDrawer: () => void;
}

/** The previewed order, for a test on paper. Tests print with what is stored, not with what is being edited. */
const sampleOrder = () =>
  previewOrderFixture(
    previewDisplayOrderNumber(deviceSettingsStore.getState().orderNumberSettings),
    new Date().toISOString(),
  );

/** The test prints of the printing settings. Whatever goes wrong is said in words that help at the printer. */
export function usePrinterTests(): PrinterTests {
  const [running, setRunning] = useState<TestKind | null>(null);

  const run = async (
    kind: TestKind,
    path: string,
    tag: string,
    print: () => Promise<unknown>,
    done?: string,
    explain = (reason: string) => reason,
  ) => {
    if (running) return;

    if (!supportsDirectPrinting()) {
      toast(tr(PRINTING_UNAVAILABLE_IN_BROWSER), "error");
      return;
    }

    setRunning(kind);

    try {
      await print();
      if (done) toast(done, "success");
    } catch (error) {
      const { expected, message } = explainPrinterError(path, error);
      toast(explain(message), "error");
      if (!expected) reportError(`PrinterSection:${tag}`, error);
    } finally {
      setRunning(null);
    }
  };

  const { printerCaisse, cashDrawerMode, cashDrawerPath } = getPrinterSettings();

  return {
    running,
    testTicket: () => {
      if (!printerCaisse) toast(tr("Choisis une imprimante ticket client avant d imprimer."), "error");
      else
        void run(
          "ticket",
          printerCaisse,
          "previewPrint",
          () => retryPrint(() => printReceipt(sampleOrder(), printerCaisse, false, { recordPrint: false })),
          tr("Ticket imprime automatiquement"),
        );
    },
    testBill: () => {
      const order = sampleOrder();
      const bill = {
        tableName: PREVIEW_TABLE,
        items: previewBillLines(order),
        total: order.totalAmount,
        date: order.createdAt,
        covers: PREVIEW_COVERS,
        orderNumbers: [getDisplayOrderNumber(order)],
      };

      void run(
        "bill",
        printerCaisse ?? "",
        "billTest",
        () => printBill(bill),
        tr("Addition test envoyée"),
        (reason) => tr("Addition test non imprimée : {{p0}}", { p0: reason }),
      );
    },
    testPath: (path) => {
      const { kitchenReceiptCustomization, receiptCustomization } = deviceSettingsStore.getState();
      const print = async () =>
        requireSuccess(
          await testPrinter(
            path,
            authStore.getState().user?.name ?? undefined,
            kitchenReceiptCustomization.cutFeedLines,
            receiptCustomization.paperWidth,
          ),
          "",
        );

      if (path) void run("kitchen", path, "test", print, tr("Test imprimante reussi"));
    },
    testKitchenTicket: (path) => {
      if (!path) toast(tr("Choisis une imprimante cuisine avant d imprimer un bon test."), "error");
      else
        void run(
          "kitchen",
          path,
          "kitchenTestReceipt",
          () => retryPrint(() => printKitchenTestTicket(path)),
          tr("Bon cuisine test imprime"),
        );
    },
    testDrawer: () => {
      const path = (cashDrawerMode === "independent" ? cashDrawerPath : printerCaisse) ?? "";
      void run("drawer", path, "drawerTest", () =>
        openCashDrawer(path || undefined, { source: "MANUAL", reason: "Test tiroir depuis les parametres" }),
      );
    },
  };
}
