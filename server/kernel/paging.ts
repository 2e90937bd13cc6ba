export type PageQuery = Readonly<Record<string, string | undefined>>;

export interface Page {
  page: number;
  limit: number;
  offset: number;
}

const MAX_PAGE = 500;

/** A whole number from 1 to `most` out of an address; what is none counts as not given. */
export function wholeNumber(value: string | undefined, fallback: number, most = Number.MAX_SAFE_INTEGER): number {
  const number = Math.floor(Number(value));
  return number >= 1 ? Math.min(number, most) : fallback;
}

/** Which part of a list a call asks for. */
export function pageOf({ page, limit }: PageQuery, usual: number): Page {
  const asked = { page: wholeNumber(page, 1), limit: wholeNumber(limit, usual, MAX_PAGE) };
  return { ...asked, offset: (asked.page - 1) * asked.limit };
}

/** What an answer says about the whole of a list. */
export const pageCount = (total: number, { page, limit }: Page) => ({
  total,
  page,
  totalPages: Math.max(1, Math.ceil(total / limit)),
});

/** The part of a list that a call asks for, and how long the whole is. */
export function paged<T>(list: readonly T[], query: PageQuery, usual: number) {
  const part = pageOf(query, usual);
  return { rows: list.slice(part.offset, part.offset + part.limit), ...pageCount(list.length, part) };
}
