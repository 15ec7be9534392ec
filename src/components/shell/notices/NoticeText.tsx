import { showDirectionMarks } from '../../../shared/text/showDirectionMarks';

/** Shows the text of a notice with its line breaks. HTML in the text is not interpreted. */
export const NoticeText = ({ title = '' }: { readonly title?: string }) => (
  <span style={{ whiteSpace: 'pre-line', overflowWrap: 'anywhere' }}>
    {showDirectionMarks(title.replaceAll('\r\n', '\n'))}
  </span>
);
