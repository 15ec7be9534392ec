import { createHash } from 'node:crypto';
import type { ServiceConnection } from '../trust/http';
import { getEnvironmentData, setEnvironmentData } from 'node:worker_threads';

const KEY = 'crypto: services';
/** More than anybody's signatures need. */
const PLACES = 256;
/** Of each place: which service it is, when it was silent last, and when it has answered. */
const FIELDS = 3;

function sharedPlaces(): Float64Array {
  const known = getEnvironmentData(KEY) as Float64Array | undefined;
  const places = known ?? new Float64Array(new SharedArrayBuffer(PLACES * FIELDS * 8));
  if (!known) setEnvironmentData(KEY, places);
  return places;
}

/**
 * What all threads of the process know of network services. One that rests for half a minute ends, and the next would wait for the silent
 * ones again; and each would take a service for dead that has just answered another one.
 */
const places = sharedPlaces();

/** By a clock that all threads have in common and nobody sets. */
const clock = (): number => Number(process.hrtime.bigint() / 1_000_000n);

type Way = Pick<ServiceConnection, 'url' | 'proxy'>;

/** By proxy and address. */
export const wayTo = ({ proxy, url }: Way): string => `${proxy?.address ?? ''} ${url}`;

/** The service's own, else the next free one. */
function placeOf(way: Way): { readonly at: number; readonly mark: number } {
  const mark = createHash('sha256').update(wayTo(way)).digest().readUIntBE(0, 6);
  for (let i = 0; i < PLACES; i++) {
    const at = ((mark + i) % PLACES) * FIELDS;
    if (places[at] === mark || places[at] === 0) return { at, mark };
  }
  return { at: (mark % PLACES) * FIELDS, mark };
}

function note(way: Way, silentAt: number, answeredAt: number): void {
  const { at, mark } = placeOf(way);
  places.set([mark, silentAt, answeredAt], at);
}

export const noteSilence = (way: Way): void => note(way, clock(), -Infinity);
export const noteAnswer = (way: Way): void => note(way, -Infinity, clock());

function isRecent(way: Way, field: number, forMs: number): boolean {
  const { at, mark } = placeOf(way);
  return places[at] === mark && clock() - places[at + field]! < forMs;
}

export const wasJustSilent = (way: Way, forMs: number): boolean => isRecent(way, 1, forMs);
export const hasJustAnswered = (way: Way, forMs: number): boolean => isRecent(way, 2, forMs);
