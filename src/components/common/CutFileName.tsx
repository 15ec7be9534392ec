import { styled } from '@mui/material/styles';
import { CutText } from './CutText';
import { FileName } from './FileName';

/** What tells the kind of a file, also those of the files inside it: ".pdf.sig.enc". The numbers of a date are none. */
const ENDING = /(?:\.(?!\d+\.)[^.\s]{1,10}){1,4}$/;

const Line = styled('span')({
  display: 'flex',
  minWidth: 0,
  whiteSpace: 'nowrap',
  // The ending gives way last of all.
  '& > span': { flexShrink: 10_000 },
  '& > bdi': { minWidth: 0, overflow: 'hidden' },
});

/**
 * The name of a file on one line. Where there is no room, its beginning is cut: the ending tells what would be opened. The whole
 * name then shows under the pointer.
 */
export function CutFileName({ name }: { readonly name: string }) {
  const ending = ENDING.exec(name)?.[0] ?? '';
  return (
    <Line data-cut-first>
      <CutText>
        <FileName name={name.slice(0, name.length - ending.length)} />
      </CutText>
      <FileName name={ending} />
    </Line>
  );
}
