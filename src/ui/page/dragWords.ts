import type { Active, DndContextProps, Over } from "@dnd-kit/core";
import { tr } from "@/i18n";

/** What a screen reader says while something is dragged. Without it, it reads out ids, in English. */
export function dragWords(
  nameOf: (thing: Active | Over) => string | undefined,
): NonNullable<DndContextProps["accessibility"]> {
  const name = (thing: Active | Over) => nameOf(thing) ?? "";
  const isElsewhere = (active: Active, over: Over | null): over is Over =>
    over !== null && name(over) !== "" && name(over) !== name(active);

  return {
    // Nothing is dragged by keys, so there is nothing to explain.
    screenReaderInstructions: { draggable: "" },
    announcements: {
      onDragStart: ({ active }) => tr("{{p0}} : déplacement commencé", { p0: name(active) }),
      onDragOver: ({ active, over }) =>
        isElsewhere(active, over)
          ? tr("{{p0}} : au-dessus de {{p1}}", { p0: name(active), p1: name(over) })
          : undefined,
      onDragEnd: ({ active, over }) =>
        isElsewhere(active, over)
          ? tr("{{p0}} : déposé sur {{p1}}", { p0: name(active), p1: name(over) })
          : tr("{{p0}} : reposé à sa place", { p0: name(active) }),
      onDragCancel: ({ active }) => tr("{{p0}} : déplacement annulé", { p0: name(active) }),
    },
  };
}
