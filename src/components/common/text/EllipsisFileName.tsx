import { styled } from '@mui/material/styles';
import { EllipsisText } from './EllipsisText';
import { FileName } from './FileName';

/**
 * What tells the kind of a file, also those of the files inside it: ".pdf.sig.enc". The numbers of a date are none. A number before
 * that is kept with it, as in "№ 17.pdf": it is often all that tells two documents apart. Longer ones would leave narrow lists no
 * room for the name. Other names keep three letters, so that "бе….xlsx" reads "бе…тов.xlsx".
 */
const ENDING =
  /(?:(?<=\s)(?=.{1,16}$)(?:№ ?)?\(?\d[\d.-]{0,9}\)?|(?:[^\s.\p{M}]\p{M}*){3})?(?:\.(?!\d+\.)[^.\s]{1,10}){1,4}$/u;

const Line = styled('span')({
  display: 'flex',
  minWidth: 0,
  // The blank between the two parts counts.
  '&, & > span': { whiteSpace: 'pre' },
  // The ending gives way last of all.
  '& > span': { flexShrink: 10_000 },
  '& > bdi': { minWidth: 0, overflow: 'hidden' },
});

/**
 * The name of a file on one line. Where there is no room, its beginning is cut: the ending tells what would be opened. The whole
 * name then shows under the pointer.
 */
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
