/*
 * Checks the size and scale that `layOutStamp` chooses for a stamp. The first test covers sizes
 * estimated from letter counts, the second the three ways to relate a stamp to its area. The last
 * two cover stamps shaped like their area, where `placeStamp` confirms that the area is filled.
 */
import { expect, it } from 'vitest';
import type { StampAreaSettings } from '../../../types/pdfStamp';
import { placeStamp } from '../../../shared/files/placeStamp';
import { layOutStamp } from './layOutStamp';

type Lines = Parameters<typeof layOutStamp>[1];

const BARE = { hasLogo: false, hasBorder: false };
const AS_DRAWN: StampAreaSettings = { mockupSettings: { position: 'fitMockup' } };
/**
 * Uses "fitMockup" unless told otherwise, so that the estimated size comes back without regard to
 * an area.
 */
const sizeOf = (lines: Lines, parts = BARE, settings: StampAreaSettings = {}) => {
  const { width, height } = layOutStamp({ ...AS_DRAWN, ...settings }, lines, parts).stampSize;
  return [width, height].map((value) => Number(value.toFixed(3)));
};

it('gives a stamp the size that its lines, logo and border need', () => {
  // 24 letters of 7.2 points plus 6 make 178.8; the least height of 72 plus 7.5 makes 79.5.
  expect(sizeOf([])).toEqual([178.8, 79.5]);
  expect(sizeOf([], { hasLogo: true, hasBorder: true })).toEqual([230.8, 83.5]);
  const three: Lines = [
    ['Владелец', 'Иванов Иван'],
    ['Должность', 'Директор'],
    ['Город', 'Тула'],
  ];
  // Three lines need 36 + 3 × 22.8 = 104.4 points, more than the least height; 7.5 are added.
  expect(sizeOf(three)).toEqual([178.8, 111.9]);
  expect(sizeOf(three, BARE, { requisitesSettings: { position: 'leftAndRight' } })).toEqual([357.6, 111.9]);
  // The longest word, together with its title, determines the width.
  expect(sizeOf([['Сертификат', '0'.repeat(34)]])[0]).toBeCloseTo(46 * 7.2 + 6);
  // A line has room for 24 letters; these 28 are narrow enough.
  expect(sizeOf([['Город', 'а.б. в.г. д.е. ж.з. и.'], ...three])).toEqual([178.8, 134.7]);
});

it.each([
  ['an area without a size', {}, 'fitArea', 0.004, 230.8],
  ['stamps as large as their area', { width: 100, height: 50 }, 'actualSize', 1, 100],
  ['areas as large as their stamp', { width: 100, height: 50 }, 'fitMockup', 1, 230.8],
] as const)('fits %s', (_, dimensionsDocument, position, scale, width) => {
  // Without a size, the area counts as one point wide: 1 / 230.8 rounds to 0.004.
  const settings = { pdfMarkedArea: { dimensionsDocument }, mockupSettings: { position } };
  const { stampSize, scaleImage } = layOutStamp(settings, [], { hasLogo: true, hasBorder: true });
  expect([scaleImage, stampSize.width]).toEqual([scale, expect.closeTo(width, 5)]);
});

it.each([
  ['wide', { width: 239, height: 78 }],
  ['flat', { width: 500, height: 40 }],
  ['high', { width: 100, height: 200 }],
])('fills a %s area to all its edges', (_, dimensionsDocument) => {
  const lines: Lines = [['Владелец', 'Общество с ограниченной ответственностью «Северо-Запад»']];
  const parts = { hasLogo: false, hasBorder: true };
  const { stampSize, scaleImage } = layOutStamp({ pdfMarkedArea: { dimensionsDocument } }, lines, parts);
  // Two pixels a point, cut to whole pixels, so the proportions are slightly off.
  const picture = { width: Math.floor(stampSize.width * 2), height: Math.floor(stampSize.height * 2) };
  expect(placeStamp({ dimensionsDocument, stampSize, scaleImage }, picture).size).toEqual(dimensionsDocument);
});

it('leaves an area empty at its ends rather than draw a picture without end', () => {
  const thread = { width: 5000, height: 3 };
  const { stampSize } = layOutStamp({ pdfMarkedArea: { dimensionsDocument: thread } }, [], BARE);
  // The head alone would need a width of 36 / 0.0006 = 60000 points. Widening stops at the first
  // step past 1600, below 1616.
  expect(stampSize.width).toBeLessThan(2000);
});
