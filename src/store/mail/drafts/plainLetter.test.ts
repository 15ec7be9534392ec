// @vitest-environment jsdom
import { expect, it } from 'vitest';
import { plainLetter } from './plainLetter';
import { signatureHtml, withSignature } from './signature';

it('gives those who see no HTML the signature and the quoted letter, too', () => {
  const letter = {
    preview: 'Смотрите ниже',
    content: '<p>Смотрите ниже</p>',
    signature: '<p>С уважением,<br>Анна</p>',
    isSignatureAbove: false,
    quoted:
      '<body><style>p { margin: 0 }</style><div>\r\n<br />\r\nТема: Счёт &lt;1&gt;<br />\r\n</div><p>а\r\n б</p><div>в</div> <div>г</div><div><br></div><p style="margin: 0">&nbsp; д</p><p style="margin: 0">е</p><table><tr><td>1</td><td>2</td></tr></table></body>',
  };
  // The `<br />` before the first `</div>` ends no line of its own, while `<div><br></div>` leaves
  // a blank line after «г». Paragraphs with a zero top margin end a line without a gap, so «д» and
  // «е» stay together.
  const quoted = 'Тема: Счёт <1>\n\nа б\n\nв\nг\n\n  д\nе\n\n1\t2';
  expect(plainLetter(letter)).toBe(`Смотрите ниже\n\nС уважением,\nАнна\n\n${quoted}`);
  // With a blank `preview` the text comes from `content`, which converts to nothing here. The
  // empty part has to be dropped before joining, or the letter would start with blank lines.
  const forwarded = { ...letter, preview: '', content: '<p><br></p>', isSignatureAbove: true };
  expect(plainLetter(forwarded)).toBe(`С уважением,\nАнна\n\n${quoted}`);
});

it.each([
  ['<html><body>а</body></html>', '<html><body>а<br>Анна</body></html>'],
  ['а<blockquote><body>б</body></blockquote>', 'а<blockquote><body>б</body></blockquote><br>Анна'],
])('signs the letter, not one that it quotes: %s', (content, signed) => {
  // The second letter has its only `</body>` inside the quotation, so the signature must go to the
  // very end.
  expect(withSignature(content, 'Анна', false)).toBe(signed);
});

it.each([
  ['<p>Отправлено из <a href="https://old.example/" target="_self">Кворвекс ГОСТ 3</a>\u00a0</p>\n', false],
  ['<p>С уважением, Анна</p>', true],
])(
  'names the program once below a signed letter, as earlier versions have stored it, too: %s',
  (html, isKept) => {
    // Only a stored signature that is nothing but the program's own line loses its text; the
    // current line is expected in both cases.
    const signature = signatureHtml({ html }, { subjectFriendlyName: 'Анна' });
    expect(signature.startsWith(html)).toBe(isKept);
    expect(signature).toContain('Отправлено и подписано в');
  },
);
