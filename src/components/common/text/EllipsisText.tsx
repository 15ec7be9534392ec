import { styled } from '@mui/material/styles';

/** Keeps to one line and ends in "…" where there is no room; the whole text then shows under the pointer. */
export const EllipsisText = styled('span')({
  display: 'block',
  minWidth: 0,
  // Unlike hidden text, clipped text can't be scrolled away from its beginning.
  overflow: 'clip',
  textOverflow: 'ellipsis',
  whiteSpace: 'nowrap',
});
