// @vitest-environment jsdom
import { expect, it } from 'vitest';
import type { MailMessage } from '../../../types/mailMessage';
import { quoteLetters } from './quoteLetters';

it('quotes a letter with the style sheets that hold for its reader, not with those for one mail program', async () => {
  const own = '<style><!-- p { color: red } --></style>';
  // The comment pattern stops at the first `-->`, which here comes before `<style>`, so this sheet
  // is still found. In `forOne` the comment encloses the sheet and takes it along.
  const forOthers = '<!--[if !mso]><!--><style>b { color: red }</style><!--<![endif]-->';
  const forOne = '<!--[if mso]><style>p { display: none }</style><![endif]-->';
  const content = `<html><head>${own}${forOne}${forOthers}</head><body><p>Счёт</p></body></html>`;
  const { resendContent } = await quoteLetters([{ id: 1, content } as MailMessage], false);
  // The greedy pattern runs to the last `</style>`, so a sheet wrongly copied between the two
  // would show up.
  expect(resendContent.match(/<style.*<\/style>/)?.[0]).toBe(`${own}<style>b { color: red }</style>`);
  expect(resendContent).toContain('<p>Счёт</p>');
});
