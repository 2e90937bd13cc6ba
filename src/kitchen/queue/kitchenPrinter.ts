import { supportsDirectPrinting } from "@/core/platform/platform";

/** What prints for the kitchen, where this device can reach a printer by itself. Every other till never loads it. */
export async function getKitchenPrinter() {
  if (!supportsDirectPrinting()) return undefined;
  const [jobs, planner] = await Promise.all([
    import("@/kitchen/tickets/kitchenJobs"),
    import("@/kitchen/tickets/kitchenPlanner"),
  ]);

  return { ...planner, ...jobs };
}

export type KitchenPrinter = NonNullable<Awaited<ReturnType<typeof getKitchenPrinter>>>;
