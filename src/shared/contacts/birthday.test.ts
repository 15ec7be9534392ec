/*
 * Checks that a birthday stays the same calendar day whichever time zone writes and reads it. Each
 * test may switch `TZ`, and the hook restores it afterwards.
 */
import { afterEach, expect, it, vi } from 'vitest';
import { birthdayOf, isoDay, storedBirthday } from './birthday';

afterEach(() => vi.unstubAllEnvs());

const ZONES = [
  'Pacific/Kiritimati',
  'Asia/Kamchatka',
  'Europe/Moscow',
  'UTC',
  'America/New_York',
  'Pacific/Honolulu',
];

it.each(ZONES)('keeps the day that was stored in %s in all time zones', (zone) => {
  vi.stubEnv('TZ', zone);
  // In the time zone of Greenwich, this is the time stamp 0.
  expect(isoDay(new Date(1970, 0, 1).getTime())).toBe('1970-01-01');
  const stored = storedBirthday(new Date(1990, 4, 1));
  expect(stored).toMatch(/^Tue May 01 1990 00:00:00 GMT[+-]\d{4} \(.+\)$/);
  // The expected date is built after each switch, because it must be midnight in the reading zone.
  for (const other of ZONES) {
    vi.stubEnv('TZ', other);
    expect([isoDay(stored), birthdayOf(stored)]).toEqual(['1990-05-01', new Date(1990, 4, 1)]);
  }
});

// From 10:00 UTC the next day is meant: 20:00 on 30 April gives 1 May, while 04:00 keeps its day.
it.each([
  ['1990-05-01', '1990-05-01'],
  // Midnight in Moscow, Greenwich and New York.
  ['1990-04-30T20:00:00.000Z', '1990-05-01'],
  ['1990-05-01T00:00:00.000Z', '1990-05-01'],
  ['1990-05-01T04:00:00.000Z', '1990-05-01'],
  ['1990-12-31T21:00:00.000Z', '1991-01-01'],
  ['soon', undefined],
  ['', undefined],
  [null, undefined],
])('reads %s', (text, day) => expect(isoDay(text)).toBe(day));
