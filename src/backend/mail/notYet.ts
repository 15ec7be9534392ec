/** Stands where a part of the mail engine is still to come. */
export function notYet(name: string): never {
  throw new Error(`${name} is not there yet`);
}
