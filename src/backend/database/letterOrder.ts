/** Converts a sort key of the window to the column to sort by. Other keys sort by date. */
export function orderFieldKeyToName(key?: string): 'subject' | 'from' | 'to' | 'date' {
  if (key === 'subjectDataKey') return 'subject';
  if (key === 'recipientDataKey') return 'to';
  return key === 'contactNameDataKey' ? 'from' : 'date';
}

export interface LetterSortOrder {
  readonly column: ReturnType<typeof orderFieldKeyToName>;
  readonly direction: 'ASC' | 'DESC';
}

/** Returns the order that the window has asked for. Throws if `orderAscending` is neither "ASC" nor "DESC". */
export function letterOrder(request: {
  readonly orderField?: string;
  readonly orderAscending?: string;
}): LetterSortOrder {
  const direction = (request.orderAscending ?? 'DESC').toUpperCase();
  if (direction !== 'ASC' && direction !== 'DESC')
    throw new Error(`No such sort direction: ${request.orderAscending}`);
  return { column: orderFieldKeyToName(request.orderField), direction };
}

/**
 * Returns the terms for ORDER BY. Letters with the same sender or subject are sorted by date, newest first. The id comes last, so
 * that pages neither repeat nor skip letters with the same date.
 */
export const orderByTerms = ({ column, direction }: LetterSortOrder, letter = ''): string =>
  column === 'date'
    ? `${letter}date ${direction}, ${letter}id`
    : `${letter}"${column}" ${direction}, ${letter}date DESC, ${letter}id`;
