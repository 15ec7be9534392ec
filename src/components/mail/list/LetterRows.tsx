import { styled } from '@mui/material/styles';

/** How far the last line of a tall row reaches below its date. */
export const DATE_WIDTH = 130;

/** One style sheet for all rows of letters, around their table. */
export const LetterRows = styled('div')(({ theme: { palette, typography } }) => ({
  display: 'contents',
  '& .line': {
    display: 'block',
    overflow: 'hidden',
    textOverflow: 'ellipsis',
    whiteSpace: 'nowrap',
  },
  '& .people, & .beginning': { color: palette.text.secondary },
  '& .unread :is(.people, .subject)': { ...typography.subtitle2, color: palette.text.primary },
  '& time': { fontVariantNumeric: 'tabular-nums', letterSpacing: 0, color: palette.text.secondary },
  '& time.unread': { color: palette.text.primary },

  '& .heard': { position: 'absolute', width: 1, height: 1, overflow: 'hidden', clipPath: 'inset(50%)' },

  // Three lines: the box and the picture stand beside the first.
  '& .row:has(.tall) .tick': { alignSelf: 'start', marginTop: 20 },
  '& .cell:has(.tall)': { overflow: 'visible' },
  '& .tall': {
    display: 'flex',
    gap: 12,
    '& > :not(.heard, .lines)': { marginTop: -4 },
    '& .lines': { flex: 1, minWidth: 0 },
    // Up to the signs below the date.
    '& .subject': { marginRight: 'calc(-122px + var(--signs) * 26px)' },
    '& .beginning': { minHeight: 20, marginRight: -DATE_WIDTH },
  },
  '& .aboveBeginning': { display: 'block', paddingBottom: 20 },
}));
