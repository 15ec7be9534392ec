/** Ends the query for a list of which a part is asked for; `pageOf` gives its values. */
export const LIMIT_CLAUSE = 'LIMIT @limit OFFSET @offset';

/** Without a place to begin at, or without a count, the whole list. */
export const pageOf = (offset?: number, count?: number): { limit: number; offset: number } =>
  offset === undefined || offset === null || !count ? { limit: -1, offset: 0 } : { limit: count, offset };
