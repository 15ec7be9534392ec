import { CutText } from './CutText';
import { FileName } from './FileName';

/** What tells the kind of a file, also that of the file inside: ".pdf.sig". */
const ENDING = /(?:\.[^.\s]{1,10}){1,2}$/;

/** The name of a file on one line. Where there is no room, its beginning is cut: the ending tells what would be opened. */
export function CutFileName({ name }: { readonly name: string }) {
  const ending = ENDING.exec(name)?.[0] ?? '';
  return (
    <span style={{ display: 'flex', minWidth: 0, whiteSpace: 'nowrap' }}>
      <CutText>
        <FileName name={name.slice(0, name.length - ending.length)} />
      </CutText>
      <FileName name={ending} />
    </span>
  );
}
