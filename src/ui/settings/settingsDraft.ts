import { createStore } from "zustand/vanilla";

export interface SettingsSource<T extends object> {
  load: () => Promise<T>;
  /**
   * Sends the whole record, with what the person started from (`withStart`), and gives back what the server now has,
   * where it says so.
   */
  save: (values: T, before: T) => Promise<Partial<T> | void>;
  /** Tells the person why nothing was saved. */
  onRefused: (error: unknown) => void;
}

interface DraftState<T> {
  edits: Partial<T>;
  isSaving: boolean;
}

/** What the server is known to have. Undefined: never read, so nothing may be written back. */
export interface SavedValues<T> {
  get: () => T | undefined;
  change: (update: (value: T) => T) => void;
}

const isSame = (a: unknown, b: unknown) => Object.is(a, b) || JSON.stringify(a) === JSON.stringify(b);

const fieldsWhere = <T extends object>(values: Partial<T>, test: (field: keyof T) => boolean): Partial<T> =>
  Object.fromEntries(Object.entries(values).filter(([field]) => test(field as keyof T))) as Partial<T>;

/** The fields whose value differs from what the server has. */
export const changedFields = <T extends object>(saved: T | undefined, edits: Partial<T>): Partial<T> =>
  saved ? fieldsWhere(edits, (field) => !isSame(saved[field], edits[field])) : {};

/** What somebody edits of a settings section until the server has it. */
export function createSettingsDraft<T extends object>(
  saved: SavedValues<T>,
  firstSource: Omit<SettingsSource<T>, "load">,
) {
  let source = firstSource;
  const store = createStore<DraftState<T>>()(() => ({ edits: {}, isSaving: false }));
  let last: Promise<unknown> = Promise.resolve();
  let waiting = 0;
  const changes = () => changedFields(saved.get(), store.getState().edits);
  const edit = (patch: Partial<T>) => store.setState(({ edits }) => ({ edits: { ...edits, ...patch } }));
  /** Takes out what is settled. A field that was edited again meanwhile stays. */
  const settle = (sent: Partial<T>) =>
    store.setState(({ edits }) => ({
      edits: fieldsWhere(edits, (field) => !(field in sent) || !isSame(edits[field], sent[field])),
    }));

  const send = async (isWanted: (field: keyof T) => boolean): Promise<boolean> => {
    const before = saved.get();
    if (!before) return false;

    const sent = fieldsWhere(changes(), isWanted);
    if (Object.keys(sent).length === 0) return true;

    try {
      const answer = await source.save({ ...before, ...sent }, before);
      saved.change((value) => ({ ...value, ...sent, ...answer }));
      settle(sent);
      return true;
    } catch (error) {
      source.onRefused(error);
      return false;
    }
  };

  /** One save at a time: two on their way could arrive in the other order. */
  const inTurn = async (isWanted: (field: keyof T) => boolean): Promise<boolean> => {
    waiting += 1;
    store.setState({ isSaving: true });
    const mine = last.then(() => send(isWanted));
    last = mine;
    const isSaved = await mine;
    waiting -= 1;
    if (waiting === 0) store.setState({ isSaving: false });
    return isSaved;
  };

  return {
    getState: store.getState,
    subscribe: store.subscribe,
    /** What the section's latest drawing saves with. */
    setSource: (latest: Omit<SettingsSource<T>, "load">) => {
      source = latest;
    },
    edit,
    discard: () => store.setState({ edits: {} }),
    /** True when the server has everything, also what was edited while the save was on its way. */
    save: async () => (await inTurn(() => true)) && Object.keys(changes()).length === 0,
    /** For a control that applies at once: what the server refuses is taken back. */
    apply: async (patch: Partial<T>): Promise<boolean> => {
      edit(patch);
      const isSaved = await inTurn((field) => field in patch);
      if (!isSaved) settle(patch);
      return isSaved;
    },
  };
}
