import { createStore } from "zustand/vanilla";
import { uuid } from "@/core/lib/ids";
import { onLogout } from "@/core/session/restaurantSession";

/** It may be refused. The plan then stays as it is, and the steps before it can still be taken back. */
type Step = () => unknown;

export interface UndoEntry {
  id: string;
  label: string;
  undo: Step;
  redo: Step;
}

interface FloorPlanUndoState {
  /** Oldest first. Those below the pointer can be undone, the others redone. */
  entries: readonly UndoEntry[];
  pointer: number;
  pushEntry: (entry: Omit<UndoEntry, "id">) => string;
  removeEntry: (id: string) => void;
  undo: () => void;
  redo: () => void;
  canUndo: () => boolean;
  canRedo: () => boolean;
  clear: () => void;
}

const MOST = 50;

/** The edits of the plan since the till was started, whatever the room. */
export const floorPlanUndoStore = createStore<FloorPlanUndoState>()((set, get) => ({
  entries: [],
  pointer: 0,

  pushEntry: (entry) => {
    const { entries, pointer } = get();
    const id = uuid();
    const kept = [...entries.slice(0, pointer), { ...entry, id }].slice(-MOST);
    set({ entries: kept, pointer: kept.length });
    return id;
  },

  removeEntry: (id) => {
    const { entries, pointer } = get();
    const index = entries.findIndex((entry) => entry.id === id);
    if (index === -1) return;

    const kept = entries.toSpliced(index, 1);
    set({ entries: kept, pointer: index < pointer ? pointer - 1 : Math.min(pointer, kept.length) });
  },

  undo: () => {
    const { entries, pointer } = get();
    const entry = entries[pointer - 1];
    if (!entry) return;

    set({ pointer: pointer - 1 });
    entry.undo();
  },

  redo: () => {
    const { entries, pointer } = get();
    const entry = entries[pointer];
    if (!entry) return;

    set({ pointer: pointer + 1 });
    entry.redo();
  },

  canUndo: () => get().pointer > 0,
  canRedo: () => get().pointer < get().entries.length,
  clear: () => set({ entries: [], pointer: 0 }),
}));

onLogout(() => floorPlanUndoStore.getState().clear());
