import { styled } from '@mui/material/styles';
import { EllipsisText } from './EllipsisText';
import { FileName } from './FileName';

/**
 * The end of a file name, which is cut last: up to four extensions, as in ".pdf.sig.enc", and a short number before them, as in
 * "№ 17.pdf", because often only the number tells two files apart. Parts of a date are no extensions. Without a number, three
 * characters before the extensions are kept instead ("бе…тов.xlsx").
 */
const ENDING =
  /(?:(?<=\s)(?=.{1,16}$)(?:№ ?)?\(?\d[\d.-]{0,9}\)?|(?:[^\s.\p{M}]\p{M}*){3})?(?:\.(?!\d+\.)[^.\s]{1,10}){1,4}$/u;

const Line = styled('span')({
  display: 'flex',
  minWidth: 0,
  // Keeps a space between the two parts, which would otherwise collapse.
  '&, & > span': { whiteSpace: 'pre' },
  // The ending shrinks only when the first part has no width left.
  '& > span': { flexShrink: 10_000 },
  '& > bdi': { minWidth: 0, overflow: 'hidden' },
});

/** A file name on one line. If space is short, it is cut before the extension, so that the file type stays visible. */
export function EllipsisFileName({ name }: { readonly name: string }) {
  const line = name.replace(/\s/g, ' ');
  const ending = ENDING.exec(line)?.[0] ?? '';
  return (
    <Line data-cut-first>
      <EllipsisText>
        <FileName name={line.slice(0, line.length - ending.length)} />
      </EllipsisText>
      <FileName name={ending} />
    </Line>
  );
}
