/** Files of earlier versions may hold tags. The database refuses to remove a letter that has one, and the start would fail with it. */
export const IS_UNTAGGED = 'id NOT IN (SELECT messageId FROM TagReference WHERE messageId IS NOT NULL)';
