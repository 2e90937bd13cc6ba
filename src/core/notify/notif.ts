export type NotifKind = "info" | "success" | "warning" | "error";

export interface Notif {
  id: string;
  message: string;
  type: NotifKind;
  /** A path of the application that the toast opens when pressed. */
  link?: string;
  /**
   * What must not be forgotten, such as the order whose money is in doubt: once it has been shown, it waits in the
   * page's header until somebody notes it there, or it is settled.
   */
  about?: string;
  /** The id of the order or table at which it is read again, by whoever takes the money there. */
  concerns?: string;
  /** It has been shown: the header counts it. */
  isWaiting?: boolean;
  /** When it was said: it may wait for hours. */
  at: number;
  /** What it says is overtaken by the next word on this, and gone when that is settled. It leaves by itself too. */
  topic?: string;
  /** It is read while both hands are busy: once its time is over, it stays until the next press. */
  untilPressed?: boolean;
  /** What it lists: see `toastAll`. */
  items?: readonly string[];
  /** What a person can do about it at once. */
  action?: { label: string; run: () => void };
  /**
   * A person has noted it, or pressed its action. Whoever asks for this keeps the matter on the device and says it
   * again at the next start: of any other message, what must not be forgotten is kept as it reads.
   */
  onClosed?: () => void;
}

export type NotifOptions = Omit<Notif, "id" | "message" | "type" | "isWaiting" | "at">;

export interface NotifState {
  notifs: Notif[];
  addNotif: (message: string, type?: NotifKind, options?: NotifOptions) => void;
  /** Its time is over, or somebody has closed it: what must not be forgotten waits from now on. */
  leaveNotif: (id: string) => void;
  removeNotif: (id: string) => void;
  /** Closes what was said about something that is settled now. */
  settleNotif: (subject: string) => void;
}
