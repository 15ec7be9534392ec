export type TickState = 'empty' | 'ticked' | 'some';

const MARKS: Readonly<Record<TickState, string>> = {
  empty: '',
  ticked: 'm3 7.2 2.5 2.5 5.4-5.6',
  some: 'M3.6 7h6.8',
};

/** The square of every check box, in the current colour. "Canvas" is white, unless the system uses high-contrast colours. */
export const TickBox = ({ state = 'empty' }: { readonly state?: TickState }) => (
  <svg width="14" height="14" viewBox="0 0 14 14" aria-hidden>
    <rect
      x=".5"
      y=".5"
      width="13"
      height="13"
      rx="2.5"
      stroke="currentColor"
      fill={state === 'empty' ? 'Canvas' : 'currentColor'}
    />
    <path
      d={MARKS[state]}
      fill="none"
      stroke="Canvas"
      strokeWidth="1.5"
      strokeLinecap="round"
      strokeLinejoin="round"
    />
  </svg>
);
