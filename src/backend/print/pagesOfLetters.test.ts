/*
 * Checks the pages as HTML strings, without rendering them. The first test covers the header of a
 * single letter and its escaping, the second what a conversation repeats and what it shows once.
 */
import { expect, it } from 'vitest';
import type { PrintedMail } from '../../types/fileRequests';
import { pagesOfLetters } from './pagesOfLetters';

/**
 * Months count from 0, so 4 is May.
 */
const aLetter = (more: Partial<PrintedMail> = {}): PrintedMail => ({
  subject: 'Счёт',
  htmlContent: '<!DOCTYPE html><html><body class="a">Текст</body></html>',
  date: new Date(2026, 4, 3, 9, 5),
  from: 'Иван Петров <ivan@example.org>',
  to: ['Анна <anna@example.org>', 'b@example.org'],
  ...more,
});
/**
 * Each run of tags becomes one bar, so `</div><div><b>` reads as a single `|`.
 */
const textOf = (html: string) => html.replace(/<[^>]*>/g, '|').replace(/\|+/g, '|');

it('names subject, date, sender and recipients above a letter, which cannot reach them', () => {
  const letter = aLetter();
  const [head, page] = pagesOfLetters([letter]);
  expect(textOf(head!)).toBe(
    '|Тема: Счёт|3 мая 2026 г., 9:05|От кого:| Иван Петров ivan@example.org|' +
      'Кому:| Анна anna@example.org, b@example.org|',
  );
  expect(page).toBe(letter.htmlContent);
  const [hostile] = pagesOfLetters([aLetter({ subject: '<img src=x>', from: '"a" & b' })]);
  expect(hostile).toContain('Тема: &#60;img src=x&#62;');
  expect(hostile).toContain('&#34;a&#34; &#38; b');
});

it('prints a conversation under one subject', () => {
  const page = pagesOfLetters([aLetter({ subject: '' }), aLetter(), aLetter()]).join('');
  const count = (text: string) => page.split(text).length - 1;
  // Three letters have two separators between them, and only the first header carries a subject,
  // here the substitute for an empty one.
  expect(['Тема: Без темы', 'Тема: ', 'От кого:', '#63666B'].map(count)).toEqual([1, 1, 3, 2]);
});
