const RESOURCE_ERRORS = /\b(ENOSPC|EDQUOT|EMFILE|ENFILE|ENOMEM)\b/;

/** Whether disk space, memory or file handles ran out. The letter itself may be fine, so it has to be read again later. */
export const isOutOfResources = (error: unknown): boolean => RESOURCE_ERRORS.test(String(error));
