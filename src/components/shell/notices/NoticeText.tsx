import { showDirectionMarks } from '../../../shared/text/showDirectionMarks';

/** The text of a notice, one line below the other. What stands in it is text, whatever it looks like. */
export const NoticeText = ({ title = '' }: { readonly title?: string }) => (
  <span style={{ whiteSpace: 'pre-line', overflowWrap: 'anywhere' }}>
    {showDirectionMarks(title.replaceAll('\r\n', '\n'))}
  </span>
);
