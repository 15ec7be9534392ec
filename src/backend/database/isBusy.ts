/** Whether a statement failed because another process held the write lock for too long. A retry may succeed. */
export const isBusy = (error: unknown): boolean =>
  String((error as { readonly code?: unknown } | undefined)?.code).startsWith('SQLITE_BUSY');
