/**
 * The column behind a sort key of the interface. With "asc" or "desc" it names the index of a sorted list:
 * "preview_by_subject_desc".
 */
export function orderFieldKeyToName(key?: string): 'subject' | 'from' | 'to' | 'date' {
  if (key === 'subjectDataKey') return 'subject';
  if (key === 'recipientDataKey') return 'to';
  return key === 'contactNameDataKey' ? 'from' : 'date';
}

export interface LetterSortOrder {
  readonly column: ReturnType<typeof orderFieldKeyToName>;
  readonly direction: 'ASC' | 'DESC';
}

/** The order that the interface asks for; another direction than the two is refused. */
export function letterOrder(request: {
  readonly orderField?: string;
  readonly orderAscending?: string;
}): LetterSortOrder {
  const direction = (request.orderAscending ?? 'DESC').toUpperCase();
  if (direction !== 'ASC' && direction !== 'DESC')
    throw new Error(`No such sort direction: ${request.orderAscending}`);
  return { column: orderFieldKeyToName(request.orderField), direction };
}

/** What stands behind ORDER BY: of one sender or subject the newest letters come first. */
export const inOrder = ({ column, direction }: LetterSortOrder, letter = ''): string =>
  column === 'date'
    ? `${letter}date ${direction}, ${letter}id`
    : `${letter}"${column}" ${direction}, ${letter}date DESC, ${letter}id`;
