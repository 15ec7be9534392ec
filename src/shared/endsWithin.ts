/** Waits for work, but no longer than so many milliseconds; tells whether it has ended by then. */
export async function endsWithin(ms: number, work: Promise<unknown>): Promise<boolean> {
  let timer: ReturnType<typeof setTimeout>;
  const patience = new Promise<boolean>((resolve) => (timer = setTimeout(resolve, ms, false)));
  return Promise.race([work.then(() => true), patience]).finally(() => clearTimeout(timer));
}
