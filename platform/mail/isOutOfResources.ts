const SHORTAGE = /\b(ENOSPC|EDQUOT|EMFILE|ENFILE|ENOMEM)\b/;

/** The machine lacks room or files that may be open. That says nothing about a letter, which is to be read again later. */
export const isOutOfResources = (error: unknown): boolean => SHORTAGE.test(String(error));
