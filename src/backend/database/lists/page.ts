/** Ends the query for one page of a list; `pageOf` returns its values. */
export const LIMIT_CLAUSE = 'LIMIT @limit OFFSET @offset';

/** Selects the whole list if `offset` or `count` is missing. */
export const pageOf = (offset?: number, count?: number): { limit: number; offset: number } =>
  offset === undefined || offset === null || !count ? { limit: -1, offset: 0 } : { limit: count, offset };
