/** Another process is writing, and has kept the database to itself for too long: later the same command may work. */
export const isBusy = (error: unknown): boolean =>
  String((error as { readonly code?: unknown } | undefined)?.code).startsWith('SQLITE_BUSY');
