import { styled } from '@mui/material/styles';

/** Indentation of each nesting level. */
const LEVEL_PX = 28;

/** One style sheet for the whole table, because separate styles for each row would slow down scrolling. */
export const TableFrame = styled('div')(({ theme: { look, palette, typography } }) => ({
  flex: 1,
  minWidth: 0,
  minHeight: 0,
  overflow: 'auto',
  overflowAnchor: 'none',
  backgroundColor: palette.background.paper,
  ...typography.body2,
  '&:focus-visible': { outline: 'none' },
  '& .length': { minHeight: '100%' },
  '& .view': {
    position: 'sticky',
    top: 0,
    height: 'var(--view)',
    display: 'flex',
    flexDirection: 'column',
  },
  '& .head, & .row': { display: 'grid', gridTemplateColumns: 'var(--columns)' },

  '& .head': {
    ...typography.caption,
    flexShrink: 0,
    height: look.size.tableHeader,
    borderBottom: `1px solid ${look.line.soft}`,
    color: palette.text.secondary,
    '& > div': { position: 'relative', display: 'flex', alignItems: 'center', minWidth: 0 },
    // The number of ticked rows does not fit between the check box and the first heading.
    '& > .tick > output': { display: 'none' },
    '& .title': {
      paddingRight: 16,
      fontWeight: 500,
      overflow: 'hidden',
      textOverflow: 'ellipsis',
      whiteSpace: 'nowrap',
    },
    '& button': {
      all: 'unset',
      boxSizing: 'border-box',
      // The button fills the heading, so that a click anywhere sorts.
      flex: 1,
      display: 'flex',
      alignItems: 'center',
      gap: 4,
      minWidth: 0,
      height: '100%',
      // Keeps the focus ring away from the texts on both sides.
      margin: '0 8px 0 -8px',
      padding: '0 8px',
      fontWeight: 500,
      cursor: 'pointer',
      '& span': { overflow: 'hidden', textOverflow: 'ellipsis', whiteSpace: 'nowrap' },
      '& svg': { flexShrink: 0, color: palette.text.secondary },
      '&:hover, &.sorted': { color: palette.text.primary },
      '&:focus-visible': {
        outline: `${look.focus.width}px solid ${look.focus.color}`,
        outlineOffset: look.focus.offsetInside,
      },
    },
    '& .number button, & .atEnd button': { justifyContent: 'flex-end' },
    '& .number button': { paddingRight: 'calc(100% - 84px)' },
    '& .number .title': { width: 76, paddingRight: 0, textAlign: 'right' },
    '& .grip': {
      position: 'absolute',
      top: 0,
      bottom: 0,
      right: 4,
      // Above the next heading, which overlaps the grip.
      zIndex: 1,
      width: 9,
      cursor: 'col-resize',
      touchAction: 'none',
      '&::after': { content: '""', position: 'absolute', inset: '12px 4px', background: 'transparent' },
    },
    '&:hover .grip::after': { background: look.line.strong },
    '& .grip:hover::after': { background: look.line.control },
  },

  '& .rows': { flex: 1, minHeight: 0, overflow: 'clip' },
  '& .row': {
    height: 'var(--row)',
    borderBottom: `1px solid ${look.row.line}`,
    cursor: 'default',
    userSelect: 'none',
    '&:hover': { '--surface': look.row.hover, backgroundColor: 'var(--surface)' },
    '&.selected': { '--surface': look.row.selected, backgroundColor: 'var(--surface)' },
    '&.ticked': {
      '--surface': look.row.ticked,
      backgroundColor: 'var(--surface)',
      borderColor: look.line.strong,
    },
    '&.ticked.selected': {
      borderColor: look.row.tickedSelectedLine,
      boxShadow: `0 -1px ${look.row.tickedSelectedLine}`,
    },
  },
  '&:focus-visible .active': {
    outline: `${look.focus.width}px solid ${look.focus.color}`,
    outlineOffset: look.focus.offsetInside,
  },
  // Indents the check box and the text of a row by its nesting level.
  '& .row .tick': { position: 'relative', left: `calc(var(--level, 0) * ${LEVEL_PX}px)` },
  '& .row .tick + .cell': { paddingLeft: `calc(var(--level, 0) * ${LEVEL_PX}px)` },
  '& .expander': {
    position: 'absolute',
    inset: '0 auto 0 0',
    display: 'grid',
    placeItems: 'center',
    width: 24,
    color: look.icon.rest,
    '&:hover': { color: look.icon.hover },
  },
  '& .headingRow': {
    ...typography.subtitle2,
    height: look.size.tableHeader,
    borderBottom: `1px solid ${look.row.line}`,
    '& button': { all: 'unset', width: '100%', cursor: 'pointer' },
    '& > div, & button': { position: 'relative', display: 'flex', alignItems: 'center', height: '100%' },
    '& button:focus-visible': {
      outline: `${look.focus.width}px solid ${look.focus.color}`,
      outlineOffset: look.focus.offsetInside,
    },
    '& .chevron': { position: 'absolute', left: 3, color: look.icon.rest },
    '& .icon': {
      boxSizing: 'border-box',
      display: 'grid',
      placeItems: 'center',
      width: look.size.textStart,
      paddingLeft: 12,
    },
  },
  '& .tick, & .head > .tick': {
    display: 'grid',
    placeItems: 'center',
    // Aligns the check boxes with the menu button of the window instead of centring them.
    padding: '0 0 0 12px',
    color: look.line.control,
    '& svg': { display: 'block' },
  },
  '& .row.ticked .tick': { color: look.icon.hover },
  '& .cell': {
    alignSelf: 'center',
    minWidth: 0,
    paddingRight: 16,
    overflow: 'hidden',
    textOverflow: 'ellipsis',
    whiteSpace: 'nowrap',
  },
  '& .atEnd': { justifyContent: 'flex-end', textAlign: 'right' },
  '& .name': {
    display: 'flex',
    alignItems: 'center',
    gap: 16,
    // Leaves space for the badge of an icon, which reaches below it.
    padding: '6px 0',
    '& > *': { flexShrink: 0 },
    '& > :last-child': { flexShrink: 1, overflow: 'hidden', textOverflow: 'ellipsis' },
  },
  '& .quiet': { color: palette.text.secondary },
  // Aligns numbers by their last digit, which is below the end of their heading.
  '& .cell.number': {
    display: 'flex',
    justifyContent: 'flex-end',
    width: 76,
    paddingRight: 0,
    overflow: 'visible',
    fontVariantNumeric: 'tabular-nums',
  },
}));
