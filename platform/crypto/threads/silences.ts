import { createHash } from 'node:crypto';
import type { ServiceConnection } from '../trust/http';
import { getEnvironmentData, setEnvironmentData } from 'node:worker_threads';

const KEY = 'crypto: silences';
/** More than anybody's signatures need; of two services that fall on one place the later one counts. */
const PLACES = 256;

/** Two numbers for each place: which service it was, and when. */
function sharedPlaces(): Float64Array {
  const known = getEnvironmentData(KEY) as Float64Array | undefined;
  const places = known ?? new Float64Array(new SharedArrayBuffer(PLACES * 2 * 8));
  if (!known) setEnvironmentData(KEY, places);
  return places;
}

/**
 * Which services were silent just now, for all threads of the process: one that rests for half a minute ends, and the next would wait for
 * them again.
 */
const places = sharedPlaces();

/** By a clock that all threads have in common and nobody sets. */
const clock = (): number => Number(process.hrtime.bigint() / 1_000_000n);

type Way = Pick<ServiceConnection, 'url' | 'proxy'>;

/** By proxy and address. */
export const wayTo = ({ proxy, url }: Way): string => `${proxy?.address ?? ''} ${url}`;

function placeOf(way: Way): { readonly at: number; readonly mark: number } {
  const mark = createHash('sha256').update(wayTo(way)).digest().readUIntBE(0, 6);
  return { at: (mark % PLACES) * 2, mark };
}

export function noteSilence(way: Way): void {
  const { at, mark } = placeOf(way);
  places[at] = mark;
  places[at + 1] = clock();
}

export function noteAnswer(way: Way): void {
  const { at, mark } = placeOf(way);
  if (places[at] === mark) places[at] = 0;
}

export function wasJustSilent(way: Way, forMs: number): boolean {
  const { at, mark } = placeOf(way);
  return places[at] === mark && clock() - places[at + 1]! < forMs;
}
