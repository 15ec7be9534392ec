import { styled } from '@mui/material/styles';
import { showDirectionMarks } from '../../../shared/text/showDirectionMarks';

/** About 40 lines in a side panel. */
const BLOCK = /.{1,2000}(?:\s|$)|.{1,2000}/gsu;
const LETTERS_IN_LINE = 45;
const LINE_PX = 20;

const Block = styled('p')({ margin: 0, whiteSpace: 'pre-line', contentVisibility: 'auto' });

/**
 * A paragraph of any length. It is laid out block by block, as each comes into view: a megabyte at once would stop the
 * window for a minute.
 */
export const LongText = ({ text }: { readonly text: string }) => (
  <div>
    {text.match(BLOCK)?.map((block, index) => (
      <Block
        key={index}
        style={{ containIntrinsicHeight: `auto ${Math.ceil(block.length / LETTERS_IN_LINE) * LINE_PX}px` }}
      >
        {showDirectionMarks(block)}
      </Block>
    ))}
  </div>
);
