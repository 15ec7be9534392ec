/*
 * Runs failing work through `reporting` and `resultOf`, and compares the resulting record with
 * what reached the journal.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import { SECTION } from '../constants/sections';
import { failure } from './failure';
import { logger } from './journal';
import { reporting, resultOf } from './report';

const journal = vi.spyOn(logger, 'error');
// Vitest runs a function returned from `beforeEach` as cleanup; `void` keeps the mock from being
// one.
beforeEach(() => void journal.mockClear());

const signing = { functionName: 'signFile', title: 'Не удалось подписать', service: SECTION.documents };

it('journals a failure once, by the innermost task, however many it passes', async () => {
  const stamping = { functionName: 'stamp', title: 'Не удалось поставить штамп', operation: 'Подпись' };
  const fail = () => Promise.reject(new Error('нет места'));
  // The inner call throws a record already marked as reported, so the outer one passes it on
  // untouched.
  const { errorMsgs } = await resultOf(signing, () => reporting(stamping, fail));
  const { title, operation } = stamping;
  expect(errorMsgs).toMatchObject([{ title, operation, text: 'stamp: нет места' }]);
  expect(journal.mock.calls).toEqual([errorMsgs]);
});

it('adds to a record only what it does not say itself', async () => {
  const record = failure({ title: 'Файл занят', operation: 'Копирование' });
  // Both have a title and the record's own stays; only `service` is taken from the task.
  await expect(reporting(signing, () => Promise.reject(record))).rejects.toEqual({
    ...record,
    service: SECTION.documents,
  });
});
