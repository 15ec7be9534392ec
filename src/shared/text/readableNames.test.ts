/*
 * Checks that `readableNames` decodes Russian labels under .рф, keeps other names encoded and
 * copes with texts of millions of characters.
 */
import { expect, it } from 'vitest';
import { readableNames } from './readableNames';

/**
 * `URL` turns the host into Punycode, which is the form that `readableNames` has to decode.
 */
const travelling = (host: string) => new URL(`https://${host}:8443`).origin;

it.each([
  'почта.рф',
  'портал.госуслуги-дом24.рф',
  'ёж.рф',
  'съешьещёэтихмягкихфранцузскихбулокдавыпейчаю.рф',
  'www.почта.рф',
])('shows %s in letters', (host) => {
  expect(readableNames(`Нет связи с ${travelling(host)}.`)).toBe(`Нет связи с https://${host}:8443.`);
});

it('leaves every other name as it travels, and what only looks Russian', () => {
  const others = ['почта.com', 'аррӏе.рф', 'a.example', 'почта.рф.example'].map(travelling);
  const broken = ['https://xn--a!.xn--zzzzzzzz99999.xn--p1ai'];
  for (const origin of [...others, ...broken, 'Локальный вызов', '']) {
    // The ending .рф is decoded even if the label before it stays encoded.
    expect(readableNames(origin)).toBe(origin.replace(/\.xn--p1ai(?!\.)/, '.рф'));
  }
});

it('reads at once what a service says in one endless word', () => {
  for (const word of ['a', 'xn--', 'a.']) {
    const text = word.repeat(1_000_000);
    expect(readableNames(`${text} .xn--80a1acny.xn--p1ai`)).toBe(`${text} .почта.рф`);
  }
});
