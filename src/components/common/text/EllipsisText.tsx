import { styled } from '@mui/material/styles';

/** Text on one line that ends in "…" if space is short. `EllipsisTip` then shows the whole text. */
export const EllipsisText = styled('span')({
  display: 'block',
  minWidth: 0,
  // Unlike `hidden`, `clip` does not let the text scroll away from its beginning.
  overflow: 'clip',
  textOverflow: 'ellipsis',
  whiteSpace: 'nowrap',
});
