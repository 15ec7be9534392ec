/*
 * Checks how pages split into trimmed, non-empty paragraphs, and that tags, comments and entities
 * left open stay cheap to read when they repeat a million times.
 */
import { expect, it } from 'vitest';
import { textOfHtml } from './textOfHtml';

const read = (html: string) =>
  textOfHtml(html)
    .map((paragraph) => paragraph.trim())
    .filter(Boolean);

it.each([
  ['<p>При<b>вет</b>,<br>Анна</p>', ['Привет,', 'Анна']],
  ['<style>p > a {}</STYLE ><!-- <p>нет</p> -->да<script>"<p>"</script>', ['да']],
  ['5 &lt; 7 &amp;&#32;3 < 4 &laquo;&#x414;а&raquo; &unknown;', ['5 < 7 & 3 < 4 «Да» &unknown;']],
  ['начало <p', ['начало']],
  ['<p>&zwnj;&nbsp;&#847;&zwnj;&nbsp;&shy;</p>5&thinsp;&euro;&hellip;', ['5\u2009€…']],
])('%s', (html, paragraphs) => expect(read(html)).toEqual(paragraphs));

it.each(['<style', '<!--', '<', '</style', '&#1'])('reads a long row of "%s" at once', (part) => {
  // Nothing is compared here: only the time matters, which must grow no faster than the length.
  textOfHtml(part.repeat(1_000_000));
});
