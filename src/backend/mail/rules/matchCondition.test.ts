/*
 * Runs `matchCondition` over a table of conditions, all checked against one sample letter that a
 * row can change in part. Rows give the condition type, the operator, what is wanted and the
 * expected answer, so a new case is one more row. Statuses have a test of their own, because they
 * are chosen by `status` and not by a value or contacts.
 */
import { beforeAll, expect, it, vi } from 'vitest';
import type { RuleCondition } from '../../../types/mailRules';
import { matchCondition, type MatchedLetter } from './matchCondition';

/**
 * The date is 03:30 on 2 May in Moscow, so the letter's day starts at 2026-05-01T21:00Z. A
 * condition with exactly that moment is neither ">" nor "<".
 */
const letter: MatchedLetter = {
  from: 'Карл <Karl@office.ru>',
  to: 'Анна <anna@office.ru>, boris@office.ru',
  subject: 'СЧЁТ № 17',
  plainText: '  Оплатить до пятницы\n',
  date: '2026-05-02T00:30:00.000Z',
  size: 1.5 * 1024 * 1024,
  attachmentNames: ['счёт.pdf', 'акт.pdf'],
  containAttachments: 2,
  isSigned: 0,
  isEncrypted: 1,
};

// Days are cut in the local time zone, so without a fixed zone the date rows would depend on the
// machine.
beforeAll(() => void vi.stubEnv('TZ', 'Europe/Moscow'));

type Case = [
  RuleCondition['type'],
  RuleCondition['matchSeverity'],
  string | readonly string[],
  boolean,
  Partial<MatchedLetter>?,
];

it.each<Case>([
  ['sender', undefined, ['Karl@office.ru'], true],
  ['sender', 'contain', ['karl@OFFICE.ru'], true],
  ['sender', 'contain', ['arl@office.ru'], false],
  ['sender', '==', ['Karl@office.ru', 'anna@office.ru'], true],
  ['sender', '!=', [], false],
  ['reciever', 'not contain', ['boris@office.ru'], false],
  ['reciever', '==', ['boris@office.ru', 'anna@office.ru'], true],
  ['reciever', '==', ['boris@office.ru', 'vera@office.ru'], false],
  ['reciever', '!=', ['boris@office.ru', 'vera@office.ru'], true],
  ['subject', 'contain', 'счёт', true],
  ['subject', 'contain', 'счет', true],
  ['subject', 'not contain', 'счёт', false],
  ['subject', '==', 'счёт № 17', false],
  ['subject', '>', 'а', false],
  ['subject', '!=', 'x', true, { subject: null }],
  ['content', 'contain', 'ПРИЁМ', true, { plainText: 'Прием' }],
  ['content', '==', 'Оплатить до пятницы', true],
  ['attachment', 'contain', 'акт', true],
  ['attachment', '==', 'счет.pdf', true],
  ['attachment', 'contain', 'АКТ', false],
  ['attachment', '!=', 'акт.pdf', false],
  ['attachment', 'not contain', 'x', false, { attachmentNames: [] }],
  // Midnight in Moscow on 1, 2 and 3 May.
  ['date', '>', '2026-04-30T21:00:00.000Z', true],
  ['date', '>', '2026-05-01T21:00:00.000Z', false],
  ['date', '<', '2026-05-02T21:00:00.000Z', true],
  ['date', '<', '2026-05-02T21:00:00.000Z', false, { date: '2026-05-02T21:30:00.000Z' }],
  ['date', '!=', '', false],
  ['date', '!=', '2026-05-01T21:00:00.000Z', false, { date: null }],
  ['size', '>', '1', true],
  ['size', '<', '1.6', true],
  ['size', '<', '1', false, { size: 0 }],
  ['allIncoming', 'contain', '', false],
])('%s %s %j: %s', (type, matchSeverity, wanted, expected, changes) => {
  // A string becomes the value and a list becomes the contacts. The other one stays empty.
  const [value, contacts] =
    typeof wanted === 'string' ? [wanted, []] : ['', wanted.map((email) => ({ email }))];
  expect(matchCondition({ type, matchSeverity, value, contacts }, { ...letter, ...changes })).toBe(expected);
});

it('asks what a letter is', () => {
  // `isSigned` is 0, so "signed" drops out, while two attachments count as "containsAttachment".
  const statuses = (['signed', 'encrypted', 'containsAttachment'] as const).filter((status) =>
    matchCondition({ type: 'status', value: '', contacts: [], status }, letter),
  );
  expect(statuses).toEqual(['encrypted', 'containsAttachment']);
});
