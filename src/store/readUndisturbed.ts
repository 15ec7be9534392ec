/**
 * Reads what is to take the place of what the window shows. When that has changed meanwhile, the answer may be from before the change and
 * would undo it: then it is read once more. `shown` gives the parts of the state that are replaced.
 */
export async function readUndisturbed<T>(
  shown: () => readonly unknown[],
  read: () => Promise<T>,
): Promise<T> {
  for (;;) {
    const before = shown();
    const found = await read();
    if (shown().every((part, place) => part === before[place])) return found;
  }
}
