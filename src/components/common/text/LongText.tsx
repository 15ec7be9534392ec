import { styled } from '@mui/material/styles';
import { showDirectionMarks } from '../../../shared/text/showDirectionMarks';

/** Up to 2000 characters, which are about 40 lines in a side panel. */
const BLOCK = /.{1,2000}(?:\s|$)|.{1,2000}/gsu;
const LETTERS_IN_LINE = 45;
const LINE_PX = 20;

const Block = styled('p')({ margin: 0, whiteSpace: 'pre-line', contentVisibility: 'auto' });

/**
 * A paragraph of any length. It is divided into blocks that the browser lays out only when they come into view, because a
 * megabyte of text at once would freeze the window for a minute.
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
