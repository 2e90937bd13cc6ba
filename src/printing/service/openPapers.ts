/**
 * What becomes of a customer's paper when the page is closed while it prints: it is written down before it is handed
 * over. `resumePapers` asks the shell for it again by its number, and where that cannot be, the person at the till.
 */
import { uuid } from "@/core/lib/ids";
import { isRecord } from "@/core/lib/json";
import { storedRecords } from "@/core/lib/storedRecords";
import { authStore, signedInRestaurant } from "@/core/session/authStore";

/** What a customer gets in the hand: the receipt with its dishes or without them, or the slip of a guest's part. */
export type PaperKind = "detailed" | "simplified" | "slip";

/** A paper that was handed to a printer, as long as this page has not seen the end of it. */
export interface OpenPaper {
  /** The same paper tried again has the same. */
  id: string;
  kind: PaperKind;
  /** What messages call it: the order's number, or the table. */
  label: string;
  /** What the function that prints this kind is called with. */
  args: readonly unknown[];
  restaurantId?: string | undefined;
  /** Its number at the shell, which prints none twice. */
  number: string;
  handedOverAt: number;
  /** The printer refused it: nothing came out, and it may be tried again. */
  hasFailed?: boolean;
  /** The page that printed it is gone. */
  isLeft?: boolean;
  /** Nobody but a person can say whether it came out. */
  isDoubted?: boolean;
}

const MAX_OPEN = 30;
/** Longer than the pause between two tries. */
const RETRY_MS = 2000;
/** A page that was closed without a word has been gone for as long. */
const SILENCE_MS = 60_000;

const isOpenPaper = (value: unknown): value is OpenPaper =>
  isRecord(value) && typeof value.id === "string" && typeof value.number === "string" && Array.isArray(value.args);

const papers = storedRecords("caisse_open_papers", isOpenPaper, ({ id }) => id, {
  most: MAX_OPEN,
  doubted: (paper) => ({ ...paper, isDoubted: true, isLeft: true }),
});

/** The numbers of those that this page is printing. */
const own = new Set<string>();

const find = (id: string): OpenPaper | undefined => papers.read().find((paper) => paper.id === id);

export const hasOpenPapers = (): boolean => papers.read().length > 0;

/** Only a person can say whether it came out: it is kept until they have. */
export const askForPaper = (paper: OpenPaper): void => void papers.put({ ...paper, isDoubted: true, isLeft: true });

/**
 * The person has answered, so the paper is forgotten. If they had it printed once more, the entry is that of the new
 * print by now, and stays.
 */
export function endQuestion(id: string): void {
  if (find(id)?.isDoubted) papers.drop(id);
}

globalThis.addEventListener?.("pagehide", () => {
  if (own.size > 0)
    papers.write(papers.read().map((paper) => (own.has(paper.number) ? { ...paper, isLeft: true } : paper)));
});

export interface NotedPaper extends Pick<OpenPaper, "number"> {
  /** When an earlier page handed it over already, under this number. */
  handedOverAt?: number;
  /** What became of it: `isDoubted` when nobody can say that nothing came out. */
  end: (isOut: boolean, isDoubted?: boolean) => void;
}

/** Writes a paper down before it is printed: it comes out, or somebody is told, whatever happens to this page. */
export function notePaper(paper: Pick<OpenPaper, "id" | "kind" | "label" | "args">): NotedPaper {
  const earlier = find(paper.id);
  const isHandedOver = earlier !== undefined && !earlier.hasFailed && !earlier.isDoubted && !own.has(earlier.number);
  const { number, handedOverAt } = isHandedOver ? earlier : { number: uuid(), handedOverAt: Date.now() };
  own.add(number);
  papers.put({ ...paper, restaurantId: signedInRestaurant(), number, handedOverAt });

  const forget = () => {
    own.delete(number);
    if (find(paper.id)?.number === number) papers.drop(paper.id);
  };

  return {
    number,
    ...(isHandedOver ? { handedOverAt } : {}),
    end: (isOut, isDoubted = false) => {
      if (isOut) return forget();
      if (find(paper.id)?.number === number)
        papers.put({ ...paper, number, handedOverAt, ...(isDoubted ? { isDoubted } : { hasFailed: true }) });
      // By then it was tried again, or the person has been told.
      setTimeout(forget, RETRY_MS);
    },
  };
}

/** The papers of pages that are gone, and whether others may turn out to be such. */
export function leftPapers(): { left: OpenPaper[]; isSomeBusy: boolean } {
  const { restaurantId } = authStore.getState().user ?? {};
  const others = papers
    .read()
    .filter((paper) => !own.has(paper.number) && (!paper.restaurantId || paper.restaurantId === restaurantId));
  const left = others.filter(({ isLeft, handedOverAt }) => isLeft || Date.now() - handedOverAt > SILENCE_MS);
  return { left, isSomeBusy: left.length < others.length };
}
