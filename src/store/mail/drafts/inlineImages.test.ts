import { expect, it, vi } from 'vitest';
import { withCarriedPictures } from '../../../shared/cidAddress';
import { attachmentsFor } from './inlineImages';

const stored = vi.hoisted(() => ({ pictures: [] as object[] }));
vi.mock('../../requests/requestMain', () => ({ requestMain: async () => ({ data: stored.pictures }) }));

it('sends each picture once, and those of two quoted letters under names of their own', async () => {
  const aPicture = (contentId: string, content: string) => ({ name: 'a.png', content, contentId });
  stored.pictures = [aPicture('own', 'OWN'), aPicture('own', 'OWN')];
  const files = [
    { name: 'счёт.pdf', path: '/счёт.pdf' },
    aPicture('own', 'OWN'),
    aPicture('logo?letter=1', 'FIRST'),
    aPicture('logo?letter=2', 'SECOND'),
    aPicture('deleted', 'NOT SHOWN'),
  ];
  const quoted = '<img src="cid:logo?letter=1"><img src="cid:logo?letter=2">';
  const sent = await attachmentsFor(files, { content: '<img src="cid:own">', quoted });
  expect(sent).toEqual([
    { name: 'счёт.pdf', path: '/счёт.pdf', content: undefined },
    aPicture('own', 'OWN'),
    aPicture('1.logo', 'FIRST'),
    aPicture('2.logo', 'SECOND'),
  ]);
  expect(withCarriedPictures(quoted)).toBe('<img src="cid:1.logo"><img src="cid:2.logo">');
});
