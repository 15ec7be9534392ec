/** A list that cannot be read is empty; the failure goes to the error output. */
export function listOrNothing<T>(read: () => T[]): T[] {
  try {
    return read();
  } catch (error) {
    console.error(error);
    return [];
  }
}
